#include "hotel/invoice/receipt.h"

#include "moc_receipt.cpp"

RECORDS(Receipt, ReceiptDto)
