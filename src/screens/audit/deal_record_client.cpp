#include "screens/audit/deal_record_client.h"

#include "app/main_window_dependencies.h"
#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/audit/audit_service.h"
#include "hotel/folio/folio.h"
#include "hotel/member/member_service.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/form_dialog.h"

#include <QLabel>

namespace {

using Rows = QVariantList;

constexpr QLatin1String approvalRequested{"R"}, approvalGranted{"T"}, approvalRefused{"F"};
constexpr auto approvalDecision = "1", approvalResubmission = "2"; // for updateAccountDealRecord()
const ChoiceBox::Choices approvalStateChoices{
    {approvalRequested, "ar_weishenhe"}, {approvalGranted, "audit_pass"}, {approvalRefused, "audit_not_pass"}};

constexpr QLatin1String memberCardAccount{"CARD"}; // in addition to AccntType
const ChoiceBox::Choices accountKindChoices{{AccntType::Folio, "deal_record_desk"},
                                            {AccntType::Receivable, "ar_account"},
                                            {memberCardAccount, "card_accnt"},
                                            {AccntType::Outlet, "deal_record_outlet"}};

ChoiceBox::Choices withAllOption(ChoiceBox::Choices choices)
{
    choices.prepend({"", "all"});
    return choices;
}

// Creates a column that shows the text of a code in `choices`. For other codes, the column shows `defaultText`.
GridColumn createChoiceTextColumn(const QByteArray &field, const char *title, int width,
                                  const ChoiceBox::Choices &choices, const char *defaultText)
{
    return {.field = field, .title = title, .width = width, .text = [=](const QVariant &row) -> QVariant {
                for (const auto &[code, text] : choices)
                    if (value(row, field) == QVariant(code))
                        return Language::text(text);
                return defaultText ? Language::text(defaultText) : QString();
            }};
}

SuggestDataInput *createUserField()
{
    return new SuggestDataInput(SuggestUserList, createServerListSource("list_user_f"));
}

struct PosDishDetailWnd : AbstractWnd
{
    explicit PosDishDetailWnd(const QVariant &record)
        : AbstractWnd("deal_record_bill")
    {
        auto *billLineList = new ListView({.source =
                                               [record](const ListCallback &show) {
                                                   ListQuery query;
                                                   addCondition(query, "pm.menu_no = ?", value(record, "reserveOne"));
                                                   ListSource("posQueryList")(query, show);
                                               },
                                           .columns = {{"menu_no", "bill_nono_vy_bill_list", 90},
                                                       {"pos_descript|pos_descript_en", "sale_project", 120},
                                                       {"biz_date", "biz_date", 90},
                                                       createAmountColumn("fee", "amount", 80)},
                                           .loadsWhenOpened = true});
        billLineList->addDetailsPane(new ListView({.source = "posDishQueryList",
                                                   .columns = {{"descript|descript_en", "goods", 130},
                                                               {"num", "count_gridColumn_vy_now_pay_acc", 50},
                                                               createAmountColumn("fee", "amount", 80)}}),
                                     "pd.menu_id = ?");
        billLineList->setMinimumSize(Theme::size(720), Theme::size(240));
        quitBtn = createPushButton("close_label", this, [this] { dismiss(); });
        Column{billLineList, Row{noMargin, stretch, quitBtn}}.attachTo(content());
    }
};

void openChangedAccount(const QVariant &record)
{
    auto *session = UserManager::sessionContext();
    const auto kind = value(record, "accntType").toString(), accnt = value(record, "accnt").toString();
    const HotelIds hotel(value(record, "hotelGroupId").toDouble(), value(record, "hotelId").toDouble());
    if (kind == AccntType::Folio) {
        MasterFacadeService::findMasterBaseByMasterBaseId(
            accnt, {session, [accnt](const std::optional<MasterBase> &stay) {
                        openStay(accnt.toDouble(), stay ? StayScreenChoice::Automatic : StayScreenChoice::ArchivedStay);
                    }});
    } else if (kind == AccntType::Receivable) {
        ArAccountFacade::findArAccountInfo.forHotel(hotel)(
            accnt, {session, [](const QList<ArAccountDto> &found) {
                        if (found.isEmpty())
                            TheAlert::show(Language::text("scan_log_no_receivable"));
                        else
                            Views::openClient(StaticConst::CLIENT_ARACCOUNT, QVariant::fromValue(found[0]));
                    }});
    } else if (kind == memberCardAccount) {
        CardFacadeService::findCardInfoDtoByInnerCardNo(
            accnt, {session, [](const std::optional<CardInfoDto> &card) {
                        if (!card || card->cardBase.innerCardNo.isEmpty()) {
                            TheAlert::show(Language::text("deal_record_no_card"));
                            return;
                        }
                        if (!Views::hasScreen(StaticConst::CLIENT_CARDACCOUNT))
                            return showMissingFeatureMessage("card_accnt");
                        Views::openClient(StaticConst::CLIENT_CARDACCOUNT,
                                          QVariantMap{{"inner_card_no", card->cardBase.innerCardNo},
                                                      {"card_no", card->cardBase.cardNo}});
                    }});
    } else if (kind == AccntType::Outlet) {
        (new PosDishDetailWnd(record))->open();
    }
}

bool allChangesHaveApprovalState(const Rows &rows, QLatin1String state)
{
    return !rows.isEmpty() &&
           std::ranges::all_of(rows, [&](const QVariant &row) { return value(row, "state") == QVariant(state); });
}

void sendApprovalState(const Rows &rows, const QString &state, const QString &kind, const QString &remark,
                       const CompletionHandler &done)
{
    QStringList ids;
    for (const auto &row : rows)
        ids << Num(value(row, "id").toDouble()).toString();
    const HotelIds hotel(value(rows[0], "hotelGroupId").toDouble(), value(rows[0], "hotelId").toDouble());
    AuditFacadeService::updateAccountDealRecord.forHotel(hotel)(ids, state, kind, remark, done);
}

// Returns the number of the changed account. If the bill of an outlet was changed, for example in the restaurant,
// returns the number of the bill.
QString numberOfChangedAccount(const QVariant &row)
{
    const bool isOutletBill = value(row, "accntType") == QVariant(AccntType::Outlet);
    return valueToText(value(row, isOutletBill ? "reserveOne" : "accnt"));
}

// Returns fields that describe the selected change. If several changes are selected, the only field shows their number.
QList<FormField> createAccountChangeSummaryFields(const Rows &rows)
{
    const auto createLabelField = [](const char *caption, const QString &text) {
        auto *label = new QLabel(text);
        label->setWordWrap(true);
        return FormField{"", caption, label};
    };
    if (rows.size() > 1)
        return {createLabelField("deal_record_chosen", QString::number(rows.size()))};
    const auto fieldText = [&](const char *field) { return value(rows[0], field).toString(); };
    QList<FormField> fields{createLabelField("accnt_gridColumn", numberOfChangedAccount(rows[0]))};
    const auto changedValues =
        fieldText("valueAfter").isEmpty() ? QString() : fieldText("valueBefore") + " → " + fieldText("valueAfter");
    for (const auto &[caption, detail] : {std::pair("name", fieldText("name")),
                                          {"deal_record_change", changedValues},
                                          {"deal_record_by", fieldText("createUser")},
                                          {"deal_record_why", fieldText("remark")}})
        if (!detail.isEmpty()) // some servers don't send all fields
            fields << createLabelField(caption, detail);
    return fields;
}

void openAccountChangeApprovalDialog(const Rows &rows, const CompletionHandler &done)
{
    (new FormDialog("shenhe_lable", QVariantMap{{"state", approvalGranted}},
                    createAccountChangeSummaryFields(rows) +
                        QList<FormField>{{"state", "status", new ChoiceBox(approvalStateChoices.mid(1))},
                                         {"remark", "remark", new TextAreaCanEnter}},
                    [rows](const QVariantMap &typed, const CompletionHandler &saved) {
                        sendApprovalState(rows, typed["state"].toString(), approvalDecision, typed["remark"].toString(),
                                          saved);
                    }))
        ->open(done);
}

void openResubmitForApprovalDialog(const Rows &rows, const CompletionHandler &done)
{
    (new FormDialog(
         "deal_record_again", QVariantMap(),
         createAccountChangeSummaryFields(rows) + QList<FormField>{{"remark", "remark", new TextAreaCanEnter}},
         [rows](const QVariantMap &typed, const CompletionHandler &saved) {
             sendApprovalState(rows, approvalRequested, approvalResubmission, typed["remark"].toString(), saved);
         }))
        ->open(done);
}

ListView::Table accountChangeApprovalTableDefinition()
{
    auto *fromField = new DateField, *toField = new DateField;
    // The search covers the last week by default, because requests often wait for several days.
    const auto sevenDaysAgo = [] { return QVariant(DateUtils::addDays(DateUtils::bizDate, -7)); };
    const auto today = [] { return QVariant(DateUtils::bizDate.value()); };
    return {
        .source =
            [](const ListQuery &query, const ListCallback &answer) {
                const auto conditionText = [&](const char *field) { return query.fields[field].toString(); };
                AuditFacadeService::listAccountDealRecord(query.fields["from"].toDateTime(),
                                                          query.fields["to"].toDateTime(), conditionText("state"),
                                                          conditionText("by"), conditionText("auditUser"),
                                                          conditionText("accntType"), conditionText("type"), answer);
            },
        .columns = {createChoiceTextColumn("state", "status", 80, approvalStateChoices, "ar_weishenhe"),
                    createCodeDescriptionColumn("type", "deal_record_type", 80, "account_deal_record"),
                    createChoiceTextColumn("accntType", "deal_record_kind", 80, accountKindChoices, nullptr),
                    {.field = "accnt", .title = "accnt_gridColumn", .width = 70, .text = numberOfChangedAccount},
                    {"name", "name", 120},
                    {"bizDate", "biz_date", 85},
                    {"valueBefore", "deal_record_before", 75},
                    {"valueAfter", "deal_record_after", 75},
                    {"createUser", "deal_record_by", 75},
                    {"remark", "deal_record_why", 130},
                    {"auditUser", "audit_user", 80},
                    {"auditRemark", "remark", 110}},
        .search = {{"biz_date", fromField, "from", {}, sevenDaysAgo},
                   {"to", toField, "to", FieldRules{.rangeStartField = {"from"}, .isBesidePreviousField = true}, today},
                   {"status", new ChoiceBox(withAllOption(approvalStateChoices)), "state"},
                   {"deal_record_type", new CodeBaseInput("account_deal_record"), "type"},
                   {"deal_record_kind", new ChoiceBox(withAllOption(accountKindChoices)), "accntType"},
                   {"deal_record_by", createUserField(), "by"},
                   {"audit_user", createUserField(), "auditUser"}},
        .allowsMultiSelection = true};
}

} // namespace

AccountDealRecordClient::AccountDealRecordClient()
    : dg(new ListView(accountChangeApprovalTableDefinition()))
{
    setRefreshButtonEnabled(true);
    accountChangeApprovalActions = new SelectedRowActions<Rows>(
        dg,
        {{.caption = "shenhe_lable",
          .icon = "ok",
          .isShown = [](const Rows &) { return UserManager::hasRights("act!deal"); },
          .refusalReason = [](const Rows &rows) -> QString {
              if (rows.isEmpty())
                  return "deal_record_choose";
              return allChangesHaveApprovalState(rows, approvalRequested) ? "" : "deal_record_decided";
          },
          .execute = openAccountChangeApprovalDialog},
         {.caption = "deal_record_again",
          .icon = "refresh",
          .refusalReason = [](const Rows &rows) -> QString {
              if (rows.size() > 1)
                  return "deal_record_one";
              return allChangesHaveApprovalState(rows, approvalRefused) ? "" : "deal_record_choose_refused";
          },
          .execute = openResubmitForApprovalDialog},
         {.caption = "account_handle",
          .icon = "bill",
          .isEnabled = [](const Rows &rows) { return rows.size() == 1; },
          .execute = [](const Rows &rows) { openChangedAccount(rows[0]); }},
         createReturnToHomeScreenAction<Rows>()},
        "account_handle");
    Column{{dg, 1}, new ActionBar(accountChangeApprovalActions)}.attachTo(this);
}

// Updates the actions, because another user with other rights may have logged in. The list itself only changes with the
// next search.
void AccountDealRecordClient::opened() { accountChangeApprovalActions->refresh(); }

void AccountDealRecordClient::refresh()
{
    if (dg->isLoaded())
        dg->reload();
}
