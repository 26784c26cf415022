#include "app/records/list_screen.h"
#include "base/text/language.h"
#include "hotel/bill/bill_pages.h"
#include "hotel/bill/bill_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/staff/session.h"
#include "screens/settings/settings_tabs.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"

namespace {

constexpr auto billCodesServerListName = "billCodeList", billsPerScreenServerListName = "list_bill_sceneCode_yun";

FieldRules createRulesForMandatoryCodeField(const char *missingCodeError, const std::function<void()> &onEdited = {})
{
    return {.check = required(missingCodeError),
            .unknownCodeError = "catalogue_not_valid",
            .onEdited = onEdited,
            .takesWholeRow = true};
}

// A BillPrinter says on which printers the workstation prints a bill. Some fields have other names in the server's list
// than in this record.
BillPrinter rowToBillPrinter(const QVariant &row)
{
    auto printers = toRecord<BillPrinter>(row);
    printers.billCode = value(row, "bill_code").toString();
    printers.descript = value(row, "printDescript").toString();
    printers.listOrder = value(row, "list_order").toString();
    printers.createUser = value(row, "create_user").toString();
    printers.createDatetime = value(row, "create_datetime").toDateTime();
    printers.modifyUser = value(row, "modify_user").toString();
    printers.modifyDatetime = value(row, "modify_datetime").toDateTime();
    return printers;
}

// Saves the printers for the current workstation. The "data" of the server's methods is such a record.
void savePrintersOfBill(BillPrinter printers, const RecordStore<BillPrinter>::SaveCallback &saved)
{
    printers.hotelGroupId = HotelIds().group;
    printers.hotelId = HotelIds().hotel;
    printers.descriptEn = printers.descript; // the form has only one field for the description
    printers.stationCode = UserManager::getWorkStationCode();
    if (printers.isNew())
        BillFacadeService::saveData(printers, saved);
    else
        BillFacadeService::updateData(printers, saved);
}

void fetchPrintersOfAllBills(const BillPrinter &, const ListCallback &bills)
{
    const auto convertRows = [bills](QVariantList rows) {
        for (auto &row : rows)
            row = QVariant::fromValue(rowToBillPrinter(row));
        bills(rows);
    };
    const QString noCondition;
    FCommonFacadeService::listBySyslistMeta("list_bill_printer", noCondition,
                                            {UserManager::sessionContext(), convertRows});
}

const RecordStore<BillPrinter> billPrinterRecordStore{
    .find = createFetchRecordFromListFunction<BillPrinter>(fetchPrintersOfAllBills),
    .add = savePrintersOfBill,
    .update = savePrintersOfBill};

void openPrintersOfBillForm(const BillPrinter &printers, const CompletionHandler &done)
{
    auto *billCodeInput = new SuggestDataInput(SuggestCodeDescript, createServerListSource(billCodesServerListName));
    billCodeInput->setMinimumWidth(Theme::size(280));
    auto *descriptionInput = new QLineEdit;
    const auto setDefaultDescription = [billCodeInput, descriptionInput] {
        const auto billDescription = billCodeInput->translate(); // shown beside the code
        if (descriptionInput->text().isEmpty())
            descriptionInput->setText(billDescription);
    };
    auto *dialog =
        new FormDialog("settings_printers", printers,
                       {{"billCode", "bill_define", billCodeInput,
                         createRulesForMandatoryCodeField("settings_no_bill", setDefaultDescription)},
                        {"descript", "descript", descriptionInput,
                         FieldRules{.check = required("input_descript"), .takesWholeRow = true}},
                        {"printer1", "printer_first", createPrinterInput(),
                         FieldRules{.check = required("settings_no_printer"), .takesWholeRow = true}},
                        {"printer2", "standby_printer", createPrinterInput(), FieldRules{.takesWholeRow = true}},
                        {"listOrder", "rates_order", new CusNumericStepper},
                        {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}},
                       billPrinterRecordStore);
    dialog->open(done);
}

BillPrinter createBillPrinterRecord()
{
    BillPrinter printers;
    constexpr auto defaultPosition = "100", inUse = "F";
    printers.listOrder = defaultPosition;
    printers.isHalt = inUse;
    return printers;
}

// Saves which bill a screen offers for printing. On the server, such a screen is called a "scene". A new template
// applies to this bill in all screens.
void saveBillOfferedByScreen(const QVariantMap &input, const QString &oldTemplate,
                             const RecordStore<QVariantMap>::SaveCallback &saved)
{
    const auto bill = input["billCode"].toString(), newTemplate = input["template"].toString();
    // Called after the bill of the screen was saved. So if only the template can't be saved, the user gets a message,
    // but the dialog closes.
    const auto updateTemplateIfChanged = [=] {
        if (newTemplate == oldTemplate)
            saved();
        else
            BillFacadeService::updateBillDefineWithTemplate(bill, newTemplate, saved,
                                                            createFaultThenContinueCallback("bill_template", saved));
    };
    BillFacadeService::updateBillSceneLink(toRecord<BillSceneLink>(input),
                                           {UserManager::sessionContext(), updateTemplateIfChanged});
}

QString templateOfBill(const QVariantList &bills, const QVariant &billCode)
{
    for (const auto &bill : bills)
        if (value(bill, "code") == billCode)
            return value(bill, "template").toString();
    return {};
}

// `link` assigns a bill to a screen. The template is stored with the bill.
QVariantMap addTemplateOfBill(QVariantMap link, const QVariantList &bills)
{
    link["template"] = templateOfBill(bills, link["billCode"]);
    return link;
}

// The records of this store assign a bill to a screen.
RecordStore<QVariantMap> createBillSceneLinkStore(const QVariantList &bills)
{
    const auto refetchLink = [bills](const QVariantMap &link, const Callback<std::optional<QVariantMap>> &current) {
        const auto handleRows = [=](const QVariantList &rows) {
            if (rows.isEmpty())
                current(std::nullopt); // deleted meanwhile
            else
                current(addTemplateOfBill(rows.first().toMap(), bills));
        };
        FCommonFacadeService::listBySyslistMeta(billsPerScreenServerListName, bindSqlValues(u"a.id = ?", {link["id"]}),
                                                {UserManager::sessionContext(), handleRows});
    };
    const auto saveLink = [bills](const QVariantMap &input, const auto &saved) {
        saveBillOfferedByScreen(input, templateOfBill(bills, input["billCode"]), saved);
    };
    return {.find = refetchLink, .update = saveLink};
}

void openScreenBillAssignmentForm(const QVariantMap &link, const QVariantList &bills, const CompletionHandler &done)
{
    auto *billCodeInput = new SuggestDataInput(SuggestCodeDescript, [bills] { return SuggestedRecords(bills); });
    billCodeInput->setMinimumWidth(Theme::size(280));
    // Offers the templates for this screen, and those that aren't for a certain screen.
    auto *templateInput = new SuggestDataInput(
        SuggestCodeDescript,
        createServerListSource("list_bill_template_f",
                               bindSqlValues(u"(a.scene_code = '' OR a.scene_code = ?)", {link["sceneCode"]})));
    const auto showTemplateOfBill = [=] { templateInput->setText(templateOfBill(bills, billCodeInput->text())); };
    auto *dialog = new FormDialog(
        "bills_set", addTemplateOfBill(link, bills),
        {{"billCode", "bill_define", billCodeInput,
          createRulesForMandatoryCodeField("settings_no_bill", showTemplateOfBill)},
         {"template", "bill_template", templateInput, createRulesForMandatoryCodeField("settings_no_template")},
         {"listOrder", "rates_order", new CusNumericStepper},
         {"isDefault", noCaption, new CheckBoxX("is_default")},
         {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}},
        createBillSceneLinkStore(bills));
    dialog->open(done);
}

} // namespace

QWidget *createBillPrintersTab()
{
    constexpr auto requiredRight = "interface!para";
    return new ListScreen<>(
        {.source = "list_bill_printer",
         .columns = {{"bill_code", "bill_define_no", 100},
                     {"printDescript", "descript", 200},
                     {"printer1", "printer_first", 200},
                     {"printer2", "standby_printer", 200},
                     {"isHalt", "cm_halt_label", 70, GridColumn::CheckBox}}},
        {createAddAction([](const CompletionHandler &done) { openPrintersOfBillForm(createBillPrinterRecord(), done); },
                         requiredRight),
         createModifyAction([](const QVariant &row,
                               const CompletionHandler &done) { openPrintersOfBillForm(rowToBillPrinter(row), done); },
                            requiredRight),
         {.caption = "delete_label",
          .icon = "delete",
          .isEnabled = &QVariant::isValid,
          .permission = requiredRight,
          .question =
              [](const QVariant &row) { return Language::text("catalogue_delete", value(row, "printDescript")); },
          .execute =
              [](const QVariant &row, const CompletionHandler &done) {
                  BillPrinter printers;
                  printers.id = value(row, "id").toDouble();
                  BillFacadeService::deleteData(printers, done);
              }}},
        modifyRowOnEnter);
}

QWidget *createBillsPerScreenTab()
{
    const bool canEditBills = UserManager::hasRights("bill!define");
    const char *const noActionOnEnter = nullptr;
    auto *sceneBox = new ChoiceBox(
        {{"RECEPT", "settings_scene_stay"}, {"FO_BILL", "settings_scene_folio"}, {"AR_BILL", "settings_scene_ar"}});
    return new ListScreen<>(
        {.source = [](const ListQuery &query,
                      const ListCallback &answer) { fetchPrintableBillKinds(query.condition, answer); },
         .columns = {{"billCode", "bill_define_no", 100},
                     {"descript|descriptEn", "descript", 260},
                     {"listOrder", "rates_order", 70},
                     {"isDefault", "is_default", 70, GridColumn::CheckBox},
                     {"isHalt", "cm_halt_label", 70, GridColumn::CheckBox}},
         .search = {{.caption = "settings_scene",
                     .field = sceneBox,
                     .conditionOrFieldName = "a.scene_code = ?",
                     .searchesOnEdit = true}}},
        {{.caption = "modify_label",
          .icon = "edit",
          .isEnabled = [canEditBills](const QVariant &row) { return canEditBills && row.isValid(); },
          .execute =
              [](const QVariant &row, const CompletionHandler &done) {
                  const auto openForm = [row, done](const QVariantList &bills) {
                      openScreenBillAssignmentForm(row.toMap(), bills, done);
                  };
                  const QString noCondition;
                  // The form only opens if the owner of `done` still exists.
                  FCommonFacadeService::listBySyslistMeta(billCodesServerListName, noCondition, {done, openForm});
              }}},
        canEditBills ? modifyRowOnEnter : noActionOnEnter);
}
