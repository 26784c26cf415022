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

// Calls `handleUnknownResult` if the server may have saved the input although an error occurred.
void openDialogWithCancelCallback(FormDialog *dialog, const Callback<> &cancelled,
                                  const Callback<> &handleUnknownResult = {})
{
    QObject::connect(dialog, &FormDialog::cancelled, UserManager::sessionContext(), [cancelled] { cancelled(); });
    const CompletionHandler done(
        UserManager::sessionContext(), [] {}, [handleUnknownResult](const Fault &) { handleUnknownResult(); });
    dialog->open(done);
}

} // namespace

void openMealStationSettings(const PosBfStation &station, const Callback<PosBfStation> &saved,
                             const Callback<> &cancelled)
{
    auto *chargeCodeInput =
        new SuggestDataInput(transactionCodeListDefinition, [] { return LocalDBUtil::getCodeTransactionCharge(); });
    auto *session = UserManager::sessionContext();
    const auto returnStation = [=](const std::optional<PosBfStation> &savedStation) {
        if (savedStation && !savedStation->taCode.isEmpty())
            saved(*savedStation);
        else
            cancelled();
    };
    const auto refetchSavedStation = [=] { PosInterfaceQuellanFacadeService::bfStationget({session, returnStation}); };
    openDialogWithCancelCallback(
        new FormDialog(
            "vuz_change_operatingpoint", station,
            {{"taCode", "article_fee_code", chargeCodeInput,
              FieldRules{.check = required("fixed_charge_code_missing"), .unknownCodeError = "catalogue_not_valid"}},
             {"packageCat", "meal_category", new QLineEdit},
             {"descript", "descript", new QLineEdit},
             {"isSound", "meal_sound",
              new ChoiceBox({{"", "meal_sound_none"}, {"1", "meal_sound_file"}, {"2", "meal_sound_room"}})}},
            [=](PosBfStation newStation, const CompletionHandler &done) {
                const auto code = chargeCodeInput->selectedItem<CodeTransaction>();
                newStation.taDescript = code.descript;
                newStation.taDescriptEn = code.descriptEn;
                newStation.mac = UserManager::getWorkStationMac();
                PosInterfaceQuellanFacadeService::bfStationSave(newStation,
                                                                {session,
                                                                 [=](const std::optional<PosBfStation> &savedStation) {
                                                                     done();
                                                                     saved(savedStation.value_or(newStation));
                                                                 }},
                                                                done.failureCallback());
            }),
        cancelled, {session, refetchSavedStation});
}

void promptPortions(const MealCheck &check, const Callback<QList<MealPortionsToConsume>> &consume,
                    const Callback<> &cancelled)
{
    QList<FormField> fields;
    QVariantMap initialPortions;
    QList<PackageBfDetail> availableMeals;
    for (const auto &meal : check.meals) {
        if (!(meal.remainingPortions() > 0))
            continue;
        const auto fieldName = QByteArray::number(availableMeals.size());
        auto *caption = new QLabel(LanguageUtil::localizedName(meal.descript, meal.descriptEn) + u' ' + meal.name);
        fields << FormField{fieldName, nullptr, new CusNumericStepper(0, int(meal.remainingPortions())),
                            FieldRules{.captionWidget = caption}};
        initialPortions[fieldName] = availableMeals.isEmpty() ? 1 : 0;
        availableMeals << meal;
    }
    openDialogWithCancelCallback(
        new FormDialog("meal_choose", initialPortions, fields,
                       [availableMeals, consume](const QVariantMap &typed, const CompletionHandler &done) {
                           QList<MealPortionsToConsume> consumedPortions;
                           for (int i = 0; i < availableMeals.size(); ++i)
                               if (const int count = typed[QString::number(i)].toInt(); count > 0)
                                   consumedPortions << MealPortionsToConsume{availableMeals[i], count};
                           done();
                           consume(consumedPortions);
                       }),
        cancelled);
}

void promptMealPayment(const QString &rmno, const QStringList &cards, bool offersRoom, const Callback<MealPayment> &pay,
                       const Callback<> &cancelled)
{
    auto *points = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    const auto validateCard = [cards](const QVariant &card) {
        return cards.contains(card.toString().trimmed()) ? QString() : QStringLiteral("points_own_card");
    };
    const auto sendPayment = [=](const QVariantMap &typed, const CompletionHandler &done) {
        const MealPayment payment{typed["card"].toString().trimmed(), points->value()};
        const auto confirmPayment = [=] {
            done();
            pay(payment);
        };
        const auto verifyMember = [=](const std::optional<MemberWithCardDto> &member) {
            if (!member || member->cardInfoDto.cardBase.points() < Money(payment.points.toDouble())) {
                rejectField(points, "card_point_not_enough");
                return;
            }
            verifyCardHolder(*member, PaymentKind::Points, {}, {points, confirmPayment});
        };
        CardFacadeService::findPersonWithCardByCardNo(payment.cardNo, "F", {points, verifyMember},
                                                      done.failureCallback());
    };
    auto *dialog = new FormDialog(
        "meal_points", QVariantMap{{"rmno", rmno}, {"card", cards.value(0)}, {"points", 0.0}},
        {{"rmno", "room_no", new QLabel},
         {"points", "edit_resumelost_card_point", points,
          FieldRules{.check = required("mem_point_entry_amount", [points] { return points->value() > 0; })}},
         {"card", "card_no", new MemberCardNumberInput, FieldRules{.check = validateCard}}},
        sendPayment);
    if (offersRoom)
        dialog->addCloseLink("meal_on_room", [pay] { pay({.cardNo = {}, .points = {}, .chargesRoom = true}); });
    openDialogWithCancelCallback(dialog, cancelled);
}
