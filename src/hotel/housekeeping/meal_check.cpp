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
#include "remote/call_context.h"

using namespace PosInterfaceQuellanFacadeService;

MealCheckSettings MealCheckSettings::load()
{
    constexpr QLatin1String hotelGroupWithPointPayments{"KASTRO"};
    const auto isPackageOptionOn = [](const char *item) { return isOptionOn("package", item); };
    return {.usesPortionWithoutAsking = isPackageOptionOn("check_and_use"),
            .confirmsDepartedGuest = isPackageOptionOn("reminder_invalid"),
            .canChargeRoom = isPackageOptionOn("not_in_account"),
            .acceptsPoints = isPackageOptionOn("allow_point_exchange"),
            .checksSingleGuest =
                SysOptionUtil::getStringSysOptionByCatalogAndItem("package", "readCardLinkAccnt") == u"T",
            .hotelGroupSupportsPoints = UserManager::getHotelGroupCode() == hotelGroupWithPointPayments};
}

MealCheckSettings::PaymentOption MealCheckSettings::allowedPayment() const
{
    if (!hotelGroupSupportsPoints) {
        const bool isAnyPaymentAllowed = canChargeRoom || acceptsPoints; // both options allow the same then
        return isAnyPaymentAllowed ? Room : NotAllowed;
    }
    if (canChargeRoom)
        return acceptsPoints ? PointsOrRoom : Room;
    return acceptsPoints ? Points : NotAllowed;
}

MealCheck::NextStep MealCheck::nextStep(const MealCheckSettings &rules) const
{
    if (onlyShowsMeals)
        return ShowMeals;
    if (const auto meal = availableMeal()) {
        if (!rules.usesPortionWithoutAsking)
            return ChoosePortions;
        const bool hasGuestLeft = meal->sta != StaySta::IN_HOUSE;
        return hasGuestLeft && rules.confirmsDepartedGuest ? ConfirmDepartedGuest : UsePortion;
    }
    if (meals.isEmpty() && !rules.usesPortionWithoutAsking)
        return ShowMeals; // an empty list; these hotels only offer to pay if the guest has eaten the included meals
    return rules.allowedPayment() == MealCheckSettings::NotAllowed ? Reject : OfferToPay;
}

std::optional<PackageBfDetail> MealCheck::availableMeal() const
{
    const auto mealWithPortions =
        std::ranges::find_if(meals, [](const auto &meal) { return meal.remainingPortions() > 0; });
    return mealWithPortions == meals.end() ? std::nullopt : std::optional(*mealWithPortions);
}

double MealCheck::remainingPortions() const
{
    double portionSum = 0;
    for (const auto &meal : meals)
        portionSum += std::max(0.0, meal.remainingPortions()); // a meal with an unreadable quantity (NaN) counts as 0
    return portionSum;
}

namespace {

PendingRequest makePendingMealRequest(const QString &subject, const QString &description, const QVariant &sentData)
{
    PendingRequest request;
    request.subject = subject;
    request.begun = createUniqueTimestamp();
    request.text = description;
    request.what = sentData;
    return request;
}

QString mealRequestSubject(const PackageBfDetail &meal)
{
    return SubjectPrefix::MealRequests + meal.accnt + ' ' + meal.code;
}

// Lists the records of used portions like the one in `sent`, to find out whether a lost request has arrived.
void fetchSimilarMealUses(const PendingRequest &sent, const Callback<QVariantList> &found,
                          const Callback<Fault> &failed)
{
    const auto sentCost = toRecord<PosBfCost>(sent.what);
    const auto filterSimilar = [=](const QList<PosBfCost> &costs) {
        found(filterRows(costs, [&](const PosBfCost &cost) {
            return cost.code == sentCost.code && cost.quantity.toDouble() == sentCost.quantity.toDouble();
        }));
    };
    breakFastCostList(sentCost.accnt, sentCost.rmno, PosBfCost::Valid, {UserManager::sessionContext(), filterSimilar},
                      failed);
}

// Lists the breakfasts that were charged to the room, to find out whether a lost request has arrived.
void fetchBreakfastsChargedToRoom(const PendingRequest &sent, const Callback<QVariantList> &found,
                                  const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto breakfastCode = value(sent.what, "taCode").toString();
    const auto filterByCode = [=](const QList<Account> &lines) {
        found(filterRows(lines, [&](const Account &line) { return line.taCode == breakfastCode; }));
    };
    const auto listLines = [=](const QList<BreakFastGuestInfoDto> &guests) {
        if (guests.isEmpty())
            return found({});
        const auto &mainGuest = guests.first();
        AccountFacadeService::listOpenAndSettledLines(mainGuest.accnt.toDouble(), {login, filterByCode}, failed);
    };
    bfGuestDetail(value(sent.what, "rmno").toString(), {login, listLines}, failed);
}

// Sends a request. If the reply to an earlier one for the same guest was lost, the first attempt only finds out what
// has become of that one.
void sendMealRequestWithRetry(const std::function<void(const Callback<> &done, const Callback<Fault> &failed)> &send,
                              const Callback<> &done, const Callback<Fault> &failed)
{
    const auto resolveEarlierRequest = [=](const Fault &fault) {
        if (PendingRequest::isDuplicateOfProcessedRequest(fault)) // the server has processed the earlier request
            return done();
        if (!PendingRequest::isSafeToResend(fault)) // the earlier request may still arrive
            return failed(fault);
        for (const auto &sent : PendingRequest::find(fault))
            sent.deleteFromStore();
        send(done, failed);
    };
    send(done, {UserManager::sessionContext(), resolveEarlierRequest});
}

} // namespace

void fetchMemberCardsInRoom(const QString &rmno, const Callback<QStringList> &found, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto fetchCardsOfStay = [=](const QList<BreakFastGuestInfoDto> &guests) {
        if (guests.isEmpty())
            return found({});
        const auto &mainGuest = guests.first();
        const IgnoreFailuresScope backgroundCallScope; // the user can go on working meanwhile
        const auto reportCards = [found](const std::optional<FMasterDto> &stay) {
            found(stay ? stay->memberCardNumbers() : QStringList());
        };
        FMasterFacadeService::findByMasterId(mainGuest.accnt.toDouble(), {login, reportCards}, failed);
    };
    bfGuestDetail(rmno, {login, fetchCardsOfStay}, failed);
}

// Returns the record that the guest has used some portions of the meal.
static PosBfCost createMealUseRecord(const PackageBfDetail &meal, int portions, const PosBfStation &station)
{
    auto cost = createRecordWithHotelIds<PosBfCost>();
    cost.createUser = UserManager::getUserCode();
    cost.createDatetime = DateUtils::serverTime();
    cost.bizDate = DateUtils::bizDate;
    cost.pbizDate = meal.bizDate;
    cost.sta = PosBfCost::Valid;
    cost.rmno = meal.rmno;
    cost.accnt = meal.accnt;
    cost.code = meal.code;
    cost.codeCategory = meal.codeCategory;
    cost.descript = meal.descript;
    cost.quantity = QString::number(portions);
    cost.taCode = station.taCode;
    return cost;
}

void useMeal(const PackageBfDetail &meal, int portions, const PosBfStation &station, const Callback<> &used,
             const Callback<Fault> &failed)
{
    const auto cost = createMealUseRecord(meal, portions, station);
    const auto pending = makePendingMealRequest(
        mealRequestSubject(meal), meal.rmno + u' ' + LanguageUtil::localizedName(meal.descript, meal.descriptEn),
        toMap(QVariant::fromValue(cost)));
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        breakFastUsed(cost, requestDone, requestFailed);
    };
    const auto sendOnce = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        createRecordOnce(pending, sendRequest, fetchSimilarMealUses, requestDone, requestFailed);
    };
    sendMealRequestWithRetry(sendOnce, used, failed);
}

void countPortionsWithLostReply(const QList<PackageBfDetail> &meals, const Callback<int> &eaten,
                                const Callback<Fault> &failed, int sum)
{
    if (meals.isEmpty())
        return eaten(sum);
    // Counts the portions of the first meal. Then the function calls itself for the others.
    const auto remainingMeals = meals.mid(1);
    const auto sent = PendingRequest::find(mealRequestSubject(meals.first()));
    if (!sent || sent->isDone)
        return countPortionsWithLostReply(remainingMeals, eaten, failed, sum);
    const auto addPortions = [=](const QVariantList &uses) {
        int newSum = sum;
        const bool wasProcessedByServer = !sent->filterRowsCreatedSinceSending(uses).isEmpty();
        if (wasProcessedByServer) {
            sent->deleteFromStore();
            newSum += value(sent->what, "quantity").toInt();
        }
        countPortionsWithLostReply(remainingMeals, eaten, failed, newSum);
    };
    fetchSimilarMealUses(*sent, {UserManager::sessionContext(), addPortions}, failed);
}

void chargeMealToRoom(const QString &rmno, const PosBfStation &station, const Callback<> &posted,
                      const Callback<Fault> &failed)
{
    const auto pending = makePendingMealRequest(
        "breakfast on " + rmno, rmno + u' ' + LanguageUtil::localizedName(station.taDescript, station.taDescriptEn),
        QVariantMap{{"rmno", rmno}, {"taCode", station.taCode}});
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        savePosAccntToMaster(DateUtils::bizDate, DateUtils::localTime(), rmno, station.taCode, station.packageCat,
                             requestDone, requestFailed);
    };
    const auto sendOnce = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        createRecordOnce(pending, sendRequest, fetchBreakfastsChargedToRoom, requestDone, requestFailed);
    };
    sendMealRequestWithRetry(sendOnce, posted, failed);
}

void payMealWithPoints(const QString &rmno, const QString &cardNo, Num points, const Callback<> &paid,
                       const Callback<Fault> &failed)
{
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        packagePointExchange(cardNo, points, rmno, {}, requestDone, requestFailed);
    };
    const auto payFromCard = [=](const std::optional<CardInfoDto> &card) {
        if (!card)
            return sendRequest(paid, failed); // let the server return the error text
        const CardBalanceChangeRequest request{
            .subject = "breakfast " + rmno + ' ' + cardNo, // other pending changes of the card don't block it
            .description = Language::text("card_points_of", points, cardNo),
            .formOpenedAt = createUniqueTimestamp(),
            .resultingEntryQuery = CardEntryQuery::forPointsChange(card->cardBase, -Money(points.toDouble())),
            .send = sendRequest};
        sendMealRequestWithRetry(request, paid, failed);
    };
    CardFacadeService::findCardInfoDtoByCardNo(cardNo, {UserManager::sessionContext(), payFromCard}, failed);
}
