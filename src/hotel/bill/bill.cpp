/*
 * Compiles the moc output, which defines the meta-objects of the `Q_GADGET` records.
 */
#include "hotel/bill/bill.h"

#include "moc_bill.cpp"

RECORDS(BillPrinter, BillSceneLink, BillPrintLog, BillView)
