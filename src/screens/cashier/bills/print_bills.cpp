#include "screens/cashier/bills/print_bills.h"

#include "app/desk_devices.h"
#include "app/window/module_area.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/bill/bill_pages.h"
#include "hotel/calls/sql.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/record_model.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"
#include "ui/report/printer_util.h"
#include "ui/theme/theme.h"

namespace {

constexpr CodeListDefinition billTypeList{.key = "billCode",
                                          .columns = {{{"billCode", "bill_define_no", 130}, SuggestLists::descript}}};

QString lastPrintOptionsKey(const BillPrintRequest &request)
{
    return "print_" + UserManager::getHotelCode() + u'_' + request.sceneCode;
}

QVariantMap defaultPrintOptions(const QVariantList &bills)
{
    auto defaultBill = bills.first();
    for (const auto &bill : bills)
        if (value(bill, "isDefault") == QVariant("T"))
            defaultBill = bill;
    return {{"billCode", value(defaultBill, "billCode")},
            {"copies", qMax(1, value(defaultBill, "copies").toInt())},
            {"language", chineseBillLanguage}};
}

// Returns the bill type, copies and language that the user last selected on this workstation, or the defaults.
QVariantMap lastOrDefaultPrintOptions(const BillPrintRequest &request, const QVariantList &bills)
{
    // Stored as "209|1|C": the bill code, the number of copies and the language.
    const auto lastChoice = EncryptedLocalStoreUtil::getItem(lastPrintOptionsKey(request)).split(u'|');
    if (lastChoice.size() != 3) // nothing was printed yet
        return defaultPrintOptions(bills);
    const auto &billCode = lastChoice[0], &copies = lastChoice[1], &language = lastChoice[2];
    const auto isLastBill = [&](const QVariant &bill) { return value(bill, "billCode") == QVariant(billCode); };
    if (!std::ranges::any_of(bills, isLastBill)) // the hotel no longer offers it
        return defaultPrintOptions(bills);
    return {{"billCode", billCode}, {"copies", copies.toInt()}, {"language", language}};
}

BillView createBillView(const BillPrintRequest &request, const QVariantList &bills, const QVariantMap &choice)
{
    BillView bill;
    bill.billDataId = request.billDataId;
    bill.billCode = choice["billCode"].toString();
    bill.listMetaCode = request.listMetaCode;
    bill.filterSql = request.filterSql;
    bill.parameters = request.parameters;
    bill.laguage = choice["language"].toString();
    bill.printCount = choice["copies"].toInt();
    for (const auto &row : bills)
        if (value(row, "billCode") == QVariant(bill.billCode))
            bill.name = localizedValue(row, "descript|descriptEn").toString();
    return bill;
}

// Prints with the viewer or the device gateway, depending on the settings of the workstation.
void printInAppOrByGateway(BillView bill)
{
    bill.immediatelyPrint = PrinterUtil::isInAppPrint();
    if (bill.immediatelyPrint)
        BillUtil::openViewer(bill); // which then prints it
    else
        BillUtil::print(createBillRequestForGateway(bill), bill.printCount);
}

// Fetches the pages that are missing in `fetched`, and then prints the bill. A reply may contain only some of them.
void fetchMissingPagesAndPrint(const BillView &bill, const ReportDocument &fetched)
{
    const int firstMissingPage = fetched.firstMissingPage();
    const auto addPages = [=](const QString &xml) {
        const auto newPages = ReportDocument::fromXml(xml);
        auto allPages = fetched;
        if (newPages)
            allPages.addPages(*newPages);
        const bool isPageMissing = allPages.firstMissingPage() < allPages.pageCount;
        const bool hasProgress = allPages.firstMissingPage() > firstMissingPage;
        if (isPageMissing && hasProgress)
            return fetchMissingPagesAndPrint(bill, allPages);
        const bool isPrinted =
            newPages && !isPageMissing && PrinterUtil::print(allPages, Language::text("print_bills"), bill.printCount);
        if (isPrinted)
            showToast(Language::text("print_success"));
        else // mostly because the printer can't be reached
            TheAlert::show(bill.name + ": " + Language::text("print_faild", Language::text("printer_missing")));
    };
    constexpr int chosenByServer = 0;
    fetchBillPages(bill, {.first = firstMissingPage, .last = chosenByServer},
                   {UserManager::sessionContext(), addPages});
}

// Prints without opening a screen, because the user is already entering other data.
void printInBackground(const BillView &bill)
{
    if (PrinterUtil::isInAppPrint())
        fetchMissingPagesAndPrint(bill, ReportDocument());
    else
        BillUtil::print(createBillRequestForGateway(bill), bill.printCount);
}

// Lets the user select one of `bills`, the types that the hotel offers.
void openPrintDialog(const BillPrintRequest &request, const QVariantList &bills)
{
    auto *billTypeInput = new SuggestDataInput(billTypeList, [bills] { return SuggestedRecords(bills); });
    billTypeInput->showWhenFocusIn = bills.size() > 1;
    billTypeInput->setMinimumWidth(Theme::size(260));
    const auto storeChoiceAndPrint = [request, bills](const QVariantMap &choice, const CompletionHandler &done) {
        const auto bill = createBillView(request, bills, choice);
        const QStringList lastChoice{bill.billCode, QString::number(bill.printCount), bill.laguage};
        EncryptedLocalStoreUtil::setItem(lastPrintOptionsKey(request), lastChoice.join(u'|'));
        done();
        printInAppOrByGateway(bill);
    };
    auto *dialog = new FormDialog("bills_print_choise", lastOrDefaultPrintOptions(request, bills),
                                  {{"billCode", "bill_define", billTypeInput, {.check = required("bill_define")}},
                                   {"copies", "print_num", new CusNumericStepper(1)},
                                   {"language", "language", new CodeBaseInput("language")}},
                                  storeChoiceAndPrint);
    // Closes the dialog and shows the bill without printing it.
    dialog->addCloseLink("preview", [request, bills, dialog] {
        QVariantMap choice;
        for (const auto *name : {"billCode", "copies", "language"})
            choice[name] = dialog->fields->value(name);
        BillUtil::openViewer(createBillView(request, bills, choice));
    });
    dialog->open();
}

void printAutomaticallyOrOpenDialog(const BillPrintRequest &request, const QVariantList &bills)
{
    const bool isAutomatic = request.parameters.value("isAutoPrint") == QVariant("T");
    const auto noBillError = Language::text("print_no_bill");
    if (bills.isEmpty() && isAutomatic)
        NoticeBar::showNotice("print", noBillError);
    else if (bills.isEmpty())
        TheAlert::show(noBillError);
    else if (isAutomatic) // the user's last options only count in the dialog
        printInBackground(createBillView(request, bills, defaultPrintOptions(bills)));
    else
        openPrintDialog(request, bills);
}

} // namespace

// BillPrintWndPM is a namespace for the print dialog.
void BillPrintWndPM::printBill(const BillPrintRequest &request)
{
    const auto billsForScene = bindSqlValues(u"a.is_halt = 'F' AND a.scene_code = ?", {request.sceneCode});
    const auto print = [request](const QVariantList &bills) { printAutomaticallyOrOpenDialog(request, bills); };
    fetchPrintableBillKinds(billsForScene, {UserManager::sessionContext(), print});
}

void BillUtil::openViewer(const BillView &bill)
{
    Views::openClient(StaticConst::CLIENT_BILL_VIEWER, QVariant::fromValue(bill));
}

void BillUtil::print(const BillOrReportRequest &bill, int copies)
{
    DeskDevices::print(IntSocketUtil::printBill(DeskDevices::currentWorkstationAndUser(), bill, copies), bill.name);
}
