#include "hotel/member/card_account.h"

#include "base/column_names.h"
#include "base/date_utils.h"
#include "base/text/language.h"

#include "moc_card_account.cpp"

RECORDS(CardAccountMaster, CardAccount, CardExchange, PointCalcDto)

CardAccountMaster CardAccountMaster::fromListRow(const QVariant &row)
{
    auto account = toRecord<CardAccountMaster>(convertRowKeysToFieldNames(row));
    account.id = value(row, "accnt").toDouble(); // the list has the account's id in this column
    return account;
}

Money CardAccountMaster::*CardAccountMaster::overdraftLimitField(const CardBase &card) const
{
    if (!acceptsMoney())
        return nullptr;
    const bool isSecondaryCard = !card.cardMaster.isEmpty();
    const bool isBaseAccountOfSecondaryCard = isSecondaryCard && tag == CardAccountTag::BASE;
    return isBaseAccountOfSecondaryCard ? &CardAccountMaster::chargeLimit : &CardAccountMaster::credit;
}

QString MemberCardRules::cardOperationError(const CardType &type, CardOperation operation)
{
    const auto letterOfOperation = type.grpCardCtl.mid(int(operation), 1);
    const bool isForbidden = type.isGroupCard == u'T' && letterOfOperation == u'F';
    return isForbidden ? Language::text("group_card_only") : QString();
}

bool MemberCardRules::isExpired(const CardBase &card, const QDateTime &now)
{
    return card.dateEnd.isValid() && DateUtils::dateCompare(now, card.dateEnd) > 0;
}

bool MemberCardRules::requiresPasswordOrPaymentCode(const CardInfoDto &card, const QString &readCardOption,
                                                    bool acceptsEmptyPassword)
{
    const auto &levelSetting = card.cardLevel.passwordValidate;
    const bool doesLevelDecide = levelSetting == u'T' || levelSetting == u'F';
    const auto setting = doesLevelDecide ? levelSetting : card.cardType.passwordValidate;
    // The option has a letter for each setting: "T" is on. Holders are only checked if the seventh and the eighth
    // setting are both on.
    const bool checksHolders = readCardOption.mid(6, 2) == u"TT";
    const bool needsNoPassword = acceptsEmptyPassword && card.cardBase.password.isEmpty();
    return checksHolders && setting == u'T' && !needsNoPassword;
}
