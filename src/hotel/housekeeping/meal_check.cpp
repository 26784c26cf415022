#include "hotel/housekeeping/meal_check.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/folio_service.h"
#include "hotel/housekeeping/breakfast_service.h"
#include "hotel/member/card_changes.h"
#include "hotel/member/card_service.h"
#include "hotel/stay/stay_service.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/background.h"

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
    request.begun = newMoment();
    request.text = text;
    request.what = what;
    return request;
}

QString subjectOf(const PackageBfDetail &meal) { return "meal of " + meal.accnt + ' ' + meal.code; }

void listUses(const Underway &sent, const Reply<QVariantList> &uses, const Reply<Fault> &failed)
{
    const auto text = [&](const char *field) { return value(sent.what, field).toString(); };
    const auto look = [=, code = text("code"), portions = text("quantity").toDouble()](const QList<PosBfCost> &costs) {
        uses(rowsWith(
            costs, [&](const PosBfCost &cost) { return cost.code == code && cost.quantity.toDouble() == portions; }));
    };
    breakFastCostList(text("accnt"), text("rmno"), "I", {UserManager::whileLoggedIn(), look}, failed);
}

// On the folio of the room, by the code of the station.
void listPosted(const Underway &sent, const Reply<QVariantList> &posted, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto look = [=, code = value(sent.what, "taCode").toString()](const QList<Account> &lines) {
        posted(rowsWith(lines, [&](const Account &line) { return line.taCode == code; }));
    };
    const auto list = [=](const QList<BreakFastGuestInfoDto> &guests) {
        if (guests.isEmpty())
            return posted({});
        AccountFacadeService::listAccountByAccnt(guests.first().accnt.toDouble(), true, false, {login, look}, failed);
    };
    bfGuestDetail(value(sent.what, "rmno").toString(), {login, list}, failed);
}

// Who was told to ask again does so with the same.
void sendMeal(const std::function<void(const Reply<> &done, const Reply<Fault> &failed)> &order, const Reply<> &done,
              const Reply<Fault> &failed)
{
    order(done, {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                     if (Underway::isThisThere(fault))
                         return done();
                     if (!Underway::mayResend(fault))
                         return failed(fault);
                     for (const auto &sent : Underway::of(fault))
                         sent.forget();
                     order(done, failed);
                 }});
}

} // namespace

void findMealCards(const QString &rmno, const Reply<QStringList> &found, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto look = [=](const QList<BreakFastGuestInfoDto> &guests) {
        if (guests.isEmpty())
            return found({});
        const Unheard background;
        const auto take = [found](const std::optional<FMasterDto> &stay) {
            found(stay ? stay->memberCards() : QStringList());
        };
        FMasterFacadeService::findByMasterId({}, guests.first().accnt.toDouble(), {login, take}, failed);
    };
    bfGuestDetail(rmno, {login, look}, failed);
}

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
    const auto order =
        request(subjectOf(meal), meal.rmno + u' ' + LanguageUtil::localName(meal.descript, meal.descriptEn),
                toMap(QVariant::fromValue(cost)));
    const auto send = [cost](const Reply<> &done, const Reply<Fault> &failed) { breakFastUsed(cost, done, failed); };
    sendMeal([=](const Reply<> &done, const Reply<Fault> &failed) { sendNewOnce(order, send, listUses, done, failed); },
             used, failed);
}

void findEaten(const QList<PackageBfDetail> &meals, const Reply<int> &eaten, const Reply<Fault> &failed, int sum)
{
    if (meals.isEmpty())
        return eaten(sum);
    const auto sent = Underway::of(subjectOf(meals.first()));
    if (!sent || sent->isDone)
        return findEaten(meals.mid(1), eaten, failed, sum);
    const auto add = [=](const QVariantList &uses) {
        const bool isThere = !sent->newOf(uses).isEmpty();
        if (isThere)
            sent->forget();
        findEaten(meals.mid(1), eaten, failed, sum + (isThere ? value(sent->what, "quantity").toInt() : 0));
    };
    listUses(*sent, {UserManager::whileLoggedIn(), add}, failed);
}

void postMeal(const QString &rmno, const PosBfStation &station, const Reply<> &posted, const Reply<Fault> &failed)
{
    const auto order =
        request("breakfast on " + rmno, rmno + u' ' + LanguageUtil::localName(station.taDescript, station.taDescriptEn),
                QVariantMap{{"rmno", rmno}, {"taCode", station.taCode}});
    const auto send = [=](const Reply<> &done, const Reply<Fault> &failed) {
        savePosAccntToMaster({}, DateUtils::bizDate, DateUtils::localTime(), rmno, station.taCode, station.packageCat,
                             done, failed);
    };
    sendMeal(
        [=](const Reply<> &done, const Reply<Fault> &failed) { sendNewOnce(order, send, listPosted, done, failed); },
        posted, failed);
}

void payMeal(const QString &rmno, const QString &cardNo, Num points, const Reply<> &paid, const Reply<Fault> &failed)
{
    const auto send = [=](const Reply<> &done, const Reply<Fault> &failed) {
        packagePointExchange({}, cardNo, points, rmno, {}, done, failed);
    };
    const auto pay = [=](const std::optional<CardInfoDto> &card) {
        if (!card)
            return send(paid, failed); // the hotel says why not
        sendMeal(
            CardChange{.card = "breakfast " + rmno + ' ' + cardNo,
                       .text = LanguageUtil::getMessage(Language::text("card_points_of"), points.toString(), cardNo),
                       .begun = newMoment(),
                       .trace = CardTrace::points(card->cardBase, -Money(points.toDouble())),
                       .send = send},
            paid, failed);
    };
    CardFacadeService::findCardInfoDtoByCardNo(cardNo, {UserManager::whileLoggedIn(), pay}, failed);
}
