#include "screens/cards/phone_top_up.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/cashier/scan_pay_service.h"
#include "hotel/member/card_service.h"
#include "hotel/staff/session.h"
#include "local/codes/payment_kind.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/cards/card_forms.h"
#include "screens/cards/card_windows.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

// Returns the payment code that the hotel has set for a provider of phone payments, such as "WEIXIN".
QString payCodeOfProvider(const QString &providerCode)
{
    for (const auto &provider : ScanPayUtils::providers)
        if (providerCode == QLatin1String(provider.code))
            return SysOptionUtil::getSysOptionByCatalogItem("scanpay", provider.payCodeOption);
    return {};
}

// Returns an SQL condition that finds the payments with which guests have put money on the card by phone. `provider`
// can limit them to one provider.
QString phonePaymentsToCardCondition(const ShownCard &shownCard, const QString &provider = {})
{
    QVariantList payCodes;
    for (const auto &candidate : ScanPayUtils::providers) {
        const bool isIncluded = provider.isEmpty() || provider == QLatin1String(candidate.code);
        if (!isIncluded)
            continue;
        // A provider can have a second code, and the server uses either of them.
        for (const auto &code : ScanPayUtils::paymentCodesOfProvider(candidate))
            payCodes << code;
    }
    const auto innerCardNo = shownCard.card.cardBase.innerCardNo.toLongLong(); // the server's list calls it card_id
    return bindSqlValues(u" ca.card_id = ? and ca.ta_code in (?)", {innerCardNo, QVariant(payCodes)});
}

// The reply consists of a status, a comma and a text, such as "FAIL,Not enough money". If the guest still has to
// confirm the payment on the phone, its outcome is unknown, so this is reported as a timeout.
void reportPhonePaymentResult(const QString &serverReply, const Callback<> &paid, const Callback<Fault> &failed)
{
    const auto status = serverReply.section(u',', 0, 0);
    if (status == u"SUCCESS")
        return paid();
    const bool isPaymentRefused = status == u"FAIL";
    Fault fault;
    fault.kind = isPaymentRefused ? Fault::Business : Fault::TimedOut;
    fault.faultString = serverReply.section(u',', 1);
    if (fault.faultString.isEmpty())
        fault.faultString = Language::text(isPaymentRefused ? "card_phone_failed" : "card_phone_waits");
    failed(fault);
}

// Returns the number of a phone payment. In the server's list, the remark contains it.
QString phonePaymentNumber(const QVariant &payment) { return value(payment, "ta_remark").toString(); }

void openPhoneRefundForm(const ShownCard &shownCard, const QVariant &payment, Money refundableAmount,
                         const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp(); // identifies the request, so that a retry isn't booked twice
    auto *amountInput = new NumericTextinput;
    const auto sendRefund = [=](const QVariantMap &, const CompletionHandler &refunded) {
        const auto amountText = Money(amountInput->value()).toString();
        // The form has no other values than the amount, which `resultingEntryQuery` contains.
        auto request = shownCard.makeBalanceChangeRequest("card_refund_of", amountText, formOpenedAt);
        // If the reply gets lost, this query finds out whether the server has booked the refund.
        request.resultingEntryQuery = {.listCode = "listScanPayForCard",
                                       .listCondition = phonePaymentsToCardCondition(shownCard),
                                       .expectedValues = {{"pay", -amountInput->value()}}}; // a negative payment
        request.send = [=](const Callback<> &sent, const Callback<Fault> &failed) {
            CardFacadeService::saveReturnScanPay(valueToText(value(payment, "id")), amountText, sent, failed);
        };
        sendBalanceChange(request, refunded);
    };
    auto *dialog =
        new FormDialog("card_refund", QVariantMap(),
                       {shownCard.createCardDescriptionField(),
                        {noFieldName, "card_refund_left", new QLabel(refundableAmount.toString())},
                        {"amount", "money_colon", amountInput,
                         requireAtMost(amountInput, refundableAmount, "mem_entry_amount", "card_refund_too_much")}},
                       sendRefund);
    dialog->open(done);
}

void refundPhonePayment(const ShownCard &shownCard, const QVariant &payment, const CompletionHandler &done)
{
    const auto openRefundForm = [=](Num refundableAmount) {
        openPhoneRefundForm(shownCard, payment, refundableAmount.orZero(), done);
    };
    CardFacadeService::getRemainFee(phonePaymentNumber(payment), {UserManager::sessionContext(), openRefundForm});
}

void openPhonePaymentsWindow(const ShownCard &shownCard, const CompletionHandler &done)
{
    auto *list = new ListView(
        {.source = {"listScanPayForCard", phonePaymentsToCardCondition(shownCard)},
         .columns = {{"biz_date", "biz_date", 95},
                     {"gen_date", "gen_date_gridColumn", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
                     {"ta_descript|ta_descript_en", "descript", 150},
                     createAmountColumn("pay", "pay_label", 90)},
         .loadsWhenOpened = true});
    list->setMinimumSize(Theme::size(510), Theme::size(240));
    const auto isPayment = [](const QVariant &row) { return value(row, "pay").toDouble() > 0; }; // not a refund
    const auto refundSelectedPayment = [shownCard](const QVariant &payment, const CompletionHandler &refunded) {
        refundPhonePayment(shownCard, payment, refunded);
    };
    openListWindowForCard("card_phone_payments", shownCard, list,
                          {{.caption = "card_refund",
                            .icon = "undo",
                            .isEnabled = isPayment,
                            .permission = "act!scanPay!refund",
                            .execute = refundSelectedPayment,
                            .successMessage = "return_success"}},
                          done);
}

QString validateProvider(const QVariant &provider)
{
    const auto payCode = payCodeOfProvider(provider.toString());
    if (payCode.isEmpty())
        return "card_phone_no_code";
    return LocalDBUtil::getCodeTransactionScanpayByCode(payCode) ? "" : "card_phone_wrong_code";
}

CardAccount createPhonePaymentEntry(const CardBase &card, const CodeTransaction &payCode, double amount,
                                    const QDateTime &paidAt)
{
    CardAccount entry;
    entry.cardNo = card.cardNo;
    entry.cardId = card.innerCardNo;
    entry.taCode = payCode.code;
    entry.taRemark = QStringLiteral("扫码支付"); // "payment by scanned code"
    entry.taNo = "";
    entry.taDescript = payCode.descript;
    entry.taDescriptEn = payCode.descriptEn;
    entry.genDate = paidAt;
    entry.pay = amount;
    return entry;
}

// Sends a payment to a provider, which charges the guest. `scannedCode` was scanned from the guest's phone.
void sendPhonePayment(const ShownCard &shownCard, const QString &provider, const QString &scannedCode, double amount,
                      const QDateTime &formOpenedAt, const CompletionHandler &paid)
{
    // validateProvider() has checked that the code exists.
    const auto payCode = *LocalDBUtil::getCodeTransactionScanpayByCode(payCodeOfProvider(provider));
    const auto entry = createPhonePaymentEntry(shownCard.card.cardBase, payCode, amount, formOpenedAt);
    const auto amountText = Money(amount).toString();
    // "Wallet payment", with the hotel's name and code.
    const auto paymentDescription =
        QStringLiteral("钱包支付-") + UserManager::getHotelDescriptShort() + u'/' + UserManager::getHotelCode();
    auto request = shownCard.makeBalanceChangeRequest("card_top_up_of", amountText, formOpenedAt);
    request.isPhonePayment = true; // the guest may still pay after the reply
    request.resultingEntryQuery = {.listCode = "listScanPayForCard",
                                   .listCondition = phonePaymentsToCardCondition(shownCard, provider),
                                   .expectedValues = {{"pay", amount}}};
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        const auto reportResult = [=](const QString &reply) { reportPhonePaymentResult(reply, done, failed); };
        CardFacadeService::saveScanAccountForCard(entry, provider, scannedCode, paymentDescription, unusedText,
                                                  entry.cardId, amountText,
                                                  {UserManager::sessionContext(), reportResult}, failed);
    };
    const auto showPaymentSuccess = [paid] {
        paid();
        showToast(Language::text("alert_pay_success"));
    };
    request({UserManager::sessionContext(), showPaymentSuccess}, paid.failureCallback());
}

void openPhonePaymentForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *providerBox = new ChoiceBox(ScanPayUtils::providerChoices(&ScanPayUtils::Provider::nameTextKey));
    auto *amountInput = new NumericTextinput;
    auto *scannedCodeInput = new QLineEdit;
    scannedCodeInput->setEchoMode(QLineEdit::Password); // hides the code, because it authorises a payment
    scannedCodeInput->setInputMethodHints(Qt::ImhLatinOnly | Qt::ImhHiddenText);
    TypeAhead::registerScannedCodeField(scannedCodeInput); // receives scans also while the amount has the focus
    const auto pay = [=](const QVariantMap &formValues, const CompletionHandler &paid) {
        const auto scannedCode = scannedCodeInput->text().trimmed();
        scannedCodeInput->clear();    // each code is valid for one payment only
        scannedCodeInput->setFocus(); // if the payment fails, the user scans another code
        sendPhonePayment(shownCard, formValues["way"].toString(), scannedCode, amountInput->value(), formOpenedAt,
                         paid);
    };
    const auto isCodeEntered = [scannedCodeInput] { return !scannedCodeInput->text().trimmed().isEmpty(); };
    auto *dialog = new FormDialog(
        "card_account_scan", QVariantMap{{"way", ScanPayUtils::providers[0].code}},
        {shownCard.createCardDescriptionField(),
         {"way", "payment_colon", providerBox, FieldRules{.check = validateProvider}},
         {"amount", "money_colon", amountInput,
          FieldRules{.check = errorUnless("mem_entry_amount", [amountInput] { return amountInput->value() > 0; })}},
         {noFieldName, "card_phone_code", scannedCodeInput, // pay() reads this input itself
          FieldRules{.check = errorUnless("card_phone_scan", isCodeEntered)}}},
        pay);
    const auto openEarlierPayments = [=] { openPhonePaymentsWindow(shownCard, done); };
    dialog->addCloseLink("card_phone_payments", openEarlierPayments);
    dialog->open(done);
    // Only a warning: the user can still continue, or open the earlier payments.
    const auto warnIfNotConfigured = [](bool isConfigured) {
        if (!isConfigured)
            TheAlert::show(Language::text("card_phone_unset"));
    };
    ScanPayFacadeService::isConfigured({dialog, warnIfNotConfigured});
}

// The money always goes to the card's main account, even if the user has selected another account.
void fetchMainAccountAndOpenPaymentForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto openForm = [=](const std::optional<CardAccountMaster> &mainAccount) {
        auto cardWithMainAccount = shownCard; // the screen still shows the account that the user has selected
        // The account is only part of the description in the form. The payment contains the card, but no account.
        cardWithMainAccount.selectedAccount = mainAccount.value_or(shownCard.selectedAccount);
        openPhonePaymentForm(cardWithMainAccount, done);
    };
    CardFacadeService::findCardAccountMasterBaseByCardId(
        shownCard.card.cardBase.innerCardNo, {UserManager::sessionContext(), openForm}, done.failureCallback());
}

void checkWholePaymentRefundable(const QVariant &payment, const Callback<> &refundable, const Callback<Fault> &failed)
{
    const auto paid = Money(value(payment, "pay").toDouble());
    const auto checkRefundableAmount = [=](Num refundableAmount) {
        const bool isFullyRefundable = paid > Money(0) && Money(refundableAmount.orZero()) == paid;
        if (isFullyRefundable)
            refundable();
        else
            TheAlert::show(Language::text("card_phone_refunded"));
    };
    CardFacadeService::getRemainFee(phonePaymentNumber(payment), {UserManager::sessionContext(), checkRefundableAmount},
                                    failed);
}

} // namespace

void openCardTopUpByPhonePayment(const ShownCard &shownCard, const CompletionHandler &done)
{
    auto *session = UserManager::sessionContext();
    // First looks for an earlier payment whose outcome is unknown, so that the guest doesn't pay twice.
    const auto openNewPayment = [=] { fetchMainAccountAndOpenPaymentForm(shownCard, done); };
    const auto showEarlierPaymentArrived = [done] {
        TheAlert::show(Language::text("card_phone_arrived"));
        done();
    };
    CardBalanceChangeRequest::resolveEarlierPhonePayment(shownCard.card.cardBase.innerCardNo,
                                                         {.notPending = {session, openNewPayment},
                                                          .paymentFound = {session, showEarlierPaymentArrived},
                                                          .stillPending = createFaultMessageCallback(session)});
}

void checkPaymentNotRefunded(const ShownCard &shownCard, const Callback<> &notRefunded, const Callback<Fault> &failed)
{
    const auto checkSelectedPayment = [=](const QVariantList &phonePayments) {
        const auto isSelectedPayment = [&](const QVariant &payment) {
            return value(payment, "id") == value(shownCard.selectedEntry, "id");
        };
        const auto payment = std::ranges::find_if(phonePayments, isSelectedPayment);
        const bool isPaidByPhone = payment != phonePayments.end();
        if (isPaidByPhone)
            checkWholePaymentRefundable(*payment, notRefunded, failed);
        else
            notRefunded();
    };
    FCommonFacadeService::listBySyslistMeta("listScanPayForCard", phonePaymentsToCardCondition(shownCard),
                                            {UserManager::sessionContext(), checkSelectedPayment}, failed);
}
