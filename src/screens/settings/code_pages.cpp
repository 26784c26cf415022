#include "screens/settings/code_pages.h"

#include "hotel/calls/sql.h"
#include "hotel/file/interface.h"
#include "hotel/file/interface_service.h"
#include "hotel/room/room_inventory.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_query.h"
#include "hotel/system/code_service.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "screens/settings/catalogue_page.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/panels/fault_message.h"

const QList<CodeCatalogue> &codeCatalogues()
{
    static const QList<CodeCatalogue> catalogues{
        {"building", "catalogue_building", CodeCatalogue::CodeBases},
        {"code_roomFloor", "catalogue_floor", CodeCatalogue::RoomFloors},
        {"code_rmtype", "catalogue_room_type", CodeCatalogue::RoomTypes},
        {"room_feature", "catalogue_feature", CodeCatalogue::CodeBases},
        {"code_rmno", "catalogue_room", CodeCatalogue::Rooms},
        // The `arrange_code` of a payment begins with 9, such as "98". SQL compares texts: "9%" is less than "90".
        {"code_charge", "catalogue_charge", CodeCatalogue::Transactions, "arrange_code < '9%'"},
        {"code_pay", "catalogue_pay", CodeCatalogue::Transactions, "arrange_code > '9%'"},
        {"market_code", "catalogue_market", CodeCatalogue::CodeBases}, // groups of guests, such as companies
        {"src_code", "catalogue_source", CodeCatalogue::CodeBases},
        {"channel", "catalogue_channel", CodeCatalogue::CodeBases},
        {"code_rsv_type", "catalogue_rsv_type", CodeCatalogue::RsvTypes},
        {"rmchg_reason", "catalogue_move_reason", CodeCatalogue::CodeBases},
        {"code_reason", "catalogue_discount_reason", CodeCatalogue::DiscountReasons},
        {"resrv_cancel", "catalogue_cancel_reason", CodeCatalogue::CodeBases},
        {"phone_grade", "catalogue_phone_grade", CodeCatalogue::CodeBases},
        {"code_interface_map", "catalogue_interface" /* "Room control" */, CodeCatalogue::Interfaces},
    };
    return catalogues;
}

QVariantList excludeRoomFeeCodes(QVariantList codes, const QString &roomFeeCodes)
{
    QStringList excludedCodes;
    for (const auto &code : roomFeeCodes.split(u',', Qt::SkipEmptyParts))
        excludedCodes << code.trimmed();
    codes.removeIf([&](const QVariant &row) { return excludedCodes.contains(value(row, "code").toString()); });
    return codes;
}

FormField Catalogue::createPermissionNote(bool showsGroupNote)
{
    auto *label = new QLabel;
    setStyleClass(label, "muted");
    label->setWordWrap(true);
    const auto text = [showsGroupNote](const QVariant &code) { // gets the whole record: the label has no field name
        if (!UserManager::hasRights(codeEditPermission))
            return Language::text("catalogue_no_right");
        const bool isGroupCode = value(code, "isGroup") == QVariant("T");
        return showsGroupNote && isGroupCode ? Language::text("catalogue_of_group") : QString();
    };
    return {"", noCaption, label,
            FieldRules{.text = text, .takesWholeRow = true, .isShown = [label] { return !label->text().isEmpty(); }}};
}

FieldRules Catalogue::createRulesForCodeField()
{
    return FieldRules{.check = required("input_code"), .possibleLockReasons = {"saved"}};
}

QList<FormField> Catalogue::createCodeAndNameFields(const char *missingDescriptionError)
{
    return {{"code", "code", new QLineEdit, createRulesForCodeField()},
            {"descript", "descript", new QLineEdit, FieldRules{.check = required(missingDescriptionError)}},
            {"descriptEn", "descript_en", new QLineEdit}};
}

QList<FormField> Catalogue::createSortAndHaltFields()
{
    return {{"listOrder", "rates_order", new CusNumericStepper}, {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}};
}

SuggestDataInput *Catalogue::createCodeInput(const char *list, const char *condition)
{
    return new SuggestDataInput(SuggestCodeDescript, createServerListSource(list, condition));
}

Callback<> Catalogue::createToastCallback(const char *textKey, const Callback<> &done)
{
    return {UserManager::sessionContext(), [=] {
                showToast(Language::text(textKey));
                done();
            }};
}

const QList<GridColumn> Catalogue::defaultColumns{{"code", "code", 90},
                                                  {"descript|descriptEn", "descript", 190},
                                                  {"isHalt", "cm_halt_label", 80, GridColumn::CheckBox}};

Catalogue::CodeSource Catalogue::createServerCodeSource(const char *list)
{
    return [list](const CodeCatalogue &catalogue, const ListCallback &answer) {
        FCommonFacadeService::listBySyslistMeta(list, catalogue.sqlCondition, answer);
    };
}

namespace {

// Saves a code of any catalogue that uses the general code service.
template <class T>
void saveCode(const T &input, const T &before, const Callback<> &saved)
{
    if (before.isNew())
        CodeFacadeService::saveCode(QVariant::fromValue(input), saved);
    else
        CodeFacadeService::updateCode(QVariant::fromValue(input), saved);
}

template <class T>
QString codeOfRecord(const T &record)
{
    return record.code;
}

template <class T>
Action<T> createDeleteCodeAction(const std::function<QString(const T &)> &nameIfDeletable = codeOfRecord<T>)
{
    return Catalogue::createDeleteAction<T>(
        [](const T &code, const Callback<> &done) { CodeFacadeService::deleteCode(QVariant::fromValue(code), done); },
        nameIfDeletable);
}

// Market codes for special stays, such as those that are free of charge, are marked with a flag.
SuggestedRecords createMarketFlagChoices()
{
    const auto createChoice = [](const char *code, const char *textKey) {
        const auto text = Language::text(textKey);
        return QVariantMap{{"code", code}, {"descript", text}, {"descriptEn", text}};
    };
    return SuggestedRecords(
        QVariantList{createChoice("HSE", "catalogue_flag_house"), createChoice("COM", "catalogue_flag_free"),
                     createChoice("LON", "catalogue_flag_long"), createChoice("HRS", "catalogue_flag_hours")});
}

SuggestedRecords rateCategoryChoices()
{
    return SuggestedRecords(LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY));
}

// CodeBase is the record of the general table, which contains the codes of many catalogues.
QList<FormField> createGeneralCodeTableFields(const Catalogue::Page<CodeBase> *page)
{
    const auto isMarketPage = [page] { return page->showsCatalogueWithCode("market_code"); };
    const auto isSourcePage = [page] { return page->showsCatalogueWithCode("src_code"); };
    constexpr auto invalidCodeError = "catalogue_not_valid";
    // Markets and sources use `codeCategory` for different things, so only one of its two fields is shown.
    return Catalogue::createCodeAndNameFields() +
           QList<FormField>{
               {"flag", "market_flag_label", new SuggestDataInput(SuggestCodeDescript, createMarketFlagChoices),
                FieldRules{.unknownCodeError = invalidCodeError, .isShown = isMarketPage}},
               {"codeCategory", "market_category_label",
                new SuggestDataInput(SuggestMultCodeDescript, rateCategoryChoices),
                FieldRules{.check = required("catalogue_no_category"),
                           .unknownCodeError = invalidCodeError,
                           .isShown = isMarketPage}},
               {"codeCategory", "catalogue_source_group", new CodeBaseInput("src_cat"),
                FieldRules{.check = required("catalogue_no_group"),
                           .unknownCodeError = invalidCodeError,
                           .isShown = isSourcePage}},
           } +
           Catalogue::createSortAndHaltFields();
}

QList<FormField> createTransactionCodeFields(const Catalogue::Page<CodeTransaction> *page)
{
    const auto isPaymentPage = [page] { return page->showsCatalogueWithCode("code_pay"); };
    const auto isChargePage = [page] { return page->showsCatalogueWithCode("code_charge"); };
    const std::function<bool()> always{};
    const char *const mayBeEmpty = nullptr;
    const auto createCodeField = [](const QByteArray &name, const char *caption, const char *catalogue,
                                    const char *errorIfEmpty, const std::function<bool()> &isShown) {
        return FormField{name, caption, new CodeBaseInput(catalogue),
                         FieldRules{.check = errorIfEmpty ? required(errorIfEmpty) : nullptr,
                                    .unknownCodeError = "catalogue_not_valid",
                                    .isShown = isShown}};
    };
    // For payments, the server uses the fields `catDept` and `catBal` for two checkboxes instead of codes.
    return Catalogue::createCodeAndNameFields("catalogue_no_descript") +
           QList<FormField>{
               createCodeField("appScope", "applicable_scope", "userange", "catalogue_no_scope", always),
               createCodeField("categoryCode", "cost_category", "revenue_category", "catalogue_no_charge_type",
                               isChargePage),
               createCodeField("catDept", "operating_department", "accnt_dept", "catalogue_no_department",
                               isChargePage),
               createCodeField("catPosting", "accounting_category", "posting_category", "catalogue_no_posting",
                               isChargePage),
               createCodeField("catBal", "balance_table", "balance_category", "catalogue_no_balance", isChargePage),
               createCodeField("catSum", "performance_statistics", "production_category", "catalogue_no_production",
                               isChargePage),
               createCodeField("categoryCode", "pay_category", "payment_category", "catalogue_no_pay_type",
                               isPaymentPage),
               createCodeField("catPosting", "internal_code", "payment_flag", mayBeEmpty, isPaymentPage),
               {"extraCategroy3", "catalogue_refund_code", Catalogue::createCodeInput("refund_code"),
                FieldRules{.isShown = isPaymentPage}},
               {"catDept", noCaption, new CheckBoxX("catalogue_bank_card"), FieldRules{.isShown = isPaymentPage}},
               {"catBal", noCaption, new CheckBoxX("catalogue_at_check_out"), FieldRules{.isShown = isPaymentPage}},
               {"isShow", noCaption, new CheckBoxX("is_show")},
           } +
           Catalogue::createSortAndHaltFields();
}

// The hotel's daily report has rules that say in which line a charge code is counted. Returns a callback that updates
// these rules after a code was saved, and then calls `done`.
Callback<> createDailyReportRulesUpdater(const CodeTransaction &code, const Callback<> &done)
{
    const bool isPaymentCode = code.arrangeCode.startsWith(u'9');
    if (isPaymentCode)
        return done;
    return {UserManager::sessionContext(), [code, done] {
                RepJourRuleFacadeService::updateRepJourRuleByCodeTransaction(
                    code, done, createFaultThenContinueCallback("catalogue_report_rules", done));
            }};
}

constexpr auto halted = "T", inUse = "F"; // values of `isHalt`

// Fetches the current record first, so that a colleague's changes are kept.
void changeTransactionCodeStatus(const CodeTransaction &shown, const char *newHaltState, const Callback<> &done)
{
    const auto changeHaltState = [=](const QVariantList &current) {
        auto code = current.isEmpty() ? shown : toRecord<CodeTransaction>(current[0]);
        code.isHalt = newHaltState;
        CodeFacadeService::updateCode(QVariant::fromValue(code), createDailyReportRulesUpdater(code, done));
    };
    FCommonFacadeService::listBySyslistMeta("transaction_code_yun",
                                            bindSqlValues(u"id = ?", {QVariant::fromValue(shown.id)}),
                                            {UserManager::sessionContext(), changeHaltState});
}

Action<CodeTransaction> createHaltTransactionCodeAction()
{
    return {.caption = "catalogue_stop",
            .icon = "lock",
            .isShown = [](const CodeTransaction &code) { return code.isHalt != u"T"; },
            .isEnabled = [](const CodeTransaction &code) { return !code.isNew(); },
            .execute =
                [](const CodeTransaction &code, const CompletionHandler &done) {
                    changeTransactionCodeStatus(code, halted,
                                                Catalogue::createToastCallback("catalogue_stopped", done));
                }};
}

Action<CodeTransaction> createReactivateTransactionCodeAction()
{
    return {.caption = "start_use",
            .icon = "unlock",
            .isShown = [](const CodeTransaction &code) { return code.isHalt == u"T"; },
            .isEnabled = [](const CodeTransaction &code) { return !code.isNew(); },
            .execute =
                [](const CodeTransaction &code, const CompletionHandler &done) {
                    changeTransactionCodeStatus(code, inUse, Catalogue::createToastCallback("catalogue_started", done));
                }};
}

template <class T>
CodePage *createSimpleCodePage(const char *list)
{
    return new Catalogue::Page<T>([list](auto *) {
        return typename Catalogue::Page<T>::Config{
            .fetchCodes = Catalogue::createServerCodeSource(list),
            .fields = Catalogue::createCodeAndNameFields() + Catalogue::createSortAndHaltFields(),
            .save = saveCode<T>,
            .actions = {createDeleteCodeAction<T>()},
            .createRecord = createRecordWithHotelIds<T>,
        };
    });
}

Catalogue::Page<CodeBase>::Config createGeneralCodeTablePageConfig(const Catalogue::Page<CodeBase> *page)
{
    return {.fetchCodes =
                [](const CodeCatalogue &catalogue, const ListCallback &answer) {
                    CodeFacadeService::getCodeBaseByParentCodeGroup(QString::fromLatin1(catalogue.code), answer);
                },
            .fields = createGeneralCodeTableFields(page),
            .save = saveCode<CodeBase>,
            .actions = {createDeleteCodeAction<CodeBase>()},
            .createRecord =
                [page] {
                    auto code = createRecordWithHotelIds<CodeBase>();
                    code.parentCode = QString::fromLatin1(page->catalogueCode());
                    return code;
                }};
}

Catalogue::Page<CodeTransaction>::Config createTransactionCodePageConfig(const Catalogue::Page<CodeTransaction> *page)
{
    const auto fetchCodes = [](const CodeCatalogue &catalogue, const ListCallback &answer) {
        const auto answerWithoutRoomFees = [answer](const QVariantList &rows) {
            answer(excludeRoomFeeCodes(rows, optionValue("audit", "ta_code_for_room_fee")));
        };
        FCommonFacadeService::listBySyslistMeta("transaction_code_yun", catalogue.sqlCondition,
                                                {answer, answerWithoutRoomFees});
    };
    const auto createTransaction = [page] {
        auto code = createRecordWithHotelIds<CodeTransaction>();
        code.codeType = ""; // not null
        if (page->showsCatalogueWithCode("code_pay")) {
            code.arrangeCode = "98"; // a payment
            code.catDept = code.catBal = "F";
        }
        return code;
    };
    // Codes of the hotel group can't be deleted here. An empty name disables the action.
    const auto nameIfDeletable = [](const CodeTransaction &code) {
        return code.isGroup == u"T" ? QString() : code.code;
    };
    return {.fetchCodes = fetchCodes,
            .fields = createTransactionCodeFields(page),
            .save =
                [](CodeTransaction input, const CodeTransaction &before, const Callback<> &saved) {
                    if (input.codeTag.isEmpty())
                        input.codeTag = "0000"; // one digit per payment method; 0 means that the code isn't for it
                    saveCode(input, before, createDailyReportRulesUpdater(input, saved));
                },
            .actions = {createHaltTransactionCodeAction(), createReactivateTransactionCodeAction(),
                        createDeleteCodeAction<CodeTransaction>(nameIfDeletable)},
            .createRecord = createTransaction};
}

Catalogue::Page<InterfaceMap>::Config createInterfacePageConfig(const Catalogue::Page<InterfaceMap> *)
{
    return {
        .fetchCodes =
            [](const CodeCatalogue &, const ListCallback &answer) {
                InterfaceMapFacadeService::listInterfaceMap(createRecordWithHotelIds<InterfaceMap>(), answer);
            },
        .fields = {{"bizpoint", "catalogue_point", new QLineEdit, FieldRules{.check = required("catalogue_no_point")}},
                   {"intCode", "catalogue_interface_code", new QLineEdit,
                    FieldRules{.check = required("catalogue_no_interface")}},
                   {"argsList", "catalogue_arguments", new QLineEdit},
                   {"isHalt", noCaption, new CheckBoxX("cm_halt_label")}},
        .save = [](const InterfaceMap &input, const InterfaceMap &,
                   const Callback<> &saved) { InterfaceMapFacadeService::saveOrUpdateInterfaceMap(input, saved); },
        .actions = {Catalogue::createDeleteAction<InterfaceMap>(
            [](const InterfaceMap &map, const Callback<> &done) {
                InterfaceMapFacadeService::deleteInterfaceMap(map, done);
            },
            [](const InterfaceMap &map) { return map.bizpoint; })},
        .createRecord =
            [] {
                auto interfaceMap = createRecordWithHotelIds<InterfaceMap>();
                interfaceMap.isHalt = "F";
                return interfaceMap;
            },
        .columns = {{"bizpoint", "catalogue_point", 120},
                    {"intCode", "catalogue_interface_code", 120},
                    {"isHalt", "cm_halt_label", 80, GridColumn::CheckBox}},
        .identity = "id"};
}

} // namespace

CodePage *CodePage::create(CodeCatalogue::Kind kind)
{
    switch (kind) {
    case CodeCatalogue::CodeBases:
        return new Catalogue::Page<CodeBase>(createGeneralCodeTablePageConfig);
    case CodeCatalogue::RoomFloors:
        return createSimpleCodePage<RoomFloor>("room_floor_yun");
    case CodeCatalogue::RsvTypes:
        return createSimpleCodePage<CodeRsvType>("resrvType_code_yun");
    case CodeCatalogue::DiscountReasons:
        return createSimpleCodePage<CodeReason>("offerReason_code_yun");
    case CodeCatalogue::Transactions:
        return new Catalogue::Page<CodeTransaction>(createTransactionCodePageConfig);
    case CodeCatalogue::RoomTypes:
        return Catalogue::createRoomTypePage();
    case CodeCatalogue::Rooms:
        return Catalogue::createRoomPage();
    case CodeCatalogue::Interfaces:
        return new Catalogue::Page<InterfaceMap>(createInterfacePageConfig);
    }
    return nullptr;
}
