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
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/fault_message.h"

const QList<CodeCatalogue> &codeCatalogues()
{
    static const QList<CodeCatalogue> table{
        {"building", "catalogue_building", CodeCatalogue::CodeBases},
        {"code_roomFloor", "catalogue_floor", CodeCatalogue::RoomFloors},
        {"code_rmtype", "catalogue_room_type", CodeCatalogue::RoomTypes},
        {"room_feature", "catalogue_feature", CodeCatalogue::CodeBases},
        {"code_rmno", "catalogue_room", CodeCatalogue::Rooms},
        {"code_charge", "catalogue_charge", CodeCatalogue::Transactions, "arrange_code < '9%'"},
        {"code_pay", "catalogue_pay", CodeCatalogue::Transactions, "arrange_code > '9%'"},
        {"market_code", "catalogue_market", CodeCatalogue::CodeBases},
        {"src_code", "catalogue_source", CodeCatalogue::CodeBases},
        {"channel", "catalogue_channel", CodeCatalogue::CodeBases},
        {"code_rsv_type", "catalogue_rsv_type", CodeCatalogue::RsvTypes},
        {"rmchg_reason", "catalogue_move_reason", CodeCatalogue::CodeBases},
        {"code_reason", "catalogue_discount_reason", CodeCatalogue::Reasons},
        {"resrv_cancel", "catalogue_cancel_reason", CodeCatalogue::CodeBases},
        {"phone_grade", "catalogue_phone_grade", CodeCatalogue::CodeBases},
        {"code_interface_map", "catalogue_interface", CodeCatalogue::Interfaces},
    };
    return table;
}

QVariantList withoutRoomFees(QVariantList codes, const QString &option)
{
    QStringList hidden;
    for (const auto &code : option.split(u',', Qt::SkipEmptyParts))
        hidden << code.trimmed();
    codes.removeIf([&](const QVariant &row) { return hidden.contains(value(row, "code").toString()); });
    return codes;
}

FormField Catalogue::note(bool tellsGroup)
{
    auto *label = new QLabel;
    setLook(label, "muted");
    label->setWordWrap(true);
    const auto text = [tellsGroup](const QVariant &code) {
        if (UserManager::checkAuth(right) != "1")
            return Language::text("catalogue_no_right");
        return tellsGroup && value(code, "isGroup") == QVariant("T") ? Language::text("catalogue_of_group") : QString();
    };
    return {"", nullptr, label,
            FieldRules{.text = text, .wide = true, .shows = [label] { return !label->text().isEmpty(); }}};
}

FieldRules Catalogue::codeRules() { return FieldRules{.check = required("input_code"), .locks = {"saved"}}; }

QList<FormField> Catalogue::named(const char *noDescription)
{
    return {{"code", "code", new QLineEdit, codeRules()},
            {"descript", "descript", new QLineEdit, FieldRules{.check = required(noDescription)}},
            {"descriptEn", "descript_en", new QLineEdit}};
}

QList<FormField> Catalogue::ordered()
{
    return {{"listOrder", "rates_order", new CusNumericStepper}, {"isHalt", nullptr, new CheckBoxX("cm_halt_label")}};
}

SuggestDataInput *Catalogue::codes(const char *list, const char *condition)
{
    return new SuggestDataInput(SuggestCodeDescript, serverList(list, condition));
}

Reply<> Catalogue::saying(const char *text, const Reply<> &done)
{
    return {UserManager::whileLoggedIn(), [=] {
                sayInPassing(Language::text(text));
                done();
            }};
}

const QList<GridColumn> Catalogue::columns{
    {"code", "code", 90}, {"descript|descriptEn", "descript", 190}, {"isHalt", "cm_halt_label", 80, GridColumn::Tick}};

Catalogue::Source Catalogue::serverCodes(const char *list)
{
    return [list](const CodeCatalogue &catalogue, const ListAnswer &answer) {
        FCommonFacadeService::listBySyslistMeta({}, list, catalogue.condition, answer);
    };
}

namespace {

// The same for all codes that the general destination keeps.
template <class T>
void saveCode(const T &typed, const T &before, const Reply<> &saved)
{
    (before.isNew() ? CodeFacadeService::saveCode : CodeFacadeService::updateCode)(QVariant::fromValue(typed), {},
                                                                                   saved);
}

template <class T>
Action<T> deleteCode(const std::function<QString(const T &)> &name = [](const T &code) { return code.code; })
{
    return Catalogue::deleteAction<T>(
        [](const T &code, const Reply<> &done) { CodeFacadeService::deleteCode(QVariant::fromValue(code), {}, done); },
        name);
}

QList<FormField> codeBaseFields(const Catalogue::Page<CodeBase> *page)
{
    const auto of = [page](const char *code) { return [page, code] { return page->is(code); }; };
    const auto flags = [] {
        QVariantList rows;
        for (const auto &[code, text] : {std::pair("HSE", "catalogue_flag_house"),
                                         {"COM", "catalogue_flag_free"},
                                         {"LON", "catalogue_flag_long"},
                                         {"HRS", "catalogue_flag_hours"}})
            rows << QVariantMap{
                {"code", code}, {"descript", Language::text(text)}, {"descriptEn", Language::text(text)}};
        return SuggestDatas(rows);
    };
    constexpr auto unknown = "catalogue_not_valid";
    return Catalogue::named() +
           QList<FormField>{
               {"flag", "market_flag_label", new SuggestDataInput(SuggestCodeDescript, flags),
                FieldRules{.unknown = unknown, .shows = of("market_code")}},
               {"codeCategory", "market_category_label",
                new SuggestDataInput(
                    SuggestMultCodeDescript,
                    [] { return SuggestDatas(LocalDBUtil::getCodeBaseByParentCode(StaticConst::RATECODE_CATEGROY)); }),
                FieldRules{.check = required("catalogue_no_category"), .unknown = unknown, .shows = of("market_code")}},
               {"codeCategory", "catalogue_source_group", new CodeBaseInput("src_cat"),
                FieldRules{.check = required("catalogue_no_group"), .unknown = unknown, .shows = of("src_code")}},
           } +
           Catalogue::ordered();
}

QList<FormField> transactionFields(const Catalogue::Page<CodeTransaction> *page)
{
    const auto pays = [page] { return page->is("code_pay"); };
    const auto charges = [page] { return page->is("code_charge"); };
    const auto field = [](const QByteArray &name, const char *caption, const char *catalogue, const char *missing,
                          const std::function<bool()> &shows) {
        return FormField{name, caption, new CodeBaseInput(catalogue),
                         FieldRules{.check = missing ? required(missing) : nullptr,
                                    .unknown = "catalogue_not_valid",
                                    .shows = shows}};
    };
    return Catalogue::named("catalogue_no_descript") +
           QList<FormField>{
               field("appScope", "applicable_scope", "userange", "catalogue_no_scope", {}),
               field("categoryCode", "cost_category", "revenue_category", "catalogue_no_charge_type", charges),
               field("catDept", "operating_department", "accnt_dept", "catalogue_no_department", charges),
               field("catPosting", "accounting_category", "posting_category", "catalogue_no_posting", charges),
               field("catBal", "balance_table", "balance_category", "catalogue_no_balance", charges),
               field("catSum", "performance_statistics", "production_category", "catalogue_no_production", charges),
               field("categoryCode", "pay_category", "payment_category", "catalogue_no_pay_type", pays),
               field("catPosting", "internal_code", "payment_flag", nullptr, pays),
               {"extraCategroy3", "catalogue_refund_code", Catalogue::codes("refund_code"), FieldRules{.shows = pays}},
               {"catDept", nullptr, new CheckBoxX("catalogue_bank_card"), FieldRules{.shows = pays}},
               {"catBal", nullptr, new CheckBoxX("catalogue_at_check_out"), FieldRules{.shows = pays}},
               {"isShow", nullptr, new CheckBoxX("is_show")},
           } +
           Catalogue::ordered();
}

// The hotel's journal follows its charges.
Reply<> thenJournal(const CodeTransaction &code, const Reply<> &done)
{
    if (code.arrangeCode.startsWith(u'9'))
        return done;
    return {UserManager::whileLoggedIn(), [code, done] {
                RepJourRuleFacadeService::updateRepJourRuleByCodeTransaction(
                    {}, code, done, tellAndGoOn("catalogue_report_rules", done));
            }};
}

Action<CodeTransaction> haltAction(bool halts)
{
    return {.caption = halts ? "catalogue_stop" : "start_use",
            .icon = halts ? "lock" : "unlock",
            .shows = [halts](const CodeTransaction &code) { return (code.isHalt == u"T") != halts; },
            .works = [](const CodeTransaction &code) { return !code.isNew(); },
            .call =
                [halts](const CodeTransaction &shown, const Done &done) {
                    const auto told = Catalogue::saying(halts ? "catalogue_stopped" : "catalogue_started", done);
                    const auto halt = [=](const QVariantList &now) {
                        auto code = now.isEmpty() ? shown : toRecord<CodeTransaction>(now[0]);
                        code.isHalt = halts ? "T" : "F";
                        CodeFacadeService::updateCode(QVariant::fromValue(code), {}, thenJournal(code, told));
                    };
                    FCommonFacadeService::listBySyslistMeta({}, "transaction_code_yun",
                                                            sqlText(u"id = ?", {QVariant::fromValue(shown.id)}),
                                                            {UserManager::whileLoggedIn(), halt});
                }};
}

template <class T>
CodePage *plainPage(const char *list)
{
    return new Catalogue::Page<T>([list](auto *) {
        return typename Catalogue::Page<T>::Table{
            .codes = Catalogue::serverCodes(list),
            .fields = Catalogue::named() + Catalogue::ordered(),
            .save = saveCode<T>,
            .actions = {deleteCode<T>()},
            .fresh = Catalogue::fresh<T>,
        };
    });
}

Catalogue::Page<CodeBase>::Table codeBases(const Catalogue::Page<CodeBase> *page)
{
    return {.codes =
                [](const CodeCatalogue &catalogue, const ListAnswer &answer) {
                    CodeFacadeService::getCodeBaseByParentCodeGroup(QString::fromLatin1(catalogue.code), {}, answer);
                },
            .fields = codeBaseFields(page),
            .save = saveCode<CodeBase>,
            .actions = {deleteCode<CodeBase>()},
            .fresh =
                [page] {
                    auto code = Catalogue::fresh<CodeBase>();
                    code.parentCode = QString::fromLatin1(page->code());
                    return code;
                }};
}

Catalogue::Page<CodeTransaction>::Table transactions(const Catalogue::Page<CodeTransaction> *page)
{
    const auto codes = [](const CodeCatalogue &catalogue, const ListAnswer &answer) {
        const Reply<QVariantList> show = answer;
        const auto take = [show](const QVariantList &rows) {
            show(withoutRoomFees(rows, option("audit", "ta_code_for_room_fee")));
        };
        FCommonFacadeService::listBySyslistMeta({}, "transaction_code_yun", catalogue.condition, {show, take});
    };
    const auto fresh = [page] {
        auto code = Catalogue::fresh<CodeTransaction>();
        code.codeType = "";
        if (page->is("code_pay")) {
            code.arrangeCode = "98";
            code.catDept = code.catBal = "F";
        }
        return code;
    };
    // Those of the group only the group deletes.
    const auto name = [](const CodeTransaction &code) { return code.isGroup == u"T" ? QString() : code.code; };
    return {.codes = codes,
            .fields = transactionFields(page),
            .save =
                [](CodeTransaction typed, const CodeTransaction &before, const Reply<> &saved) {
                    if (typed.codeTag.isEmpty())
                        typed.codeTag = "0000";
                    saveCode(typed, before, thenJournal(typed, saved));
                },
            .actions = {haltAction(true), haltAction(false), deleteCode<CodeTransaction>(name)},
            .fresh = fresh};
}

Catalogue::Page<InterfaceMap>::Table interfaces(const Catalogue::Page<InterfaceMap> *)
{
    return {
        .codes =
            [](const CodeCatalogue &, const ListAnswer &answer) {
                InterfaceMapFacadeService::listInterfaceMap(Catalogue::fresh<InterfaceMap>(), answer);
            },
        .fields = {{"bizpoint", "catalogue_point", new QLineEdit, FieldRules{.check = required("catalogue_no_point")}},
                   {"intCode", "catalogue_interface_code", new QLineEdit,
                    FieldRules{.check = required("catalogue_no_interface")}},
                   {"argsList", "catalogue_arguments", new QLineEdit},
                   {"isHalt", nullptr, new CheckBoxX("cm_halt_label")}},
        .save = [](const InterfaceMap &typed, const InterfaceMap &,
                   const Reply<> &saved) { InterfaceMapFacadeService::saveOrUpdateInterfaceMap(typed, saved); },
        .actions = {Catalogue::deleteAction<InterfaceMap>(
            [](const InterfaceMap &map, const Reply<> &done) {
                InterfaceMapFacadeService::deleteInterfaceMap(map, done);
            },
            [](const InterfaceMap &map) { return map.bizpoint; })},
        .fresh =
            [] {
                auto map = Catalogue::fresh<InterfaceMap>();
                map.isHalt = "F";
                return map;
            },
        .columns = {{"bizpoint", "catalogue_point", 120},
                    {"intCode", "catalogue_interface_code", 120},
                    {"isHalt", "cm_halt_label", 80, GridColumn::Tick}},
        .identity = "id"};
}

} // namespace

CodePage *CodePage::make(CodeCatalogue::Kind kind)
{
    switch (kind) {
    case CodeCatalogue::CodeBases:
        return new Catalogue::Page<CodeBase>(codeBases);
    case CodeCatalogue::RoomFloors:
        return plainPage<RoomFloor>("room_floor_yun");
    case CodeCatalogue::RsvTypes:
        return plainPage<CodeRsvType>("resrvType_code_yun");
    case CodeCatalogue::Reasons:
        return plainPage<CodeReason>("offerReason_code_yun");
    case CodeCatalogue::Transactions:
        return new Catalogue::Page<CodeTransaction>(transactions);
    case CodeCatalogue::RoomTypes:
        return Catalogue::roomTypePage();
    case CodeCatalogue::Rooms:
        return Catalogue::roomPage();
    case CodeCatalogue::Interfaces:
        return new Catalogue::Page<InterfaceMap>(interfaces);
    }
    return nullptr;
}
