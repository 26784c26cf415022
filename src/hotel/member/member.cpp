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

// "Mutil" stands for "multi": returns all values of the benefit, separated by ",".
QString CardInfoDto::getExtraMutilValue(const QString &item) const
{
    QStringList values;
    for (const auto &extra : listCardLevelExtra)
        if (extra.extraItem.compare(item, Qt::CaseInsensitive) == 0 && !extra.extraItemValue.isEmpty())
            values.append(extra.extraItemValue);
    return values.join(u',');
}

namespace {

// A benefit that the server returns as a list of values.
struct FetchedBenefit
{
    const char *name;
    void (*apply)(CardBenefits &benefits, const QStringList &values);
    enum { ForAllStays, OnlyForNewStays } usage = ForAllStays;
};

const QList<FetchedBenefit> &allFetchedBenefits()
{
    static const QList<FetchedBenefit> all{
        {"RateCode", [](CardBenefits &benefits, const QStringList &codes) { benefits.ratecodes = codes; }},
        {"CheckOutTime",
         [](CardBenefits &benefits, const QStringList &time) {
             benefits.checkOutTime = parseMemberCheckOutTime(time.value(0));
         }},
        {"KeepReserveTime",
         [](CardBenefits &benefits, const QStringList &time) {
             benefits.reservationHeldUntil = parseMemberCheckOutTime(time.value(0)); // also a time such as "18:00"
         },
         FetchedBenefit::OnlyForNewStays},
        {"Package",
         [](CardBenefits &benefits, const QStringList &codes) {
             // The group defines the benefits, so this hotel may lack some of the packages.
             for (const auto &code : codes)
                 if (LocalDBUtil::getCodePackage(code))
                     benefits.packages.append(code);
         },
         FetchedBenefit::OnlyForNewStays},
    };
    return all;
}

} // namespace

void CardBenefits::fetch(Num innerCardNo, bool isSelf, bool isNewStay, const Callback<CardBenefits> &done,
                         const Callback<Fault> &failed)
{
    auto requestedBenefits = allFetchedBenefits();
    if (!isNewStay)
        requestedBenefits.removeIf(
            [](const FetchedBenefit &benefit) { return benefit.usage == FetchedBenefit::OnlyForNewStays; });
    // The replies arrive in any order. The last one calls `done`.
    struct Replies
    {
        CardBenefits benefits;
        qsizetype pendingCount;
        std::optional<Fault> fault{};
    };
    const auto replies = std::make_shared<Replies>(Replies{{}, requestedBenefits.size()});
    const auto finishAfterLastReply = [=] {
        if (--replies->pendingCount > 0)
            return;
        if (replies->fault)
            failed(*replies->fault);
        done(replies->benefits); // also after a fault: the other benefits are known
    };
    for (const auto &benefit : std::as_const(requestedBenefits)) {
        const auto applyText = [=](const QString &text) {
            benefit.apply(replies->benefits, text.split(u',', Qt::SkipEmptyParts));
            finishAfterLastReply();
        };
        const auto handleFault = [=](const Fault &fault) {
            if (!replies->fault)
                replies->fault = fault;
            const bool areRatecodesMissing = benefit.name == QByteArrayView("RateCode");
            if (areRatecodesMissing)
                replies->benefits.determinesRatecode = false;
            finishAfterLastReply();
        };
        CardFacadeService::findCardExtraByTypeAndLevelByCardId(HotelIds().group, innerCardNo, benefit.name,
                                                               isSelf ? "T" : "F", {done.owner(), applyText},
                                                               {done.owner(), handleFault});
    }
}

QString MivoUtil::memberCardUseError(const QVariant &card, const QDateTime &now)
{
    const auto fieldText = [&card](const char *field) { return value(card, field).toString(); };
    const auto errorText = [&](const char *key) { return Language::text(key, fieldText("card_no")); };
    const auto sta = fieldText("sta");
    // Unlike isCardStatusActive(), this accepts a missing or unknown status.
    const auto inactiveStatusLetters = QStringLiteral("OLXSM"); // stopped, lost, cancelled, dormant, replaced
    const bool isInactive = !sta.isEmpty() && inactiveStatusLetters.contains(sta);
    if (isInactive)
        return errorText("card_no_used"); // "Card {0} can't be used."
    const auto begin = value(card, "date_begin").toDateTime(), end = value(card, "date_end").toDateTime();
    const bool isExpired = end.date().isValid() && end.date() < now.date();
    // The option only applies to expired cards: cards that aren't valid yet are always refused.
    if (isExpired && isOptionOn("member", "validate_card_date"))
        return errorText("list_mem_has_end"); // "Card {0} has expired."
    if (begin.date().isValid() && begin.date() > now.date())
        return Language::text("card_not_yet_valid", fieldText("card_no"), DateUtils::formatDate(begin));
    return {};
}
