#include "screens/cashier/commissions/cms_code_client.h"

#include "app/records/selected_row_actions.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/commission/commission_service.h"
#include "screens/cashier/commissions/commission_errors.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/form_dialog.h"

using namespace CmsCoodeFacadeService; // the server's requests for commission codes

namespace {

// The rate of a code can increase with the number of nights or stays in a period. These are the possible periods. Their
// texts are in a list in the language file. If it is missing, the other texts are used.
ChoiceBox::Choices createCommissionLevelPeriodChoices()
{
    return ChoiceBox::choicesFromLanguageFile("value_lbl_2412_arr", {{CodeCms::Month, "cms_month"},
                                                                     {CodeCms::Year, "cms_year"},
                                                                     {CodeCms::Quarter, "cms_ji"},
                                                                     {CodeCms::WholeValidity, "cms_no_limit"}});
}
// The user sees these as "Night", "Count" and "Price".
const ChoiceBox::Choices countingMethodChoices{{CommissionRule::CountNights, "cms_jiantian"},
                                               {CommissionRule::CountStays, "cms_ci"},
                                               {CommissionRule::CountNightsWithRateByPrice, "cms_jiage"}};
// "Percentage", "Fixed" and "Upset".
const ChoiceBox::Choices rateKindChoices{{CommissionRule::PercentageOfRoomPrice, "cms_bili"},
                                         {CommissionRule::FixedAmount, "cms_dinge"},
                                         {CommissionRule::AboveBasePrice, "cms_dijia"}};
// For stays without a night. The first letter says whether a full day earns a commission, the second one whether half a
// day does.
const ChoiceBox::Choices dayUseCommissionChoices{{"TT", "cms_hander1"},  // "Full and half day"
                                                 {"FF", "cms_hander2"},  // "Neither"
                                                 {"FT", "cms_hander3"},  // "Half day only"
                                                 {"TF", "cms_hander4"}}; // "Full day only"

// Returns "12.5%" for 0.125. Shows up to three decimals.
QString formatShareAsPercent(double share) { return Num(std::round(share * 1e5) / 1e3).toString() + u'%'; }

// Returns the rate of a rule, with a percent sign or as an amount of money.
QVariant ruleRateText(const QVariant &row)
{
    const auto rule = toRecord<CodeCmsDetail>(row);
    if (rule.isNew())
        return {}; // the room type has no rule yet
    return rule.rmrateMode == CommissionRule::PercentageOfRoomPrice ? formatShareAsPercent(rule.rate.orZero())
                                                                    : Money(rule.rate.orZero()).toString();
}

// Older records have empty flags. This sets them to "F".
void setEmptyFlagsToFalse(std::initializer_list<QString *> flags)
{
    for (auto *flag : flags)
        if (*flag != u"T")
            *flag = "F";
}

void saveCommissionCode(CodeCms code, const Callback<CodeCms> &saved)
{
    setEmptyFlagsToFalse({&code.rmtypeMode, &code.isNego, &code.isHalt});
    saveOrUpdateCodeCms(code, saved);
}

// The server can't find a single code or rule, so `find` looks for it in a list.
const RecordStore<CodeCms> commissionCodeRecordStore{
    .find = createFetchRecordFromListFunction<CodeCms>(
        [](const CodeCms &, const ListCallback &all) { listCodeCms(CodeCms::criteriaForAllCodes(), all); }),
    .add = saveCommissionCode,
    .update = saveCommissionCode};

// `query` contains the selected commission code.
void fetchCommissionRules(const ListQuery &query, const ListCallback &answer)
{
    listCodeCmsDetailByCode(query.fields["code"].toString(), answer,
                            createServerRefusalHandler("query_brokerage_code_detail_error"));
}

void sendCommissionRule(const CodeCmsDetail &rule, const RecordStore<CodeCmsDetail>::SaveCallback &saved)
{
    saveOrUpdateCodeCmsDetail(rule, saved, createServerRefusalHandler("cm_save_detail_failure", saved));
}

void saveCommissionRule(CodeCmsDetail rule, const RecordStore<CodeCmsDetail>::SaveCallback &saved)
{
    if (rule.isNew())
        rule.id = Num(); // unset instead of 0, so that the server adds the rule
    setEmptyFlagsToFalse({&rule.isIncSrv, &rule.isIncPkg, &rule.isHalt, &rule.isSpecialTime});
    if (rule.rmrateMode == CommissionRule::AboveBasePrice)
        rule.rate = rule.baseRmrate.toDouble(); // for this kind of rule, `rate` contains the base price, too
    if (rule.rate.orZero() != 0) {
        sendCommissionRule(rule, saved);
        return;
    }
    // The user has to confirm a rate of zero. Otherwise the form stays open. bindToCallContext() keeps the form's error
    // handler until the user has answered.
    const auto sendAndReportErrorsToForm = bindToCallContext([=] { sendCommissionRule(rule, saved); });
    const auto *existsUntilLogout = UserManager::sessionContext();
    TheAlert::confirm(Language::text("init_zero_true" /* "The value is 0. Save anyway?" */),
                      {existsUntilLogout, sendAndReportErrorsToForm});
}

const RecordStore<CodeCmsDetail> commissionRuleRecordStore{
    .find = createFetchRecordFromListFunction<CodeCmsDetail>(
        [](const CodeCmsDetail &rule, const ListCallback &all) { listCodeCmsDetailByCode(rule.cmscode, all); }),
    .add = saveCommissionRule,
    .update = saveCommissionRule};

// Creates a field that shows a percentage or an amount, depending on the selected kind of rate.
PercentageInput *createRateField(const ChoiceBox *rateKindBox)
{
    auto *field = new PercentageInput;
    QObject::connect(rateKindBox, &QComboBox::currentIndexChanged, field,
                     [=] { field->setPercentMode(rateKindBox->value() == CommissionRule::PercentageOfRoomPrice); });
    return field;
}

// Returns a check for the fields of createRateField().
auto createRateCheck(const ChoiceBox *rateKindBox)
{
    return [rateKindBox](const QVariant &rate) {
        const bool isPercentage = rateKindBox->value() == CommissionRule::PercentageOfRoomPrice;
        const bool isAbove100Percent = isPercentage && rate.toDouble() > 1;
        return isAbove100Percent ? "commission_share_most" : "";
    };
}

// The rate can increase in levels. For example, `rate1` applies if the number of nights or the room price is at least
// `amount1`.
QList<FormField> createRateLevelFields(const ChoiceBox *rateKindBox)
{
    // "Level 1" to "Level 7".
    static const char *levelCaptions[] = {"cms_floor1", "cms_floor2", "cms_floor3", "cms_floor4",
                                          "cms_floor5", "cms_floor6", "cms_floor7"};
    const AmountFormat integerFormat{.floatFigure = 0};
    QList<FormField> fields;
    for (int level = 1; level <= int(std::size(levelCaptions)); ++level)
        fields << FormField{"amount" + QByteArray::number(level), levelCaptions[level - 1],
                            new NumericTextinput(integerFormat)}
               << FormField{"rate" + QByteArray::number(level), "brokerage_money", createRateField(rateKindBox),
                            FieldRules{.check = createRateCheck(rateKindBox), .isBesidePreviousField = true}};
    return fields;
}

// For commission codes and for their rules.
template <class T>
Action<QVariant> createDeleteAction(const char *caption, const char *permission, const Remote<void(T)> &remove)
{
    return {.caption = caption,
            .icon = "delete",
            .isEnabled = [](const QVariant &row) { return toRecord<T>(row).id > 0; }, // not if a room type has no rule
            .permission = permission,
            .question = "delete_sure",
            .execute =
                [remove](const QVariant &row, const CompletionHandler &done) {
                    remove(toRecord<T>(row), done,
                           createServerRefusalHandler("delete_failure", done.failureCallback()));
                }};
}

} // namespace

// The screen with the commission codes and, below them, the rules of the selected code.
CmsCodeCient::CmsCodeCient()
    : codeList(new ListView(
          {.source = [](const ListCallback &answer) { listCodeCms(CodeCms::criteriaForAllCodes(), answer); },
           .columns = {{"code", "code", 90},
                       {"descript|descriptEn", "descript", 220},
                       {"dateBegin", "begin_date", 100},
                       {"dateEnd", "end_date", 100},
                       createChoiceTextColumn("periodMode", "mode", 90, createCommissionLevelPeriodChoices()),
                       {"rmtypeMode", "cms_floor_rmtype_label", 115, GridColumn::CheckBox}, // rules by room type
                       {"isNego", "commission_negotiated", 90, GridColumn::CheckBox},
                       {"isHalt", "cms_halt_label", 80, GridColumn::CheckBox}},
           .rowNameFields = "code descript|descriptEn",
           .loadsWhenOpened = true}))
    , ruleList(new ListView(
          {.source = fetchCommissionRules,
           .columns = {{"rmtype", "room_type", 90},
                       createChoiceTextColumn("inhseMode", "commission_counts", 110, countingMethodChoices),
                       createChoiceTextColumn("rmrateMode", "cms_type_lable", 130, rateKindChoices),
                       {.field = "rate",
                        .title = "return_brokerage_zhi", // "Commission value"
                        .width = 130,
                        .text = ruleRateText},
                       createChoiceTextColumn("dayuseMode", "cms_day_room_hander", 170, dayUseCommissionChoices),
                       {"isIncSrv", "cms_mult_rsv_charge", 100, GridColumn::CheckBox}, // "Incl. service"
                       {"isIncPkg", "cms_mult_pack", 100, GridColumn::CheckBox}},
           .identity = "rmtype", // a room type without a rule has a row without an id
           .rowNameFields = "rmtype inhseMode rate"}))
{
    setRefreshButtonEnabled(true);
    auto *codeActions = createCodeActions(), *ruleActions = createRuleActions();
    ruleList->bindToOtherListSelection(codeList, "code", "code"); // passes the code to fetchCommissionRules()
    connect(codeList, &ListView::displayedRowsChanged, this, &CmsCodeCient::selectAddedCode);
    Column{new ActionBar(codeActions), {codeList, 1}, new ActionBar(ruleActions), {ruleList, 1}}.attachTo(this);
}

ActionList *CmsCodeCient::createCodeActions()
{
    constexpr auto actionOnEnter = "modify_label"; // also run by a double click
    return new SelectedRowActions(
        codeList,
        {createAddAction([this](const CompletionHandler &done) { openCodeForm(CodeCms::createDefault(), done); },
                         "cms!code!add"),
         createModifyAction(
             [this](const QVariant &row, const CompletionHandler &done) { openCodeForm(toRecord<CodeCms>(row), done); },
             "cms!code!edit"),
         createDeleteAction<CodeCms>("delete_label", "cms!code!delete", deleteCodeCms),
         createReturnToHomeScreenAction()},
        actionOnEnter);
}

ActionList *CmsCodeCient::createRuleActions()
{
    const auto haltedCodeError = [this](const QVariant & /*rule*/) {
        const auto code = codeList->grid->selectedItem();
        const bool isHalted = value(code, "isHalt") == QVariant("T");
        return isHalted ? Language::text("commission_code_halted", value(code, "code")) : QString();
    };
    constexpr auto actionOnEnter = "commission_rule_edit"; // also run by a double click
    return new SelectedRowActions(
        ruleList,
        {{.caption = "commission_rule_edit",
          .icon = "edit",
          .isEnabled = &QVariant::isValid, // if a row is selected
          .permission = "cms!code!detail!edit",
          .refusalReason = haltedCodeError,
          .execute = [this](const QVariant &row,
                            const CompletionHandler &done) { openRuleForm(toRecord<CodeCmsDetail>(row), done); }},
         createDeleteAction<CodeCmsDetail>("commission_rule_delete", "cms!code!detail!delete", deleteCodeCmsDetail)},
        actionOnEnter);
}

void CmsCodeCient::selectAddedCode()
{
    const auto id = std::exchange(codeIdToSelect, {});
    if (!id.isEmpty())
        codeList->grid->selectRowWithKey(id);
}

void CmsCodeCient::addCode(const CodeCms &newCode, const Callback<CodeCms> &saved)
{
    const auto rememberAddedCode = [this, saved](const CodeCms &added) {
        codeIdToSelect = added.id.toString();
        saved(added);
    };
    saveCommissionCode(newCode, {this, rememberAddedCode});
}

void CmsCodeCient::openCodeForm(const CodeCms &code, const CompletionHandler &done)
{
    auto store = commissionCodeRecordStore;
    store.add = [this](const CodeCms &newCode, const Callback<CodeCms> &saved) { addCode(newCode, saved); };
    auto *beginDateField = new DateField;
    if (code.isNew()) {
        const auto today = code.dateBegin.date(); // the default for a new code
        beginDateField->selectableRange.rangeStart = today;
    }
    auto *dialog = new FormDialog(
        "commission_code", code,
        {{"code", "code", new QLineEdit,
          FieldRules{.check = required("code_canot_null"), .possibleLockReasons = {"saved"}}}, // locked below
         {"descript", "descript", new QLineEdit, FieldRules{.check = required("des_canot_null")}},
         {"descriptEn", "descript_en", new QLineEdit, FieldRules{.check = required("des_en_canot_null")}},
         {"periodMode", "mode", new ChoiceBox(createCommissionLevelPeriodChoices()),
          FieldRules{.check = required("catalogue_not_valid")}},
         {"dateBegin", "begin_date", beginDateField, FieldRules{.check = required("begin_date_not_null")}},
         {"dateEnd", "end_date", new DateField,
          FieldRules{.check = required("end_date_not_null"),
                     .rangeStartField = {"dateBegin", "cm_rate_code_date_error"}}},
         {"listOrder", "cms_order_label", new CusNumericStepper},
         {"rmtypeMode", noCaption, new CheckBoxX("cms_floor_rmtype_label")},
         {"isNego", noCaption, new CheckBoxX("commission_negotiated")},
         {"isHalt", noCaption, new CheckBoxX("cms_halt_label")}},
        store, TwoFieldsPerLine);
    dialog->fields->lock("saved", !code.isNew()); // the code of an existing record can't be changed
    dialog->open(done);
}

void CmsCodeCient::openRuleForm(CodeCmsDetail rule, const CompletionHandler &done)
{
    if (rule.cmscode.isEmpty()) // the room type has no rule yet
        rule.cmscode = value(codeList->grid->selectedItem(), "code").toString();
    const auto hasBasePrice = [](const FieldTable &form) {
        return form.text("rmrateMode") == CommissionRule::AboveBasePrice;
    };
    const AmountFormat threeDecimals{.floatFigure = 3, .isMoney = false};
    auto *levelLimitsCaption = new QLabel;
    auto *countingMethodBox = new ChoiceBox(countingMethodChoices), *rateKindBox = new ChoiceBox(rateKindChoices);
    const auto updateLevelLimitsCaption = [=] {
        const bool dependsOnPrice = countingMethodBox->value() == CommissionRule::CountNightsWithRateByPrice;
        setText(levelLimitsCaption, dependsOnPrice ? "cms_price_label" : "cms_night_label");
    };
    const auto requiredRule = required("not_is_null");
    QList<FormField> fields{
        // This field comes first, because it determines whether the fields for rates show a percentage.
        {"rmrateMode", "cms_type_lable", rateKindBox, FieldRules{.check = requiredRule}},
        {"rmtype", "room_type", new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_rmtype_f")),
         FieldRules{.check = required("commission_no_room_type")}},
        {"inhseMode", "commission_counts", countingMethodBox,
         FieldRules{.check = requiredRule, .onEdited = updateLevelLimitsCaption}},
        {"dayuseMode", "cms_day_room_hander", new ChoiceBox(dayUseCommissionChoices),
         FieldRules{.check = requiredRule}},
        {"rate", "return_brokerage_zhi", createRateField(rateKindBox),
         FieldRules{.check = createRateCheck(rateKindBox),
                    .isShown = [=](const FieldTable &form) { return !hasBasePrice(form); }}},
        {"baseRmrate", "cms_room_price", new NumericTextinput, FieldRules{.isShown = hasBasePrice}},
        // The limits of the commission for one stay. In the server's records, the lower one has three decimals.
        {"lowest", "commission_lowest", new NumericTextinput(threeDecimals)},
        {"highest", "commission_highest", new NumericTextinput},
        {"isIncSrv", noCaption, new CheckBoxX("cms_mult_rsv_charge")},
        {"isIncPkg", noCaption, new CheckBoxX("cms_mult_pack")},
        // Shows "Levels by: Night" or "Levels by: Price".
        {"", "commission_levels", levelLimitsCaption, FieldRules{.takesWholeRow = true}}};
    fields << createRateLevelFields(rateKindBox);
    auto *dialog = new FormDialog("commission_rule_edit", rule, fields, commissionRuleRecordStore, TwoFieldsPerLine);
    updateLevelLimitsCaption();
    dialog->open(done);
}
