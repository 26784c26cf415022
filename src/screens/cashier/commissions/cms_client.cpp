#include "screens/cashier/commissions/cms_client.h"

#include "base/date_utils.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/commission/commission_service.h"
#include "screens/cashier/commissions/commission_entry.h"
#include "screens/cashier/commissions/commission_errors.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/forms/form_dialog.h"

using namespace CmsCoodeFacadeService; // the server's requests for commissions
using namespace CommissionSta;

namespace {

constexpr int firstRow = 0, noRowLimit = 10000000; // for listCmsList() and listCmsPay()
const QString anyCommissionState;
constexpr auto commissionActionOnEnter = "modify_label"; // Enter or a double click edits a new commission

// The user sees these states as "Not approved", "Unpaid", "Paid" and "Deleted".
const ChoiceBox::Choices commissionStateChoices{
    {New, "ar_weishenhe"}, {Audited, "no_pay"}, {Paid, "payed"}, {Cancelled, "deleted"}};

// Returns the columns for commissions in this state, or in any state if `state` is empty.
QList<GridColumn> commissionColumns(const QString &state)
{
    QList<GridColumn> columns{{"belongName", "return_money_to_guest" /* "Payee" */, 125},
                              {"name", "guest_name", 110},
                              {"rmno", "room_no", 80},
                              {"rmtype", "room_type", 90},
                              {"arr", "arriving", 95},
                              {"dep", "leaving", 95},
                              {"cmscode", "code", 65},
                              createAmountColumn("realRate", "real_price", 85),
                              createAmountColumn("amount", "brokerage_money", 95)};
    const GridColumn createdAutomaticallyColumn{"isAuto", "yesno_auto", 60, GridColumn::CheckBox};
    if (state == New || state == Paid) // `Paid` is for the commissions below the list of payments
        return columns + QList<GridColumn>{createdAutomaticallyColumn};
    if (state == Audited)
        return columns + QList<GridColumn>{{"auditUser", "audit_user", 90}, createdAutomaticallyColumn};
    if (state == Cancelled)
        return columns + QList<GridColumn>{{"deleteUser", "delete_user", 90}, createdAutomaticallyColumn};
    // The tab with all states has more columns, so these two have no room.
    columns.removeIf([](const auto &column) { return column.field == "rmtype" || column.field == "realRate"; });
    return columns + QList<GridColumn>{createChoiceTextColumn("sta", "status", 95, commissionStateChoices),
                                       {"payNo", "zf_no" /* "Payment no." */, 100},
                                       createdAutomaticallyColumn};
}

QList<SearchFieldDefinition> createCommissionSearchFields()
{
    const auto today = [] { return QVariant(DateUtils::bizDate.value()); };
    const auto monthStart = [] { return QVariant(DateUtils::getFisrtDayOfMonth(DateUtils::bizDate.value())); };
    // The language file contains a list with "Auto" and "Manual". If it is missing, the other two texts are used.
    const auto creationTypes =
        ChoiceBox::choicesFromLanguageFile("auto_2413_arr", {{"T", "yesno_auto"}, {"F", "cms_manual_label"}});
    return {
        {.caption = "begin_date", .field = new DateField, .conditionOrFieldName = "begin", .initialValue = monthStart},
        {.caption = "end_date",
         .field = new DateField,
         .conditionOrFieldName = "end",
         .rules = {.rangeStartField = {"begin"}},
         .initialValue = today},
        {"cms_fan_annct_label" /* "Payee" */, createCommissionPayeeSearchField(), "belongId"},
        {"cms_guest_label", createCommissionStaySearchField(), "accnt"},
        {"yesno_auto", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + creationTypes), "isAuto"}};
}

bool isAvailableForAll(const CommissionStateCommand &command, const QVariantList &rows)
{
    const auto isAvailable = [&](const QVariant &row) {
        return command.isAvailableInState(value(row, "sta").toString());
    };
    return !rows.isEmpty() && std::ranges::all_of(rows, isAvailable);
}

QString differentCommissionPayeesError(const QVariantList &rows)
{
    const bool haveSamePayee = createPaymentForCommissions(toRecords<CmsList>(rows)).has_value();
    return haveSamePayee ? QString() : Language::text("cms_select_accnt_pay");
}

// A commission has to be audited by another user than the one who has entered it.
QString ownCommissionAuditError(const QVariantList &rows)
{
    return selfAuditError(toRecords<CmsList>(rows), UserManager::loginReplyOrDefaults().user->code);
}

QString paymentPeriodText(const QVariant &payment)
{
    const auto date = [&](const char *field) { return value(payment, field).toDateTime().toString("yyyy-MM-dd"); };
    return date("dateBegin") + " – " + date("dateEnd");
}

void openCommissionPaymentForm(const QVariantList &rows, const CompletionHandler &done)
{
    const auto records = toRecords<CmsList>(rows);
    // There is a payment, because differentCommissionPayeesError() was checked before.
    const auto newPayment = *createPaymentForCommissions(records);
    const auto paymentAmountText = [](const QVariant &payment) { return toRecord<CmsPay>(payment).amount.toString(); };
    const auto sendPayment = [records](const CmsPay &payment, const CompletionHandler &paid) {
        payCommissions(records, payment, paid, createServerRefusalHandler("cms_pay_error", paid.failureCallback()));
    };
    auto *dialog = new FormDialog(
        "cms_pay_title", newPayment,
        {{"companyName", "cms_fan_annct_label" /* "Payee" */, new QLabel},
         // Without a field name, a label shows a text for the whole payment.
         {"", "commission_period", new QLabel, FieldRules{.text = paymentPeriodText}},
         {"", "cms_real_sum_charge_label" /* "Total commission" */, new QLabel, FieldRules{.text = paymentAmountText}},
         {"payNo", "cms_pay_ta_code_label", new QLineEdit, FieldRules{.check = required("cms_pay_ta_code_cant_null")}},
         {"remark", "remark", new QLineEdit}},
        sendPayment);
    dialog->open(done);
}

Action<QVariantList> createAddCommissionAction()
{
    return {.caption = "add_label",
            .icon = "add",
            .permission = "cms!list!add",
            .execute = [](const CompletionHandler &done) { openCommissionEditForm(createManualCommission(), done); }};
}

Action<QVariantList> createModifyCommissionAction()
{
    const auto isSingleNewCommission = [](const QVariantList &rows) {
        return rows.size() == 1 && value(rows[0], "sta").toString() == New;
    };
    return {.caption = "modify_label",
            .icon = "edit",
            .isEnabled = isSingleNewCommission,
            .permission = "cms!list!edit",
            .execute = [](const QVariantList &rows, const CompletionHandler &done) {
                openCommissionEditForm(toRecord<CmsList>(rows[0]), done);
            }};
}

Action<QVariantList> createStateAction(const CommissionStateCommand &command)
{
    Action<QVariantList> action{
        .caption = command.caption,
        .icon = command.icon,
        .isEnabled = [command](const QVariantList &rows) { return isAvailableForAll(command, rows); },
        .permission = command.permission};
    if (command.newState == Paid) { // opens a form instead of asking a question
        action.refusalReason = differentCommissionPayeesError;
        action.execute = openCommissionPaymentForm;
        return action;
    }
    if (command.newState == Audited)
        action.refusalReason = ownCommissionAuditError;
    action.question = command.question;
    action.execute = [command](const QVariantList &rows, const CompletionHandler &done) {
        command.saveNewStateOfRecords(toRecords<CmsList>(rows), done,
                                      createServerRefusalHandler("comm_error", done.failureCallback()));
    };
    return action;
}

// Returns the actions for commissions in this state, or in any state if `state` is empty.
QList<Action<QVariantList>> commissionActions(const QString &state)
{
    QList<Action<QVariantList>> actions;
    if (state.isEmpty() || state == New)
        actions << createAddCommissionAction() << createModifyCommissionAction();
    for (const auto &command : CommissionStateCommand::all())
        if (state.isEmpty() || command.isAvailableInState(state))
            actions << createStateAction(command);
    return actions << createReturnToHomeScreenAction<QVariantList>();
}

void fetchCommissions(const QString &state, const ListQuery &query, const ListCallback &answer)
{
    auto criteria = query.record<CmsList>(); // contains the payee, the stay and `isAuto` from the search fields
    criteria.sta = state;
    listCmsList(criteria, query.fields["begin"].toDateTime(), query.fields["end"].toDateTime(), firstRow, noRowLimit,
                answer);
}

// Returns the column total of the commissions. In the list of all states, cancelled ones don't count.
ListSummaryDefinition createCommissionTotal(const QString &state)
{
    return createSumSummary("cms_real_sum_charge_label" /* "Total commission" */, [state](const QVariant &row) {
        const auto record = toRecord<CmsList>(row);
        const bool isIncluded = state == Cancelled || record.sta != Cancelled;
        return isIncluded ? record.amount : Money();
    });
}

// Lists the commissions in this state, or in any state if `state` is empty. The actions apply to all selected rows.
struct CommissionListScreen : ListScreen<QVariantList>
{
    explicit CommissionListScreen(const QString &state)
        : ListScreen({.source = [state](const ListQuery &query,
                                        const ListCallback &answer) { fetchCommissions(state, query, answer); },
                      .columns = commissionColumns(state),
                      .rowNameFields = "rmno name amount",
                      .search = state == New ? createCommissionSearchFields() : QList<SearchFieldDefinition>(),
                      .firstLoadIgnoresSearch = state == New, // at first, lists new commissions of all dates
                      .allowsMultiSelection = true,
                      .summaries = {createCommissionTotal(state)}},
                     commissionActions(state), commissionActionOnEnter)
    {
        list->setFocusProxy(list->grid); // a search field with the focus would open its panel over the rows
    }
};

// Lists the payments, with the commissions of the selected payment below.
struct CommissionPaymentListScreen : ListScreen<>
{
    CommissionPaymentListScreen()
        : ListScreen(
              {.source = fetchAllPayments,
               .columns = {{"payNo", "zf_no" /* "Payment no." */, 110},
                           {"companyName", "return_money_to_guest" /* "Payee" */, 160},
                           {"dateBegin", "begin_date", 100},
                           {"dateEnd", "end_date", 100},
                           createAmountColumn("amount", "brokerage_money", 100),
                           {"payUser", "cms_pay_user_label", 90},
                           {"payDatetime", "cms_pay_date_lable", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
                           {.title = "status", .width = 90, .text = paymentStatusText}},
               .startsUnselected = true}, // the list below is empty until the user selects a payment
              {{.caption = "cancel_pay",
                .icon = "undo",
                .isEnabled = isPaymentActive,
                .permission = "cms!list!pay",
                .question = cancelPaymentQuestion,
                .execute = cancelPayment},
               createReturnToHomeScreenAction()})
    {
        auto *commissionsOfPaymentListView = new ListView(
            {.source = [this](const ListQuery &query,
                              const ListCallback &answer) { fetchCommissionsOfSelectedPayment(query, answer); },
             .columns = commissionColumns(Paid)});
        // Passes the selected payment's number to fetchCommissionsOfSelectedPayment().
        commissionsOfPaymentListView->bindToOtherListSelection(list, "payNo", "payNo");
        auto *columnOfScreen = static_cast<QBoxLayout *>(layout()); // was created by ListScreen
        columnOfScreen->addWidget(commissionsOfPaymentListView, 1);
    }

    static void fetchAllPayments(const ListCallback &answer)
    {
        const CmsPay anyPayment;
        listCmsPay(anyPayment, firstRow, noRowLimit, answer);
    }

    // `query` contains the number of the payment.
    void fetchCommissionsOfSelectedPayment(const ListQuery &query, const ListCallback &answer) const
    {
        const auto payment = list->grid->selectedItem();
        if (!isPaymentActive(payment)) { // after a cancellation, its commissions are unpaid again
            answer(QVariantList());
            return;
        }
        auto criteria = query.record<CmsList>();
        // The user types the payment numbers, so payments to different payees can have the same one.
        const auto payee = value(payment, "companyId").value<Num>();
        criteria.belongId = payee;
        criteria.sta = Paid;
        const QDateTime anyTime;
        listCmsList(criteria, anyTime, anyTime, firstRow, noRowLimit, answer);
    }

    static QString cancelPaymentQuestion(const QVariant &payment)
    {
        return Language::text("commission_pay_cancel", value(payment, "payNo").toString());
    }
    static void cancelPayment(const QVariant &row, const CompletionHandler &done)
    {
        auto payment = toRecord<CmsPay>(row);
        payment.sta = CmsPay::Cancelled; // with this state, cmsListPay() cancels the payment
        const TextOrNull noCommissions;  // the server knows which ones belong to the payment
        cmsListPay(noCommissions, payment, done,
                   createServerRefusalHandler("cms_cancel_error", done.failureCallback()));
    }
    static bool isPaymentActive(const QVariant &payment) { return value(payment, "sta").toString() == CmsPay::Active; }
    static QVariant paymentStatusText(const QVariant &payment)
    {
        return Language::text(isPaymentActive(payment) ? "payed" : "cancel_us" /* "Invalid" */);
    }
};

Tabs::Tab createCommissionListTab(const char *caption, const QString &state)
{
    return {caption, [state] { return new CommissionListScreen(state); }};
}

} // namespace

CmsClient::CmsClient()
    : TabbedScreen({createCommissionListTab("ar_weishenhe" /* "Not approved" */, New),
                    createCommissionListTab("no_pay", Audited),
                    {"payed", [] { return new CommissionPaymentListScreen; }},
                    createCommissionListTab("deleted", Cancelled),
                    createCommissionListTab("all", anyCommissionState)})
{}
