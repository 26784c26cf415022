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

QString findChannelPayCode(const QString &channel)
{
    for (const auto &provider : ScanPayUtils::providers)
        if (channel == QLatin1String(provider.code))
            return SysOptionUtil::getSysOptionByCatalogItem("scanpay", provider.payCodeOption);
    return {};
}

// Returns an SQL condition that finds the payments with which guests have put money on the card by phone.
QString phonePaymentsToCardCondition(const ShownCard &view, const QString &channel = {})
{
    QVariantList codes;
    for (const auto &provider : ScanPayUtils::providers)
        if (channel.isEmpty() || channel == QLatin1String(provider.code))
            for (const auto &code : ScanPayUtils::paymentCodesOfProvider(provider))
                codes << code;
    return bindSqlValues(u" ca.card_id = ? and ca.ta_code in (?)",
                         {view.card.cardBase.innerCardNo.toLongLong(), QVariant(codes)});
}

// Handles the server's reply to a payment by phone. If the guest still has to confirm the payment, reports a timeout,
// because the outcome is unknown.
void handlePhonePaymentReply(const QString &serverReply, const Callback<> &paid, const Callback<Fault> &failed)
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

void openPhoneRefundForm(const ShownCard &view, const QVariant &payment, const CompletionHandler &done)
{
    const auto openRefundForm = [=](Num remaining) {
        auto *amount = new NumericTextinput;
        const Money remainingAmount = remaining.orZero();
        const auto sendRefund = [=, startedAt = createUniqueTimestamp()](const QVariantMap &,
                                                                         const CompletionHandler &refunded) {
            const auto amountText = Money(amount->value()).toString();
            auto change = view.makeBalanceChangeRequest("card_refund_of", amountText, startedAt);
            change.resultingEntryQuery = {
                "listScanPayForCard", phonePaymentsToCardCondition(view), {{"pay", -amount->value()}}};
            change.send = [=, id = valueToText(value(payment, "id"))](const Callback<> &done,
                                                                      const Callback<Fault> &failed) {
                CardFacadeService::saveReturnScanPay(id, amountText, done, failed);
            };
            change(refunded, refunded);
        };
        (new FormDialog("card_refund", QVariantMap(),
                        {view.createCardDescriptionField(),
                         {{}, "card_refund_left", new QLabel(remainingAmount.toString())},
                         {"amount", "money_colon", amount,
                          requireAtMost(amount, remainingAmount, "mem_entry_amount", "card_refund_too_much")}},
                        sendRefund))
            ->open(done);
    };
    CardFacadeService::getRemainFee(value(payment, "ta_remark").toString(),
                                    {UserManager::sessionContext(), openRefundForm});
}

void openPhonePaymentsWindow(const ShownCard &view, const CompletionHandler &done)
{
    auto *list = new ListView(
        {.source = {"listScanPayForCard", phonePaymentsToCardCondition(view)},
         .columns = {{"biz_date", "biz_date", 95},
                     {"gen_date", "gen_date_gridColumn", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
                     {"ta_descript|ta_descript_en", "descript", 150},
                     createAmountColumn("pay", "pay_label", 90)},
         .loadsWhenOpened = true});
    list->setMinimumSize(Theme::size(510), Theme::size(240));
    openListWindowForCard(
        "card_phone_payments", view, list,
        {{.caption = "card_refund",
          .icon = "undo",
          .isEnabled = [](const QVariant &payment) { return value(payment, "pay").toDouble() > 0; },
          .permission = "act!scanPay!refund",
          .execute = [view](const QVariant &payment,
                            const CompletionHandler &done) { openPhoneRefundForm(view, payment, done); },
          .successMessage = "return_success"}},
        done);
}

void openPhonePaymentToMemberCardForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *channelBox = new ChoiceBox(ScanPayUtils::providerChoices(&ScanPayUtils::Provider::nameTextKey));
    auto *amount = new NumericTextinput;
    auto *guestCodeInput = new QLineEdit;
    guestCodeInput->setEchoMode(QLineEdit::Password); // hides the code, because it authorises a payment
    guestCodeInput->setInputMethodHints(Qt::ImhLatinOnly | Qt::ImhHiddenText);
    TypeAhead::registerScannedCodeField(guestCodeInput);
    const auto validateChannel = [](const QVariant &channel) {
        const auto code = findChannelPayCode(channel.toString());
        if (code.isEmpty())
            return "card_phone_no_code";
        return LocalDBUtil::getCodeTransactionScanpayByCode(code) ? "" : "card_phone_wrong_code";
    };
    const auto sendPhonePayment = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                           const CompletionHandler &paid) {
        const auto channel = formValues["way"].toString(), amountText = Money(amount->value()).toString();
        const auto code = *LocalDBUtil::getCodeTransactionScanpayByCode(findChannelPayCode(channel));
        const auto &card = view.card.cardBase;
        CardAccount entry;
        entry.cardNo = card.cardNo;
        entry.cardId = card.innerCardNo;
        entry.taCode = code.code;
        entry.taRemark = QStringLiteral("扫码支付");
        entry.taNo = "";
        entry.taDescript = code.descript;
        entry.taDescriptEn = code.descriptEn;
        entry.genDate = startedAt;
        entry.pay = amount->value();
        auto change = view.makeBalanceChangeRequest("card_top_up_of", amountText, startedAt);
        change.resultingEntryQuery = {
            "listScanPayForCard", phonePaymentsToCardCondition(view, channel), {{"pay", amount->value()}}};
        change.isPhonePayment = true;
        const auto paymentDescription =
            QStringLiteral("钱包支付-") + UserManager::getHotelDescriptShort() + u'/' + UserManager::getHotelCode();
        change.send = [=, code = guestCodeInput->text().trimmed()](const Callback<> &done,
                                                                   const Callback<Fault> &failed) {
            CardFacadeService::saveScanAccountForCard(
                entry, channel, code, paymentDescription, "", entry.cardId, amountText,
                {UserManager::sessionContext(),
                 [=](const QString &answer) { handlePhonePaymentReply(answer, done, failed); }},
                failed);
        };
        guestCodeInput->clear(); // each code is valid for one payment only
        guestCodeInput->setFocus();
        const auto showPaymentSuccess = [paid] {
            paid();
            showToast(Language::text("alert_pay_success"));
        };
        change({UserManager::sessionContext(), showPaymentSuccess}, paid);
    };
    auto *dialog = new FormDialog(
        "card_account_scan", QVariantMap{{"way", ScanPayUtils::providers[0].code}},
        {view.createCardDescriptionField(),
         {"way", "payment_colon", channelBox, FieldRules{.check = validateChannel}},
         {"amount", "money_colon", amount,
          FieldRules{.check = required("mem_entry_amount", [amount] { return amount->value() > 0; })}},
         {"", "card_phone_code", guestCodeInput,
          FieldRules{.check = required("card_phone_scan",
                                       [guestCodeInput] { return !guestCodeInput->text().trimmed().isEmpty(); })}}},
        sendPhonePayment);
    dialog->addCloseLink("card_phone_payments", [=] { openPhonePaymentsWindow(view, done); });
    dialog->open(done);
    ScanPayFacadeService::isConfigured({dialog, [](bool isConfigured) {
                                            if (!isConfigured)
                                                TheAlert::show(Language::text("card_phone_unset"));
                                        }});
}

} // namespace

// The money always goes to the card's main account, even if the user has selected another account.
void openCardTopUpByPhonePayment(const ShownCard &view, const CompletionHandler &done)
{
    auto *login = UserManager::sessionContext();
    const auto openPaymentToMainAccount = [=](const std::optional<CardAccountMaster> &mainAccount) {
        auto mainAccountView = view;
        mainAccountView.selectedAccount = mainAccount.value_or(view.selectedAccount);
        openPhonePaymentToMemberCardForm(mainAccountView, done);
    };
    const Callback<> openNewPayment{login, [=] {
                                        CardFacadeService::findCardAccountMasterBaseByCardId(
                                            view.card.cardBase.innerCardNo, {login, openPaymentToMainAccount},
                                            done.failureCallback());
                                    }};
    const auto showPaymentArrived = [done] {
        TheAlert::show(Language::text("card_phone_arrived"));
        done();
    };
    CardBalanceChangeRequest::resolveEarlierPhonePayment(
        view.card.cardBase.innerCardNo,
        {openNewPayment, {login, showPaymentArrived}, createFaultMessageCallback(login)});
}

void checkPaymentNotRefunded(const ShownCard &view, const Callback<> &notRefunded, const Callback<Fault> &failed)
{
    const auto checkSelectedPayment = [=](const QVariantList &payments) {
        const auto isSelectedPayment = [&](const QVariant &payment) {
            return value(payment, "id") == value(view.selectedEntry, "id");
        };
        const auto payment = std::ranges::find_if(payments, isSelectedPayment);
        if (payment == payments.end())
            return notRefunded();
        const auto checkRefund = [=, paid = Money(value(*payment, "pay").toDouble())](Num remaining) {
            if (paid > Money(0) && Money(remaining.orZero()) == paid)
                notRefunded();
            else
                TheAlert::show(Language::text("card_phone_refunded"));
        };
        CardFacadeService::getRemainFee(value(*payment, "ta_remark").toString(),
                                        {UserManager::sessionContext(), checkRefund}, failed);
    };
    FCommonFacadeService::listBySyslistMeta("listScanPayForCard", phonePaymentsToCardCondition(view),
                                            {UserManager::sessionContext(), checkSelectedPayment}, failed);
}
