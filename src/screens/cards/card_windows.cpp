#include "screens/cards/card_windows.h"

#include "app/records/selected_row_actions.h"
#include "app/rights.h"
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
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

// Returns the lowest payment for an account of this type.
Money minimumNewAccountPayment(const QVariant &type)
{
    return value(type, "times_allow").toDouble() * value(type, "charge_pt").toDouble();
}

CardBalanceChangeRequest makeInitialAccountTopUpRequest(const ShownCard &view, const CardAccountMaster &account,
                                                        const QVariant &type, const QVariantMap &formValues,
                                                        const QDateTime &startedAt)
{
    const auto amountText = minimumNewAccountPayment(type).toString(), code = formValues["code"].toString(),
               remark = formValues["remark"].toString();
    const auto cardId = account.cardId.toString(), accountId = account.id.toString();
    const auto sendFirstPayment = [=, countsUses = account.countsUses()](const Callback<> &done,
                                                                         const Callback<Fault> &failed) {
        const auto showRemainingUses = [done](Num remaining) {
            done();
            showToast(Language::text("card_pay_times", remaining));
        };
        if (countsUses)
            CardFacadeService::saveAccountPayTimes(cardId, accountId, amountText, code, "", "", "", remark,
                                                   {UserManager::sessionContext(), showRemainingUses}, failed);
        else
            CardFacadeService::saveAccountPay(cardId, accountId, amountText, code, "", "", "", "", remark, done,
                                              failed);
    };
    auto change = view.makeBalanceChangeRequest("card_top_up_of", amountText, startedAt, formValues);
    change.resultingEntryQuery = CardEntryQuery::forAccount(account);
    change.send = sendFirstPayment;
    return change;
}

QString frozenAmountsCondition(const CardAccountMaster &account)
{
    return bindSqlValues(u" tag = 'R' and accnt = ? ", {account.id.toString()});
}

// If the user doesn't have the right to release this frozen amount, returns the key of the error text. Otherwise,
// returns null.
const char *frozenAmountReleaseError(const QVariant &frozenAmount)
{
    if (value(frozenAmount, "create_user").toString() == UserManager::getUserCode())
        return nullptr;
    const bool isFrozenHere = value(frozenAmount, "hotel_id").toDouble() == UserManager::getHotelId().toDouble();
    if (UserManager::hasRights(isFrozenHere ? "member!unfreezeThisHotel" : "member!unfreezeOtherHotel"))
        return nullptr;
    return isFrozenHere ? "card_auth_cur" : "card_auth_other";
}

// Checks that the guest is the card's holder, if the hotel requires this.
void verifyHolderIfRequired(const ShownCard &view, Money amount, const Callback<> &passed)
{
    if (!MemberCardRules::requiresPasswordOrPaymentCode(
            view.card, SysOptionUtil::getSysOptionByCatalogItem("member", "read_card_control"),
            isOptionOn("member", "password_empty")))
        return passed();
    const auto promptHolderSecret = [=](const std::optional<MemberWithCardDto> &member) {
        if (!member) {
            TheAlert::show(Language::text("card_unavailable"));
            return;
        }
        if (isOptionOn("member", "use_pay_code_validate"))
            EditVerifyCardPayCodeWnd::open(*member, amount, passed);
        else
            CheckCardPwdWnd::open(*member, amount, passed);
    };
    CardFacadeService::findPersonWithCardByCardNo(view.card.cardBase.cardNo, CardFacadeService::alwaysF,
                                                  {UserManager::sessionContext(), promptHolderSecret});
}

void openAmountFreezeForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *amount = new NumericTextinput;
    const auto sendFreeze = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                     const CompletionHandler &frozen) {
        const auto amountText = Money(amount->value()).toString(), account = view.selectedAccount.id.toString();
        auto change = view.makeBalanceChangeRequest("card_freeze_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = {
            "ListCardAccountFreeze_f", frozenAmountsCondition(view.selectedAccount), {{"amount", amount->value()}}};
        change.send = [=, number = view.card.cardBase.cardNo](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::saveAccountFreeze("", "", number, account, amountText, formValues["billNo"].toString(),
                                                 formValues["until"].toDateTime(), formValues["remark"].toString(),
                                                 done, failed);
        };
        verifyHolderIfRequired(view, amount->value(), {amount, [=] { change(frozen, frozen); }});
    };
    (new FormDialog(
         "freeze", QVariantMap{{"until", DateUtils::addDays(DateUtils::bizDate, 30)}},
         {view.createCardDescriptionField(),
          {"amount", "money_colon", amount,
           FieldRules{.check = required("card_entry_amount", [amount] { return amount->value() > 0; })}},
          {"until", "valid_date_gridColumn", new DateField, FieldRules{.check = required("card_entry_valiDate")}},
          {"billNo", "ta_no_gridColumn", new QLineEdit},
          {"remark", "remark", new QLineEdit}},
         sendFreeze))
        ->open(done);
}

} // namespace

void openNewCardAccountForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *accountTypeInput =
        new SuggestDataInput(CodeListDefinition{}, createServerListSource("list_card_account_type_f"));
    auto *accountNameInput = new QLineEdit;
    auto *firstPaymentLabel = new QLabel;
    auto *paymentCodeInput = createTopUpPaymentMethodField();
    const auto validateAccountType = [accountTypeInput](const QVariant &selectedCode) {
        const auto selectedType = accountTypeInput->selectedItem();
        if (selectedCode.toString().isEmpty())
            return "card_type_missing";
        if (value(selectedType, "tag") == CardAccountTag::TREAT)
            return "card_treat_new";
        return minimumNewAccountPayment(selectedType) == Money(0) ? "mem_entry_amont_not_allow" : "";
    };
    // The account is created before the payment. If only the payment fails, a retry uses this account instead of
    // creating another one.
    const auto createdAccount = std::make_shared<std::optional<CardAccountMaster>>();
    const auto sendNewAccount = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                         const CompletionHandler &opened) {
        const auto sendFirstPayment = [=, selectedType =
                                              accountTypeInput->selectedItem()](const CardAccountMaster &account) {
            *createdAccount = account;
            setLocked(accountTypeInput, "created");
            setLocked(accountNameInput, "created");
            makeInitialAccountTopUpRequest(view, account, selectedType, formValues, startedAt)(opened, opened);
        };
        if (*createdAccount)
            return sendFirstPayment(**createdAccount);
        createCardAccount(view.card.cardBase, formValues["type"].toString(), formValues["name"].toString(),
                          formValues["remark"].toString(), startedAt, {accountTypeInput, sendFirstPayment}, opened);
    };
    auto *dialog = new FormDialog(
        "card_new_accnt", QVariantMap(),
        {{{}, "card_no", new QLabel(view.card.cardBase.cardNo + "  " + view.card.cardBase.cardName)},
         {"type", "card_accnt_type", accountTypeInput,
          FieldRules{.check = validateAccountType, .unknownCodeError = "card_type_missing"}},
         {"name", "card_accnt_name", accountNameInput, FieldRules{.check = required("card_entry_accnt_name")}},
         {"", "money_colon", firstPaymentLabel},
         {"code", "payment_colon", paymentCodeInput, createTopUpPaymentMethodRules()},
         {"remark", "remark", new QLineEdit}},
        sendNewAccount);
    QObject::connect(accountTypeInput, &SuggestDataInput::selectedItemChanged, dialog, [=] {
        const auto selectedType = accountTypeInput->selectedItem();
        dialog->fields->set("name", localizedValue(selectedType, "descript|descriptEn"));
        firstPaymentLabel->setText(selectedType.isValid() ? minimumNewAccountPayment(selectedType).toString()
                                                          : QString());
    });
    dialog->open(done);
}

void openListWindowForCard(const char *title, const ShownCard &view, ListView *list,
                           const QList<Action<QVariant>> &actions, const CompletionHandler &done)
{
    auto *window = new AbstractWnd(title);
    const Action<QVariant> closeAction{
        .caption = "close_label", .icon = "close", .execute = [window] { window->close(); }};
    auto *listActions = new SelectedRowActions<>(list, actions + QList{closeAction});
    QObject::connect(listActions, &ActionList::actionFinished, window, [done] { done(); }); // not emitted after Esc
    Column{new QLabel(view.cardDescription()), list, new ActionBar(listActions)}.attachTo(window->content());
    window->open();
}

void openFrozenAmountsWindow(const ShownCard &view, const CompletionHandler &done)
{
    auto *list = new ListView({.source = {"ListCardAccountFreeze_f", frozenAmountsCondition(view.selectedAccount)},
                               .columns = {createAmountColumn("amount", "amount", 90),
                                           {"expiry_date", "valid_date_gridColumn", 95},
                                           {"bill_no", "ta_no_gridColumn", 100},
                                           {"remark", "remark", 130},
                                           {"create_user", "user", 70}},
                               .loadsWhenOpened = true});
    list->setMinimumSize(Theme::size(540), Theme::size(240));
    openListWindowForCard(
        "freeze_gridColumn", view, list,
        {{.caption = "freeze",
          .icon = "lock",
          .execute = [view](const CompletionHandler &frozen) { openAmountFreezeForm(view, frozen); }},
         {.caption = "card_unfreeze_label",
          .icon = "unlock",
          .isEnabled = &QVariant::isValid,
          .refusalReason =
              [](const QVariant &row) {
                  const auto *refusalText = frozenAmountReleaseError(row);
                  return refusalText ? Language::text(refusalText) : QString();
              },
          .execute =
              [number = view.card.cardBase.cardNo](const QVariant &row, const CompletionHandler &released) {
                  CardFacadeService::saveAccountUnfreeze(value(row, "id"), number, value(row, "amount"), "0", released);
              },
          .successMessage = "card_account_unfreeze"}},
        done);
}
