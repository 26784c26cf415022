#include "hotel/sales/sales_channel.h"

#include "moc_sales_channel.cpp"

RECORDS(SalesChannel, ChannelLog, ChannelRmtypeLog, ChannelItemLog)
