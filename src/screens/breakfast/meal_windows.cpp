#include "screens/breakfast/meal_windows.h"

#include "hotel/housekeeping/breakfast_service.h"
#include "hotel/member/member_service.h"
#include "hotel/staff/session.h"
#include "local/codes/transaction_codes.h"
#include "local/language_util.h"
#include "screens/cards/card_holder_check.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/form_dialog.h"

namespace {

// If the user closes the dialog, calls `cancelled`. If a request of the dialog has failed before, first calls
// `closedAfterFailure`, because the server may have executed this request nevertheless.
void openDialogWithCancelCallback(FormDialog *dialog, const Callback<> &cancelled,
                                  const Callback<> &closedAfterFailure = {})
{
    auto *session = UserManager::sessionContext();
    QObject::connect(dialog, &FormDialog::cancelled, session, [cancelled] { cancelled(); });
    const auto ignoreSuccess = [] {}; // the functions of the dialogs handle the result themselves
    const CompletionHandler done(session, ignoreSuccess, [closedAfterFailure](const Fault &) { closedAfterFailure(); });
    dialog->open(done);
}

// For the case that the reply to a save was lost: reports the settings that the server has stored. If there are none,
// `cancelled` is called a second time, which does no harm.
void reportStoredStation(const Callback<PosBfStation> &saved, const Callback<> &cancelled)
{
    const auto reportSavedOrCancelled = [=](const std::optional<PosBfStation> &storedStation) {
        const bool isStored = storedStation && !storedStation->taCode.isEmpty();
        if (isStored)
            saved(*storedStation);
        else
            cancelled();
    };
    // Despite its name, this service also handles breakfasts.
    PosInterfaceQuellanFacadeService::bfStationget({UserManager::sessionContext(), reportSavedOrCancelled});
}

void checkPointsAndHolder(const std::optional<MemberWithCardDto> &member, NumericTextinput *pointsInput,
                          Money requiredPoints, const Callback<> &passed)
{
    const bool hasEnoughPoints = member && member->cardInfoDto.cardBase.points() >= requiredPoints;
    if (!hasEnoughPoints) {
        rejectField(pointsInput, "card_point_not_enough");
        return;
    }
    const Money noShownAmount;
    verifyCardHolder(*member, PaymentKind::Points, noShownAmount, passed);
}

// Calls `passed` if the card has enough points and the guest is its holder.
void fetchAndCheckMember(const MealPayment &payment, NumericTextinput *pointsInput, const Callback<> &passed,
                         const Callback<Fault> &failed)
{
    const auto checkMember = [=](const std::optional<MemberWithCardDto> &member) {
        checkPointsAndHolder(member, pointsInput, payment.points.toDouble(), passed);
    };
    CardFacadeService::fetchCardAndHolder(payment.cardNo, {pointsInput, checkMember}, failed);
}

} // namespace

void openMealStationSettings(const PosBfStation &station, const Callback<PosBfStation> &saved,
                             const Callback<> &cancelled)
{
    auto *session = UserManager::sessionContext();
    auto *chargeCodeInput =
        new SuggestDataInput(transactionCodeListDefinition, [] { return LocalDBUtil::getCodeTransactionCharge(); });
    const auto saveStation = [=](PosBfStation newStation, const CompletionHandler &done) {
        const auto code = chargeCodeInput->selectedItem<CodeTransaction>();
        newStation.taDescript = code.descript;
        newStation.taDescriptEn = code.descriptEn;
        newStation.mac = UserManager::getWorkStationMac(); // identifies this workstation
        const auto closeAndReportSaved = [=](const std::optional<PosBfStation> &savedStation) {
            done();
            saved(savedStation.value_or(newStation));
        };
        PosInterfaceQuellanFacadeService::bfStationSave(newStation, {session, closeAndReportSaved},
                                                        done.failureCallback());
    };
    auto *dialog = new FormDialog(
        "vuz_change_operatingpoint" /* "Breakfast station" */, station,
        {{"taCode", "article_fee_code", chargeCodeInput,
          FieldRules{.check = required("fixed_charge_code_missing"), .unknownCodeError = "catalogue_not_valid"}},
         {"packageCat", "meal_category", new QLineEdit},
         {"descript", "descript", new QLineEdit},
         {"isSound", "meal_sound", // how the result of a check is announced
          new ChoiceBox({{PosBfStation::NoSound, "meal_sound_none"},
                         {PosBfStation::SoundFiles, "meal_sound_file"}, // one sound for yes, and one for no
                         {PosBfStation::RoomNumber, "meal_sound_room"}})}},
        saveStation);
    openDialogWithCancelCallback(dialog, cancelled, {session, [=] { reportStoredStation(saved, cancelled); }});
}

void promptPortions(const MealCheck &check, const Callback<QList<MealPortionsToConsume>> &consume,
                    const Callback<> &cancelled)
{
    QList<PackageBfDetail> availableMeals;
    QList<FormField> fields;     // the number of portions for each available meal; their names are "0", "1" …
    QVariantMap initialPortions; // one portion of the first meal
    for (const auto &meal : check.meals) {
        const bool hasPortions = meal.remainingPortions() > 0;
        if (!hasPortions)
            continue;
        const auto fieldName = QByteArray::number(availableMeals.size());
        auto *caption = new QLabel(LanguageUtil::localizedName(meal.descript, meal.descriptEn) + u' ' + meal.name);
        fields << FormField{fieldName, noCaption, new CusNumericStepper(0, int(meal.remainingPortions())),
                            FieldRules{.captionWidget = caption}};
        initialPortions[fieldName] = availableMeals.isEmpty() ? 1 : 0;
        availableMeals << meal;
    }
    const auto consumeEnteredPortions = [availableMeals, consume](const QVariantMap &enteredPortions,
                                                                  const CompletionHandler &done) {
        QList<MealPortionsToConsume> mealsToConsume;
        for (int i = 0; i < availableMeals.size(); ++i) {
            const int portions = enteredPortions[QString::number(i)].toInt();
            if (portions > 0)
                mealsToConsume << MealPortionsToConsume{availableMeals[i], portions};
        }
        done();
        consume(mealsToConsume);
    };
    openDialogWithCancelCallback(new FormDialog("meal_choose", initialPortions, fields, consumeEnteredPortions),
                                 cancelled);
}

void promptMealPayment(const QString &rmno, const QStringList &cards, bool offersRoom, const Callback<MealPayment> &pay,
                       const Callback<> &cancelled)
{
    constexpr int noDecimals = 0;
    auto *points = new NumericTextinput({.floatFigure = noDecimals, .isMoney = false});
    const auto validateCard = [cards](const QVariant &card) {
        return cards.contains(card.toString().trimmed()) ? QString() : QStringLiteral("points_own_card");
    };
    const auto checkCardAndPay = [=](const QVariantMap &typed, const CompletionHandler &done) {
        const MealPayment payment{.cardNo = typed["card"].toString().trimmed(), .points = points->value()};
        const auto closeAndPay = [=] {
            done();
            pay(payment);
        };
        fetchAndCheckMember(payment, points, {points, closeAndPay}, done.failureCallback());
    };
    auto *dialog = new FormDialog(
        "meal_points", QVariantMap{{"rmno", rmno}, {"card", cards.value(0)}, {"points", 0.0}},
        {{"rmno", "room_no", new QLabel},
         // The user decides how many points the breakfast costs.
         {"points", "edit_resumelost_card_point" /* "Points" */, points,
          FieldRules{.check = errorUnless("mem_point_entry_amount", [points] { return points->value() > 0; })}},
         {"card", "card_no", new MemberCardNumberInput, FieldRules{.check = validateCard}}},
        checkCardAndPay);
    const auto closeAndChargeRoom = [pay] { pay({.chargesRoom = true}); };
    if (offersRoom)
        dialog->addCloseLink("meal_on_room", closeAndChargeRoom);
    openDialogWithCancelCallback(dialog, cancelled);
}
