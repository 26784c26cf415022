#include "hotel/sales/market_activity.h"

#include "moc_market_activity.cpp"

RECORDS(MarketActivity, MarketActivityAuditedDto, MarketActivityHotelLimit, MarketActivityCodegroupLimit)
