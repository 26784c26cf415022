/*
 * Searches posted folio lines on one page and outlet bills on another; the button bar chooses
 * between them. On the first page the condition window hands its fields to query, which fills the
 * list through askLines and asks for the totals in a request of its own. On the second, queryPos
 * collects the form's fields for askBills, and selecting a bill loads its dishes beside it.
 * Picking a folio line opens its stay, while picking a dish opens the posted window, whose picked
 * lines lead to a stay as well.
 */
#include "screens/queries/front_query_client.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/file/interface_service.h"
#include "hotel/folio/folio_query.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/staff/session.h"
#include "hotel/staff/user_service.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "local/codes/transaction_codes.h"
#include "screens/queries/front_query_condition_wnd.h"
#include "screens/queries/list_pos_menu_accnt_ct.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/lists/list_view.h"
#include "ui/panels/fault_message.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

namespace {

constexpr int pageSize = 30;
constexpr auto dayAndTime = "MM-DD JJ:NN";

QString text(const QVariant &row, const char *field) { return value(row, field).toString(); }

void askLines(const ListQuery &query, const Reply<Container> &show)
{
    // The service takes the number of lines to skip, not a page number. Pages count from 1, so
    // with 30 lines a page, page 3 skips 30 * 2 = 60 lines.
    AccountFacadeService::findByCondition(FolioQuery::condition(query.fields, "a"), "compositeAccoutQuery_f",
                                          query.size * (query.page - 1), query.size, show);
}

void askBills(const ListQuery &query, const Reply<Container> &show)
{
    // Only the condition made from the fields is passed on. The page and size in query stay
    // behind, unlike in askLines, because asked starts out blank.
    const ListSource bills("posQueryList");
    ListQuery asked;
    asked.condition = FolioQuery::billCondition(query.fields);
    bills(asked, show);
}

QVariant remarkOf(const QVariant &line) { return shownRemark(QVariantMap{{"taRemark", text(line, "ta_remark")}}); }

ListFigure fees(const char *caption)
{
    return sumOf(caption, [](const QVariant &row) { return Money(value(row, "fee").toDouble()); });
}

} // namespace

FrontQueryClient::FrontQueryClient()
    : modes(new ButtonBar({"scan_log_desk", "front_query_outlets"}))
    , pages(new QStackedWidget)
    , conditions(new FrontQueryConditionWnd(this))
    , posted(new ListPosMenuAccntCT(this))
{
    // The order must match the buttons: choose takes the button's index as the page's index, 0 for
    // the folio lines and 1 for the bills.
    pages->addWidget(makeFront());
    pages->addWidget(makePos());
    connect(modes, &ButtonBar::changed, this, &FrontQueryClient::choose);
    connect(posted, &ListPosMenuAccntCT::picked, this, &FrontQueryClient::openStayOf);
    // The total is one finished sentence, so a change of language builds it again from the kept
    // sums, with no new request.
    followLanguage(this, [this] { showSums(sums); });
    Column{Row{noMargin, modes, stretch}, {pages, 1}}.attachTo(this);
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
    connect(dg->grid, &Grid::picked, this, &FrontQueryClient::openStayOf);
    auto *queryBtn = new QPushButton;
    setText(queryBtn, "search_label");
    setLook(queryBtn, "primary");
    connect(queryBtn, &QPushButton::clicked, this, [this, queryBtn] {
        conditions->open(queryBtn, {this, [this](const QVariantMap &asked) { query(asked); }}, false);
    });
    // With nothing selected, value(0) is an invalid QVariant, which openStayOf answers with a
    // message.
    auto *openMasterBaseBtn = pushButton("front_query_open", this, [this] { openStayOf(dg->selected().value(0)); });
    Column{noMargin, Row{noMargin, queryBtn, openMasterBaseBtn, stretch, lblTotal}, {dg, 1}}.attachTo(page);
    page->setFocusProxy(queryBtn);
    return page;
}

QWidget *FrontQueryClient::makePos()
{
    auto *page = new OCContainer;
    taCode = new SuggestDataInput(SuggestCodeDescript);
    chk = new QCheckBox;
    setText(chk, "front_query_range");
    auto *from = new DateField, *to = new DateField;
    posFields = new FieldTable(
        this, {{"outlet", "sale_project", taCode, {.check = required("front_query_no_outlet")}},
               {"payWay", "pay_type", new SuggestDataInput(SuggestCodeDescript, serverList("posPayway"))},
               {"dateBegin", "front_query_from", from},
               {"", "", chk, {.beside = true}},
               {"dateEnd", nullptr, to, {.locks = {"one day"}, .beside = true}},
               {"menuNo", "bill_nono_vy_bill_list", new QLineEdit},
               {"feeBegin", "front_query_charge_from", new AmountLimit},
               {"feeEnd", "to", new AmountLimit}});
    // Enter in one of these fields searches at once. The cast is unchecked, so a name may stand
    // here only if its control is a QLineEdit or derived from it.
    for (const auto *name : {"menuNo", "feeBegin", "feeEnd"})
        connect(static_cast<QLineEdit *>(posFields->control(name)), &QLineEdit::returnPressed, this,
                &FrontQueryClient::queryPos);
    connect(chk, &QCheckBox::toggled, this, [=, this](bool isRange) {
        posFields->lock("one day", !isRange);
        // Ticking the box proposes the day after the start, such as 2 May for 1 May. Without a
        // valid start, or when the box is unticked, the end is emptied.
        const auto day = from->selectedDate();
        to->setSelectedDate(isRange && day.isValid() ? day.addDays(1) : QDateTime());
    });
    posDg = new ListView(
        {.source = askBills,
         .columns = {{"menu_no", "bill_nono_vy_bill_list", 110},
                     {"pos_descript|pos_descript_en", "sale_project", 120},
                     {"biz_date", "compny_date_gridColumn_vy_front_query_label", 105, GridColumn::Text, "YYYY-MM-DD"},
                     {"pay_descript|pay_descript_en", "pay_type", 90},
                     amountColumn("fee", "amount", 80)},
         .counted = "bills_counted",
         .figures = {fees("front_query_paid"), fees("front_query_charged")}});
    posDetailDg = new ListView({.source = "posDishQueryList",
                                .columns = {{"descript|descript_en", "goods", 140},
                                            {"num", "count_gridColumn_vy_now_pay_acc", 60},
                                            amountColumn("fee", "amount", 80),
                                            {"accnt", "accounts", 70}}});
    connect(posDg->grid, &Grid::rowsSelected, this, [this] {
        // Without a selected bill this is an invalid row. The condition built from it then goes
        // unused, and the dishes of the bill before are cleared away.
        const auto bill = posDg->selected().value(0);
        ListQuery lines;
        addCondition(lines, "pd.menu_id = ?", text(bill, "id"));
        bill.isValid() ? posDetailDg->search(lines) : posDetailDg->clear();
    });
    connect(posDetailDg->grid, &Grid::picked, this, &FrontQueryClient::openFolio);
    auto *queryPosBtn = pushButton("search_label", this, [this] { queryPos(); });
    auto *resetBtn = pushButton("reset_label", this, [this] { resetPos(); });
    page->setDefaultButton(queryPosBtn);
    auto *form = new QWidget;
    Column{noMargin, posFields->form(2)}.attachTo(form);
    Column{
        noMargin, form, Row{noMargin, stretch, resetBtn, queryPosBtn}, {Row{noMargin, {posDg, 3}, {posDetailDg, 2}}, 1}}
        .attachTo(page);
    page->setFocusProxy(taCode);
    return page;
}

void FrontQueryClient::opened()
{
    const LookUp background(whileOpen()); // the first press counts
    FUserAuthFacadeService::listUser({},
                                     {whileOpen(), [this](const QList<User> &users) { conditions->userList = users; }});
    if (!dg->isLoaded())
        showSums({});
    // std::exchange resets the flag even if the list is not loaded, so a stay opened earlier can
    // move the focus at the next opening only.
    if (std::exchange(returnsToList, false) && dg->isLoaded())
        dg->setFocus();
    else
        pages->currentWidget()->setFocus();
}

// The next time it begins with the folios.
void FrontQueryClient::closed()
{
    modes->setSelectedIndex(0);
    pages->setCurrentIndex(0);
}

void FrontQueryClient::choose(int mode)
{
    pages->setCurrentIndex(mode);
    pages->currentWidget()->setFocus();
    if (mode == 0)
        return;
    resetPos();
    const LookUp background(whileOpen());
    // Serves twice: as the filter of the request and, copied into the lambda, as the entry for all
    // outlets that is put before the answer's own.
    PosInterfaceMap example;
    example.linkType = "ta_code";
    PosInterfaceQuellanFacadeService::infoOfPosInterfaceMap2(
        example, {whileOpen(), [this, all = example](QList<PosInterfaceMap> outlets) mutable {
                      all.code = "all";
                      all.descript = "全部";
                      all.descriptEn = "All";
                      outlets.prepend(all);
                      taCode->setSuggestDatas(SuggestDatas(outlets).rows);
                      taCode->setText("all");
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
    // accnt carries what FolioQuery::sums makes of the conditions, not the number of an account.
    statement.accnt = FolioQuery::sums(asked);
    // If no row comes back, the default list holding a single 0 stands in, so the label tells of 0
    // lines and zero amounts instead of staying blank. latestSum wraps the reply because a second
    // search can start before the first is answered.
    AccountSubFacadeService::listByCode(statement, {}, {whileOpen(), latestSum([this](const QVariantList &rows) {
                                                            showSums(rows.value(0, QVariantList{0}).toList());
                                                        })});
}

void FrontQueryClient::showSums(const QVariantList &now)
{
    // An empty list blanks the label. A list that holds just the number still works: value gives
    // an invalid QVariant for the missing columns, which reads as 0.
    sums = now;
    const auto amount = [this](int column) { return Money(sums.value(column).toDouble()).toString(); };
    lblTotal->setText(sums.isEmpty() ? QString()
                                     : LanguageUtil::getMessage(Language::text("front_query_sum"), sums.first().toInt(),
                                                                amount(1), amount(2)));
}

void FrontQueryClient::openStayOf(const QVariant &line)
{
    if (!line.isValid())
        return void(TheAlert::show(Language::text("choose_data")));
    // A missing or unreadable masterId becomes 0 here, and a line without a positive one is passed
    // over without a message.
    const Num stay = value(line, "masterId").toDouble();
    if (stay.orZero() <= 0)
        return;
    // Set before the stay opens, so that it already holds whenever opened runs next.
    returnsToList = true;
    openStay(stay, text(line, "his") == u"T" ? OpenStay::History : OpenStay::Any);
}

void FrontQueryClient::resetPos()
{
    posFields->clear();
    taCode->setText("all");
    chk->setChecked(false);
    // setChecked emits toggled only if the box was ticked. The lock is therefore set here as well,
    // or the end date would be open to input when the form is first shown.
    posFields->lock("one day", true);
    // Proposes the day before the business date: 1 May if the business date is 2 May.
    posFields->set("dateBegin", DateUtils::bizDate.value().addDays(-1));
}

void FrontQueryClient::queryPos()
{
    if (!posFields->check())
        return;
    ListQuery bills;
    for (const auto *name : {"outlet", "payWay", "menuNo", "dateBegin", "dateEnd", "feeBegin", "feeEnd"})
        bills.fields[name] = posFields->value(name);
    // This is the entry that choose adds, not the code of an outlet, so it must not become a
    // condition.
    if (bills.fields["outlet"] == "all")
        bills.fields.remove("outlet");
    // Without a range the start date moves to another key, and take removes the old one. The date
    // 1 May then arrives as a single day and not as the start of a period.
    if (!chk->isChecked())
        bills.fields["day"] = bills.fields.take("dateBegin");
    // The dishes belong to a bill of the earlier search, so they go together with the bills before
    // the new answer comes.
    posDetailDg->clear();
    posDg->clear();
    posDg->setFocus();
    posDg->search(bills);
}

// Where the amount of the line went.
void FrontQueryClient::openFolio(const QVariant &dish)
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(text(dish, "code"));
    if (text(dish, "accnt").isEmpty() || !code)
        return;
    // These two values of catPosting have a matching ctType. Any other yields an empty string, and
    // the user gets a message with the code's description instead of the window.
    static const QHash<QString, QString> kinds{{"TF", "FRONT"}, {"TA", "AR"}};
    posted->ctType = kinds.value(code->catPosting);
    if (posted->ctType.isEmpty())
        return void(
            TheAlert::show(LanguageUtil::getMessage(Language::text("front_query_other_account"), code->descript)));
    posted->accnt = text(dish, "accnt");
    posted->accntId = text(dish, "link_accnt_id");
    // Formatting the value and parsing it again keeps the date and drops the time of day.
    posted->bizDate = DateUtils::parseDateString(DateUtils::format(value(dish, "biz_date"), "YYYY-MM-DD"));
    posted->open();
}
