#include "hotel/housekeeping/rental.h"

#include "hotel/staff/session.h"

#include "moc_rental.cpp"

RECORDS(CodeRentalSort, CodeRentalPlu, Rental, RentalInfoDto)

Rental Rental::outWith(Num stay)
{
    auto rental = ofThisHotel<Rental>();
    rental.accnt = stay;
    rental.sta = "I";
    return rental;
}
