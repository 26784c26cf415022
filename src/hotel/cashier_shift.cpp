#include "hotel/cashier_shift.h"

#include "moc_cashier_shift.cpp"

RECORDS(AccountCashier)
