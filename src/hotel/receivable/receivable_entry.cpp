/*
 * Calculates with receivable entries, whose amounts are decimal texts, and turns server rows into
 * bill lines. The open amount is derived from the charge, payment and matched parts on each call.
 * A match or its undoing therefore only has to change the matched parts.
 */
#include "hotel/receivable/receivable_entry.h"

#include "moc_receivable_entry.cpp"

RECORDS(ArAccount, ArDetail, ArAccountSub, ArApplyDetailDto, ArChargeOffDto, ArShenheDto)

static Money amount(const QString &text) { return text.toDouble(); }

Money ArAccount::entryChargeAmount() const { return amount(charge) + amount(charge0); }
Money ArAccount::entryPaymentAmount() const { return amount(pay) + amount(pay0); }
Money ArAccount::entryOpenAmount() const
{
    const auto matchedCharge = amount(charge9), matchedPayment = amount(pay9);
    // A charge of 100 with 30 matched gives 70; a payment of 80 with 50 matched gives -80 + 50 =
    // -30.
    return entryChargeAmount() - entryPaymentAmount() - matchedCharge + matchedPayment;
}

void ArAccount::subtractFromEntryOpenAmount(Money part)
{
    // With 80 paid, 50 matched and a `part` of -30, `pay9` becomes 80 and the open amount 0.
    const bool isPayment = entryPaymentAmount() != Money(0);
    auto &matchedCharge = charge9, &matchedPayment = pay9;
    if (isPayment)
        matchedPayment = (amount(matchedPayment) - part).toString(); // `part` has the opposite sign here
    else
        matchedCharge = (amount(matchedCharge) + part).toString();
}

ArDetail ArDetail::fromColumns(const QVariantList &columns)
{
    const auto &type = RecordType::of<ArDetail>();
    const auto ownFields = type.ownFields();
    // The last fields of the base class: the users who have created and changed the record, with the times.
    constexpr int userFieldCount = 4;
    const auto userFields = type.fields.sliced(type.fields.size() - ownFields.size() - userFieldCount, userFieldCount);
    constexpr int firstUserColumn = 47;
    // Columns 47 to 50 are the user fields, so `arAccnt` is column 51. A field inserted before it
    // shifts `firstUserColumn`.
    const auto fieldsByColumn = ownFields.first(firstUserColumn) + userFields + ownFields.sliced(firstUserColumn);
    ArDetail detail;
    for (qsizetype column = 0; column < std::min(columns.size(), fieldsByColumn.size()); ++column) {
        const auto &value = columns[column];
        const bool isNumber = value.typeId() == QMetaType::Double;
        fieldsByColumn[column].setValue(&detail, isNumber ? Num(value.toDouble()).toString() : value);
    }
    return detail;
}
