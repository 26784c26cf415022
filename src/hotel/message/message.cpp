#include "hotel/message/message.h"

#include "moc_message.cpp"

RECORDS(AsyncMessage, AlarmClock, MessageLocator, Alerts)
