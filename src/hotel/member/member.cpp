#include "hotel/member/member.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/stay_period.h"
#include "local/codes/code_lists.h"
#include "local/options.h"

#include "moc_member.cpp"

RECORDS(MemberQueryDto, MemberBase, MemberLinkBase, MemberLinkAddr, MemberInfoDto, CardBase, CardType, CardLevelExtra,
        CardInfoDto, MemberWithCardDto)

QString CardInfoDto::getExtraMutilValue(const QString &item) const
{
    QStringList values;
    for (const auto &extra : listCardLevelExtra)
        if (extra.extraItem.compare(item, Qt::CaseInsensitive) == 0 && !extra.extraItemValue.isEmpty())
            values.append(extra.extraItemValue);
    return values.join(u',');
}

void CardBenefits::fetch(Num innerCardNo, bool isSelf, bool isNewStay, const Callback<CardBenefits> &done,
                         const Callback<Fault> &failed)
{
    struct Item
    {
        const char *name;
        void (*apply)(CardBenefits &benefits, const QStringList &values);
        bool isForNewStays = false;
    };
    static const QList<Item> items{
        {"RateCode", [](CardBenefits &benefits, const QStringList &codes) { benefits.ratecodes = codes; }},
        {"CheckOutTime",
         [](CardBenefits &benefits, const QStringList &time) {
             benefits.checkOutTime = ::parseMemberCheckOutTime(time.value(0));
         }},
        {"KeepReserveTime",
         [](CardBenefits &benefits, const QStringList &time) {
             benefits.reservationHeldUntil = ::parseMemberCheckOutTime(time.value(0));
         },
         true},
        {"Package",
         [](CardBenefits &benefits, const QStringList &codes) {
             for (const auto &code : codes)
                 if (LocalDBUtil::getCodePackage(code))
                     benefits.packages.append(code);
         },
         true},
    };
    auto requestedItems = items;
    requestedItems.removeIf([isNewStay](const Item &item) { return item.isForNewStays && !isNewStay; });
    // The replies arrive in any order. The last one calls `done`.
    struct Replies
    {
        CardBenefits benefits;
        qsizetype pendingCount;
        std::optional<Fault> fault{};
    };
    const auto replies = std::make_shared<Replies>(Replies{{}, requestedItems.size()});
    const auto countReply = [=] {
        if (--replies->pendingCount > 0)
            return;
        if (replies->fault)
            failed(*replies->fault);
        done(replies->benefits);
    };
    for (const auto &item : std::as_const(requestedItems)) {
        const auto applyText = [=](const QString &text) {
            item.apply(replies->benefits, text.split(u',', Qt::SkipEmptyParts));
            countReply();
        };
        const auto handleFault = [=](const Fault &fault) {
            replies->fault = replies->fault.value_or(fault);
            replies->benefits.areRatecodesKnown &= item.name != QByteArrayView("RateCode");
            countReply();
        };
        CardFacadeService::findCardExtraByTypeAndLevelByCardId(
            HotelIds().group, innerCardNo, item.name, isSelf ? "T" : "F", {done, applyText}, {done, handleFault});
    }
}

QString MivoUtil::memberCardUseError(const QVariant &card, const QDateTime &now)
{
    const auto fieldText = [&card](const char *field) { return value(card, field).toString(); };
    const auto errorText = [&](const char *key) { return Language::text(key, fieldText("card_no")); };
    // The card is stopped, lost, cancelled, dormant or replaced.
    if (QStringLiteral("OLXSM").contains(fieldText("sta")) && !fieldText("sta").isEmpty())
        return errorText("card_no_used");
    const auto fieldDate = [&](const char *field) { return value(card, field).toDateTime().date(); };
    if (isOptionOn("member", "validate_card_date") && fieldDate("date_end").isValid() &&
        fieldDate("date_end") < now.date())
        return errorText("list_mem_has_end");
    if (fieldDate("date_begin").isValid() && fieldDate("date_begin") > now.date())
        return Language::text("card_not_yet_valid", fieldText("card_no"),
                              DateUtils::formatDate(value(card, "date_begin").toDateTime()));
    return {};
}
