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

// Returns the amount that a guest has to pay when an account of this type is opened. It is set by the type, not by the
// user.
Money openingAmount(const QVariant &accountType)
{
    const double uses = value(accountType, "times_allow").toDouble(),
                 pricePerUse = value(accountType, "charge_pt").toDouble();
    return uses * pricePerUse;
}

void sendFirstPayment(const ShownCard &shownCard, const CardAccountMaster &account, const CardFormInput &input,
                      const CompletionHandler &paid)
{
    const auto amountText = Money(input.amount).toString(), paymentMethod = input.values["code"].toString(),
               remark = input.values["remark"].toString();
    auto request = shownCard.makeBalanceChangeRequest("card_top_up_of", amountText, input.formOpenedAt, input.values);
    // If the reply gets lost, this query finds out whether the server has booked the payment. It needs no amount,
    // because the account is new and has no other entries.
    request.resultingEntryQuery = CardEntryQuery::forAccount(account);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        const auto cardId = account.cardId.toString(), accountId = account.id.toString();
        const auto showRemainingUses = [done](Num remaining) {
            done();
            showToast(Language::text("card_pay_times", remaining));
        };
        // Between the payment method and the remark, saveAccountPay() has one more unused argument.
        if (account.countsUses())
            CardFacadeService::saveAccountPayTimes(cardId, accountId, amountText, paymentMethod, unusedText, unusedText,
                                                   unusedText, remark,
                                                   {UserManager::sessionContext(), showRemainingUses}, failed);
        else
            CardFacadeService::saveAccountPay(cardId, accountId, amountText, paymentMethod, unusedText, unusedText,
                                              unusedText, unusedText, remark, done, failed);
    };
    sendBalanceChange(request, paid);
}

// Finds the amounts that haven't been released yet, which have the tag "R".
QString frozenAmountsCondition(const CardAccountMaster &account)
{
    return bindSqlValues(u" tag = 'R' and accnt = ? ", {account.id.toString()});
}

// Returns an error text if the user doesn't have the right to release this amount.
QString frozenAmountReleaseError(const QVariant &frozenAmount)
{
    const bool isFrozenByUser = value(frozenAmount, "create_user").toString() == UserManager::getUserCode();
    if (isFrozenByUser)
        return {};
    const Num hotelOfAmount = value(frozenAmount, "hotel_id").toDouble();
    const bool isFrozenHere = hotelOfAmount == UserManager::getHotelId();
    if (UserManager::hasRights(isFrozenHere ? "member!unfreezeThisHotel" : "member!unfreezeOtherHotel"))
        return {};
    return Language::text(isFrozenHere ? "card_auth_cur" : "card_auth_other");
}

// Checks that the guest is the card's holder, if the hotel requires this. Unlike verifyCardHolder(), which is for
// payments, this also applies the rules of the card's level.
void verifyHolderIfRequired(const ShownCard &shownCard, Money amount, const Callback<> &passed)
{
    const auto readCardOption = SysOptionUtil::getSysOptionByCatalogItem("member", "read_card_control");
    const bool acceptsEmptyPassword = isOptionOn("member", "password_empty");
    const bool isSecretRequired =
        MemberCardRules::requiresPasswordOrPaymentCode(shownCard.card, readCardOption, acceptsEmptyPassword);
    if (!isSecretRequired)
        return passed();
    const auto promptHolderSecret = [=](const std::optional<MemberWithCardDto> &member) {
        if (!member) {
            TheAlert::show(Language::text("card_unavailable"));
            return;
        }
        const bool isPayCodeUsed = isOptionOn("member", "use_pay_code_validate");
        if (isPayCodeUsed)
            EditVerifyCardPayCodeWnd::open(*member, amount, passed);
        else
            CheckCardPwdWnd::open(*member, amount, passed);
    };
    CardFacadeService::fetchCardAndHolder(shownCard.card.cardBase.cardNo,
                                          {UserManager::sessionContext(), promptHolderSecret});
}

void sendAmountFreeze(const ShownCard &shownCard, const CardFormInput &input, const CompletionHandler &frozen)
{
    const auto amountText = Money(input.amount).toString();
    auto request = shownCard.makeBalanceChangeRequest("card_freeze_of", amountText, input.formOpenedAt, input.values);
    request.resultingEntryQuery = {.listCode = "ListCardAccountFreeze_f",
                                   .listCondition = frozenAmountsCondition(shownCard.selectedAccount),
                                   .expectedValues = {{"amount", input.amount}}};
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        CardFacadeService::saveAccountFreeze(unusedText, unusedText, shownCard.card.cardBase.cardNo,
                                             shownCard.selectedAccount.id.toString(), amountText,
                                             input.values["billNo"].toString(), input.values["until"].toDateTime(),
                                             input.values["remark"].toString(), done, failed);
    };
    sendBalanceChange(request, frozen);
}

void openAmountFreezeForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp(); // identifies the request, so that a retry isn't booked twice
    constexpr int defaultFreezeDays = 30;
    auto *amountInput = new NumericTextinput;
    const auto verifyHolderAndFreeze = [=](const QVariantMap &formValues, const CompletionHandler &frozen) {
        const CardFormInput input{formOpenedAt, amountInput->value(), formValues};
        verifyHolderIfRequired(shownCard, input.amount,
                               {amountInput, [=] { sendAmountFreeze(shownCard, input, frozen); }});
    };
    auto *dialog = new FormDialog(
        "freeze", QVariantMap{{"until", DateUtils::addDays(DateUtils::bizDate, defaultFreezeDays)}},
        {shownCard.createCardDescriptionField(),
         {"amount", "money_colon", amountInput,
          FieldRules{.check = errorUnless("card_entry_amount", [amountInput] { return amountInput->value() > 0; })}},
         {"until", "valid_date_gridColumn", new DateField, FieldRules{.check = required("card_entry_valiDate")}},
         {"billNo", "ta_no_gridColumn" /* "Voucher no." */, new QLineEdit},
         {"remark", "remark", new QLineEdit}},
        verifyHolderAndFreeze);
    dialog->open(done);
}

} // namespace

void openNewCardAccountForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *accountTypeInput =
        new SuggestDataInput(CodeListDefinition{}, createServerListSource("list_card_account_type_f"));
    auto *accountNameInput = new QLineEdit;
    auto *openingAmountLabel = new QLabel;
    const auto validateAccountType = [accountTypeInput](const QVariant &selectedCode) {
        const auto accountType = accountTypeInput->selectedItem();
        if (selectedCode.toString().isEmpty())
            return "card_type_missing";
        const bool isForCashBack = value(accountType, "tag") == CardAccountTag::TREAT;
        if (isForCashBack)
            return "card_treat_new" /* "A cash-back account can't be opened here." */;
        // This form always sends a first payment, which can't be 0.
        return openingAmount(accountType) == Money(0) ? "mem_entry_amont_not_allow" : "";
    };
    // The account is created before the payment. If only the payment fails, a retry uses this account instead of
    // creating another one.
    const auto createdAccount = std::make_shared<std::optional<CardAccountMaster>>();
    const auto createAccountAndPay = [=](const QVariantMap &formValues, const CompletionHandler &opened) {
        const CardFormInput input{formOpenedAt, openingAmount(accountTypeInput->selectedItem()).toDouble(), formValues};
        const auto payIntoAccount = [=](const CardAccountMaster &account) {
            *createdAccount = account;
            const QByteArray lockReason("created"); // a retry can't change the existing account
            setLocked(accountTypeInput, lockReason);
            setLocked(accountNameInput, lockReason);
            sendFirstPayment(shownCard, account, input, opened);
        };
        if (*createdAccount)
            return payIntoAccount(**createdAccount);
        createCardAccount(shownCard.card.cardBase, formValues["type"].toString(), formValues["name"].toString(),
                          formValues["remark"].toString(), formOpenedAt, {accountTypeInput, payIntoAccount}, opened);
    };
    const auto &card = shownCard.card.cardBase;
    auto *dialog = new FormDialog(
        "card_new_accnt", QVariantMap(),
        {{noFieldName, "card_no", new QLabel(card.cardNo + "  " + card.cardName)},
         {"type", "card_accnt_type", accountTypeInput,
          FieldRules{.check = validateAccountType, .unknownCodeError = "card_type_missing"}},
         {"name", "card_accnt_name", accountNameInput, FieldRules{.check = required("card_entry_accnt_name")}},
         {noFieldName, "money_colon", openingAmountLabel},
         {"code", "payment_colon", createTopUpPaymentMethodField(), createTopUpPaymentMethodRules()},
         {"remark", "remark", new QLineEdit}},
        createAccountAndPay);
    QObject::connect(accountTypeInput, &SuggestDataInput::selectedItemChanged, dialog, [=] {
        const auto accountType = accountTypeInput->selectedItem();
        dialog->fields->set("name", localizedValue(accountType, "descript|descriptEn"));
        openingAmountLabel->setText(accountType.isValid() ? openingAmount(accountType).toString() : QString());
    });
    dialog->open(done);
}

void openListWindowForCard(const char *title, const ShownCard &shownCard, ListView *list,
                           const QList<Action<QVariant>> &actions, const CompletionHandler &done)
{
    auto *window = new AbstractWnd(title);
    const Action<QVariant> closeAction{
        .caption = "close_label", .icon = "close", .execute = [window] { window->close(); }};
    auto *listActions = new SelectedRowActions<>(list, actions + QList{closeAction});
    QObject::connect(listActions, &ActionList::actionFinished, window, [done] { done(); });
    Column{new QLabel(shownCard.cardDescription()), list, new ActionBar(listActions)}.attachTo(window->content());
    window->open();
}

void openFrozenAmountsWindow(const ShownCard &shownCard, const CompletionHandler &done)
{
    auto *list = new ListView({.source = {"ListCardAccountFreeze_f", frozenAmountsCondition(shownCard.selectedAccount)},
                               .columns = {createAmountColumn("amount", "amount", 90),
                                           {"expiry_date", "valid_date_gridColumn", 95},
                                           {"bill_no", "ta_no_gridColumn", 100},
                                           {"remark", "remark", 130},
                                           {"create_user", "user", 70}},
                               .loadsWhenOpened = true});
    list->setMinimumSize(Theme::size(540), Theme::size(240));
    const auto openFreezeForm = [shownCard](const CompletionHandler &frozen) {
        openAmountFreezeForm(shownCard, frozen);
    };
    const auto releaseAmount = [cardNo = shownCard.card.cardBase.cardNo](const QVariant &frozenAmount,
                                                                         const CompletionHandler &released) {
        constexpr auto alwaysZero = "0"; // the server requires this argument, but its meaning isn't known
        CardFacadeService::saveAccountUnfreeze(value(frozenAmount, "id"), cardNo, value(frozenAmount, "amount"),
                                               alwaysZero, released);
    };
    openListWindowForCard("freeze_gridColumn", shownCard, list,
                          {{.caption = "freeze", .icon = "lock", .execute = openFreezeForm},
                           {.caption = "card_unfreeze_label",
                            .icon = "unlock",
                            .isEnabled = &QVariant::isValid,
                            .refusalReason = frozenAmountReleaseError,
                            .execute = releaseAmount,
                            .successMessage = "card_account_unfreeze"}},
                          done);
}
