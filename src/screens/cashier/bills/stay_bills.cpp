#include "screens/cashier/bills/stay_bills.h"

#include "app/rights.h"
#include "app/window/notice_bar.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/sql.h"
#include "hotel/cashier/article_sale.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "screens/cashier/bills/print_bills.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

// Codes of the two bills for deposits. An option of the hotel selects one of them.
constexpr auto depositReceiptCode = "209", advancePaymentReceiptCode = "210";

// Codes of the server's lists with the lines of a folio.
constexpr auto folioLineListCode = "checkoutBill", archivedFolioLineListCode = "checkOutBillHis";

// The code of a settlement is its id with this prefix, such as "B77".
constexpr auto settlementCodePrefix = u'B';
QString settlementIdFromCode(const QString &code) { return code.mid(1); } // "77"

QString addHotelCondition(QStringView condition, const QVariantList &values)
{
    return bindSqlValues(u"a.hotel_group_id = ? AND a.hotel_id = ? AND ",
                         {UserManager::getHotelGroupId().toId(), UserManager::getHotelId().toId()}) +
           bindSqlValues(condition, values);
}

// If only one folio line is printed, `singleLine` is its id.
void fetchBillHeaderAndPrint(Num stay, Num singleLine,
                             const std::function<void(const QVariantMap &billHeader)> &printWithHeader)
{
    AccountDto request;
    request.accnt = stay.toString();
    if (singleLine.hasValue()) {
        request.fixedCharge.emplace();
        request.fixedCharge->id = singleLine; // the server expects the line's id here
    }
    fetchBillHeader(request, {UserManager::sessionContext(), printWithHeader});
}

void printFolioLines(Num stay, const QString &listCode, const QString &lineCondition, const QString &settlementId = {},
                     bool isAutomatic = false)
{
    const Num noSingleLine;
    fetchBillHeaderAndPrint(stay, noSingleLine, [=](QVariantMap billHeader) {
        billHeader.insert(folioBillParameters(settlementId));
        if (isAutomatic)
            billHeader["isAutoPrint"] = "T";
        BillPrintWndPM::printBill({.sceneCode = BillScene::Folio,
                                   .billDataId = stay.toString(),
                                   .parameters = billHeader,
                                   .listMetaCode = listCode,
                                   .filterSql = lineCondition});
    });
}

// Lets the user select one of `rows`, and passes its code to `handleCode`.
void openSingleRowSelectionDialog(const char *title, const QVariantList &rows,
                                  const std::function<void(const QString &code)> &handleCode)
{
    auto *rowInput = new SuggestDataInput(SuggestCodeDescript, [rows] { return SuggestedRecords(rows); });
    const QVariantMap preselection{{"code", value(rows.first(), "code")}};
    const auto passOnCode = [handleCode](const QVariantMap &choice, const CompletionHandler &done) {
        done();
        handleCode(choice["code"].toString());
    };
    auto *dialog =
        new FormDialog(title, preselection, {{"code", title, rowInput, {.check = required(title)}}}, passOnCode);
    dialog->open();
}

// Fetches the settlements of a stay, latest first.
void fetchSettlementsOfStay(Num stay, const std::function<void(const QVariantList &rows)> &showRows)
{
    const auto convertToRows = [showRows](const QVariantList &settlements) {
        QVariantList rows;
        for (const auto &settlement : settlements) {
            const auto text = settlementTimeAndAmount(settlement);
            rows << QVariantMap{
                {"code", settlementCodePrefix + Num(value(settlement, "closeId").toDouble()).toString()},
                {"descript", text},
                {"descriptEn", text}};
        }
        showRows(rows);
    };
    FolioChanges::fetchSettlements(stay, {UserManager::sessionContext(), convertToRows});
}

} // namespace

QVariantMap folioBillParameters(const QString &settlementId)
{
    return {{"VARO_FO_BILL_TYPE", "0"}, // this and the next two parameters are the same for all bills
            {"VARO_FO_BILL_SORT", "0"},
            {"VARO_FO_BILL_CLASS", "0"},
            {"VARO_FO_BILL_KEY", settlementId}};
}

void fetchBillHeader(const AccountDto &bill, const Callback<QVariantMap> &found)
{
    const auto replaceMissingTexts = [found](QVariantMap billHeader) {
        // Otherwise, they would be printed as "null".
        for (const auto *text : {"masterName", "masterName2", "guestAddress", "groupName", "groupName2", "rmno"})
            billHeader[text] = valueToText(billHeader[text]);
        found(billHeader);
    };
    AccountSubFacadeService::getMasterObj(bill, {UserManager::sessionContext(), replaceMissingTexts});
}

void printRegistrationForm(const FMasterDto &guest, bool isAutomatic)
{
    const bool hasPermission = UserManager::hasRights("bill!fo");
    if (!hasPermission || guest.isNew()) {
        const auto *saveStayFirst = "add_reg_form", *permissionMissing = "now_user_no_limit";
        const auto error = Language::text(hasPermission ? saveStayFirst : permissionMissing);
        if (isAutomatic)
            NoticeBar::showNotice("print", error);
        else
            TheAlert::show(error);
        return;
    }
    QVariantMap parameters{{"M_NAME", guest.masterGuest.name}, {"M_RMNO", guest.masterBase.rmno}};
    if (isAutomatic)
        parameters["isAutoPrint"] = "T";
    BillPrintWndPM::printBill({.sceneCode = BillScene::RegistrationForm,
                               .billDataId = guest.masterBase.id.toString(),
                               .parameters = parameters});
}

void printCurrentRegistrationForm(const FMasterDto &guest, const FMasterDto &loaded)
{
    if (guest.isNew())
        return printRegistrationForm(guest); // only shows why the form of an unsaved stay can't be printed
    const auto printCurrentGuest = [=](const std::optional<FMasterDto> &current) {
        if (current)
            printRegistrationForm(StayDesk::mergeUserEdits(*current, guest, loaded));
        else
            TheAlert::show(Language::text("stay_gone"));
    };
    StayDesk::load(guest.masterBase.id, guest.isHistory(), {UserManager::sessionContext(), printCurrentGuest});
}

// Each of the two options alone is sufficient for a receipt.
static int defaultDepositReceiptCount()
{
    const int count = optionValue("account", "deposit_print_num").toInt();
    const bool isReceiptRequired = isOptionOn("account", "print_deposit_in");
    return isReceiptRequired ? qMax(1, count) : count;
}

// Returns the values for the receipt's template, which reads some of them under several names.
static QVariantMap createDepositReceiptParameters(Num stay, Num lineId, const Account &line, QVariantMap billHeader)
{
    const auto user = UserManager::getUserCode();
    billHeader.insert({{"serilNum", lineId.toString()},
                       {"accnt", stay.toString()},
                       {"taNo", line.taNo},
                       {"taCode", line.taDescript}, // printed as the payment method
                       {"pay", line.pay.toString()},
                       {"payUpper", ChineseNumberLowerToUpper::conver(line.pay.toDouble())},
                       {"cashierUser", user},
                       {"CheckUserCode", user},
                       {"DepositUserCode", user},
                       {"CheckUser", UserManager::getUserName()},
                       {"DepositUserName", UserManager::getUserName()},
                       {"ksCardNo", billHeader["cardNo"]},
                       {"remark", billHeader["masterRemark"]},
                       {"genDatetime", billHeader["genDate"]}});
    return billHeader;
}

void printDepositReceipt(Num stay, Num line, std::optional<int> requestedCopies)
{
    const int copies = requestedCopies.value_or(defaultDepositReceiptCount());
    if (copies == 0)
        return;
    // The option selects one of the two receipts: "RM" the first one, any other value the second one.
    const bool usesDepositReceipt = optionValue("system", "sys_deposit_type") == u"RM";
    const auto *receiptCode = usesDepositReceipt ? depositReceiptCode : advancePaymentReceiptCode;
    fetchBillHeaderAndPrint(stay, line, [=](const QVariantMap &billHeader) {
        const auto printLine = [=](const Account &postedLine) {
            const auto parameters = createDepositReceiptParameters(stay, line, postedLine, billHeader);
            BillUtil::print({.code = receiptCode, .printedRecordId = stay.toString(), .parameters = parameters},
                            copies);
        };
        AccountFacadeService::findAccountById(line, {UserManager::sessionContext(), printLine});
    });
}

// Returns the choices between the bills of the guest, the room and the linked rooms. Their codes are lists of accounts.
static QVariantList createAccountChoices(const QString &stayId, const QString &linkedAccounts,
                                         const QString &sharerAccounts)
{
    QVariantList choices{QVariantMap{{"code", stayId}, {"descript", Language::text("print_this_guest")}}};
    if (!sharerAccounts.isEmpty())
        choices << QVariantMap{{"code", stayId + ',' + sharerAccounts},
                               {"descript", Language::text("print_this_room")}};
    if (!linkedAccounts.isEmpty()) // unlike `sharerAccounts`, they include `stayId`
        choices << QVariantMap{{"code", linkedAccounts}, {"descript", Language::text("print_linked_rooms")}};
    for (auto &choice : choices)
        setValue(choice, "descriptEn", value(choice, "descript"));
    return choices;
}

// `choice` is either a list of accounts, or the code of a settlement.
static void printAccountsOrSettlement(Num stay, const QString &choice)
{
    const bool isSettlement = choice.startsWith(settlementCodePrefix); // ids of accounts are numbers
    if (isSettlement)
        return printSettlementBill(stay, settlementIdFromCode(choice).toDouble());
    // Excludes both halves of a reversal or transfer, which add up to zero.
    const auto linesOfAccounts = addHotelCondition(u"a.accnt IN (?) AND (a.close_flag IS NULL OR a.close_flag <> 'C')",
                                                   {QVariant(choice.split(u','))});
    printFolioLines(stay, folioLineListCode, linesOfAccounts);
}

void printStayBill(Num stay, const QString &linkedAccounts, const QString &sharerAccounts,
                   CheckOutStatus checkOutStatus)
{
    const auto stayId = stay.toString();
    const auto accountChoices = createAccountChoices(stayId, linkedAccounts, sharerAccounts);
    const auto printChoice = [stay](const QString &choice) { printAccountsOrSettlement(stay, choice); };
    const auto promptAccountsOrSettlement = [=](const QVariantList &settlements) {
        const bool isSettlementWholeBill = checkOutStatus == CheckOutStatus::LeftAsOnlyGuest && settlements.size() == 1;
        QVariantList choices;
        if (checkOutStatus == CheckOutStatus::LeftAsOneOfSeveral) // a settlement is probably the guests' common bill
            choices = settlements + accountChoices;
        else if (isSettlementWholeBill) // the guest's account is the same bill, so it is offered only once
            choices = accountChoices;
        else
            choices = accountChoices + settlements;
        if (choices.size() == 1)
            printChoice(stayId);
        else
            openSingleRowSelectionDialog("print_account", choices, printChoice);
    };
    // All article sales are posted to one common account, where each sale is a settlement. Their bills are printed in
    // the sales screen, so none are offered here.
    if (stay == ArticleSale::salesAccount())
        promptAccountsOrSettlement({});
    else
        fetchSettlementsOfStay(stay, promptAccountsOrSettlement);
}

void printSettlementBill(Num stay, Num closeId, bool isAutomatic)
{
    printFolioLines(stay, folioLineListCode, addHotelCondition(u"a.close_id = ?", {closeId.toId()}), closeId.toString(),
                    isAutomatic);
}

void printArchivedStayBill(Num stay)
{
    const auto printSettlement = [stay](const QString &code) {
        const auto settlementId = settlementIdFromCode(code);
        const auto linesOfSettlement = addHotelCondition(u"a.close_id = ?", {settlementId.toLongLong()});
        printFolioLines(stay, archivedFolioLineListCode, linesOfSettlement, settlementId);
    };
    fetchSettlementsOfStay(stay, [printSettlement](const QVariantList &settlements) {
        if (settlements.isEmpty())
            TheAlert::show(Language::text("print_account_not_exists"));
        else
            openSingleRowSelectionDialog("print_check_bill", settlements, printSettlement);
    });
}
