#include "hotel/cashier/scan_pay.h"

#include "moc_scan_pay.cpp"

RECORDS(ScanPayLog, ScanPayParamDto, AlipayAuthPayDto, WxCustomerResponse, QvldCouponDto)
