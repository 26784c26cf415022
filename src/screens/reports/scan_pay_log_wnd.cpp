#include "screens/reports/scan_pay_log_wnd.h"

#include "app/main_window_dependencies.h"
#include "app/open_stay.h"
#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/cashier/accredit.h"
#include "hotel/cashier/scan_log.h"
#include "hotel/cashier/scan_pay_service.h"
#include "hotel/folio/folio.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/payment_kind.h"
#include "ui/dates/date_field.h"
#include "ui/fields/choice_box.h"
#include "ui/panels/fault_message.h"

namespace {

// The payment service knows these payments, but the hotel's system (PMS, property management system) doesn't.
const ChoiceBox::Choices unpostedStatusChoices{{"NOT_IN_PMS", "scan_log_not_posted"},
                                               {"REFUND_NOT_IN_PMS", "scan_log_refund_not_posted"},
                                               {"FREEZE_NOT_IN_PMS", "scan_log_hold_not_posted"},
                                               {"UNFREEZE_NOT_IN_PMS", "scan_log_release_not_posted"}};

// Returns the id of the stay or the receivable account.
QString idOfPayingAccount(const QVariant &row) { return Num(value(row, "masterId").toDouble()).toString(); }

void fetchReceivableAccountOfPayment(const QVariant &row, const Callback<QList<ArAccountDto>> &found)
{
    const HotelIds hotel(value(row, "hotelGroupId").toDouble(), value(row, "hotelId").toDouble());
    ArAccountFacade::findArAccountInfo.forHotel(hotel)(idOfPayingAccount(row), found);
}

void fetchStayOfPayment(const QVariant &row, const Callback<std::optional<MasterBase>> &found)
{
    MasterFacadeService::findMasterBaseByMasterBaseId(idOfPayingAccount(row), found);
}

void showMissingAccount() { TheAlert::show(Language::text("scan_log_no_account"), TheAlert::noTitle); }

void openReceivableAccountOfPayment(const QList<ArAccountDto> &accounts)
{
    if (accounts.isEmpty())
        TheAlert::show(Language::text("scan_log_no_receivable"), TheAlert::noTitle);
    else if (!Views::hasScreen(StaticConst::CLIENT_ARACCOUNT))
        showMissingFeatureMessage("ar_manage_model");
    else
        Views::openClient(StaticConst::CLIENT_ARACCOUNT, QVariant::fromValue(accounts.first()));
}

} // namespace

ScanPayLogWnd::ScanPayLogWnd()
    : scanStatus(new ChoiceBox(unpostedStatusChoices))
    , scanChannel(new ChoiceBox(ScanPayUtils::providerChoices(&ScanPayUtils::Provider::scanLogTextKey)))
    , accntType(new ChoiceBox({{AccntType::Receivable, "scan_log_receivable"}, {AccntType::Folio, "scan_log_desk"}}))
    , dateStart(new DateField)
    , dateEnd(new DateField)
    , paymentListView(new ListView(
          {.source = [this](const ListQuery &query, const ListCallback &show) { fetchUnpostedPayments(query, show); },
           .columns =
               {{.title = "scan_log_channel", .width = 90, .text = ScanLog::paymentChannelText},
                {.title = "status", .width = 100, .text = ScanLog::statusText},
                {"createDatetime", "datetime", 155, GridColumn::Text, DateUtils::dateAndSecondsMask},
                {.title = "scan_log_kind" /* "What is missing" */, .width = 170, .text = ScanLog::transactionTypeText},
                {.title = "scan_log_account", .width = 90, .text = ScanLog::accountTypeText},
                {"accnt", "accounts", 95},
                createAmountColumn("totalFee", "amount", 80),
                {"hotelOutId", "scan_pay_trade_no" /* "Transaction no." */, 200}},
           .identity = "hotelOutId",
           .search = {{"status", scanStatus, "status"},
                      {"scan_log_channel", scanChannel, "channel"},
                      {"scan_log_account", accntType, "accntType"},
                      {"scan_log_from", dateStart, "from"},
                      {"to", dateEnd, "to"}},
           .rowCountTextKey = "payments_counted"}))
{
    dateStart->syncWithBusinessDate();
    dateEnd->syncWithBusinessDate();
    auto *actions = new SelectedRowActions(
        paymentListView, {{.caption = "scan_log_mend" /* "Post payment" */,
                           .icon = "repair",
                           .permission = ScanLog::permissionToPostMissingPhoneTransaction,
                           .refusalReason = [](const QVariant &row) { return row.isValid() ? "" : "scan_log_choose"; },
                           .execute = [this](const QVariant &row) { checkAccountAndPostPayment(row); }},
                          createReturnToHomeScreenAction("close_label")});
    connect(paymentListView->grid, &Grid::rowActivated, this, &ScanPayLogWnd::openAccountOfPayment);
    Column{noMargin, new ActionBar(actions), {paymentListView, 1}}.attachTo(this);
}

void ScanPayLogWnd::opened()
{
    for (auto *box : {scanStatus, scanChannel, accntType})
        box->setCurrentIndex(0);
    paymentListView->setFocus();
}

void ScanPayLogWnd::fetchUnpostedPayments(const ListQuery &query, const ListCallback &show)
{
    // If the user has just posted a payment, its result is shown with the new rows, but only once.
    const auto postedPayment = lastPostedPayment;
    lastPostedPayment = {};
    const auto firstDay = query.fields["from"].toDateTime().date(), lastDay = query.fields["to"].toDateTime().date();
    const auto periodError = ScanLog::periodError(firstDay, lastDay);
    if (!periodError.isEmpty()) {
        TheAlert::show(periodError, TheAlert::noTitle);
        return; // the user can correct the dates and search again
    }
    const auto from = firstDay.startOfDay(), end = lastDay.addDays(1).startOfDay();
    const auto status = query.fields["status"].toString();
    const auto &accountNumber = selectAccnt; // empty, unless this list was opened for a single account
    const auto showRowsAndPostingResult = [show, postedPayment](const QVariantList &rows) {
        show(rows);
        if (postedPayment.isValid())
            TheAlert::show(ScanLog::postingResultText(postedPayment, rows), TheAlert::noTitle);
    };
    const Callback<QVariantList> showPayments{contextWhileOpen(), showRowsAndPostingResult};
    const bool isSearchForHolds = status.contains("FREEZE"); // also "UNFREEZE"
    if (isSearchForHolds) {
        // The user searches for amounts that were held or released. Only Alipay can hold amounts, and only for guests'
        // folios, so the other two filters are set to these values.
        accntType->setValue(AccntType::Folio);
        scanChannel->setValue("ALIPAY");
        return AccreditFacadeService::findAlipayAuthLog(from, end, status, accountNumber, showPayments);
    }
    const bool canUserChooseAccountType = fromType == allAccountTypes; // not if it was opened for one type
    const auto accountType = canUserChooseAccountType ? query.fields["accntType"].toString() : fromType;
    ScanPayFacadeService::listScanPayLogDto(from, end, query.fields["channel"].toString(), status, accountNumber,
                                            accountType, showPayments);
}

void ScanPayLogWnd::checkAccountAndPostPayment(const QVariant &row)
{
    // The user has this permission, because the action requires it. It is empty if the payment can't be posted.
    const bool canBePosted = !ScanLog::permissionToPostMissingPhoneTransaction(row).isEmpty();
    const bool hasKnownAccountType = !ScanLog::accountTypeText(row).isEmpty();
    if (!canBePosted || !hasKnownAccountType)
        return;
    if (value(row, "accntType").toString() == AccntType::Receivable) {
        const auto postIfAccountExists = [this, row](const QList<ArAccountDto> &accounts) {
            if (accounts.isEmpty())
                showMissingAccount();
            else
                postPayment(row);
        };
        fetchReceivableAccountOfPayment(row, {contextWhileOpen(), postIfAccountExists});
    } else {
        const auto postIfStayExists = [this, row](const std::optional<MasterBase> &stay) {
            confirmAndPostPaymentOfStay(row, stay);
        };
        fetchStayOfPayment(row, {contextWhileOpen(), postIfStayExists});
    }
}

void ScanPayLogWnd::confirmAndPostPaymentOfStay(const QVariant &row, const std::optional<MasterBase> &stay)
{
    if (!stay)
        showMissingAccount();
    else if (stay->sta == StaySta::CHECKED_OUT)
        TheAlert::confirm(Language::text("scan_log_has_left"), {contextWhileOpen(), [this, row] { postPayment(row); }});
    else
        postPayment(row);
}

void ScanPayLogWnd::postPayment(const QVariant &row)
{
    const auto showErrorOrReload = [this, row](const QString &error) { showPostingErrorOrReload(row, error); };
    // With `qApp`, a failure is shown even if the user has left this screen.
    ScanLog::postMissingPhoneTransaction(row, {contextWhileOpen(), showErrorOrReload},
                                         createFaultMessageCallback(qApp));
}

void ScanPayLogWnd::showPostingErrorOrReload(const QVariant &row, const QString &error)
{
    if (!error.isEmpty()) {
        TheAlert::show(error, TheAlert::noTitle);
        return;
    }
    lastPostedPayment = row;
    paymentListView->reload();
}

void ScanPayLogWnd::openAccountOfPayment(const QVariant &row)
{
    if (ScanLog::accountTypeText(row).isEmpty())
        return;
    const auto openCurrentOrArchivedStay = [row](const std::optional<MasterBase> &stay) {
        const Num idInArchive = value(row, "accnt").toDouble();
        if (stay)
            openStay(stay->id);
        else
            openStay(idInArchive, StayScreenChoice::ArchivedStay);
    };
    if (value(row, "accntType").toString() == AccntType::Receivable)
        fetchReceivableAccountOfPayment(row, {contextWhileOpen(), openReceivableAccountOfPayment});
    else
        fetchStayOfPayment(row, {contextWhileOpen(), openCurrentOrArchivedStay});
}
