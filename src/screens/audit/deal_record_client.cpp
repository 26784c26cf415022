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
constexpr auto approvalDecision = "1", approvalResubmission = "2"; // tell the server what the user has done
constexpr auto notDecidedYet = "ar_weishenhe";                     // the text "Not approved"
const ChoiceBox::Choices approvalStateChoices{
    {approvalRequested, notDecidedYet}, {approvalGranted, "audit_pass"}, {approvalRefused, "audit_not_pass"}};

constexpr QLatin1String memberCardAccount{"CARD"};   // a kind of account that AccntType lacks
constexpr auto memberCardAccountText = "card_accnt"; // "Stored value"
// A folio is the account of a guest. A receivable account is for a company that pays later. An outlet is a restaurant
// or shop in the hotel.
const ChoiceBox::Choices accountKindChoices{{AccntType::Folio, "deal_record_desk"},
                                            {AccntType::Receivable, "ar_account"},
                                            {memberCardAccount, memberCardAccountText},
                                            {AccntType::Outlet, "deal_record_outlet"}};

ChoiceBox::Choices withAllOption(ChoiceBox::Choices choices)
{
    choices.prepend({"", "all"});
    return choices;
}

// Returns the text of a code. For an unknown code, returns the text with the key `defaultTextKey`, if there is one.
QString choiceText(const QVariant &code, const ChoiceBox::Choices &choices, const char *defaultTextKey = nullptr)
{
    for (const auto &[knownCode, text] : choices)
        if (code == QVariant(knownCode))
            return Language::text(text);
    return defaultTextKey ? Language::text(defaultTextKey) : QString();
}

QVariant approvalStateText(const QVariant &row)
{
    const auto *textForUnknownStates = notDecidedYet;
    return choiceText(value(row, "state"), approvalStateChoices, textForUnknownStates);
}

QVariant accountKindText(const QVariant &row) { return choiceText(value(row, "accntType"), accountKindChoices); }

SuggestDataInput *createUserField()
{
    return new SuggestDataInput(SuggestUserList, createServerListSource("list_user_f"));
}

// If the bill of an outlet was changed, for example in the restaurant, the record has its number in this field.
constexpr auto outletBillNumberField = "reserveOne";

// Shows the bill of an outlet, and the dishes or goods on it.
struct PosDishDetailWnd : AbstractWnd
{
    explicit PosDishDetailWnd(const QVariant &accountChange)
        : AbstractWnd("deal_record_bill")
    {
        const auto fetchBill = [billNumber = value(accountChange, outletBillNumberField)](const ListCallback &show) {
            ListQuery query;
            addCondition(query, "pm.menu_no = ?", billNumber); // the server calls a bill "menu"
            const ListSource fetchServerList("posQueryList");
            fetchServerList(query, show);
        };
        auto *billList = new ListView({.source = fetchBill,
                                       .columns = {{"menu_no", "bill_nono_vy_bill_list", 90},
                                                   {"pos_descript|pos_descript_en", "sale_project" /* "Outlet" */, 120},
                                                   {"biz_date", "biz_date", 90},
                                                   createAmountColumn("fee", "amount", 80)},
                                       .loadsWhenOpened = true});
        auto *dishList = new ListView({.source = "posDishQueryList",
                                       .columns = {{"descript|descript_en", "goods", 130},
                                                   {"num", "count_gridColumn_vy_now_pay_acc", 50},
                                                   createAmountColumn("fee", "amount", 80)}});
        constexpr auto dishesOfBill = "pd.menu_id = ?"; // the id of the selected bill
        billList->addDetailsPane(dishList, dishesOfBill);
        billList->setMinimumSize(Theme::size(720), Theme::size(240));
        auto *closeButton = createPushButton("close_label", this, [this] { dismiss(); });
        focusWhenOpened(closeButton);
        Column{billList, Row{noMargin, stretch, closeButton}}.attachTo(content());
    }
};

void openCurrentOrArchivedStay(const QString &stayId)
{
    const auto open = [stayId](const std::optional<MasterBase> &currentStay) {
        openStay(stayId.toDouble(), currentStay ? StayScreenChoice::Automatic : StayScreenChoice::ArchivedStay);
    };
    MasterFacadeService::findMasterBaseByMasterBaseId(stayId, {UserManager::sessionContext(), open});
}

void openReceivableAccount(const HotelIds &hotel, const QString &accountId)
{
    const auto open = [](const QList<ArAccountDto> &found) {
        if (found.isEmpty())
            TheAlert::show(Language::text("scan_log_no_receivable" /* "The AR account doesn't exist." */));
        else
            Views::openClient(StaticConst::CLIENT_ARACCOUNT, QVariant::fromValue(found[0]));
    };
    ArAccountFacade::findArAccountInfo.forHotel(hotel)(accountId, {UserManager::sessionContext(), open});
}

// `innerCardNo` is the server's number of the card, not the one printed on it.
void openMemberCardAccount(const QString &innerCardNo)
{
    const auto open = [](const std::optional<CardInfoDto> &card) {
        if (!card || card->cardBase.innerCardNo.isEmpty())
            TheAlert::show(Language::text("deal_record_no_card"));
        else if (!Views::hasScreen(StaticConst::CLIENT_CARDACCOUNT))
            showMissingFeatureMessage(memberCardAccountText);
        else
            Views::openClient(
                StaticConst::CLIENT_CARDACCOUNT,
                QVariantMap{{"inner_card_no", card->cardBase.innerCardNo}, {"card_no", card->cardBase.cardNo}});
    };
    CardFacadeService::findCardInfoDtoByInnerCardNo(innerCardNo, {UserManager::sessionContext(), open});
}

void openChangedAccount(const QVariant &row)
{
    const auto kind = value(row, "accntType").toString(), accnt = value(row, "accnt").toString();
    const HotelIds hotel(value(row, "hotelGroupId").toDouble(), value(row, "hotelId").toDouble());
    if (kind == AccntType::Folio)
        openCurrentOrArchivedStay(accnt);
    else if (kind == AccntType::Receivable)
        openReceivableAccount(hotel, accnt);
    else if (kind == memberCardAccount)
        openMemberCardAccount(accnt);
    else if (kind == AccntType::Outlet)
        (new PosDishDetailWnd(row))->open();
}

// Returns false if there are no rows.
bool allChangesHaveApprovalState(const Rows &rows, QLatin1String state)
{
    return !rows.isEmpty() &&
           std::ranges::all_of(rows, [&](const QVariant &row) { return value(row, "state") == QVariant(state); });
}

// `userAction` is approvalDecision or approvalResubmission.
void sendApprovalState(const Rows &rows, const QString &newState, const QString &userAction, const QString &remark,
                       const CompletionHandler &done)
{
    QStringList ids;
    for (const auto &row : rows) {
        const Num id = value(row, "id").toDouble(); // unlike a double, its text never has an exponent
        ids << id.toString();
    }
    // The server expects the hotel of the first row, even if the user of a hotel group has selected several hotels.
    const HotelIds hotel(value(rows[0], "hotelGroupId").toDouble(), value(rows[0], "hotelId").toDouble());
    AuditFacadeService::updateAccountDealRecord.forHotel(hotel)(ids, newState, userAction, remark, done);
}

// Returns the number of the changed account or outlet bill.
QString numberOfChangedAccount(const QVariant &row)
{
    const bool isOutletBill = value(row, "accntType") == QVariant(AccntType::Outlet);
    return valueToText(value(row, isOutletBill ? outletBillNumberField : "accnt"));
}

// Returns fields that describe the selected change. If several changes are selected, the only field shows their number.
QList<FormField> createAccountChangeSummaryFields(const Rows &rows)
{
    const auto createLabelField = [](const char *caption, const QString &text) {
        auto *label = new QLabel(text);
        label->setWordWrap(true);
        constexpr auto noFieldName = ""; // the user can't edit it
        return FormField{noFieldName, caption, label};
    };
    if (rows.size() > 1)
        return {createLabelField("deal_record_chosen", QString::number(rows.size()))};
    const auto fieldText = [&](const char *field) { return value(rows[0], field).toString(); };
    QList<FormField> fields{createLabelField("accnt_gridColumn", numberOfChangedAccount(rows[0]))};
    const auto addIfKnown = [&](const char *caption, const QString &detail) {
        if (!detail.isEmpty()) // some servers don't send all fields
            fields << createLabelField(caption, detail);
    };
    addIfKnown("name", fieldText("name"));
    const bool isNewValueKnown = !fieldText("valueAfter").isEmpty();
    if (isNewValueKnown)
        addIfKnown("deal_record_change", fieldText("valueBefore") + " → " + fieldText("valueAfter"));
    addIfKnown("deal_record_by", fieldText("createUser"));
    addIfKnown("deal_record_why", fieldText("remark"));
    return fields;
}

void openAccountChangeApprovalDialog(const Rows &rows, const CompletionHandler &done)
{
    const auto sendDecision = [rows](const QVariantMap &typed, const CompletionHandler &saved) {
        sendApprovalState(rows, typed["state"].toString(), approvalDecision, typed["remark"].toString(), saved);
    };
    const ChoiceBox::Choices decisionChoices = approvalStateChoices.mid(1); // without approvalRequested
    const QList<FormField> decisionFields{{"state", "status", new ChoiceBox(decisionChoices)},
                                          {"remark", "remark", new TextAreaCanEnter}};
    auto *dialog = new FormDialog("shenhe_lable" /* "Approve" */, QVariantMap{{"state", approvalGranted}},
                                  createAccountChangeSummaryFields(rows) + decisionFields, sendDecision);
    dialog->open(done);
}

void openResubmitForApprovalDialog(const Rows &rows, const CompletionHandler &done)
{
    const auto requestApprovalAgain = [rows](const QVariantMap &typed, const CompletionHandler &saved) {
        sendApprovalState(rows, approvalRequested, approvalResubmission, typed["remark"].toString(), saved);
    };
    const QList<FormField> remarkField{{"remark", "remark", new TextAreaCanEnter}};
    auto *dialog = new FormDialog("deal_record_again" /* "Request again" */, QVariantMap(),
                                  createAccountChangeSummaryFields(rows) + remarkField, requestApprovalAgain);
    dialog->open(done);
}

void fetchAccountChanges(const ListQuery &query, const ListCallback &answer)
{
    const auto conditionText = [&](const char *field) { return query.fields[field].toString(); };
    AuditFacadeService::listAccountDealRecord(query.fields["from"].toDateTime(), query.fields["to"].toDateTime(),
                                              conditionText("state"), conditionText("by"), conditionText("auditUser"),
                                              conditionText("accntType"), conditionText("type"), answer);
}

ListView::Table accountChangeApprovalTableDefinition()
{
    auto *fromField = new DateField, *toField = new DateField;
    // By default, the search covers the last week, because requests often wait for several days.
    const auto sevenDaysAgo = [] { return QVariant(DateUtils::addDays(DateUtils::bizDate, -7)); };
    const auto today = [] { return QVariant(DateUtils::bizDate.value()); };
    return {
        .source = fetchAccountChanges,
        .columns = {{.field = "state", .title = "status", .width = 80, .text = approvalStateText},
                    createCodeDescriptionColumn("type", "deal_record_type", 80, "account_deal_record"),
                    {.field = "accntType", .title = "deal_record_kind", .width = 80, .text = accountKindText},
                    {.field = "accnt", .title = "accnt_gridColumn", .width = 70, .text = numberOfChangedAccount},
                    {"name", "name", 120},
                    {"bizDate", "biz_date", 85},
                    {"valueBefore", "deal_record_before", 75},
                    {"valueAfter", "deal_record_after", 75},
                    {"createUser", "deal_record_by", 75},
                    {"remark", "deal_record_why", 130},
                    {"auditUser", "audit_user", 80},
                    {"auditRemark", "remark", 110}},
        .search =
            {{.caption = "biz_date", .field = fromField, .conditionOrFieldName = "from", .initialValue = sevenDaysAgo},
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
    constexpr auto openAccountCaption = "account_handle"; // "Open folio"
    accountChangeApprovalActions = new SelectedRowActions<Rows>(
        dg,
        {{.caption = "shenhe_lable" /* "Approve" */,
          .icon = "ok",
          .isShown = [](const Rows &) { return UserManager::hasRights("act!deal"); },
          .refusalReason = [](const Rows &rows) -> QString {
              if (rows.isEmpty())
                  return "deal_record_choose";
              return allChangesHaveApprovalState(rows, approvalRequested) ? "" : "deal_record_decided";
          },
          .execute = openAccountChangeApprovalDialog},
         {.caption = "deal_record_again" /* "Request again" */,
          .icon = "refresh",
          .refusalReason = [](const Rows &rows) -> QString {
              if (rows.size() > 1)
                  return "deal_record_one";
              const bool isRefusedChangeSelected = allChangesHaveApprovalState(rows, approvalRefused);
              return isRefusedChangeSelected ? "" : "deal_record_choose_refused";
          },
          .execute = openResubmitForApprovalDialog},
         {.caption = openAccountCaption,
          .icon = "bill",
          .isEnabled = [](const Rows &rows) { return rows.size() == 1; },
          .execute = [](const Rows &rows) { openChangedAccount(rows[0]); }},
         createReturnToHomeScreenAction<Rows>()},
        openAccountCaption); // Enter and a double click run this action
    Column{{dg, 1}, new ActionBar(accountChangeApprovalActions)}.attachTo(this);
}

// Updates only the buttons. The list doesn't change before the next search.
void AccountDealRecordClient::opened() { accountChangeApprovalActions->refresh(); }

void AccountDealRecordClient::refresh()
{
    const bool hasUserSearched = dg->isLoaded();
    if (hasUserSearched)
        dg->reload();
}
