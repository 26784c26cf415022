#include "screens/reports/front_query_client.h"

#include "app/open_stay.h"
#include "app/records/list_actions.h"
#include "app/window/menu_bar.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/file/interface_service.h"
#include "hotel/folio/folio_query.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/staff/user_service.h"
#include "local/codes/pay_kind.h"
#include "local/codes/transaction_codes.h"
#include "screens/reports/front_query_condition_wnd.h"
#include "screens/reports/list_pos_menu_accnt_ct.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/lists/list_search.h"
#include "ui/lists/tabs.h"
#include "ui/panels/fault_message.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

namespace {

constexpr int pageSize = 30;
constexpr auto dayAndTime = "MM-DD JJ:NN";
const QString allOutlets = QStringLiteral("all");

QString cell(const QVariant &row, const char *field) { return value(row, field).toString(); }

void askLines(const ListQuery &query, const Reply<Container> &show)
{
    AccountFacadeService::findByCondition(FolioQuery::condition(query.fields, "a"), "compositeAccoutQuery_f",
                                          query.size * (query.page - 1), query.size, show);
}

void askBills(const ListQuery &query, const Reply<Container> &show)
{
    const ListSource bills("posQueryList");
    auto fields = query.fields;
    if (fields["outlet"] == allOutlets)
        fields.remove("outlet");
    if (!fields.contains("isRange"))
        fields["day"] = fields.take("dateBegin");
    ListQuery asked;
    asked.condition = FolioQuery::billCondition(fields);
    bills(asked, show);
}

QVariant remarkOf(const QVariant &line) { return shownRemark(QVariantMap{{"taRemark", cell(line, "ta_remark")}}); }

ListFigure fees(const char *caption)
{
    return sumOf(caption, [](const QVariant &row) { return Money(value(row, "fee").toDouble()); });
}

} // namespace

FrontQueryClient::FrontQueryClient()
    : tabs(new Tabs(
          {{"scan_log_desk", [this] { return makeFront(); }}, {"front_query_outlets", [this] { return makePos(); }}}))
    , conditions(new FrontQueryConditionWnd(this))
    , posted(new ListPosMenuAccntCT(this))
{
    connect(tabs, &Tabs::opened, this, [this](int tab) {
        if (tab > 0)
            beginPos();
    });
    connect(posted, &ListPosMenuAccntCT::picked, this, &FrontQueryClient::openStayOf);
    Column{new MivoMenuBar, Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
}

QWidget *FrontQueryClient::makeFront()
{
    auto *page = new OCContainer;
    lblTotal = new QLabel;
    setLook(lblTotal, "muted");
    dg = new ListView(
        {.source = askLines,
         .columns = {{"accnt", "accnt_gridColumn_vy_front_query_label", 90},
                     {"rmno", "rmno_gridColumn_vy_front_query_label", 75},
                     {"name", "name_gridColumn_vy_front_query_label", 115},
                     {"ta_code", "item_gridColumn_vy_front_query_label", 50},
                     {"ta_descript|ta_descriptEn", "item_de_gridColumn_vy_front_query_label", 115},
                     amountColumn("charge", "charge_gridColumn_vy_front_query_label", 75),
                     amountColumn("pay", "pay_gridColumn_vy_front_query_label", 75),
                     {"gen_date", "gen_date_gridColumn_vy_front_query_label", 98, GridColumn::Text, dayAndTime},
                     {"create_user", "user_gridColumn_vy_front_query_label", 55},
                     {"cashier", "cashier_gridColumn_vy_front_query_label", 45},
                     {"ta_no", "ta_code_gridColumn_vy_front_query_label", 95},
                     {.field = "ta_remark",
                      .title = "taremark_gridColumn_vy_front_query_label",
                      .width = 95,
                      .text = remarkOf}},
         .pageSize = pageSize});
    auto *queryBtn = new QPushButton;
    setText(queryBtn, "search_label");
    setLook(queryBtn, "primary");
    connect(queryBtn, &QPushButton::clicked, this, [this, queryBtn] {
        conditions->open(queryBtn, {this, [this](const QVariantMap &asked) { query(asked); }}, false);
    });
    auto *actions =
        new ListActions(dg,
                        {{.caption = "front_query_open",
                          .refusal = [](const QVariant &line) { return line.isValid() ? "" : "choose_data"; },
                          .call = [this](const QVariant &line, const Done &) { openStayOf(line); }}},
                        "front_query_open");
    Column{noMargin, Row{noMargin, queryBtn, new ActionBar(actions), stretch, lblTotal}, {dg, 1}}.attachTo(page);
    page->setFocusProxy(queryBtn);
    followLanguage(page, [this] { showSums(sums); });
    return page;
}

QWidget *FrontQueryClient::makePos()
{
    outlet = new SuggestDataInput(SuggestCodeDescript);
    auto *from = new DateField, *to = new DateField;
    auto *isRange = new QCheckBox;
    setText(isRange, "front_query_range");
    posDg = new ListView(
        {.source = askBills,
         .columns = {{"menu_no", "bill_nono_vy_bill_list", 110},
                     {"pos_descript|pos_descript_en", "sale_project", 120},
                     {"biz_date", "compny_date_gridColumn_vy_front_query_label", 105, GridColumn::Text, "YYYY-MM-DD"},
                     {"pay_descript|pay_descript_en", "pay_type", 90},
                     amountColumn("fee", "amount", 80)},
         .search = {{"sale_project",
                     outlet,
                     "outlet",
                     {.check = required("front_query_no_outlet")},
                     [] { return allOutlets; }},
                    {"pay_type", new SuggestDataInput(SuggestCodeDescript, serverList("posPayway")), "payWay"},
                    {"front_query_from", from, "dateBegin", {}, [] { return DateUtils::bizDate.value().addDays(-1); }},
                    {nullptr, isRange, "isRange", {.beside = true}},
                    {nullptr, to, "dateEnd", {.locks = {"one day"}, .beside = true}},
                    {"front_query_charge_from", new AmountLimit, "feeBegin"},
                    {"to", new AmountLimit, "feeEnd", {.beside = true}},
                    {"bill_nono_vy_bill_list", new QLineEdit, "menuNo"}},
         .counted = "bills_counted",
         .figures = {fees("front_query_paid"), fees("front_query_charged")}});
    auto *dishes = new ListView({.source = "posDishQueryList",
                                 .columns = {{"descript|descript_en", "goods", 140},
                                             {"num", "count_gridColumn_vy_now_pay_acc", 60},
                                             amountColumn("fee", "amount", 80),
                                             {"accnt", "accounts", 70}}});
    posDg->addDetails(dishes, "pd.menu_id = ?");
    connect(dishes->grid, &Grid::picked, this, &FrontQueryClient::openFolio);
    auto *fields = posDg->bar->fields;
    fields->lock("one day", true);
    connect(isRange, &QCheckBox::toggled, this, [=](bool isOn) {
        fields->lock("one day", !isOn);
        const auto day = from->selectedDate();
        to->setSelectedDate(isOn && day.isValid() ? day.addDays(1) : QDateTime());
    });
    return posDg;
}

void FrontQueryClient::opened()
{
    const LookUp background(whileOpen()); // the first press counts
    FUserAuthFacadeService::listUser({},
                                     {whileOpen(), [this](const QList<User> &users) { conditions->userList = users; }});
    if (!dg->isLoaded())
        showSums({});
    tabs->setFocus();
}

// The next time it begins with the folios.
void FrontQueryClient::closed() { tabs->open(0); }

void FrontQueryClient::beginPos()
{
    posDg->bar->reset();
    const LookUp background(whileOpen());
    PosInterfaceMap example;
    example.linkType = "ta_code";
    PosInterfaceQuellanFacadeService::infoOfPosInterfaceMap2(
        example, {whileOpen(), [this, all = example](QList<PosInterfaceMap> outlets) mutable {
                      all.code = allOutlets;
                      all.descript = "全部";
                      all.descriptEn = "All";
                      outlets.prepend(all);
                      outlet->setSuggestDatas(SuggestDatas(outlets).rows);
                      outlet->setText(allOutlets);
                  }});
}

void FrontQueryClient::query(const QVariantMap &asked)
{
    ListQuery lines;
    lines.fields = asked;
    // What stands there answers another question, also when this one gets no answer.
    dg->clear();
    showSums({});
    dg->search(lines);
    dg->setFocus();
    AccountDto statement;
    statement.accnt = FolioQuery::sums(asked);
    AccountSubFacadeService::listByCode(statement, {}, {whileOpen(), latestSum([this](const QVariantList &rows) {
                                                            showSums(rows.value(0, QVariantList{0}).toList());
                                                        })});
}

void FrontQueryClient::showSums(const QVariantList &now)
{
    sums = now;
    const auto amount = [this](int column) { return Money(sums.value(column).toDouble()).toString(); };
    lblTotal->setText(sums.isEmpty() ? QString()
                                     : LanguageUtil::getMessage(Language::text("front_query_sum"), sums.first().toInt(),
                                                                amount(1), amount(2)));
}

void FrontQueryClient::openStayOf(const QVariant &line)
{
    const Num stay = value(line, "masterId").toDouble();
    if (stay.orZero() <= 0)
        return;
    openStay(stay, cell(line, "his") == u"T" ? OpenStay::History : OpenStay::Any);
}

// Where the amount of the line went.
void FrontQueryClient::openFolio(const QVariant &dish)
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(cell(dish, "code"));
    if (cell(dish, "accnt").isEmpty() || !code)
        return;
    static const QHash<PayKind, QString> kinds{{PayKind::Folio, "FRONT"},
                                               {PayKind::Account, "AR"},
                                               {PayKind::StoredValue, "CARD"},
                                               {PayKind::Points, "CARDPOINT"}};
    posted->ctType = kinds.value(postedAs(*code));
    if (posted->ctType.isEmpty())
        return void(
            TheAlert::show(LanguageUtil::getMessage(Language::text("front_query_other_account"), code->descript)));
    posted->accnt = cell(dish, "accnt");
    posted->accntId = cell(dish, "link_accnt_id");
    posted->bizDate = DateUtils::parseDateString(DateUtils::format(value(dish, "biz_date"), "YYYY-MM-DD"));
    posted->open();
}
