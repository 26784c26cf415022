#include "screens/cards/card_windows.h"

#include "app/records/list_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/member/card_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "screens/cards/card_forms.h"
#include "screens/cards/card_holder_check.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/panels/dialog.h"
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

// Returns the lowest payment for an account of this type.
Money minimumPayment(const QVariant &type)
{
    return value(type, "times_allow").toDouble() * value(type, "charge_pt").toDouble();
}

CardChange makeFirstPayment(const CardView &view, const CardAccountMaster &account, const QVariant &type,
                            const QVariantMap &typed, const QDateTime &startedAt)
{
    const auto sum = minimumPayment(type).toString(), code = typed["code"].toString(),
               remark = typed["remark"].toString();
    const auto card = account.cardId.toString(), id = account.id.toString();
    const auto send = [=, counts = account.countsUses()](const Callback<> &done, const Callback<Fault> &failed) {
        if (counts)
            CardFacadeService::saveAccountPayTimes(
                card, id, sum, code, "", "", "", remark,
                {UserManager::sessionContext(),
                 [done](Num left) {
                     done();
                     showToast(LanguageUtil::getMessage(Language::text("card_pay_times"), left.toString()));
                 }},
                failed);
        else
            CardFacadeService::saveAccountPay(card, id, sum, code, "", "", "", "", remark, done, failed);
    };
    auto change = view.makeChange("card_top_up_of", sum, startedAt, typed);
    change.entryQuery = CardEntryQuery::forAccount(account);
    change.send = send;
    return change;
}

const char *missingPermission(const QVariant &frozen)
{
    if (value(frozen, "create_user").toString() == UserManager::getUserCode())
        return nullptr;
    const bool isHere = value(frozen, "hotel_id").toDouble() == UserManager::getHotelId().toDouble();
    if (UserManager::checkAuth(isHere ? "member!unfreezeThisHotel" : "member!unfreezeOtherHotel") == "1")
        return nullptr;
    return isHere ? "card_auth_cur" : "card_auth_other";
}

// If the hotel requires that, verifies the holder of the card.
void verifyHolder(const CardView &view, Money amount, const Callback<> &passed)
{
    if (!MemberCardRules::requiresHolderVerification(
            view.card, SysOptionUtil::getSysOptionByCatalogItem("member", "read_card_control"),
            isOptionOn("member", "password_empty")))
        return passed();
    const auto ask = [=](const std::optional<MemberWithCardDto> &member) {
        if (member)
            (isOptionOn("member", "use_pay_code_validate") ? EditVerifyCardPayCodeWnd::open
                                                           : CheckCardPwdWnd::open)(*member, amount, passed);
    };
    CardFacadeService::findPersonWithCardByCardNo(view.card.cardBase.cardNo, "F", {UserManager::sessionContext(), ask});
}

void freeze(const CardView &view, const CompletionHandler &done)
{
    auto *amount = new NumericTextinput;
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &typed, const CompletionHandler &frozen) {
        const auto sum = Money(amount->value()).toString(), account = view.account.id.toString();
        auto change = view.makeChange("card_freeze_of", sum, startedAt, typed);
        change.entryQuery = {"ListCardAccountFreeze_f",
                             bindSqlValues(u" tag = 'R' and accnt = ? ", {account}),
                             {{"amount", amount->value()}}};
        change.send = [=, number = view.card.cardBase.cardNo](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::saveAccountFreeze("", "", number, account, sum, typed["billNo"].toString(),
                                                 typed["until"].toDateTime(), typed["remark"].toString(), done, failed);
        };
        verifyHolder(view, amount->value(), {amount, [=] { change(frozen, frozen); }});
    };
    (new FormDialog(
         "freeze", QVariantMap{{"until", DateUtils::addDays(DateUtils::bizDate, 30)}},
         {view.cardField(),
          {"amount", "money_colon", amount,
           FieldRules{.check = required("card_entry_amount", [amount] { return amount->value() > 0; })}},
          {"until", "valid_date_gridColumn", new DateField, FieldRules{.check = required("card_entry_valiDate")}},
          {"billNo", "ta_no_gridColumn", new QLineEdit},
          {"remark", "remark", new QLineEdit}},
         send))
        ->open(done);
}

} // namespace

void openAccount(const CardView &view, const CompletionHandler &done)
{
    auto *type = new SuggestDataInput(CodeList{}, serverList("list_card_account_type_f"));
    auto *name = new QLineEdit;
    auto *amount = new QLabel;
    auto *code = cardPaymentField();
    const auto isSold = [type](const QVariant &typed) {
        return typed.toString().isEmpty()                         ? QStringLiteral("card_type_missing")
               : value(type->selectedItem(), "tag") == "TREAT"    ? QStringLiteral("card_treat_new")
               : minimumPayment(type->selectedItem()) == Money(0) ? QStringLiteral("mem_entry_amont_not_allow")
                                                                  : QString();
    };
    // The account is created before the payment. If only the payment fails, a retry uses this account instead of
    // creating another one.
    const auto made = std::make_shared<std::optional<CardAccountMaster>>();
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &typed, const CompletionHandler &opened) {
        const auto pay = [=, chosen = type->selectedItem()](const CardAccountMaster &account) {
            *made = account;
            setLocked(type, "made");
            setLocked(name, "made");
            makeFirstPayment(view, account, chosen, typed, startedAt)(opened, opened);
        };
        if (*made)
            return pay(**made);
        openCardAccount(view.card.cardBase, typed["type"].toString(), typed["name"].toString(),
                        typed["remark"].toString(), startedAt, {type, pay}, opened);
    };
    auto *dialog = new FormDialog(
        "card_new_accnt", QVariantMap(),
        {{{}, "card_no", new QLabel(view.card.cardBase.cardNo + "  " + view.card.cardBase.cardName)},
         {"type", "card_accnt_type", type, FieldRules{.check = isSold, .unknownCodeError = "card_type_missing"}},
         {"name", "card_accnt_name", name, FieldRules{.check = required("card_entry_accnt_name")}},
         {"", "money_colon", amount},
         {"code", "payment_colon", code, cardPaymentRules()},
         {"remark", "remark", new QLineEdit}},
        send);
    QObject::connect(type, &SuggestDataInput::selectedItemChanged, dialog, [=] {
        const auto chosen = type->selectedItem();
        dialog->fields->set("name", localizedValue(chosen, "descript|descriptEn"));
        amount->setText(chosen.isValid() ? minimumPayment(chosen).toString() : QString());
    });
    dialog->open(done);
}

void openCardList(const char *title, const CardView &view, ListView *list, const QList<Action<QVariant>> &actions,
                  const CompletionHandler &done)
{
    auto *window = new AbstractWnd(title);
    const Action<QVariant> close{.caption = "close_label",
                                 .icon = "close",
                                 .call = [window](const QVariant &, const CompletionHandler &) { window->close(); }};
    auto *all = new ListActions<>(list, actions + QList{close});
    QObject::connect(all, &ActionList::done, window, [done] { done(); }); // not if the window is closed with Esc
    Column{new QLabel(view.displayName()), list, new ActionBar(all)}.attachTo(window->content());
    window->open();
}

void showFrozenAmounts(const CardView &view, const CompletionHandler &done)
{
    const auto condition = bindSqlValues(u" tag = 'R' and accnt = ? ", {view.account.id.toString()});
    auto *list = new ListView({.source = {"ListCardAccountFreeze_f", condition},
                               .columns = {amountColumn("amount", "amount", 90),
                                           {"expiry_date", "valid_date_gridColumn", 95, GridColumn::Text, dayFormat},
                                           {"bill_no", "ta_no_gridColumn", 100},
                                           {"remark", "remark", 130},
                                           {"create_user", "user", 70}},
                               .loadsWhenOpened = true});
    list->setMinimumSize(Theme::size(540), Theme::size(240));
    openCardList("freeze_gridColumn", view, list,
                 {{.caption = "freeze",
                   .icon = "lock",
                   .call = [view](const QVariant &, const CompletionHandler &frozen) { freeze(view, frozen); }},
                  {.caption = "card_unfreeze_label",
                   .icon = "unlock",
                   .isEnabled = &QVariant::isValid,
                   .refusalReason =
                       [](const QVariant &row) {
                           const auto *why = missingPermission(row);
                           return why ? Language::text(why) : QString();
                       },
                   .call =
                       [number = view.card.cardBase.cardNo](const QVariant &row, const CompletionHandler &released) {
                           CardFacadeService::saveAccountUnfreeze(value(row, "id"), number, value(row, "amount"), "0",
                                                                  released);
                       },
                   .successMessage = "card_account_unfreeze"}},
                 done);
}
