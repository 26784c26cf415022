#include "hotel/receivable/receivable_entry.h"

#include "moc_receivable_entry.cpp"

RECORDS(ArAccount, ArDetail, ArAccountSub, ArApplyDetailDto, ArChargeOffDto, ArShenheDto)

static Money amount(const QString &text) { return text.toDouble(); }

Money ArAccount::entryChargeAmount() const { return amount(charge) + amount(charge0); }
Money ArAccount::entryPaymentAmount() const { return amount(pay) + amount(pay0); }
Money ArAccount::entryOpenAmount() const
{
    return entryChargeAmount() - entryPaymentAmount() - amount(charge9) + amount(pay9);
}

void ArAccount::subtractFromEntryOpenAmount(Money part)
{
    if (entryPaymentAmount() != Money(0))
        pay9 = (amount(pay9) - part).toString();
    else
        charge9 = (amount(charge9) + part).toString();
}

ArDetail ArDetail::fromColumns(const QVariantList &columns)
{
    constexpr int ownFieldCount = 56, userFieldCount = 4; // the users and times are fields of the base class
    constexpr int firstUserColumn = 47, firstColumnAfterUsers = firstUserColumn + userFieldCount;
    const auto &fields = RecordType::of<ArDetail>().fields;
    const int firstOwnField = fields.size() - ownFieldCount, firstUserField = firstOwnField - userFieldCount;
    const auto fieldIndexOfColumn = [&](int column) {
        if (column < firstUserColumn)
            return firstOwnField + column;
        if (column < firstColumnAfterUsers)
            return firstUserField + column - firstUserColumn;
        return firstOwnField + column - userFieldCount;
    };
    ArDetail detail;
    for (int column = 0; column < std::min(int(columns.size()), ownFieldCount + userFieldCount); ++column) {
        const auto &value = columns[column];
        fields[fieldIndexOfColumn(column)].setValue(
            &detail, value.typeId() == QMetaType::Double ? Num(value.toDouble()).toString() : value);
    }
    return detail;
}
