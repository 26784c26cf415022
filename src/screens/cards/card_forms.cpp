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

using SuccessCallback = Callback<>;
using FailureCallback = Callback<Fault>;

QObject *sessionContext() { return UserManager::sessionContext(); }
QString cardRecordId(const ShownCard &view) { return view.card.cardBase.id.toString(); }
QString accountRecordId(const ShownCard &view) { return view.selectedAccount.id.toString(); }

constexpr AmountFormat prepaidUseCountFormat{.floatFigure = 0, .isMoney = false};

QList<CodeTransaction> offeredTopUpPaymentCodes()
{
    return LocalDBUtil::getCodeTransactionPay({.scope = StaticConst::APP_SCOPE_FRONT});
}

// Returns the code for cash that the form preselects. The hotel's setting contains either a payment code or a category
// of codes.
QString defaultCashCode()
{
    const auto cash = LocalDBUtil::getRMBWayItem("In");
    for (const auto &code : offeredTopUpPaymentCodes())
        if ((code.code == cash || code.categoryCode == cash) && LocalDBUtil::receivesMoneyImmediately(code))
            return code.code;
    return {};
}

void openTopUpForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *amount = new NumericTextinput;
    auto *paymentCodeInput = createTopUpPaymentMethodField();
    const auto sendTopUp = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                    const CompletionHandler &paid) {
        const auto amountText = Money(amount->value()).toString();
        auto change = view.makeBalanceChangeRequest("card_top_up_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forAccount(view.selectedAccount, amount->value());
        change.send = [=](const SuccessCallback &done, const FailureCallback &failed) {
            CardFacadeService::saveAccountPay(cardRecordId(view), accountRecordId(view), amountText,
                                              formValues["code"].toString(), "", "", "", "",
                                              formValues["remark"].toString(), done, failed);
        };
        change(paid, paid);
    };
    (new FormDialog("recharge", QVariantMap{{"code", defaultCashCode()}},
                    {view.createCardDescriptionField(),
                     {"amount", "money_colon", amount, requireAboveZero(amount, "mem_entry_amount")},
                     {"code", "payment_colon", paymentCodeInput, createTopUpPaymentMethodRules()},
                     {"remark", "remark", new QLineEdit}},
                    sendTopUp))
        ->open(done);
}

// Deducts an amount from the card's balance. Doesn't check that the guest is the card's holder.
void openBalanceDeductionForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *amount = new NumericTextinput;
    auto *chargeCodeInput = new SuggestDataInput(transactionCodeListDefinition, [] {
        return LocalDBUtil::getCodeTransactionCharge({.scope = StaticConst::APP_SCOPE_FRONT});
    });
    auto *lowBalanceWarning = new QLabel;
    setStyleClass(lowBalanceWarning, "muted");
    lowBalanceWarning->setWordWrap(true);
    const auto showLowBalanceWarning = [lowBalanceWarning](const QString &limit) {
        lowBalanceWarning->setText(Language::text("card_low_balance", limit));
    };
    const auto validateChargeCode = [](const QVariant &code) {
        if (code.toString().isEmpty())
            return "select_codeTransaction";
        const auto roomFeeCodes = optionValue("audit", "ta_code_for_room_fee").split(u',');
        return roomFeeCodes.contains(code.toString(), Qt::CaseInsensitive) ? "card_not_allow_taCode" : "";
    };
    const auto sendCharge = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                     const CompletionHandler &charged) {
        const auto amountText = Money(amount->value()).toString();
        auto change = view.makeBalanceChangeRequest("card_charge_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forAccount(view.selectedAccount, -amount->value());
        change.send = [=](const SuccessCallback &done, const FailureCallback &failed) {
            CardFacadeService::saveAccountChargeOwn(
                view.card.cardBase.innerCardNo, accountRecordId(view), view.card.cardBase.password, amountText,
                formValues["code"].toString(), {}, "", {}, {}, startedAt, "", formValues["remark"].toString(),
                {sessionContext(), [done](const CardAccount &) { done(); }}, failed);
        };
        const auto showChargeSuccess = [=] {
            charged();
            showToast(Language::text("card_charge_success", amountText));
        };
        change({sessionContext(), showChargeSuccess}, charged);
    };
    auto *dialog =
        new FormDialog("card_charge_tile", QVariantMap(),
                       {view.createCardDescriptionField(),
                        {"code", "charge_code_colon", chargeCodeInput,
                         FieldRules{.check = validateChargeCode, .unknownCodeError = "select_codeTransaction"}},
                        {"amount", "money_colon", amount, requireAboveZero(amount, "amount_unavailable")},
                        {"remark", "remark", new QLineEdit},
                        {"", nullptr, lowBalanceWarning, FieldRules{.takesWholeRow = true}}},
                       sendCharge);
    MemberCardRules::checkMinimumBalance(view.card, {lowBalanceWarning, showLowBalanceWarning});
    dialog->open(done);
}

void openPrepaidUseDeductionForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *useCountInput = new NumericTextinput(prepaidUseCountFormat);
    const auto validateUseCount = [useCountInput, remaining = view.selectedAccount.remainingUses()](const QVariant &) {
        return useCountInput->value() > 0 && useCountInput->value() <= remaining ? QString()
                                                                                 : QStringLiteral("card_uses_wrong");
    };
    const auto sendUseCharge = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                        const CompletionHandler &charged) {
        const auto amountText = QString::number(int(useCountInput->value()));
        auto change = view.makeBalanceChangeRequest("card_uses_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forAccount(view.selectedAccount);
        change.send = [=](const SuccessCallback &done, const FailureCallback &failed) {
            const auto showRemainingUses = [done](Num remaining) {
                done();
                showToast(Language::text("card_time_balance", remaining));
            };
            CardFacadeService::saveAccountChargeTimes(view.selectedAccount.cardId, accountRecordId(view), "OWN",
                                                      amountText, "", formValues["remark"].toString(),
                                                      {sessionContext(), showRemainingUses}, failed);
        };
        change(charged, charged);
    };
    (new FormDialog("card_charge_tile", QVariantMap{{"uses", 1}},
                    {view.createCardDescriptionField(),
                     {{}, "price_unin_gridColumn", new QLabel(view.selectedAccount.chargePt)},
                     {{}, "card_availBalance_times", new QLabel(QString::number(view.selectedAccount.remainingUses()))},
                     {"uses", "card_uses", useCountInput, FieldRules{.check = validateUseCount}},
                     {"remark", "remark", new QLineEdit}},
                    sendUseCharge))
        ->open(done);
}

// Corrects the card's balance. A negative value reduces it.
void openBalanceAdjustmentForm(const ShownCard &view, const CompletionHandler &done)
{
    const bool countsUses = view.selectedAccount.countsUses();
    auto *differenceInput = new NumericTextinput(countsUses ? prepaidUseCountFormat : AmountFormat());
    const auto sendAdjustment = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                         const CompletionHandler &adjusted) {
        const auto amountText =
            countsUses ? QString::number(int(differenceInput->value())) : Money(differenceInput->value()).toString();
        const auto reason = formValues["reason"].toString();
        auto change = view.makeBalanceChangeRequest("card_adjustment_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forAccount(
            view.selectedAccount, countsUses ? std::nullopt : std::optional<Money>(differenceInput->value()));
        change.send = [=](const SuccessCallback &done, const FailureCallback &failed) {
            if (countsUses)
                CardFacadeService::adjustAccountTimes(cardRecordId(view), accountRecordId(view), amountText, "", "", "",
                                                      "", reason, done, failed);
            else
                CardFacadeService::adjustAccount(cardRecordId(view), accountRecordId(view), amountText, "",
                                                 UserManager::getHotelId(), "", "", reason, done, failed);
        };
        change(adjusted, adjusted);
    };
    (new FormDialog("folio_adjust", QVariantMap(),
                    {view.createCardDescriptionField(),
                     {"by", countsUses ? "card_uses" : "money_colon", differenceInput,
                      requireNonZero(differenceInput, countsUses ? "card_entry_times_adgust" : "mem_entry_amount")},
                     {"reason", "folio_reason", new QLineEdit, FieldRules{.check = required("folio_reason_missing")}}},
                    sendAdjustment))
        ->open(done);
}

// Transfers money to the main account of another card.
void openMoneyTransferForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *amount = new NumericTextinput;
    auto *targetCardInput = new MemberCardInput;
    targetCardInput->purpose = "account";
    const auto availableAmount = view.selectedAccount.balance() - view.selectedAccount.freeze;
    const auto sendAmountTransfer = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                             const CompletionHandler &transferred) {
        const auto amountText = Money(amount->value()).toString();
        const auto targetCard = targetCardInput->member().cardInfoDto.cardBase;
        const auto sendTransfer = [=](const std::optional<CardAccountMaster> &account) {
            if (!account) {
                rejectField(targetCardInput, "card_target_missing");
                return;
            }
            auto change = view.makeBalanceChangeRequest("card_transfer_of", amountText, startedAt, formValues);
            change.resultingEntryQuery =
                CardEntryQuery::forAccount(view.selectedAccount, -Money(amountText.toDouble()));
            change.send = [=](const SuccessCallback &done, const FailureCallback &failed) {
                CardFacadeService::transferAccount(cardRecordId(view), accountRecordId(view),
                                                   account->cardId.toString(), account->id.toString(), amountText, "",
                                                   formValues["remark"].toString(), startedAt, done, failed);
            };
            change(transferred, transferred);
        };
        CardFacadeService::findCardAccountMasterBaseByCardId(targetCard.innerCardNo, {targetCardInput, sendTransfer},
                                                             transferred.failureCallback());
    };
    (new FormDialog("trans_account_lable", QVariantMap(),
                    {view.createCardDescriptionField(),
                     createTargetCardField(targetCardInput, view),
                     {"amount", "money_colon", amount,
                      requireAtMost(amount, availableAmount, "mem_entry_amount", "card_account_not_enough")},
                     {"remark", "remark", new QLineEdit}},
                    sendAmountTransfer))
        ->open(done);
}

QString entryReversalError(const ShownCard &view)
{
    if (!view.selectedEntry.isValid())
        return Language::text("comm_select_one_recond");
    const bool isPostedToday =
        DateUtils::dateCompare(value(view.selectedEntry, "biz_date").toDateTime(), DateUtils::bizDate) == 0;
    return isPostedToday ? QString() : Language::text("comm_rush_day_account");
}

void openEntryReversalForm(const ShownCard &view, const CompletionHandler &done)
{
    const auto entryValue = [entry = view.selectedEntry](const char *field) { return value(entry, field).toDouble(); };
    const auto uses = entryValue("times_charge") + entryValue("times_pay"),
               money = entryValue("charge") != 0 ? entryValue("charge") : entryValue("pay");
    const auto amountText = uses != 0 ? QString::number(uses) : Money(money).toString();
    const auto sendReversal = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                       const CompletionHandler &reversed) {
        const auto entry = valueToText(value(view.selectedEntry, "id"));
        auto change = view.makeBalanceChangeRequest("card_reversal_of", amountText, startedAt, {{"entry", entry}});
        change.resultingEntryQuery =
            CardEntryQuery::forAccount(view.selectedAccount, entryValue("charge") - entryValue("pay"));
        change.send = [=](const SuccessCallback &done, const FailureCallback &failed) {
            CardFacadeService::strikeAccount(cardRecordId(view), accountRecordId(view), "", entry, "",
                                             formValues["remark"].toString(), done, failed);
        };
        change(reversed, reversed);
    };
    const auto entryDescription = localizedValue(view.selectedEntry, "ta_descript|ta_descript_en").toString();
    auto *dialog = new FormDialog("card_reverse", QVariantMap(),
                                  {view.createCardDescriptionField(),
                                   {{}, "money_colon", new QLabel(entryDescription + "  " + amountText)},
                                   {"remark", "folio_reason", new QLineEdit}},
                                  sendReversal);
    dialog->open(done);
    TypeAhead::requireReading(dialog); // a second Enter would reverse the entry before the user has seen the amount
}

// Sets how much the account may be overdrawn.
void openOverdraftLimitForm(const ShownCard &view, const CompletionHandler &done)
{
    const bool limitsCharges =
        view.selectedAccount.overdraftLimitField(view.card.cardBase) == &CardAccountMaster::chargeLimit;
    const RecordStore<CardAccountMaster> accountStore{.find =
                                                          [](const CardAccountMaster &record, const auto &current) {
                                                              CardFacadeService::findCardAccountMasterById(
                                                                  record.id.toString(), current);
                                                          },
                                                      .update = CardFacadeService::updateCardAccountMaster};
    const auto openEditForm = [=](const CardAccountMaster &account) {
        auto *limit = new NumericTextinput;
        const auto validateLimit = [limit](const QVariant &) {
            return limit->value() >= 0 ? QString() : QStringLiteral("credit_input_illeg");
        };
        (new FormDialog(
             "credit_label", account,
             {view.createCardDescriptionField(),
              {limitsCharges ? "chargeLimit" : "credit", "credit_label", limit, FieldRules{.check = validateLimit}}},
             accountStore))
            ->open(done);
    };
    accountStore.fetchCurrent(view.selectedAccount, openEditForm);
}

bool isAccountOpen(const ShownCard &view) { return !view.selectedAccount.isNew() && !view.selectedAccount.isClosed(); }
bool isOpenMoneyAccount(const ShownCard &view) { return isAccountOpen(view) && view.selectedAccount.acceptsMoney(); }
bool isMainAccount(const ShownCard &view) { return view.selectedAccount.tag == CardAccountTag::BASE; }
bool isTreatAccount(const ShownCard &view) { return view.selectedAccount.tag == CardAccountTag::TREAT; }

QString expiredCardError(const ShownCard &view)
{
    const bool isInvalidCardRefused = optionValue("other", "allowedInvalidCardUse") == u'F' &&
                                      MemberCardRules::isExpired(view.card.cardBase, DateUtils::serverTime());
    return isInvalidCardRefused ? Language::text("card_expired") : QString();
}

void openCardEntriesPrintForm(const CardEntryPrintDefinition &definition, const ShownCard &view)
{
    const auto printsPeriod = [](const FieldTable &form) { return form.text("what") == u"dateBill"; };
    const auto printSelection = [=](const QVariantMap &formValues, const CompletionHandler &printed) {
        printed();
        if (formValues["what"] == "selBill") {
            const auto hasEntryAmount = [&](const char *field) {
                return value(view.selectedEntry, field).toDouble() != 0;
            };
            const bool isCredit = hasEntryAmount(definition.creditAmountField),
                       isDebit = hasEntryAmount(definition.debitAmountField);
            if (!isCredit && !isDebit) {
                TheAlert::show(Language::text("choise_a_exp_note"));
                return;
            }
            return BillUtil::print({.code = isCredit ? definition.creditBillName : definition.debitBillName,
                                    .printedRecordId = "-1",
                                    .parameters = {{"id", valueToText(value(view.selectedEntry, "id"))}}});
        }
        const bool printsAllEntries = formValues["what"] == "allBill";
        ReportUtil::previewReportByCode(
            definition.report,
            {.paramMap = QVariantMap{{definition.cardReportParameterName, definition.reportedCardId(view)},
                                     {"BEGIN_DATE", printsAllEntries ? QVariant() : formValues["begin"]},
                                     {"END_DATE", printsAllEntries ? QVariant() : formValues["end"]}}});
    };
    (new FormDialog(
         "print_label", QVariantMap{{"what", "selBill"}},
         {view.createCardDescriptionField(),
          {"what", "print_label",
           new ChoiceBox({{"selBill", "card_print_cur_label"},
                          {"allBill", "card_print_all_label"},
                          {"dateBill", "card_print_days"}})},
          {"begin", "begin_date", new DateField,
           FieldRules{.check = required("card_select_dateBegin"), .isShown = printsPeriod}},
          {"end", "end_date", new DateField,
           FieldRules{
               .check = required("card_select_dateEnd"), .rangeStartField = {"begin"}, .isShown = printsPeriod}}},
         printSelection))
        ->open();
}

} // namespace

FieldRules requireAboveZero(const NumericTextinput *amount, const char *reason)
{
    return {.check = [=](const QVariant &) {
        if (amount->value() < 0)
            return "above_zero";
        return amount->value() > 0 ? "" : reason;
    }};
}
FieldRules requireNonZero(const NumericTextinput *amount, const char *reason)
{
    return {.check = required(reason, [amount] { return std::abs(amount->value()) > 0; })};
}
FieldRules requireAtMost(const NumericTextinput *amount, Money maximum, const char *missing, const char *tooHigh)
{
    return {.check = [=](const QVariant &) {
        if (!(amount->value() > 0))
            return missing;
        return Money(amount->value()) > maximum ? tooHigh : "";
    }};
}

FormField createTargetCardField(MemberCardInput *target, const ShownCard &view)
{
    const auto validateTargetCard = [=, sourceCardNo = view.card.cardBase.innerCardNo](const QVariant &) {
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
            .execute = [screen](const ShownCard &view) { Views::openClient(screen, view.cardListRow); }};
}

Action<ShownCard> createPrintEntriesAction(const CardEntryPrintDefinition &definition)
{
    return {.caption = "print_label",
            .icon = "print",
            .isEnabled = &ShownCard::isLoaded,
            .execute = [definition](const ShownCard &view) { openCardEntriesPrintForm(definition, view); }};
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
        for (const auto &code : offeredTopUpPaymentCodes()) {
            if (code.code != selectedCode.toString())
                continue;
            const bool isCardOrDeferredPayment =
                QList{PaymentKind::Points, PaymentKind::StoredValue, PaymentKind::ReceivableAccount}.contains(
                    paymentKindByPostingCategory(code));
            const bool isAccepted = !isCardOrDeferredPayment && LocalDBUtil::receivesMoneyImmediately(code);
            return isAccepted ? QString() : QStringLiteral("mem_cant_allow_pay_ment");
        }
        return QStringLiteral("mem_pay_code_not_exist");
    };
    return {.check = validatePaymentCode, .unknownCodeError = "mem_pay_code_not_exist"};
}

QList<Action<ShownCard>> cardMoneyActions()
{
    using enum CardOperation;
    return {
        addCardPermissionChecks(
            TopUp, "member!allowPay",
            {.caption = "recharge", .icon = "add", .isEnabled = isOpenMoneyAccount, .execute = openTopUpForm}),
        addCardPermissionChecks(
            TopUp, "member!allowPay,member!scanPayCard",
            {.caption = "card_account_scan",
             .icon = "scan",
             .isEnabled = [](const ShownCard &view) { return isAccountOpen(view) && !isTreatAccount(view); },
             .execute = openCardTopUpByPhonePayment}),
        addCardPermissionChecks(PayWithCard, "member!allowCharge",
                                {.caption = "card_charge_tile",
                                 .icon = "cash",
                                 .isEnabled = isAccountOpen,
                                 .refusalReason = expiredCardError,
                                 .execute =
                                     [](const ShownCard &view, const CompletionHandler &done) {
                                         if (view.selectedAccount.countsUses())
                                             openPrepaidUseDeductionForm(view, done);
                                         else
                                             openBalanceDeductionForm(view, done);
                                     }}),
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
                                 .execute =
                                     [](const ShownCard &view, const CompletionHandler &done) {
                                         checkPaymentNotRefunded(
                                             view, {sessionContext(), [=] { openEntryReversalForm(view, done); }},
                                             done.failureCallback());
                                     },
                                 .successMessage = "comm_rush_success"}),
        addCardPermissionChecks(
            FreezeAmount, "",
            {.caption = "freeze", .icon = "lock", .isEnabled = isOpenMoneyAccount, .execute = openFrozenAmountsWindow}),
        addCardPermissionChecks(ManageAccounts, "member!accountNew",
                                {.caption = "card_new_accnt",
                                 .icon = "add",
                                 .execute = openNewCardAccountForm,
                                 .successMessage = "mem_reCharge_success"}),
        addCardPermissionChecks(
            ManageAccounts, "member!accountClose",
            {.caption = "card_accnt_close",
             .icon = "delete",
             .isEnabled = [](const ShownCard &view) { return isAccountOpen(view) && !isMainAccount(view); },
             .refusalReason =
                 [](const ShownCard &view) {
                     return isTreatAccount(view) ? Language::text("card_treat_stays") : QString();
                 },
             .question = "card_close_alert",
             .execute =
                 [](const ShownCard &view, const CompletionHandler &done) {
                     CardFacadeService::closeCardAccountMaster(view.selectedAccount.id.toId(), done);
                 }}),
        addCardPermissionChecks(AdjustBalance, "member!accountadjust",
                                {.caption = "credit_label",
                                 .icon = "wallet",
                                 .isEnabled = isOpenMoneyAccount,
                                 .execute = openOverdraftLimitForm}),
        createPrintEntriesAction({.creditAmountField = "pay",
                                  .debitAmountField = "charge",
                                  .creditBillName = "MC_STORED_BILL",
                                  .debitBillName = "MC_CHARGE_BILL",
                                  .report = "GREP!ACCOUNT_LIST",
                                  .cardReportParameterName = "ACCNT_ID",
                                  .reportedCardId = accountRecordId}),
        createOpenScreenAction("list_mem_point_label", "star", StaticConst::CLENT_CARDPOINT),
        createReturnToHomeScreenAction<ShownCard>(),
    };
}
