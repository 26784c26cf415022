#include "hotel/member/card_account.h"

#include "base/columns.h"
#include "base/date_utils.h"
#include "base/text/language.h"

#include "moc_card_account.cpp"

RECORDS(CardAccountMaster, CardAccount, CardExchange, PointCalcDto)

CardAccountMaster CardAccountMaster::of(const QVariant &row)
{
    auto account = toRecord<CardAccountMaster>(byFieldName(row));
    account.id = value(row, "accnt").toDouble();
    return account;
}

Money CardAccountMaster::*CardAccountMaster::limitOf(const CardBase &card) const
{
    if (!takesMoney())
        return nullptr;
    return tag == u"BASE" && !card.cardMaster.isEmpty() ? &CardAccountMaster::chargeLimit : &CardAccountMaster::credit;
}

QString MemberCardRules::refusal(const CardType &type, CardOperation operation)
{
    const bool isAllowed = type.isGroupCard != u'T' || type.grpCardCtl.mid(int(operation), 1) != u'F';
    return isAllowed ? QString() : Language::text("group_card_only");
}

bool MemberCardRules::isExpired(const CardBase &card, const QDateTime &now)
{
    return card.dateEnd.isValid() && DateUtils::dateCompare(now, card.dateEnd) > 0;
}

bool MemberCardRules::asksHolder(const CardInfoDto &card, const QString &control, bool letsEmptyPass)
{
    const auto &ofLevel = card.cardLevel.passwordValidate;
    const auto asks = ofLevel == u'T' || ofLevel == u'F' ? ofLevel : card.cardType.passwordValidate;
    return control.mid(6, 2) == u"TT" && asks == u'T' && !(letsEmptyPass && card.cardBase.password.isEmpty());
}
