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

// `checkStored` runs if the outcome of saving is unknown.
void openDialog(FormDialog *dialog, const Callback<> &cancelled, const Callback<> &checkStored = {})
{
    QObject::connect(dialog, &FormDialog::cancelled, UserManager::sessionContext(), [cancelled] { cancelled(); });
    const CompletionHandler done(
        UserManager::sessionContext(), [] {}, [checkStored](const Fault &) { checkStored(); });
    dialog->open(done);
}

} // namespace

void editStation(const PosBfStation &station, const Callback<PosBfStation> &saved, const Callback<> &cancelled)
{
    auto *charge = new SuggestDataInput(SuggestCodeDescript, [] { return LocalDBUtil::getCodeTransactionCharge(); });
    auto *login = UserManager::sessionContext();
    const auto take = [=](const std::optional<PosBfStation> &stored) {
        stored && !stored->taCode.isEmpty() ? saved(*stored) : cancelled();
    };
    const auto checkStored = [=] { PosInterfaceQuellanFacadeService::bfStationget({login, take}); };
    openDialog(
        new FormDialog(
            "vuz_change_operatingpoint", station,
            {{"taCode", "article_fee_code", charge,
              FieldRules{.check = required("fixed_charge_code_missing"), .unknownCodeError = "catalogue_not_valid"}},
             {"packageCat", "meal_category", new QLineEdit},
             {"descript", "descript", new QLineEdit},
             {"isSound", "meal_sound",
              new ChoiceBox({{"", "meal_sound_none"}, {"1", "meal_sound_file"}, {"2", "meal_sound_room"}})}},
            [=](PosBfStation typed, const CompletionHandler &done) {
                const auto code = charge->selectedItem<CodeTransaction>();
                typed.taDescript = code.descript;
                typed.taDescriptEn = code.descriptEn;
                typed.mac = UserManager::getWorkStationMac();
                PosInterfaceQuellanFacadeService::bfStationSave(typed,
                                                                {login,
                                                                 [=](const std::optional<PosBfStation> &stored) {
                                                                     done();
                                                                     saved(stored.value_or(typed));
                                                                 }},
                                                                done.failed());
            }),
        cancelled, {login, checkStored});
}

void choosePortions(const MealCheck &check, const Callback<QList<MealPortions>> &chosen, const Callback<> &cancelled)
{
    QList<FormField> fields;
    QVariantMap portions;
    QList<PackageBfDetail> open;
    for (const auto &meal : check.meals) {
        if (!(meal.remainingPortions() > 0))
            continue;
        const auto name = QByteArray::number(open.size());
        auto *caption = new QLabel(LanguageUtil::localizedName(meal.descript, meal.descriptEn) + u' ' + meal.name);
        fields << FormField{name, nullptr, new CusNumericStepper(0, int(meal.remainingPortions())),
                            FieldRules{.header = caption}};
        portions[name] = open.isEmpty() ? 1 : 0;
        open << meal;
    }
    openDialog(new FormDialog("meal_choose", portions, fields,
                              [open, chosen](const QVariantMap &typed, const CompletionHandler &done) {
                                  QList<MealPortions> eaten;
                                  for (int i = 0; i < open.size(); ++i)
                                      if (const int count = typed[QString::number(i)].toInt(); count > 0)
                                          eaten << MealPortions{open[i], count};
                                  done();
                                  chosen(eaten);
                              }),
               cancelled);
}

void promptPointPayment(const QString &rmno, const QStringList &cards, bool offersRoom,
                        const Callback<PointPayment> &chosen, const Callback<> &cancelled)
{
    auto *points = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    const auto isOwn = [cards](const QVariant &card) {
        return cards.contains(card.toString().trimmed()) ? QString() : QStringLiteral("points_own_card");
    };
    const auto take = [=](const QVariantMap &typed, const CompletionHandler &done) {
        const PointPayment payment{typed["card"].toString().trimmed(), points->value()};
        const auto agreed = [=] {
            done();
            chosen(payment);
        };
        const auto ask = [=](const std::optional<MemberWithCardDto> &member) {
            if (!member || member->cardInfoDto.cardBase.points() < Money(payment.points.toDouble()))
                return void(rejectField(points, "card_point_not_enough"));
            verifyCardHolder(*member, PaymentKind::Points, {}, {points, agreed});
        };
        CardFacadeService::findPersonWithCardByCardNo(payment.cardNo, "F", {points, ask}, done.failed());
    };
    auto *dialog = new FormDialog(
        "meal_points", QVariantMap{{"rmno", rmno}, {"card", cards.value(0)}, {"points", 0.0}},
        {{"rmno", "room_no", new QLabel},
         {"points", "edit_resumelost_card_point", points,
          FieldRules{.check = required("mem_point_entry_amount", [points] { return points->value() > 0; })}},
         {"card", "card_no", new CardNumberInput, FieldRules{.check = isOwn}}},
        take);
    if (offersRoom)
        dialog->addLink("meal_on_room", [chosen] { chosen({.cardNo = {}, .points = {}, .chargesRoom = true}); });
    openDialog(dialog, cancelled);
}
