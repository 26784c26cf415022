#include "hotel/housekeeping/rental.h"

#include "base/rows.h"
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
    order.key = QString::number(rental.quantity);
    order.begun = rental.beginDatetime;
    order.text = Language::text("rental_thing") + u' ' + rental.pluCode;
    order.what = QVariant::fromValue(rental);
    const auto send = [rental](const Reply<> &done, const Reply<Fault> &failed) {
        RentalFacadeService::saveRental(rental, {UserManager::whileLoggedIn(), [done](const QVariant &) { done(); }},
                                        failed);
    };
    const auto list = [](const Underway &sent, const Reply<QVariantList> &rentals, const Reply<Fault> &failed) {
        const auto look = [=, code = value(sent.what, "pluCode")](const QVariantList &pairs) {
            QVariantList all;
            for (const auto &pair : pairs)
                all << pair.toList().value(0);
            rentals(rowsWith(all, [&](const QVariant &other) { return value(other, "pluCode") == code; }));
        };
        RentalFacadeService::findRentalByAccntId(value(sent.what, "accnt").toDouble(), QStringLiteral(""),
                                                 {UserManager::whileLoggedIn(), look}, failed);
    };
    sendNewOnce(order, send, list, lent, failed);
}
