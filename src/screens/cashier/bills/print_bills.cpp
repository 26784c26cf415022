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

QString lastPrintOptionsKey(const BillPrintRequest &scene)
{
    return "print_" + UserManager::getHotelCode() + u'_' + scene.sceneCode;
}

QVariantMap defaultPrintOptions(const QVariantList &bills)
{
    auto defaultBill = bills.first();
    for (const auto &bill : bills)
        if (value(bill, "isDefault") == QVariant("T"))
            defaultBill = bill;
    return {{"billCode", value(defaultBill, "billCode")},
            {"copies", qMax(1, value(defaultBill, "copies").toInt())},
            {"language", "C"}};
}

// Returns the bill type, copies and language that the user last selected on this workstation, or the defaults.
QVariantMap lastOrDefaultPrintOptions(const BillPrintRequest &scene, const QVariantList &bills)
{
    const auto lastChoice = EncryptedLocalStoreUtil::getItem(lastPrintOptionsKey(scene)).split(u'|');
    for (const auto &bill : bills)
        if (lastChoice.size() == 3 && value(bill, "billCode") == QVariant(lastChoice[0]))
            return {{"billCode", lastChoice[0]}, {"copies", lastChoice[1].toInt()}, {"language", lastChoice[2]}};
    return defaultPrintOptions(bills);
}

BillView createBillPrintDefinition(const BillPrintRequest &scene, const QVariantList &bills, const QVariantMap &choice)
{
    BillView bill;
    bill.billDataId = scene.billDataId;
    bill.billCode = choice["billCode"].toString();
    bill.listMetaCode = scene.listMetaCode;
    bill.filterSql = scene.filterSql;
    bill.parameters = scene.parameters;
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
        BillUtil::openViewer(bill);
    else
        BillUtil::print(createBillRequestForGateway(bill), bill.printCount);
}

// Prints without opening a screen, because the user is already entering other data.
void printInBackground(const BillView &bill)
{
    if (!PrinterUtil::isInAppPrint())
        return BillUtil::print(createBillRequestForGateway(bill), bill.printCount);
    fetchBillPages(bill, {},
                   {UserManager::sessionContext(), [bill](const QString &xml) {
                        const auto billPages = ReportDocument::fromXml(xml);
                        if (billPages && PrinterUtil::print(*billPages, Language::text("print_bills"), bill.printCount))
                            return showToast(Language::text("print_success"));
                        TheAlert::show(bill.name + ": " +
                                       Language::text("print_faild", Language::text("printer_missing")));
                    }});
}

void promptAndPrintBill(const BillPrintRequest &scene, const QVariantList &bills)
{
    const bool isAutomatic = scene.parameters.value("isAutoPrint") == QVariant("T");
    if (bills.isEmpty()) {
        const auto error = Language::text("print_no_bill");
        return isAutomatic ? NoticeBar::showNotice("print", error) : void(TheAlert::show(error));
    }
    if (isAutomatic)
        return printInBackground(createBillPrintDefinition(scene, bills, defaultPrintOptions(bills)));
    const auto preselection = lastOrDefaultPrintOptions(scene, bills);
    auto *billTypeInput = new SuggestDataInput(billTypeList, [bills] { return SuggestedRecords(bills); });
    billTypeInput->showWhenFocusIn = bills.size() > 1;
    billTypeInput->setMinimumWidth(Theme::size(260));
    auto *dialog =
        new FormDialog("bills_print_choise", preselection,
                       {{"billCode", "bill_define", billTypeInput, {.check = required("bill_define")}},
                        {"copies", "print_num", new CusNumericStepper(1)},
                        {"language", "language", new CodeBaseInput("language")}},
                       [scene, bills](const QVariantMap &choice, const CompletionHandler &done) {
                           const auto bill = createBillPrintDefinition(scene, bills, choice);
                           EncryptedLocalStoreUtil::setItem(
                               lastPrintOptionsKey(scene),
                               QStringList{bill.billCode, QString::number(bill.printCount), bill.laguage}.join(u'|'));
                           done();
                           printInAppOrByGateway(bill);
                       });
    dialog->addCloseLink("preview", [scene, bills, dialog] {
        QVariantMap choice;
        for (const auto *name : {"billCode", "copies", "language"})
            choice[name] = dialog->fields->value(name);
        BillUtil::openViewer(createBillPrintDefinition(scene, bills, choice));
    });
    dialog->open();
}

} // namespace

void BillPrintWndPM::printBill(const BillPrintRequest &scene)
{
    fetchPrintableBillKinds(
        bindSqlValues(u"a.is_halt = 'F' AND a.scene_code = ?", {scene.sceneCode}),
        {UserManager::sessionContext(), [scene](const QVariantList &bills) { promptAndPrintBill(scene, bills); }});
}

void BillUtil::openViewer(const BillView &bill)
{
    Views::openClient(StaticConst::CLIENT_BILL_VIEWER, QVariant::fromValue(bill));
}

void BillUtil::print(const BillOrReportRequest &bill, int copies)
{
    DeskDevices::print(IntSocketUtil::printBill(DeskDevices::currentWorkstationAndUser(), bill, copies), bill.name);
}
