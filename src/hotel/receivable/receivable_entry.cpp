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
    const auto &fields = RecordType::of<ArDetail>().fields;
    const int firstOwnField = fields.size() - 56, firstUserField = firstOwnField - 4;
    ArDetail detail;
    for (int i = 0; i < std::min(int(columns.size()), 60); ++i) {
        const auto &field = fields[i < 47   ? firstOwnField + i
                                   : i < 51 ? firstUserField + i - 47
                                            : firstOwnField + i - 4];
        const auto &value = columns[i];
        field.setValue(&detail, value.typeId() == QMetaType::Double ? Num(value.toDouble()).toString() : value);
    }
    return detail;
}
