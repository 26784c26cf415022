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

// Lists the guest's rentals of the same item as in `sent`, to find out whether a lost request has arrived.
static void fetchSimilarRentals(const PendingRequest &sent, const Callback<QVariantList> &found,
                                const Callback<Fault> &failed)
{
    const auto itemCode = value(sent.what, "pluCode");
    const auto filterByItem = [=](const QVariantList &rentalsWithItems) {
        QVariantList rentalRows;
        for (const auto &rentalAndItem : rentalsWithItems) // pairs of a rental and its item
            rentalRows << rentalAndItem.toList().value(0);
        found(filterRows(rentalRows, [&](const QVariant &rental) { return value(rental, "pluCode") == itemCode; }));
    };
    const auto alwaysEmpty = QStringLiteral("");
    RentalFacadeService::findRentalByAccntId(value(sent.what, "accnt").toDouble(), alwaysEmpty,
                                             {UserManager::sessionContext(), filterByItem}, failed);
}

void Rental::lendItem(const Rental &rental, const Callback<> &lent, const Callback<Fault> &failed)
{
    PendingRequest pending;
    // Separate subjects, because a guest may borrow several items at the same time.
    pending.subject = "rental " + rental.accnt.toString() + ' ' + rental.pluCode;
    pending.key = QString::number(rental.quantity); // another quantity is another request
    pending.begun = rental.beginDatetime;
    pending.text = Language::text("rental_thing" /* "Item" */) + u' ' + rental.pluCode;
    pending.what = QVariant::fromValue(rental);
    const auto sendRequest = [rental](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        RentalFacadeService::saveRental(
            rental, {UserManager::sessionContext(), [requestDone](const QVariant &) { requestDone(); }}, requestFailed);
    };
    createRecordOnce(pending, sendRequest, fetchSimilarRentals, lent, failed);
}
