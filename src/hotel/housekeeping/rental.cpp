#include "hotel/housekeeping/rental.h"

#include "base/date_utils.h"
#include "hotel/calls/send_once.h"
#include "hotel/housekeeping/rental_service.h"

#include "moc_rental.cpp"

RECORDS(CodeRentalSort, CodeRentalPlu, Rental, RentalInfoDto)

Rental Rental::outWith(Num stay)
{
    auto rental = ofThisHotel<Rental>();
    rental.accnt = stay;
    rental.sta = "I";
    return rental;
}

void Rental::lend(const Rental &rental, const Reply<> &lent, const Reply<Fault> &failed)
{
    Underway order;
    order.subject = "rental " + rental.accnt.toString() + ' ' + rental.pluCode; // other things go out meanwhile
    order.key = toJson(rental);
    order.text = Language::text("rental_thing") + u' ' + rental.pluCode;
    order.what = QVariant::fromValue(rental);
    const auto send = [rental](const Reply<> &done, const Reply<Fault> &failed) {
        RentalFacadeService::saveRental(rental, {UserManager::whileLoggedIn(), [done](const QVariant &) { done(); }},
                                        failed);
    };
    const auto find = [](const Underway &sent, const Reply<bool> &found, const Reply<Fault> &failed) {
        const auto wanted = toRecord<Rental>(sent.what);
        const auto look = [=](const QVariantList &pairs) {
            found(std::ranges::any_of(pairs, [&](const QVariant &pair) {
                const auto other = toRecord<Rental>(pair.toList().value(0));
                return other.pluCode == wanted.pluCode &&
                       DateUtils::datetimeCompare(other.beginDatetime, wanted.beginDatetime) == 0;
            }));
        };
        RentalFacadeService::findRentalByAccntId(wanted.accnt, QStringLiteral(""), {UserManager::whileLoggedIn(), look},
                                                 failed);
    };
    sendOnce(order, send, find, lent, failed);
}
