#include "screens/cards/card_forms.h"

#include "app/records/selected_row_actions.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/member/card_service.h"
#include "hotel/staff/session.h"
#include "local/codes/pay_ways.h"
#include "local/codes/payment_kind.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/cards/card_windows.h"
#include "screens/cards/member_card_input.h"
#include "screens/cards/phone_top_up.h"
#include "screens/cashier/bills/print_bills.h"
#include "screens/reports/report_util.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/form_dialog.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"

#include <QLineEdit>

namespace {

QObject *sessionContext() { return UserManager::sessionContext(); }
QString cardRecordId(const ShownCard &shownCard) { return shownCard.card.cardBase.id.toString(); }
QString accountRecordId(const ShownCard &shownCard) { return shownCard.selectedAccount.id.toString(); }

constexpr AmountFormat moneyFormat, prepaidUseCountFormat{.floatFigure = 0, .isMoney = false};

QList<CodeTransaction> offeredTopUpPaymentCodes()
{
    return LocalDBUtil::getCodeTransactionPay({.scope = StaticConst::APP_SCOPE_FRONT});
}

// Returns the code for cash that the form preselects. The hotel's setting contains either a payment code or a category
// of codes.
QString defaultCashCode()
{
    constexpr auto settingForGuestsInHouse = "In"; // there is no separate setting for cards
    const auto codeOrCategory = LocalDBUtil::getRMBWayItem(settingForGuestsInHouse);
    for (const auto &code : offeredTopUpPaymentCodes()) {
        const bool isCash = code.code == codeOrCategory || code.categoryCode == codeOrCategory;
        if (isCash && LocalDBUtil::receivesMoneyImmediately(code))
            return code.code;
    }
    return {};
}

void sendTopUp(const ShownCard &shownCard, const CardFormInput &input, const CompletionHandler &paid)
{
    const auto amountText = Money(input.amount).toString();
    auto request = shownCard.makeBalanceChangeRequest("card_top_up_of", amountText, input.formOpenedAt, input.values);
    // If the reply gets lost, this query finds out whether the server has booked the change.
    request.resultingEntryQuery = CardEntryQuery::forAccount(shownCard.selectedAccount, input.amount);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        CardFacadeService::saveAccountPay(cardRecordId(shownCard), accountRecordId(shownCard), amountText,
                                          input.values["code"].toString(), unusedText, unusedText, unusedText,
                                          unusedText, input.values["remark"].toString(), done, failed);
    };
    sendBalanceChange(request, paid);
}

void openTopUpForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp(); // identifies the request, so that a retry isn't booked twice
    auto *amountInput = new NumericTextinput;
    auto *dialog =
        new FormDialog("recharge", QVariantMap{{"code", defaultCashCode()}},
                       {shownCard.createCardDescriptionField(),
                        {"amount", "money_colon", amountInput, requireAboveZero(amountInput, "mem_entry_amount")},
                        {"code", "payment_colon", createTopUpPaymentMethodField(), createTopUpPaymentMethodRules()},
                        {"remark", "remark", new QLineEdit}},
                       [=](const QVariantMap &formValues, const CompletionHandler &paid) {
                           sendTopUp(shownCard, {formOpenedAt, amountInput->value(), formValues}, paid);
                       });
    dialog->open(done);
}

void sendBalanceDeduction(const ShownCard &shownCard, const CardFormInput &input, const CompletionHandler &charged)
{
    const auto amountText = Money(input.amount).toString();
    auto request = shownCard.makeBalanceChangeRequest("card_charge_of", amountText, input.formOpenedAt, input.values);
    request.resultingEntryQuery = CardEntryQuery::forAccount(shownCard.selectedAccount, -input.amount);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        const auto &card = shownCard.card.cardBase;
        // The server requires the card's password. The program knows it, so the guest doesn't have to enter it.
        CardFacadeService::saveAccountChargeOwn(
            card.innerCardNo, accountRecordId(shownCard), card.password, amountText, input.values["code"].toString(),
            unusedValue, unusedText, unusedValue, unusedValue, input.formOpenedAt, unusedText,
            input.values["remark"].toString(), {sessionContext(), [done](const CardAccount &) { done(); }}, failed);
    };
    // Unlike sendBalanceChange(), also tells the user that the amount was deducted.
    const auto showChargeSuccess = [=] {
        charged();
        showToast(Language::text("card_charge_success", amountText));
    };
    request({sessionContext(), showChargeSuccess}, charged.failureCallback());
}

QString validateDeductionCode(const QVariant &chargeCode)
{
    const auto code = chargeCode.toString();
    if (code.isEmpty())
        return "select_codeTransaction";
    const auto roomFeeCodes = optionValue("audit", "ta_code_for_room_fee").split(u','); // only for the night audit
    return roomFeeCodes.contains(code, Qt::CaseInsensitive) ? "card_not_allow_taCode" : "";
}

// Deducts an amount from the card's balance. The user's right is enough: the card's holder needn't confirm it.
void openBalanceDeductionForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *amountInput = new NumericTextinput;
    auto *chargeCodeInput = new SuggestDataInput(transactionCodeListDefinition, [] {
        return LocalDBUtil::getCodeTransactionCharge({.scope = StaticConst::APP_SCOPE_FRONT});
    });
    auto *lowBalanceWarning = new QLabel;
    setStyleClass(lowBalanceWarning, "muted");
    lowBalanceWarning->setWordWrap(true);
    auto *dialog =
        new FormDialog("card_charge_tile", QVariantMap(),
                       {shownCard.createCardDescriptionField(),
                        {"code", "charge_code_colon", chargeCodeInput,
                         FieldRules{.check = validateDeductionCode, .unknownCodeError = "select_codeTransaction"}},
                        {"amount", "money_colon", amountInput, requireAboveZero(amountInput, "amount_unavailable")},
                        {"remark", "remark", new QLineEdit},
                        {noFieldName, noCaption, lowBalanceWarning, FieldRules{.takesWholeRow = true}}},
                       [=](const QVariantMap &formValues, const CompletionHandler &charged) {
                           sendBalanceDeduction(shownCard, {formOpenedAt, amountInput->value(), formValues}, charged);
                       });
    const auto showLowBalanceWarning = [lowBalanceWarning](const QString &minimum) {
        lowBalanceWarning->setText(Language::text("card_low_balance", minimum));
    };
    MemberCardRules::checkMinimumBalance(shownCard.card, {lowBalanceWarning, showLowBalanceWarning});
    dialog->open(done);
}

void sendPrepaidUseDeduction(const ShownCard &shownCard, const CardFormInput &input, const CompletionHandler &charged)
{
    const auto useCountText = QString::number(int(input.amount));
    auto request = shownCard.makeBalanceChangeRequest("card_uses_of", useCountText, input.formOpenedAt, input.values);
    // The entry contains no money, so any new entry of the account counts as this one.
    request.resultingEntryQuery = CardEntryQuery::forAccount(shownCard.selectedAccount);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        const auto showRemainingUses = [done](Num remaining) {
            done();
            showToast(Language::text("card_time_balance", remaining));
        };
        constexpr auto alwaysOwn = "OWN"; // the source of the deduction; other values aren't known
        CardFacadeService::saveAccountChargeTimes(
            shownCard.selectedAccount.cardId, accountRecordId(shownCard), alwaysOwn, useCountText, unusedText,
            input.values["remark"].toString(), {sessionContext(), showRemainingUses}, failed);
    };
    sendBalanceChange(request, charged);
}

void openPrepaidUseDeductionForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    const int remainingUses = shownCard.selectedAccount.remainingUses();
    const auto &pricePerUse = shownCard.selectedAccount.chargePt;
    auto *useCountInput = new NumericTextinput(prepaidUseCountFormat);
    const auto validateUseCount = [=](const QVariant &) {
        const bool isValid = useCountInput->value() > 0 && useCountInput->value() <= remainingUses;
        return isValid ? QString() : QStringLiteral("card_uses_wrong");
    };
    auto *dialog = new FormDialog(
        "card_charge_tile", QVariantMap{{"uses", 1}},
        {shownCard.createCardDescriptionField(),
         {noFieldName, "price_unin_gridColumn" /* "Unit price" */, new QLabel(pricePerUse)},
         {noFieldName, "card_availBalance_times", new QLabel(QString::number(remainingUses))},
         {"uses", "card_uses", useCountInput, FieldRules{.check = validateUseCount}},
         {"remark", "remark", new QLineEdit}},
        [=](const QVariantMap &formValues, const CompletionHandler &charged) {
            sendPrepaidUseDeduction(shownCard, {formOpenedAt, useCountInput->value(), formValues}, charged);
        });
    dialog->open(done);
}

void openDeductionForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    if (shownCard.selectedAccount.countsUses())
        openPrepaidUseDeductionForm(shownCard, done);
    else
        openBalanceDeductionForm(shownCard, done);
}

// Corrects an amount of money or a number of prepaid uses. A negative `input.amount` reduces the balance.
void sendBalanceAdjustment(const ShownCard &shownCard, const CardFormInput &input, const CompletionHandler &adjusted)
{
    const bool countsUses = shownCard.selectedAccount.countsUses();
    const auto amountText = countsUses ? QString::number(int(input.amount)) : Money(input.amount).toString();
    const auto reason = input.values["reason"].toString();
    auto request =
        shownCard.makeBalanceChangeRequest("card_adjustment_of", amountText, input.formOpenedAt, input.values);
    const auto moneyChange = countsUses ? std::nullopt : std::optional<Money>(input.amount);
    request.resultingEntryQuery = CardEntryQuery::forAccount(shownCard.selectedAccount, moneyChange);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        const auto cardId = cardRecordId(shownCard), accountId = accountRecordId(shownCard);
        if (countsUses)
            CardFacadeService::adjustAccountTimes(cardId, accountId, amountText, unusedText, unusedText, unusedText,
                                                  unusedText, reason, done, failed);
        else
            CardFacadeService::adjustAccount(cardId, accountId, amountText, unusedText, UserManager::getHotelId(),
                                             unusedText, unusedText, reason, done, failed);
    };
    sendBalanceChange(request, adjusted);
}

void openBalanceAdjustmentForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    const bool countsUses = shownCard.selectedAccount.countsUses();
    auto *differenceInput = new NumericTextinput(countsUses ? prepaidUseCountFormat : moneyFormat);
    auto *dialog = new FormDialog(
        "folio_adjust", QVariantMap(),
        {shownCard.createCardDescriptionField(),
         {"by", countsUses ? "card_uses" : "money_colon", differenceInput,
          requireNonZero(differenceInput, countsUses ? "card_entry_times_adgust" : "mem_entry_amount")},
         {"reason", "folio_reason", new QLineEdit, FieldRules{.check = required("folio_reason_missing")}}},
        [=](const QVariantMap &formValues, const CompletionHandler &adjusted) {
            sendBalanceAdjustment(shownCard, {formOpenedAt, differenceInput->value(), formValues}, adjusted);
        });
    dialog->open(done);
}

void sendMoneyTransfer(const ShownCard &shownCard, const CardAccountMaster &targetAccount, const CardFormInput &input,
                       const CompletionHandler &transferred)
{
    const auto amountText = Money(input.amount).toString();
    auto request = shownCard.makeBalanceChangeRequest("card_transfer_of", amountText, input.formOpenedAt, input.values);
    request.resultingEntryQuery = CardEntryQuery::forAccount(shownCard.selectedAccount, -input.amount);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        CardFacadeService::transferAccount(cardRecordId(shownCard), accountRecordId(shownCard),
                                           targetAccount.cardId.toString(), targetAccount.id.toString(), amountText,
                                           unusedText, input.values["remark"].toString(), input.formOpenedAt, done,
                                           failed);
    };
    sendBalanceChange(request, transferred);
}

// Transfers money to the main account of another card.
void openMoneyTransferForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *amountInput = new NumericTextinput;
    auto *targetCardInput = new MemberCardInput;
    targetCardInput->purpose = MemberSearchPurpose::PayWithMoney; // finds only cards with an account for money
    const auto fetchTargetAccountAndSend = [=](const QVariantMap &formValues, const CompletionHandler &transferred) {
        const CardFormInput input{formOpenedAt, amountInput->value(), formValues};
        const auto sendToAccount = [=](const std::optional<CardAccountMaster> &targetAccount) {
            if (targetAccount)
                sendMoneyTransfer(shownCard, *targetAccount, input, transferred);
            else
                rejectField(targetCardInput, "card_target_missing");
        };
        // Despite the name of the method, it needs the internal number of the card.
        const auto &targetInnerCardNo = targetCardInput->member().cardInfoDto.cardBase.innerCardNo;
        CardFacadeService::findCardAccountMasterBaseByCardId(targetInnerCardNo, {targetCardInput, sendToAccount},
                                                             transferred.failureCallback());
    };
    // An overdraft can't be transferred.
    const auto transferableAmount = shownCard.selectedAccount.balance() - shownCard.selectedAccount.freeze;
    auto *dialog =
        new FormDialog("trans_account_lable", QVariantMap(),
                       {shownCard.createCardDescriptionField(),
                        createTargetCardField(targetCardInput, shownCard),
                        {"amount", "money_colon", amountInput,
                         requireAtMost(amountInput, transferableAmount, "mem_entry_amount", "card_account_not_enough")},
                        {"remark", "remark", new QLineEdit}},
                       fetchTargetAccountAndSend);
    dialog->open(done);
}

QString entryReversalError(const ShownCard &shownCard)
{
    if (!shownCard.selectedEntry.isValid())
        return Language::text("comm_select_one_recond");
    const bool isPostedToday =
        DateUtils::dateCompare(value(shownCard.selectedEntry, "biz_date").toDateTime(), DateUtils::bizDate) == 0;
    return isPostedToday ? QString() : Language::text("comm_rush_day_account");
}

void openEntryReversalForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    const auto &entry = shownCard.selectedEntry;
    // An entry changes either money or prepaid uses, so only one of these four amounts isn't 0.
    const auto paid = value(entry, "pay").toDouble(), charged = value(entry, "charge").toDouble();
    const auto uses = value(entry, "times_charge").toDouble() + value(entry, "times_pay").toDouble();
    const Money money = charged != 0 ? charged : paid;
    const auto amountText = uses != 0 ? QString::number(uses) : money.toString();
    // The reversal gives back what was charged. For prepaid uses, this is 0, as in the entry of the reversal.
    const double balanceChange = charged - paid;
    const auto sendReversal = [=](const QVariantMap &formValues, const CompletionHandler &reversed) {
        const auto entryId = valueToText(value(shownCard.selectedEntry, "id"));
        const QVariantMap identifyingValues{{"entry", entryId}};
        auto request =
            shownCard.makeBalanceChangeRequest("card_reversal_of", amountText, formOpenedAt, identifyingValues);
        request.resultingEntryQuery = CardEntryQuery::forAccount(shownCard.selectedAccount, balanceChange);
        request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::strikeAccount(cardRecordId(shownCard), accountRecordId(shownCard), unusedText, entryId,
                                             unusedText, formValues["remark"].toString(), done, failed);
        };
        sendBalanceChange(request, reversed);
    };
    const auto entryDescription = localizedValue(entry, "ta_descript|ta_descript_en").toString();
    auto *dialog = new FormDialog("card_reverse", QVariantMap(),
                                  {shownCard.createCardDescriptionField(),
                                   {noFieldName, "money_colon", new QLabel(entryDescription + "  " + amountText)},
                                   {"remark", "folio_reason", new QLineEdit}},
                                  sendReversal);
    dialog->open(done);
    TypeAhead::requireReading(dialog); // a second Enter would reverse the entry before the user has seen the amount
}

// A payment by phone can't be reversed after a refund to the guest's phone.
void checkAndOpenEntryReversalForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    checkPaymentNotRefunded(shownCard, {sessionContext(), [=] { openEntryReversalForm(shownCard, done); }},
                            done.failureCallback());
}

const RecordStore<CardAccountMaster> cardAccountStore{
    .find = [](const CardAccountMaster &account,
               const auto &found) { CardFacadeService::findCardAccountMasterById(account.id.toString(), found); },
    .update = CardFacadeService::updateCardAccountMaster};

// Sets how much the account may be overdrawn.
void openOverdraftLimitForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto limitField = shownCard.selectedAccount.overdraftLimitField(shownCard.card.cardBase);
    // The main account of a secondary card uses the credit of the main card, up to its `chargeLimit`. Other accounts
    // have a `credit` of their own.
    const bool usesCreditOfMainCard = limitField == &CardAccountMaster::chargeLimit;
    const auto *limitFieldName = usesCreditOfMainCard ? "chargeLimit" : "credit";
    const auto openEditForm = [=](const CardAccountMaster &account) {
        auto *limitInput = new NumericTextinput;
        const auto validateLimit = [limitInput](const QVariant &) {
            return limitInput->value() >= 0 ? QString() : QStringLiteral("credit_input_illeg");
        };
        auto *dialog =
            new FormDialog("credit_label", account,
                           {shownCard.createCardDescriptionField(),
                            {limitFieldName, "credit_label", limitInput, FieldRules{.check = validateLimit}}},
                           cardAccountStore);
        dialog->open(done);
    };
    cardAccountStore.fetchCurrent(shownCard.selectedAccount, openEditForm);
}

bool isAccountOpen(const ShownCard &shownCard)
{
    return !shownCard.selectedAccount.isNew() && !shownCard.selectedAccount.isClosed();
}
bool isOpenMoneyAccount(const ShownCard &shownCard)
{
    return isAccountOpen(shownCard) && shownCard.selectedAccount.acceptsMoney();
}
bool isMainAccount(const ShownCard &shownCard) { return shownCard.selectedAccount.tag == CardAccountTag::BASE; }
// Whether the account contains money that the hotel has given back to the guest.
bool isCashBackAccount(const ShownCard &shownCard) { return shownCard.selectedAccount.tag == CardAccountTag::TREAT; }
// Also true for an account with prepaid uses, because the money goes to the card's main account.
bool canTopUpByPhone(const ShownCard &shownCard) { return isAccountOpen(shownCard) && !isCashBackAccount(shownCard); }
bool canCloseAccount(const ShownCard &shownCard) { return isAccountOpen(shownCard) && !isMainAccount(shownCard); }

// Unlike for the main account, the button isn't disabled: the user reads this reason after a click.
QString accountCloseError(const ShownCard &shownCard)
{
    return isCashBackAccount(shownCard) ? Language::text("card_treat_stays") : QString();
}

void closeAccount(const ShownCard &shownCard, const CompletionHandler &done)
{
    CardFacadeService::closeCardAccountMaster(shownCard.selectedAccount.id.toId(), done);
}

QString expiredCardError(const ShownCard &shownCard)
{
    const bool areExpiredCardsRefused = optionValue("other", "allowedInvalidCardUse") == u'F';
    if (areExpiredCardsRefused && MemberCardRules::isExpired(shownCard.card.cardBase, DateUtils::serverTime()))
        return Language::text("card_expired");
    return {};
}

// Choices for the entries to print.
constexpr QLatin1String selectedEntryOnly{"selBill"}, allEntries{"allBill"}, entriesOfPeriod{"dateBill"};

void printSelectedCardEntry(const CardEntryPrintDefinition &definition, const QVariant &entry)
{
    const bool isCredit = value(entry, definition.creditAmountField).toDouble() != 0,
               isDebit = value(entry, definition.debitAmountField).toDouble() != 0;
    if (!isCredit && !isDebit) { // no entry is selected, or it contains prepaid uses instead of money
        TheAlert::show(Language::text("choise_a_exp_note" /* "Select a valid entry." */));
        return;
    }
    printCardBill(isCredit ? definition.creditBillCode : definition.debitBillCode, valueToText(value(entry, "id")));
}

void printCardEntries(const CardEntryPrintDefinition &definition, const ShownCard &shownCard,
                      const QVariantMap &formValues)
{
    if (formValues["what"] == selectedEntryOnly)
        return printSelectedCardEntry(definition, shownCard.selectedEntry);
    const bool isPeriodLimited = formValues["what"] == entriesOfPeriod;
    ReportUtil::previewReportByCode(
        definition.reportCode,
        {.paramMap = QVariantMap{{definition.reportParameterName, definition.reportParameterValue(shownCard)},
                                 {"BEGIN_DATE", isPeriodLimited ? formValues["begin"] : QVariant()},
                                 {"END_DATE", isPeriodLimited ? formValues["end"] : QVariant()}}});
}

void openCardEntriesPrintForm(const CardEntryPrintDefinition &definition, const ShownCard &shownCard)
{
    const auto closeAndPrint = [=](const QVariantMap &formValues, const CompletionHandler &closeForm) {
        closeForm(); // before the preview opens
        printCardEntries(definition, shownCard, formValues);
    };
    const auto isPeriodShown = [](const FieldTable &form) { return form.text("what") == entriesOfPeriod; };
    auto *dialog = new FormDialog(
        "print_label", QVariantMap{{"what", selectedEntryOnly}},
        {shownCard.createCardDescriptionField(),
         {"what", "print_label",
          new ChoiceBox({{selectedEntryOnly, "card_print_cur_label"},
                         {allEntries, "card_print_all_label"},
                         {entriesOfPeriod, "card_print_days"}})},
         {"begin", "begin_date", new DateField,
          FieldRules{.check = required("card_select_dateBegin"), .isShown = isPeriodShown}},
         {"end", "end_date", new DateField,
          FieldRules{
              .check = required("card_select_dateEnd"), .rangeStartField = {"begin"}, .isShown = isPeriodShown}}},
        closeAndPrint);
    dialog->open();
}

} // namespace

FieldRules requireAboveZero(const NumericTextinput *amount, const char *errorIfZero)
{
    return {.check = [=](const QVariant &) {
        if (amount->value() < 0)
            return "above_zero";
        return amount->value() > 0 ? "" : errorIfZero;
    }};
}
FieldRules requireNonZero(const NumericTextinput *amount, const char *errorIfZero)
{
    // If the text isn't a number, the value is NaN. Unlike `!= 0`, this comparison is false then.
    const auto isNonZeroNumber = [amount] { return std::abs(amount->value()) > 0; };
    return {.check = errorUnless(errorIfZero, isNonZeroNumber)};
}
FieldRules requireAtMost(const NumericTextinput *amount, Money maximum, const char *errorIfNotAboveZero,
                         const char *errorIfTooHigh)
{
    return {.check = [=](const QVariant &) {
        const bool isAboveZero = amount->value() > 0; // false for NaN
        if (!isAboveZero)
            return errorIfNotAboveZero;
        return Money(amount->value()) > maximum ? errorIfTooHigh : "";
    }};
}

FormField createTargetCardField(MemberCardInput *target, const ShownCard &shownCard)
{
    const auto validateTargetCard = [=, sourceCardNo = shownCard.card.cardBase.innerCardNo](const QVariant &) {
        const auto &targetCard = target->member().cardInfoDto.cardBase;
        if (targetCard.cardNo.isEmpty())
            return "card_target_missing";
        return targetCard.innerCardNo == sourceCardNo ? "card_target_same" : "";
    };
    return {"target", "card_target", target, FieldRules{.check = validateTargetCard}};
}

Action<ShownCard> createOpenScreenAction(const char *caption, const char *icon, const QString &screen)
{
    return {.caption = caption,
            .icon = icon,
            .isEnabled = &ShownCard::isLoaded,
            .execute = [screen](const ShownCard &shownCard) { Views::openClient(screen, shownCard.cardListRow); }};
}

void printCardBill(const char *billCode, const QString &id)
{
    constexpr auto noRecordId = "-1"; // the bill finds the record by its parameters
    BillUtil::print({.code = billCode, .printedRecordId = noRecordId, .parameters = {{"id", id}}});
}

Action<ShownCard> createPrintEntriesAction(const CardEntryPrintDefinition &definition)
{
    return {.caption = "print_label",
            .icon = "print",
            .isEnabled = &ShownCard::isLoaded,
            .execute = [definition](const ShownCard &shownCard) { openCardEntriesPrintForm(definition, shownCard); }};
}

SuggestDataInput *createTopUpPaymentMethodField()
{
    return new SuggestDataInput(transactionCodeListDefinition, offeredTopUpPaymentCodes);
}

// Accepts only immediate payments, because the guest can spend the money on the card at once. Rejects payments with
// another card, deferred payments, held amounts and refunds.
FieldRules createTopUpPaymentMethodRules()
{
    const auto validatePaymentCode = [](const QVariant &selectedCode) {
        if (selectedCode.toString().isEmpty())
            return QStringLiteral("mem_select_pay_ment");
        const auto offeredCodes = offeredTopUpPaymentCodes();
        const auto code = std::ranges::find(offeredCodes, selectedCode.toString(), &CodeTransaction::code);
        if (code == offeredCodes.end())
            return QStringLiteral("mem_pay_code_not_exist");
        const auto kind = paymentKindByPostingCategory(*code);
        const bool isCardOrDeferredPayment =
            kind == PaymentKind::Points || kind == PaymentKind::StoredValue || kind == PaymentKind::ReceivableAccount;
        const bool isAccepted = !isCardOrDeferredPayment && LocalDBUtil::receivesMoneyImmediately(*code);
        return isAccepted ? QString() : QStringLiteral("mem_cant_allow_pay_ment");
    };
    return {.check = validatePaymentCode, .unknownCodeError = "mem_pay_code_not_exist"};
}

QList<Action<ShownCard>> cardMoneyActions()
{
    using enum CardOperation;
    constexpr auto noUserRightRequired = ""; // the window itself checks the right to release an amount
    return {
        addCardPermissionChecks(
            TopUp, "member!allowPay",
            {.caption = "recharge", .icon = "add", .isEnabled = isOpenMoneyAccount, .execute = openTopUpForm}),
        addCardPermissionChecks(TopUp, "member!allowPay,member!scanPayCard", // both rights are required
                                {.caption = "card_account_scan",
                                 .icon = "scan",
                                 .isEnabled = canTopUpByPhone,
                                 .execute = openCardTopUpByPhonePayment}),
        addCardPermissionChecks(PayWithCard, "member!allowCharge",
                                {.caption = "card_charge_tile",
                                 .icon = "cash",
                                 .isEnabled = isAccountOpen,
                                 .refusalReason = expiredCardError,
                                 .execute = openDeductionForm}),
        addCardPermissionChecks(AdjustBalance, "member!accountadjust",
                                {.caption = "folio_adjust",
                                 .icon = "edit",
                                 .isEnabled = isAccountOpen,
                                 .execute = openBalanceAdjustmentForm}),
        addCardPermissionChecks(TransferBalance, "member!accountTrans",
                                {.caption = "trans_account_lable",
                                 .icon = "move",
                                 .isEnabled = isOpenMoneyAccount,
                                 .execute = openMoneyTransferForm}),
        addCardPermissionChecks(Reverse, "member!accountstrike",
                                {.caption = "card_reverse",
                                 .icon = "undo",
                                 .isEnabled = isAccountOpen,
                                 .refusalReason = entryReversalError,
                                 .execute = checkAndOpenEntryReversalForm,
                                 .successMessage = "comm_rush_success" /* "Reversed." */}),
        addCardPermissionChecks(
            FreezeAmount, noUserRightRequired,
            {.caption = "freeze", .icon = "lock", .isEnabled = isOpenMoneyAccount, .execute = openFrozenAmountsWindow}),
        addCardPermissionChecks(ManageAccounts, "member!accountNew",
                                {.caption = "card_new_accnt",
                                 .icon = "add",
                                 .execute = openNewCardAccountForm,
                                 .successMessage = "mem_reCharge_success"}), // a new account gets a first payment
        addCardPermissionChecks(ManageAccounts, "member!accountClose",
                                {.caption = "card_accnt_close",
                                 .icon = "delete",
                                 .isEnabled = canCloseAccount,
                                 .refusalReason = accountCloseError,
                                 .question = "card_close_alert",
                                 .execute = closeAccount}),
        addCardPermissionChecks(AdjustBalance, "member!accountadjust",
                                {.caption = "credit_label",
                                 .icon = "wallet",
                                 .isEnabled = isOpenMoneyAccount,
                                 .execute = openOverdraftLimitForm}),
        createPrintEntriesAction({.creditAmountField = "pay",
                                  .debitAmountField = "charge",
                                  .creditBillCode = "MC_STORED_BILL",
                                  .debitBillCode = "MC_CHARGE_BILL",
                                  .reportCode = "GREP!ACCOUNT_LIST",
                                  .reportParameterName = "ACCNT_ID",
                                  .reportParameterValue = accountRecordId}),
        createOpenScreenAction("list_mem_point_label", "star", StaticConst::CLENT_CARDPOINT),
        createReturnToHomeScreenAction<ShownCard>(),
    };
}
