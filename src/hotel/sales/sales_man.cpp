#include "hotel/sales/sales_man.h"

#include "moc_sales_man.cpp"

RECORDS(SalesMan, SalesManBusiness, SalesManProduction, SalesManDto, SalesGroup)
