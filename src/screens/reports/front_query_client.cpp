#include "screens/reports/front_query_client.h"

#include "app/open_stay.h"
#include "app/records/selected_row_actions.h"
#include "app/window/menu_bar.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/file/interface_service.h"
#include "hotel/folio/folio_query.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/staff/user_service.h"
#include "local/codes/payment_kind.h"
#include "local/codes/transaction_codes.h"
#include "screens/reports/front_query_condition_wnd.h"
#include "screens/reports/list_pos_menu_accnt_ct.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/lists/list_search_bar.h"
#include "ui/lists/tabs.h"
#include "ui/panels/fault_message.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

namespace {

enum FrontQueryPage { FolioPage, OutletBillsPage }; // in the order of the tabs
constexpr int pageSize = 30;
const QString allOutlets = QStringLiteral("all");
constexpr auto outletLinkType = "ta_code"; // PosInterfaceMap::linkType of the outlets
constexpr auto singleDay = "one day";      // the reason for which the field for the last day is locked

QString fieldText(const QVariant &row, const char *field) { return value(row, field).toString(); }

void fetchMatchingFolioLines(const ListQuery &query, const Callback<Container> &show)
{
    constexpr auto list = "compositeAccoutQuery_f", tableAlias = "a";
    const int firstRow = query.pageSize * (query.page - 1);
    AccountFacadeService::findByCondition(FolioQuery::folioLinesSqlCondition(query.fields, tableAlias), list, firstRow,
                                          query.pageSize, show);
}

void fetchOutletBills(const ListQuery &query, const Callback<Container> &show)
{
    const ListSource outletBillSource("posQueryList");
    auto fields = query.fields;
    if (fields["outlet"] == allOutlets)
        fields.remove("outlet");
    const bool isForSingleDay = !fields.contains("isRange"); // an unticked checkbox isn't in the query
    if (isForSingleDay) // the user has entered this day in the first of the two date fields
        fields["day"] = fields.take("dateBegin");
    ListQuery billQuery;
    billQuery.condition = FolioQuery::outletBillsSqlCondition(fields);
    outletBillSource(billQuery, show);
}

QVariant lineRemark(const QVariant &line)
{
    // The rows of this list have the field "ta_remark", but lineReasonAndRemarkText() reads "taRemark".
    return lineReasonAndRemarkText(QVariantMap{{"taRemark", fieldText(line, "ta_remark")}});
}

// The sum of all bills. The list shows it twice: as the paid and as the charged amount.
ListSummaryDefinition createBillTotalSummary(const char *caption)
{
    return createSumSummary(caption, [](const QVariant &row) { return Money(value(row, "fee").toDouble()); });
}

} // namespace

FrontQueryClient::FrontQueryClient()
    : tabs(new Tabs({{"scan_log_desk" /* "Front desk" */, [this] { return createFolioPage(); }},
                     {"front_query_outlets", [this] { return createOutletBillsPage(); }}}))
    , searchPanel(new FrontQueryConditionWnd(this))
    , chargedAccountLinesWindow(new ListPosMenuAccntCT(this))
{
    connect(tabs, &Tabs::opened, this, [this](int tab) {
        if (tab == OutletBillsPage)
            resetOutletBillSearchAndFetchOutlets();
    });
    connect(chargedAccountLinesWindow, &ListPosMenuAccntCT::openStayOfLineRequested, this,
            &FrontQueryClient::openStayOfLine);
    Column{new MivoMenuBar, Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
}

QWidget *FrontQueryClient::createFolioPage()
{
    auto *page = new OCContainer;
    lblTotal = new QLabel;
    setStyleClass(lblTotal, "muted");
    dg = new ListView({.source = fetchMatchingFolioLines,
                       .columns = {{"accnt", "accnt_gridColumn_vy_front_query_label", 90},
                                   {"rmno", "rmno_gridColumn_vy_front_query_label", 75},
                                   {"name", "name_gridColumn_vy_front_query_label", 115},
                                   {"ta_code", "item_gridColumn_vy_front_query_label", 50},
                                   {"ta_descript|ta_descriptEn", "item_de_gridColumn_vy_front_query_label", 115},
                                   createAmountColumn("charge", "charge_gridColumn_vy_front_query_label", 75),
                                   createAmountColumn("pay", "pay_gridColumn_vy_front_query_label", 75),
                                   {"gen_date", "gen_date_gridColumn_vy_front_query_label", 98, GridColumn::Text,
                                    DateUtils::dayAndTimeMask},
                                   {"create_user", "user_gridColumn_vy_front_query_label", 55},
                                   {"cashier", "cashier_gridColumn_vy_front_query_label" /* "Shift" */, 45},
                                   {"ta_no", "ta_code_gridColumn_vy_front_query_label" /* "Voucher no." */, 95},
                                   {.field = "ta_remark",
                                    .title = "taremark_gridColumn_vy_front_query_label",
                                    .width = 95,
                                    .text = lineRemark}},
                       .pageSize = pageSize});
    auto *queryBtn = new QPushButton;
    setText(queryBtn, "search_label");
    setStyleClass(queryBtn, "primary");
    connect(queryBtn, &QPushButton::clicked, this, [this, queryBtn] {
        constexpr bool isModal = false;
        searchPanel->open(queryBtn, {this, &FrontQueryClient::searchFolioLines}, isModal);
    });
    constexpr auto actionOnEnter = "front_query_open"; // also run by a double click
    auto *actions = new SelectedRowActions(
        dg,
        {{.caption = "front_query_open",
          .refusalReason =
              [](const QVariant &line) { return line.isValid() ? "" : "choose_data" /* "Select a record first." */; },
          .execute = [this](const QVariant &line) { openStayOfLine(line); }}},
        actionOnEnter);
    Column{noMargin, Row{noMargin, queryBtn, new ActionBar(actions), stretch, lblTotal}, {dg, 1}}.attachTo(page);
    page->setFocusProxy(queryBtn);
    callNowAndOnLanguageChange(page, [this] { showFolioLineTotals(folioLineTotals); });
    return page;
}

QWidget *FrontQueryClient::createOutletBillsPage()
{
    outletInput = new SuggestDataInput(SuggestCodeDescript);
    auto *firstDayField = new DateField, *lastDayField = new DateField;
    auto *isRangeBox = new QCheckBox;
    setText(isRangeBox, "front_query_range" /* "up to" */);
    posDg = new ListView(
        {.source = fetchOutletBills,
         .columns = {{"menu_no", "bill_nono_vy_bill_list", 110},
                     {"pos_descript|pos_descript_en", "sale_project" /* "Outlet" */, 120},
                     {"biz_date", "compny_date_gridColumn_vy_front_query_label", 105},
                     {"pay_descript|pay_descript_en", "pay_type", 90},
                     createAmountColumn("fee", "amount", 80)},
         .search =
             {{.caption = "sale_project" /* "Outlet" */,
               .field = outletInput,
               .conditionOrFieldName = "outlet",
               .rules = {.check = required("front_query_no_outlet")},
               .initialValue = [] { return allOutlets; }},
              {"pay_type", new SuggestDataInput(SuggestCodeDescript, createServerListSource("posPayway")), "payWay"},
              {.caption = "front_query_from",
               .field = firstDayField,
               .conditionOrFieldName = "dateBegin",
               .initialValue = [] { return DateUtils::bizDate.value().addDays(-1); }},
              {noCaption, isRangeBox, "isRange", {.isBesidePreviousField = true}},
              {noCaption, lastDayField, "dateEnd", {.possibleLockReasons = {singleDay}, .isBesidePreviousField = true}},
              {"front_query_charge_from", new OptionalAmountInput, "feeBegin"},
              {"to", new OptionalAmountInput, "feeEnd", {.isBesidePreviousField = true}},
              {"bill_nono_vy_bill_list", new QLineEdit, "menuNo"}},
         .rowCountTextKey = "bills_counted",
         .summaries = {createBillTotalSummary("front_query_paid"), createBillTotalSummary("front_query_charged")}});
    constexpr auto dishesOfSelectedBill = "pd.menu_id = ?"; // its id; the server calls a bill "menu"
    posDg->addDetailsPane(createDishList(), dishesOfSelectedBill);
    auto *searchFields = posDg->searchBar->fields;
    searchFields->lock(singleDay, true);
    connect(isRangeBox, &QCheckBox::toggled, this, [=](bool isRange) {
        searchFields->lock(singleDay, !isRange);
        QDateTime lastDay;
        if (isRange && firstDayField->selectedDate().isValid())
            lastDay = firstDayField->selectedDate().addDays(1); // the user can select a later one
        lastDayField->setSelectedDate(lastDay);
    });
    return posDg;
}

ListView *FrontQueryClient::createDishList()
{
    auto *dishList = new ListView({.source = "posDishQueryList",
                                   .columns = {{"descript|descript_en", "goods", 140},
                                               {"num", "count_gridColumn_vy_now_pay_acc", 60},
                                               createAmountColumn("fee", "amount", 80),
                                               {"accnt", "accounts", 70}}});
    connect(dishList->grid, &Grid::rowActivated, this, &FrontQueryClient::openAccountChargedForDish);
    return dishList;
}

void FrontQueryClient::opened()
{
    const LookupScope lookupScope(contextWhileOpen()); // runs the requests without blocking the user's input
    FUserAuthFacadeService::listUser(
        {contextWhileOpen(), [this](const QList<User> &users) { searchPanel->userList = users; }});
    const bool hasResult = dg->isLoaded();
    if (!hasResult) // the totals may have arrived without the lines
        clearFolioLineTotals();
    tabs->setFocus();
}

// Selects the page of folios, so that the screen begins with it the next time.
void FrontQueryClient::closed() { tabs->open(FolioPage); }

void FrontQueryClient::resetOutletBillSearchAndFetchOutlets()
{
    posDg->searchBar->reset();
    const LookupScope lookupScope(contextWhileOpen());
    PosInterfaceMap outletFilter;
    outletFilter.linkType = outletLinkType;
    PosInterfaceQuellanFacadeService::infoOfPosInterfaceMap2(
        outletFilter,
        {contextWhileOpen(), [this](const QList<PosInterfaceMap> &outlets) { showOutletChoices(outlets); }});
}

void FrontQueryClient::showOutletChoices(QList<PosInterfaceMap> outlets)
{
    PosInterfaceMap allOutletsChoice;
    allOutletsChoice.linkType = outletLinkType;
    allOutletsChoice.code = allOutlets;
    allOutletsChoice.descript = "全部";
    allOutletsChoice.descriptEn = "All";
    outlets.prepend(allOutletsChoice);
    outletInput->setSuggestedRecords(SuggestedRecords(outlets).rows);
    outletInput->setText(allOutlets);
}

void FrontQueryClient::searchFolioLines(const QVariantMap &conditions)
{
    ListQuery lineQuery;
    lineQuery.fields = conditions;
    // Clears the previous result, in case the query fails.
    dg->clear();
    clearFolioLineTotals();
    dg->search(lineQuery);
    dg->setFocus();
    AccountDto totalsQuery;
    totalsQuery.accnt = FolioQuery::folioLineTotalsSql(conditions); // the server expects the statement in this field
    const auto showTotals = latestTotalsRequest([this](const QVariantList &rows) {
        const QVariantList noLines{0}; // the value of LineCount
        showFolioLineTotals(rows.value(0, noLines).toList());
    });
    AccountSubFacadeService::listByCode(totalsQuery, {contextWhileOpen(), showTotals});
}

void FrontQueryClient::showFolioLineTotals(const QVariantList &newTotals)
{
    folioLineTotals = newTotals;
    const auto amountText = [this](FolioLineTotal total) {
        return Money(folioLineTotals.value(total).toDouble()).toString();
    };
    QString text;
    if (!folioLineTotals.isEmpty())
        text = Language::text("front_query_sum", folioLineTotals[LineCount].toInt(), amountText(TotalCharge),
                              amountText(TotalPayment));
    lblTotal->setText(text);
}

void FrontQueryClient::openStayOfLine(const QVariant &line)
{
    const Num stayId = value(line, "masterId").toDouble();
    const bool belongsToStay = stayId.orZero() > 0;
    if (!belongsToStay) // there is nothing to open
        return;
    const bool isArchived = fieldText(line, "his") == u"T";
    openStay(stayId, isArchived ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic);
}

// Opens the window that shows to which account the dish was charged. Does nothing if it wasn't charged to an account.
void FrontQueryClient::openAccountChargedForDish(const QVariant &dish)
{
    const auto accountNumber = fieldText(dish, "accnt");
    const auto payment = LocalDBUtil::getCodeTransactionByCode(fieldText(dish, "code")); // how the dish was paid
    if (accountNumber.isEmpty() || !payment)
        return;
    static const QHash<PaymentKind, QString> accountKindByPayment{
        {PaymentKind::TransferToOtherFolio, ListPosMenuAccntCT::Folio},
        {PaymentKind::ReceivableAccount, ListPosMenuAccntCT::Receivable},
        {PaymentKind::StoredValue, ListPosMenuAccntCT::CardMoney},
        {PaymentKind::Points, ListPosMenuAccntCT::CardPoints}};
    const auto accountKind = accountKindByPayment.value(paymentKindByPostingCategory(*payment));
    if (accountKind.isEmpty()) {
        TheAlert::show(Language::text("front_query_other_account", payment->descript));
        return;
    }
    const auto idOfLineWithCharge = fieldText(dish, "link_accnt_id");
    const auto dayWithoutTime = DateUtils::format(value(dish, "biz_date"), isoDateFormat);
    chargedAccountLinesWindow->ctType = accountKind;
    chargedAccountLinesWindow->accnt = accountNumber;
    chargedAccountLinesWindow->accntId = idOfLineWithCharge;
    chargedAccountLinesWindow->bizDate = DateUtils::parseDateString(dayWithoutTime);
    chargedAccountLinesWindow->open();
}
