#include "hotel/housekeeping/rental.h"

#include "base/rows.h"
#include "hotel/calls/send_once.h"
#include "hotel/housekeeping/rental_service.h"

#include "moc_rental.cpp"

RECORDS(CodeRentalSort, CodeRentalPlu, Rental, RentalInfoDto)

Rental Rental::unreturnedItemsCriteria(Num stay)
{
    auto rental = createRecordWithHotelIds<Rental>();
    rental.accnt = stay;
    rental.sta = WithGuest;
    return rental;
}

void Rental::lendItem(const Rental &rental, const Callback<> &lent, const Callback<Fault> &failed)
{
    PendingRequest pending;
    // Separate subjects, because a guest may borrow several items at the same time.
    pending.subject = "rental " + rental.accnt.toString() + ' ' + rental.pluCode;
    pending.key = QString::number(rental.quantity);
    pending.begun = rental.beginDatetime;
    pending.text = Language::text("rental_thing") + u' ' + rental.pluCode;
    pending.what = QVariant::fromValue(rental);
    const auto sendRequest = [rental](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        RentalFacadeService::saveRental(
            rental, {UserManager::sessionContext(), [requestDone](const QVariant &) { requestDone(); }}, requestFailed);
    };
    const auto fetchSimilarRentals = [](const PendingRequest &sent, const Callback<QVariantList> &rentals,
                                        const Callback<Fault> &searchFailed) {
        const auto filterByItem = [=, code = value(sent.what, "pluCode")](const QVariantList &pairs) {
            QVariantList rentalRows;
            for (const auto &pair : pairs)
                rentalRows << pair.toList().value(0);
            rentals(filterRows(rentalRows, [&](const QVariant &other) { return value(other, "pluCode") == code; }));
        };
        RentalFacadeService::findRentalByAccntId(value(sent.what, "accnt").toDouble(), QStringLiteral(""),
                                                 {UserManager::sessionContext(), filterByItem}, searchFailed);
    };
    createRecordOnce(pending, sendRequest, fetchSimilarRentals, lent, failed);
}
