#include "screens/cashier/commissions/cms_client.h"

#include "base/date_utils.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/commission/commission_service.h"
#include "screens/cashier/commissions/commission_entry.h"
#include "screens/cashier/commissions/commission_errors.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/forms/form_dialog.h"

using namespace CmsCoodeFacadeService;
using namespace CommissionSta;

namespace {

constexpr int noRowLimit = 10000000;

const ChoiceBox::Choices commissionStateChoices{
    {New, "ar_weishenhe"}, {Audited, "no_pay"}, {Paid, "payed"}, {Cancelled, "deleted"}};

QList<GridColumn> commissionColumns(const QString &sta)
{
    QList<GridColumn> columns{{"belongName", "return_money_to_guest", 125},
                              {"name", "guest_name", 110},
                              {"rmno", "room_no", 80},
                              {"rmtype", "room_type", 90},
                              {"arr", "arriving", 95},
                              {"dep", "leaving", 95},
                              {"cmscode", "code", 65},
                              createAmountColumn("realRate", "real_price", 85),
                              createAmountColumn("amount", "brokerage_money", 95)};
    const GridColumn createdAutomaticallyColumn{"isAuto", "yesno_auto", 60, GridColumn::CheckBox};
    if (sta == New || sta == Paid) // `Paid` is for the commissions below the list of payments
        return columns + QList<GridColumn>{createdAutomaticallyColumn};
    if (sta == Audited)
        return columns + QList<GridColumn>{{"auditUser", "audit_user", 90}, createdAutomaticallyColumn};
    if (sta == Cancelled)
        return columns + QList<GridColumn>{{"deleteUser", "delete_user", 90}, createdAutomaticallyColumn};
    // The tab with all states has more columns, so these two have no room.
    columns.removeIf([](const auto &column) { return column.field == "rmtype" || column.field == "realRate"; });
    return columns + QList<GridColumn>{createChoiceTextColumn("sta", "status", 95, commissionStateChoices),
                                       {"payNo", "zf_no", 100},
                                       createdAutomaticallyColumn};
}

QList<SearchFieldDefinition> createCommissionSearchFields()
{
    const auto today = [] { return QVariant(DateUtils::bizDate.value()); };
    const auto monthStart = [] { return QVariant(DateUtils::getFisrtDayOfMonth(DateUtils::bizDate.value())); };
    const auto creationTypes =
        ChoiceBox::choicesFromLanguageFile("auto_2413_arr", {{"T", "yesno_auto"}, {"F", "cms_manual_label"}});
    return {{"begin_date", new DateField, "begin", {}, monthStart},
            {"end_date", new DateField, "end", FieldRules{.rangeStartField = {"begin"}}, today},
            {"cms_fan_annct_label", createCommissionPayeeSearchField(), "belongId"},
            {"cms_guest_label", createCommissionStaySearchField(), "accnt"},
            {"yesno_auto", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + creationTypes), "isAuto"}};
}

bool isTransitionAllowedForAll(const CommissionStateCommand &transition, const QVariantList &rows)
{
    return !rows.isEmpty() && std::ranges::all_of(rows, [&](const QVariant &row) {
        return transition.isAvailableInState(value(row, "sta").toString());
    });
}

QString differentCommissionPayeesError(const QVariantList &rows)
{
    return createPaymentForCommissions(toRecords<CmsList>(rows)) ? QString() : Language::text("cms_select_accnt_pay");
}

QString ownCommissionAuditError(const QVariantList &rows)
{
    return selfAuditError(toRecords<CmsList>(rows), UserManager::loginReplyOrDefaults().user->code);
}

void openCommissionPaymentForm(const QVariantList &rows, const CompletionHandler &done)
{
    const auto records = toRecords<CmsList>(rows);
    const auto paymentPeriodText = [](const QVariant &payment) {
        const auto date = [&](const char *field) { return value(payment, field).toDateTime().toString("yyyy-MM-dd"); };
        return date("dateBegin") + " – " + date("dateEnd");
    };
    const auto paymentAmountText = [](const QVariant &payment) { return toRecord<CmsPay>(payment).amount.toString(); };
    auto *dialog = new FormDialog(
        "cms_pay_title", *createPaymentForCommissions(records),
        {{"companyName", "cms_fan_annct_label", new QLabel},
         {"", "commission_period", new QLabel, FieldRules{.text = paymentPeriodText}},
         {"", "cms_real_sum_charge_label", new QLabel, FieldRules{.text = paymentAmountText}},
         {"payNo", "cms_pay_ta_code_label", new QLineEdit, FieldRules{.check = required("cms_pay_ta_code_cant_null")}},
         {"remark", "remark", new QLineEdit}},
        [records](const CmsPay &payment, const CompletionHandler &paid) {
            payCommissions(records, payment, paid, createServerRefusalHandler("cms_pay_error", paid));
        });
    dialog->open(done);
}

// Returns the actions for commissions in the state `sta`, or in any state if `sta` is empty.
QList<Action<QVariantList>> commissionActions(const QString &sta)
{
    const auto isSingleNewCommission = [](const QVariantList &rows) {
        return rows.size() == 1 && value(rows[0], "sta").toString() == New;
    };
    QList<Action<QVariantList>> actions;
    if (sta.isEmpty() || sta == New)
        actions << Action<QVariantList>{.caption = "add_label",
                                        .icon = "add",
                                        .permission = "cms!list!add",
                                        .execute =
                                            [](const CompletionHandler &done) {
                                                openCommissionEditForm(createManualCommission(), done);
                                            }}
                << Action<QVariantList>{.caption = "modify_label",
                                        .icon = "edit",
                                        .isEnabled = isSingleNewCommission,
                                        .permission = "cms!list!edit",
                                        .execute = [](const QVariantList &rows, const CompletionHandler &done) {
                                            openCommissionEditForm(toRecord<CmsList>(rows[0]), done);
                                        }};
    for (const auto &step : CommissionStateCommand::all()) {
        if (!sta.isEmpty() && !step.isAvailableInState(sta))
            continue;
        Action<QVariantList> action{
            .caption = step.caption,
            .icon = step.icon,
            .isEnabled = [step](const QVariantList &rows) { return isTransitionAllowedForAll(step, rows); },
            .permission = step.permission};
        if (step.newState == Paid) {
            action.refusalReason = differentCommissionPayeesError;
            action.execute = openCommissionPaymentForm;
        } else {
            if (step.newState == Audited)
                action.refusalReason = ownCommissionAuditError;
            action.question = step.question;
            action.execute = [step](const QVariantList &rows, const CompletionHandler &done) {
                step.saveNewStateOfRecords(toRecords<CmsList>(rows), done,
                                           createServerRefusalHandler("comm_error", done));
            };
        }
        actions << action;
    }
    return actions << createReturnToHomeScreenAction<QVariantList>();
}

struct CommissionListScreen : ListScreen<QVariantList>
{
    explicit CommissionListScreen(const QString &sta)
        : ListScreen({.source =
                          [sta](const ListQuery &query, const ListCallback &answer) {
                              auto example = query.record<CmsList>();
                              example.sta = sta;
                              listCmsList(example, query.fields["begin"].toDateTime(), query.fields["end"].toDateTime(),
                                          0, noRowLimit, answer);
                          },
                      .columns = commissionColumns(sta),
                      .rowNameFields = "rmno name amount",
                      .search = sta == New ? createCommissionSearchFields() : QList<SearchFieldDefinition>(),
                      .firstLoadIgnoresSearch = sta == New,
                      .allowsMultiSelection = true,
                      .summaries = {createSumSummary("cms_real_sum_charge_label",
                                                     [sta](const QVariant &row) {
                                                         const auto record = toRecord<CmsList>(row);
                                                         const bool isIncluded =
                                                             sta == Cancelled || record.sta != Cancelled;
                                                         return isIncluded ? record.amount : Money();
                                                     })}},
                     commissionActions(sta), "modify_label")
    {
        list->setFocusProxy(list->grid); // a search field with the focus would open its panel over the rows
    }
};

struct CommissionPaymentListScreen : ListScreen<>
{
    CommissionPaymentListScreen()
        : ListScreen(
              {.source = [](const ListCallback &answer) { listCmsPay(CmsPay(), 0, noRowLimit, answer); },
               .columns = {{"payNo", "zf_no", 110},
                           {"companyName", "return_money_to_guest", 160},
                           {"dateBegin", "begin_date", 100},
                           {"dateEnd", "end_date", 100},
                           createAmountColumn("amount", "brokerage_money", 100),
                           {"payUser", "cms_pay_user_label", 90},
                           {"payDatetime", "cms_pay_date_lable", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
                           {.title = "status", .width = 90, .text = paymentStatusText}},
               .startsUnselected = true},
              {{.caption = "cancel_pay",
                .icon = "undo",
                .isEnabled = isPaymentActive,
                .permission = "cms!list!pay",
                .question =
                    [](const QVariant &row) {
                        return Language::text("commission_pay_cancel", value(row, "payNo").toString());
                    },
                .execute =
                    [](const QVariant &row, const CompletionHandler &done) {
                        auto payment = toRecord<CmsPay>(row);
                        payment.sta = Cancelled;
                        cmsListPay({}, payment, done, createServerRefusalHandler("cms_cancel_error", done));
                    }},
               createReturnToHomeScreenAction()})
    {
        auto *commissionsOfPaymentListView =
            new ListView({.source =
                              [this](const ListQuery &query, const ListCallback &answer) {
                                  const auto payment = list->grid->selectedItem();
                                  if (!isPaymentActive(payment))
                                      return answer(QVariantList());
                                  auto example = query.record<CmsList>();
                                  example.belongId = value(payment, "companyId").value<Num>();
                                  example.sta = Paid;
                                  listCmsList(example, {}, {}, 0, noRowLimit, answer);
                              },
                          .columns = commissionColumns(Paid)});
        commissionsOfPaymentListView->bindToOtherListSelection(list, "payNo", "payNo");
        static_cast<QBoxLayout *>(layout())->addWidget(commissionsOfPaymentListView, 1);
    }

    static bool isPaymentActive(const QVariant &payment) { return value(payment, "sta").toString() == u"I"; }
    static QVariant paymentStatusText(const QVariant &payment)
    {
        return Language::text(isPaymentActive(payment) ? "payed" : "cancel_us");
    }
};

Tabs::Tab createCommissionListTab(const char *caption, const QString &sta)
{
    return {caption, [sta] { return new CommissionListScreen(sta); }};
}

} // namespace

CmsClient::CmsClient()
    : TabbedScreen({createCommissionListTab("ar_weishenhe", New),
                    createCommissionListTab("no_pay", Audited),
                    {"payed", [] { return new CommissionPaymentListScreen; }},
                    createCommissionListTab("deleted", Cancelled),
                    createCommissionListTab("all", {})})
{}
