#include "hotel/folio/bill.h"

#include "moc_bill.cpp"

RECORDS(BillPrintLog)
