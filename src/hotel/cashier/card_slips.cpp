#include "hotel/cashier/card_slips.h"

#include "base/text/language.h"

#include "moc_card_slips.cpp"

RECORDS(SignRequisitions, FuiouCheckBill)

CardReversal CardReversal::of(const QVariantList &transactions)
{
    CardReversal reversal;
    for (const auto &row : transactions) {
        const auto type = value(row, "type").toString();
        const bool payment = type == u'A', preAuth = type == u"C";
        reversal.payments += payment;
        reversal.preAuths += preAuth;
        reversal.needsManualReversal |= type == u'Z';
        reversal.hasIrreversiblePayment |= payment && value(row, "channel").toString() == u'D';
        if (payment || preAuth)
            reversal.rows += row;
    }
    return reversal;
}

QString CardReversal::confirmationText() const
{
    if (payments && preAuths)
        return LanguageUtil::getMessage(Language::text("revoCheck_info3"), payments, preAuths);
    if (payments)
        return LanguageUtil::getMessage(Language::text("revoCheck_info1"), payments);
    return preAuths ? LanguageUtil::getMessage(Language::text("revoCheck_info2"), preAuths) : QString();
}
