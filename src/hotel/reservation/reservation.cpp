#include "hotel/reservation/reservation.h"

#include "moc_reservation.cpp"

RECORDS(RsvSrc, RsvRate, RsvRateLong, MasterUpgrade, MasterUpgradeDto, MasterHung, MasterBill, MasterPoint,
        MasterPointDto, TourResrvBase, TourDto)
