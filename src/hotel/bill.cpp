/*
 * Compiles the generated Qt meta-object code along with the `RECORDS` line.
 */
#include "hotel/bill.h"

#include "moc_bill.cpp"

RECORDS(BillPrintLog)
