#include "hotel/housekeeping/meal_check.h"

#include "base/date_utils.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_service.h"
#include "hotel/housekeeping/breakfast_service.h"
#include "local/language_util.h"
#include "local/options.h"

using namespace PosInterfaceQuellanFacadeService;

MealRules MealRules::ofHotel()
{
    const auto on = [](const char *item) { return isOn("package", item); };
    return {.usesAtOnce = on("check_and_use"),
            .asksWhoLeft = on("reminder_invalid"),
            .postsToRoom = on("not_in_account"),
            .takesPoints = on("allow_point_exchange"),
            .goesByAccount = SysOptionUtil::getStringSysOptionByCatalogAndItem("package", "readCardLinkAccnt") == u"T",
            .isPointsGroup = UserManager::getHotelGroupCode() == u"KASTRO"};
}

MealRules::Payment MealRules::payment() const
{
    if (!isPointsGroup)
        return postsToRoom || takesPoints ? Room : None;
    return postsToRoom && takesPoints ? PointsOrRoom : postsToRoom ? Room : takesPoints ? Points : None;
}

MealCheck::Next MealCheck::next(const MealRules &rules) const
{
    if (onlyShows)
        return Show;
    if (const auto open = meal())
        return !rules.usesAtOnce ? Choose : open->sta != u"I" && rules.asksWhoLeft ? AskWhoLeft : Use;
    if (meals.isEmpty() && !rules.usesAtOnce)
        return Show;
    return rules.payment() == MealRules::None ? Refuse : OfferToPay;
}

std::optional<PackageBfDetail> MealCheck::meal() const
{
    const auto open = std::ranges::find_if(meals, [](const auto &meal) { return meal.left() > 0; });
    return open == meals.end() ? std::nullopt : std::optional(*open);
}

double MealCheck::left() const
{
    double sum = 0;
    for (const auto &meal : meals)
        sum += std::max(0.0, meal.left()); // none of what is no number
    return sum;
}

namespace {

Underway request(const QString &subject, const QString &text, const QVariant &what)
{
    Underway request;
    request.subject = subject;
    request.key = newMoment().toString(Qt::ISODate);
    request.text = text;
    request.what = what;
    return request;
}

// The hotel answers both with nothing but that it went well.
Reply<> asTrue(const Reply<bool> &done)
{
    return {UserManager::whileLoggedIn(), [done] { done(true); }};
}

Reply<bool> anyway(const Reply<> &done)
{
    return {UserManager::whileLoggedIn(), [done](bool) { done(); }};
}

using Found = Reply<std::optional<bool>>;

QString subjectOf(const PackageBfDetail &meal) { return "meal of " + meal.accnt + ' ' + meal.code; }

void sendMeal(const SendOnce<bool> &meal, const Reply<> &done, const Reply<Fault> &failed)
{
    meal(anyway(done), {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                            if (fault.extendedData.contains("arrived"))
                                return done();
                            if (!Underway::mayResend(fault))
                                return failed(fault);
                            for (const auto &sent : Underway::of(fault))
                                sent.forget();
                            meal(anyway(done), failed);
                        }});
}

} // namespace

void useMeal(const PackageBfDetail &meal, int portions, const PosBfStation &station, const Reply<> &used,
             const Reply<Fault> &failed)
{
    auto cost = ofThisHotel<PosBfCost>();
    cost.createUser = UserManager::getUserCode();
    cost.createDatetime = DateUtils::serverTime();
    cost.bizDate = DateUtils::bizDate;
    cost.pbizDate = meal.bizDate;
    cost.sta = "I";
    cost.rmno = meal.rmno;
    cost.accnt = meal.accnt;
    cost.code = meal.code;
    cost.codeCategory = meal.codeCategory;
    cost.descript = meal.descript;
    cost.quantity = QString::number(portions);
    cost.taCode = station.taCode;
    const auto after = meal.quantityUsed.toDouble() + portions;
    const auto find = [](const Underway &sent, const Found &found, const Reply<Fault> &failed) {
        const auto cost = toRecord<PosBfCost>(value(sent.what, "cost"));
        const auto look = [cost, after = value(sent.what, "after").toDouble(),
                           found](const QList<PackageBfDetail> &meals) {
            const bool isUsed = std::ranges::any_of(meals, [&](const auto &meal) {
                return meal.accnt == cost.accnt && meal.code == cost.code && meal.quantityUsed.toDouble() >= after;
            });
            found(isUsed ? std::optional(true) : std::nullopt);
        };
        breakFastInfo(cost.rmno, {UserManager::whileLoggedIn(), look}, failed);
    };
    sendMeal(
        {.request = request(subjectOf(meal), meal.rmno + u' ' + LanguageUtil::localName(meal.descript, meal.descriptEn),
                            QVariantMap{{"cost", QVariant::fromValue(cost)}, {"after", after}}),
         .send = [cost](const Reply<bool> &done,
                        const Reply<Fault> &failed) { breakFastUsed(cost, asTrue(done), failed); },
         .find = find},
        used, failed);
}

int eatenUnheard(const QList<PackageBfDetail> &meals)
{
    int eaten = 0;
    for (const auto &meal : meals) {
        const auto sent = Underway::of(subjectOf(meal));
        if (!sent || sent->isDone || meal.quantityUsed.toDouble() < value(sent->what, "after").toDouble())
            continue;
        eaten += value(value(sent->what, "cost"), "quantity").toInt();
        sent->forget();
    }
    return eaten;
}

void postMeal(const QString &rmno, const PosBfStation &station, const Reply<> &posted, const Reply<Fault> &failed)
{
    const auto find = [](const Underway &sent, const Found &found, const Reply<Fault> &failed) {
        const auto line = sqlText(u"a.rmno = ? AND a.ta_code = ? AND a.gen_date >= ?",
                                  {value(sent.what, "rmno"), value(sent.what, "taCode"), sent.atHotel()});
        AccountFacadeService::findByCondition(
            line, "compositeAccoutQuery_f", 0, 1,
            {UserManager::whileLoggedIn(),
             [found](const Container &lines) { found(lines.results.isEmpty() ? std::nullopt : std::optional(true)); }},
            failed);
    };
    const auto send = [rmno, station](const Reply<bool> &done, const Reply<Fault> &failed) {
        savePosAccntToMaster({}, DateUtils::bizDate, DateUtils::localTime(), rmno, station.taCode, station.packageCat,
                             asTrue(done), failed);
    };
    sendMeal({.request = request("breakfast on " + rmno,
                                 rmno + u' ' + LanguageUtil::localName(station.taDescript, station.taDescriptEn),
                                 QVariantMap{{"rmno", rmno}, {"taCode", station.taCode}}),
              .send = send,
              .find = find},
             posted, failed);
}
