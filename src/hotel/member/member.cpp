#include "hotel/member/member.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/stay_time.h"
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

void CardBenefits::fetch(Num innerCardNo, bool isSelf, bool isNewStay, const Callback<CardBenefits> &answer,
                         const Callback<Fault> &failed)
{
    struct Item
    {
        const char *name;
        void (*take)(CardBenefits &grants, const QStringList &values);
        bool isForNewStays = false;
    };
    static const QList<Item> items{
        {"RateCode", [](CardBenefits &grants, const QStringList &codes) { grants.ratecodes = codes; }},
        {"CheckOutTime", [](CardBenefits &grants,
                            const QStringList &time) { grants.checkOutTime = ::parseCheckOutTime(time.value(0)); }},
        {"KeepReserveTime",
         [](CardBenefits &grants, const QStringList &time) {
             grants.keepReserveTime = ::parseCheckOutTime(time.value(0));
         },
         true},
        {"Package",
         [](CardBenefits &grants, const QStringList &codes) {
             for (const auto &code : codes)
                 if (LocalDBUtil::getCodePackage(code))
                     grants.packages.append(code);
         },
         true},
    };
    auto asked = items;
    asked.removeIf([isNewStay](const Item &item) { return item.isForNewStays && !isNewStay; });
    // The replies arrive in any order. The last one calls `answer`.
    struct Found
    {
        CardBenefits grants;
        qsizetype missing;
        std::optional<Fault> fault{};
    };
    const auto found = std::make_shared<Found>(Found{{}, asked.size()});
    const auto countReply = [=] {
        if (--found->missing > 0)
            return;
        if (found->fault)
            failed(*found->fault);
        answer(found->grants);
    };
    for (const auto &item : std::as_const(asked)) {
        const auto take = [=](const QString &text) {
            item.take(found->grants, text.split(u',', Qt::SkipEmptyParts));
            countReply();
        };
        const auto takeFault = [=](const Fault &fault) {
            found->fault = found->fault.value_or(fault);
            found->grants.areRatecodesKnown &= item.name != QByteArrayView("RateCode");
            countReply();
        };
        CardFacadeService::findCardExtraByTypeAndLevelByCardId(HotelIds().group, innerCardNo, item.name,
                                                               isSelf ? "T" : "F", {answer, take}, {answer, takeFault});
    }
}

QString MivoUtil::cardError(const QVariant &card, const QDateTime &now)
{
    const auto text = [&card](const char *field) { return value(card, field).toString(); };
    const auto of = [&](const char *key) { return LanguageUtil::getMessage(Language::text(key), text("card_no")); };
    // The card is stopped, lost, cancelled, dormant or replaced.
    if (QStringLiteral("OLXSM").contains(text("sta")) && !text("sta").isEmpty())
        return of("card_no_used");
    const auto day = [&](const char *field) { return value(card, field).toDateTime().date(); };
    if (isOptionOn("member", "validate_card_date") && day("date_end").isValid() && day("date_end") < now.date())
        return of("list_mem_has_end");
    if (day("date_begin").isValid() && day("date_begin") > now.date())
        return LanguageUtil::getMessage(Language::text("card_not_yet_valid"), text("card_no"),
                                        DateUtils::formatDate(value(card, "date_begin").toDateTime()));
    return {};
}
