#include "hotel/doorcard/door_card.h"

#include "moc_door_card.cpp"

RECORDS(DoorcardMakeDto, DoorcardMap, DoorcardMapDto, DoorcardLog, DoorcardBusiness, DoorcardReadMasterDto,
        DoorcardStation, DoorcardConfig, DoorcardFeatureNumControl, DoorcardManagerLog)
