#include "screens/sales/sales_people.h"

#include "app/commands.h"
#include "hotel/sales/sales_man_service.h"
#include "hotel/staff/session.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/theme/icon.h"

using namespace SalesmanFacadeService; // the server's requests for salespeople

namespace {

QWidget *createManageSalesGroupsButton(SuggestDataGrid * /*listOfGroups*/)
{
    auto *addSalesGroup =
        createPushButton("sales_team_manage", qApp, [] { openScreenIfPermitted(StaticConst::CLIENT_SALESGROUP); });
    addSalesGroup->setIcon(icon("add"));
    setStyleClass(addSalesGroup, "link");
    if (!Views::hasScreen(StaticConst::CLIENT_SALESGROUP))
        addSalesGroup->hide();
    return addSalesGroup;
}

// The list of sales groups, with a button for the screen that manages them.
constexpr CodeListDefinition SuggestSalesCodeDescript{.searchedFields = {}, // only the code
                                                      .createFilterControls = createManageSalesGroupsButton};

QString idNumberError(const QVariant &number, const FieldTable &form)
{
    constexpr QLatin1String identityCard{"01"};
    if (form.text("salesman.idCode") != identityCard)
        return {};
    const auto length = number.toString().size();
    const bool isLengthValid = length == 0 || length == 15 || length == 18; // 15 on old cards
    return isLengthValid ? QString() : QStringLiteral("edit_vip_idNo_error");
}

SalesManDto createDefaultSalesperson()
{
    SalesManDto person;
    // The server expects empty texts, not null.
    for (const auto field : {&SalesMan::nation, &SalesMan::country, &SalesMan::lastName, &SalesMan::firstName,
                             &SalesMan::name2, &SalesMan::name3, &SalesMan::phone, &SalesMan::extraFlag})
        person.salesman.*field = "";
    person.salesman.isFulltime = "T";
    person.salesman.listOrder = "0";
    person.salesmanBusiness.sta = SalesManBusiness::Active;
    return person;
}

void offerExistingSalesperson(const QString &code, const RecordStore<SalesManDto>::SaveCallback &saved)
{
    const auto &addToThisHotel = updateExpandSalesmanBusiness;
    const auto addIfConfirmed = [=](TheAlert::Button answer) {
        if (answer == TheAlert::OK)
            addToThisHotel(code, saved);
    };
    // The request is sent when the user answers. It still belongs to the save of the form, which shows its errors.
    const auto addAsPartOfSave = bindToCallContext(addIfConfirmed);
    constexpr auto useExistingPersonQuestion = "arg_group_exist_code";
    TheAlert::ask(Language::text(useExistingPersonQuestion, code), TheAlert::OK | TheAlert::CANCEL,
                  {UserManager::sessionContext(), addAsPartOfSave});
}

// Adds a salesperson. If another hotel of the group already has this person's code, offers to add that person instead.
void addNewOrExistingSalesperson(const SalesManDto &person, const RecordStore<SalesManDto>::SaveCallback &saved)
{
    const auto saveOrOfferExisting = [=](const std::optional<SalesManDto> &existingPerson) {
        const bool isCodeTaken = existingPerson && !existingPerson->isNew();
        if (isCodeTaken)
            offerExistingSalesperson(person.salesman.code, saved);
        else
            saveSalesManDto(person, saved);
    };
    findSalesManDtoByCode(person.salesman.code, {UserManager::sessionContext(), saveOrOfferExisting});
}

const RecordStore<SalesManDto> salespersonRecordStore{
    .find = [](const SalesManDto &person, const auto &found) { findSalesManDtoByCode(person.salesman.code, found); },
    .add = addNewOrExistingSalesperson,
    .update = updateSalesManDto,
    .key = "salesman.code",
    .deletedRecordError = "the_salesman_not_exist_or_delete",
    .unchangedMessage = "no_find_any_modify"};

void saveNewSalesGroup(const SalesGroup &group, const RecordStore<SalesGroup>::SaveCallback &saved)
{
    const auto explainServerError = [failed = saved.failureCallback()](const Fault &fault) {
        // The server has no error of its own for a code or description that is already taken.
        const bool isProbablyDuplicate = fault.kind == Fault::UnexpectedServerError;
        if (isProbablyDuplicate)
            failed(Fault::createLocalBusinessFault(Language::text("save_fault_check_code_desc_re")));
        else
            failed(fault);
    };
    saveSalesGroup(group, saved, {UserManager::sessionContext(), explainServerError});
}

const RecordStore<SalesGroup> salesGroupRecordStore{
    .find = [](const SalesGroup &group,
               const auto &found) { findSalesGroupByCode(group.code, HotelIds().hotel, found); },
    .add = saveNewSalesGroup,
    .update = updateSalesGroup,
    .key = "code",
    .duplicateError = "code_repeat",
    .savesUnchangedRecords = true};

bool isSalespersonStopped(const SalesManDto &person)
{
    return person.salesmanBusiness.sta == SalesManBusiness::Stopped;
}

Action<SalesManDto> createSalespersonStatusAction(const char *caption, const char *icon,
                                                  const std::function<bool(const SalesManDto &)> &isShown,
                                                  const char *question, const Remote<void(SalesManDto)> &call)
{
    return {.caption = caption,
            .icon = icon,
            .isShown = isShown,
            .isEnabled = [](const SalesManDto &person) { return !person.isNew(); },
            .permission = "saleid!del", // the right to stop salespeople and to reactivate them
            .question = question,
            .execute = [call](const SalesManDto &person, const CompletionHandler &done) { call(person, done); }};
}

} // namespace

// In the next forms, fields with the lock "saved" can only be edited in a new record.

SalesManClient::SalesManClient()
    : ListWithFormScreen(
          {.source = "list_salesman_f",
           .columns = {{"code", "code", 60},
                       {"name", "name", 80},
                       createCodeDescriptionColumn("sex", "sales_person_sex", 70, "sex"),
                       createCodeDescriptionColumn("territory", "sales_area", 90, "sale_territory")},
           .identity = "code",
           .rowNameFields = "code name",
           .search = {{.caption = "status",
                       .field = new ChoiceBox(
                           {{SalesManBusiness::Active, "now_using"}, {SalesManBusiness::Stopped, "stop_use"}}),
                       .matches = [](const QVariant &row, const QVariant &sta) { return value(row, "sta") == sta; }}}},
          {.fields = {{"salesmanBusiness.salesGroup", "ss_team",
                       new SuggestDataInput(SuggestSalesCodeDescript, createServerListSource("salesGroup_f")),
                       FieldRules{.check = required("choise_sales_type"),
                                  .unknownCodeError = "choise_true_sales_type"}},
                      {"salesman.code", "code", new QLineEdit,
                       FieldRules{.check = required("code_canot_null"), .possibleLockReasons = {"saved"}}},
                      {"salesman.name", "name", new QLineEdit, FieldRules{.check = required("name_not_null")}},
                      {"salesman.sex", "sales_person_sex", new CodeBaseInput("sex")},
                      {"salesman.mobile", "cellphone_gridColumn", new QLineEdit,
                       FieldRules{.check = required("cellphone_not_null")}},
                      {"salesmanBusiness.dept", "department_gridColumn",
                       new SuggestDataInput(SuggestCodeDescript, createServerListSource("department_f")),
                       FieldRules{.check = required("not_is_null"), .unknownCodeError = "choise_true_par_code"}},
                      {"salesman.territory", "sales_area",
                       new SuggestDataInput(SuggestCodeDescript, createServerListSource("salesTerritory_f")),
                       FieldRules{.check = required("not_is_null"), .unknownCodeError = "choise_true_sales_area_code"}},
                      {"salesman.idCode", "card_no_type_colon", new CodeBaseInput("idcode"),
                       FieldRules{.unknownCodeError = "edit_vip_select_idCode"}},
                      {"salesman.idNo", "id_no_gridColumn", new QLineEdit, FieldRules{.check = idNumberError}},
                      {"salesman.street", "address", new QLineEdit, FieldRules{.takesWholeRow = true}},
                      {"salesman.remark", "remark", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}}},
           .createRecord = createDefaultSalesperson,
           .addPermission = "saleid!add",
           .editPermission = "saleid!edit",
           .isRecordEditable = std::not_fn(isSalespersonStopped),
           .additionalActions = {createSalespersonStatusAction("list_mem_halt_label", "lock",
                                                               std::not_fn(isSalespersonStopped),
                                                               "yes_want_stop_the_salesman", updateSalesManStop),
                                 createSalespersonStatusAction("renew", "undo", isSalespersonStopped,
                                                               "yes_want_re_the_salesman", updateSalesManRecovery),
                                 createReturnToHomeScreenAction<SalesManDto>()},
           .recordStore = salespersonRecordStore,
           .changeInfoRecordName = "salesman"})
{
    list->setFocusProxy(list->grid); // instead of the search field
}

SalesGroupClient::SalesGroupClient()
    : ListWithFormScreen(
          {.source = "list_sales_group_f",
           .columns = {{"code", "code", 60},
                       {"descript|descriptEn", "descript", 125},
                       {"leader", "principal", 75},
                       {"isHalt", "cm_halt_label", 65, GridColumn::CheckBox}},
           .identity = "code",
           .rowNameFields = "code descript|descriptEn"},
          {.fields = {{"code", "code", new QLineEdit,
                       FieldRules{.check = required("code_canot_null"), .possibleLockReasons = {"saved"}}},
                      {"parentCode", "pa_node", // "Parent"
                       new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_sales_group_f"))},
                      {"descript", "descript", new QLineEdit, FieldRules{.check = required("des_canot_null")}},
                      {"descriptEn", "descript_en", new QLineEdit},
                      {"leader", "principal", new QLineEdit, FieldRules{.check = required("principal_colon_not_null")}},
                      {"listOrder", "rates_order", new CusNumericStepper},
                      {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}},
           .createRecord = [] { return createRecordWithHotelIds<SalesGroup>(); },
           .addPermission = "salesgrp!add",
           .editPermission = "salesgrp!edit",
           .additionalActions = {{.caption = "delete_label",
                                  .icon = "delete",
                                  .isEnabled = [](const SalesGroup &group) { return !group.isNew(); },
                                  .permission = "salesgrp!del",
                                  .question = "delete_sure",
                                  .execute =
                                      [](const SalesGroup &group, const CompletionHandler &done) {
                                          deleteSalesGroupByCode(group.code, done);
                                      }},
                                 createReturnToHomeScreenAction<SalesGroup>()},
           .recordStore = salesGroupRecordStore})
{}
