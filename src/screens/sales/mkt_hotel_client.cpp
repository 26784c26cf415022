#include "screens/sales/mkt_hotel_client.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/sales/activity_quota.h"
#include "hotel/sales/market_activity_service.h"
#include "screens/sales/quota_log.h"
#include "ui/fields/check_box.h"
#include "ui/panels/the_alert.h"

using namespace MarketActivityFacadeService; // the server's requests for marketing activities

namespace {

constexpr int activitiesPerPage = 30;
const ChoiceBox::Choices promotionCategoryChoices{{MarketActivity::Offline, "offline"},
                                                  {MarketActivity::Online, "online"},
                                                  {MarketActivity::OfflineAndOnline, "all"}};

MarketActivity toMarketActivity(const QVariant &row)
{
    auto activity = toRecord<MarketActivity>(row);
    activity.grpArId = {}; // isn't part of the requests
    activity.descript = localizedValue(row, "descript|descriptEn").toString();
    return activity;
}

// The list contains activities and, above them, the groups to which they belong. A group has no code.
bool isSingleActivityRow(const QVariant &row) { return !value(row, "code").toString().isEmpty(); }
bool isActivityGroupRow(const QVariant &row) { return row.isValid() && !isSingleActivityRow(row); }
bool isHotelSignedUpForActivity(const QVariant &row) { return value(row, "signUp").toBool(); }
// While sign-up is open, hotels can join the activity and leave it again.
bool isSignUpOpen(const QVariant &row) { return value(row, "canSignUp") == QVariant("T"); }
bool isQuotaEditable(const QVariant &row)
{
    constexpr auto notEditable = "F"; // if the field is missing, the quota is editable
    return value(row, "canEditLimit") != QVariant(notEditable);
}
bool isActivityApproved(const QVariant &row) { return value(row, "sta") != MarketActivity::WaitingForApproval; }
bool hasActivityEnded(const QVariant &row)
{
    return DateUtils::dateCompare(value(row, "endDatetime").toDateTime(), DateUtils::localTime()) < 0;
}

QVariant activitySignUpStateText(const QVariant &row)
{
    if (!isSingleActivityRow(row))
        return QString();
    if (!isActivityApproved(row))
        return Language::text("activity_not_audit");
    if (isHotelSignedUpForActivity(row))
        return Language::text("quota_signed_up");
    return Language::text(isSignUpOpen(row) ? "quota_can_sign_up" : "not_enroll");
}

QVariant quotaLimitsText(const QVariant &row)
{
    const auto percent = [&](const char *field) {
        const double share = value(row, field).toDouble();
        const double roundedPercent = std::round(share * 1e4) / 100; // 0.12345 becomes 12.35
        return Num(roundedPercent).toString() + u'%';
    };
    return percent("hotelLowerLimitPer") + QStringLiteral(" – ") + percent("hotelUpperLimitPer");
}

// Creates the action that signs the hotel up for an activity, or the one that withdraws it.
Action<QVariant> createSignUpStatusAction(const char *caption, const char *icon,
                                          const std::function<bool(const QVariant &row)> &isEnabledForActivity,
                                          const char *question, const Remote<bool(HotelIds, MarketActivity)> &call)
{
    return {.caption = caption,
            .icon = icon,
            .isEnabled =
                [=](const QVariant &row) {
                    return isSingleActivityRow(row) && isActivityApproved(row) && isSignUpOpen(row) &&
                           isEnabledForActivity(row);
                },
            .permission = "mktact!sign",
            .allowsSupervisorOverride = true,
            .question = question,
            .execute =
                [call](const QVariant &row, const CompletionHandler &done) {
                    const auto activity = toMarketActivity(row);
                    const auto showErrorUnlessDone = [](bool isDone) {
                        if (!isDone)
                            TheAlert::show(Language::text("quota_sign_up_refused"));
                    };
                    const HotelIds hotel(activity.hotelGroupId, activity.hotelId);
                    call.forHotel(hotel)(activity, done.withReplyHandler(showErrorUnlessDone));
                }};
}

void fetchMarketActivities(const ListQuery &query, const ListCallback &answer)
{
    QString signUpFilter; // a digit for each box, such as "101" if the first and the last one are ticked
    for (const auto *checkBox : {"signedUp", "open", "closed"})
        signUpFilter += query.fields.contains(checkBox) ? u'1' : u'0';
    auto condition = query.condition;
    const bool showsEndedActivities = query.fields.contains("ended");
    if (!showsEndedActivities) {
        if (!condition.isEmpty())
            condition += " AND ";
        condition += "(obj.endDatetime >= DATE(now()))"; // an activity ends with its last day, whatever the time is
    }
    if (!condition.isEmpty())
        condition.prepend(" and "); // the server adds it to conditions of its own
    // Despite its name, this request also returns activities that wait for approval.
    listMarketActivityHasAuditedPage(condition, QString::number(query.page), signUpFilter, answer);
}

QString marketActivityRowKey(const QVariant &row)
{
    if (isSingleActivityRow(row))
        return value(row, "code").toString();
    return value(row, "codeGroup").toString() + '*'; // a group can have the same code as an activity
}

// If the box is ticked, `query.fields` contains `queryFieldName`: see fetchMarketActivities().
SearchFieldDefinition createActivityCheckBox(const char *caption, const char *queryFieldName)
{
    return {.caption = nullptr,
            .field = new CheckBoxX(caption),
            .conditionOrFieldName = queryFieldName, // an SQL condition would contain "?"
            .rules = {.isBesidePreviousField = true},
            .searchesOnEdit = true};
}

ListView::Table createActivityListDefinition()
{
    const auto endedOrNotText = [](const QVariant &row) {
        return Language::text(hasActivityEnded(row) ? "overtime" : "not_overtime");
    };
    return {.source = fetchMarketActivities,
            .columns = {{"descript|descriptEn", "simple_m_active", 200},
                        {"code", "code", 80},
                        createChoiceTextColumn("category", "online_category", 70, promotionCategoryChoices),
                        {"beginDatetime", "begin_date", 85},
                        {"endDatetime", "end_date", 85},
                        {.field = "ended", .title = "status", .width = 80, .text = endedOrNotText},
                        {.field = "share", .title = "quota_share", .width = 110, .text = quotaLimitsText},
                        {.field = "signUp", .title = "quota_sign_up", .width = 130, .text = activitySignUpStateText}},
            .identity = marketActivityRowKey,
            .rowNameFields = "descript|descriptEn",
            .search = {{"simple_m_active", new QLineEdit, "obj.code LIKE %?% OR obj.descript LIKE %?%"},
                       {.caption = "online_category",
                        .field = new ChoiceBox(
                            {{"", "all"}, {MarketActivity::Online, "online"}, {MarketActivity::Offline, "offline"}}),
                        .conditionOrFieldName = "obj.category = ?", // omits those that are both online and offline
                        .searchesOnEdit = true},
                       {.caption = "quota_sign_up",
                        .field = new CheckBoxX("quota_signed_up"),
                        .conditionOrFieldName = "signedUp", // a name in `query.fields`, like those of the next boxes
                        .searchesOnEdit = true},
                       createActivityCheckBox("quota_can_sign_up", "open"),
                       createActivityCheckBox("quota_cant_sign_up", "closed"),
                       createActivityCheckBox("quota_with_ended", "ended")},
            .pageSize = activitiesPerPage,
            .filterOrSortRows = groupPromotionsIntoTree};
}

QList<Action<QVariant>> createActivityActions()
{
    const auto canEditQuota = [](const QVariant &row) { return isSingleActivityRow(row) && isQuotaEditable(row); };
    const auto notSignedUpError = [](const QVariant &row) {
        if (isHotelSignedUpForActivity(row))
            return "";
        return isSignUpOpen(row) ? "please_sign_up_act" : "sorry_act_not_sign_up";
    };
    const auto openQuotas = [](const QVariant &row) {
        Views::openClient(StaticConst::CLIENT_MKT_LIMIT, QVariant::fromValue(toMarketActivity(row)));
    };
    const auto openQuotasOfGroup = [](const QVariant &row) {
        Views::openClient(StaticConst::CLIENT_MKT_GRP_LIMIT, QVariant::fromValue(toMarketActivity(row)));
    };
    return {createSignUpStatusAction("enroll", "add", std::not_fn(isHotelSignedUpForActivity), "quota_sign_up_question",
                                     updateSignUp),
            createSignUpStatusAction("cancel_enroll", "undo", isHotelSignedUpForActivity, "quota_withdraw_question",
                                     updateSignUpCancel),
            {.caption = "quota_of_hotel",
             .icon = "edit",
             .isEnabled = canEditQuota,
             .permission = "mktact!quota!edit",
             .allowsSupervisorOverride = true,
             .refusalReason = notSignedUpError,
             .execute = openQuotas},
            {.caption = "quota_of_group",
             .icon = "edit",
             .isEnabled = isActivityGroupRow,
             .permission = "mktact!grptal!edit",
             .allowsSupervisorOverride = true,
             .execute = openQuotasOfGroup},
            {.caption = "log",
             .icon = "history",
             .isEnabled = isSingleActivityRow,
             .execute = [](const QVariant &row) { openActivityHotelSignUpLog(toMarketActivity(row)); }},
            createReturnToHomeScreenAction()};
}

} // namespace

MktHotelClient::MktHotelClient()
    : ListScreen(createActivityListDefinition(), createActivityActions())
{
    list->grid->setTreeMode(true);
    connect(list, &ListView::displayedRowsChanged, this, &MktHotelClient::expandGroupsAfterNewSearch);
}

// If the same rows are only loaded again, the groups that the user has collapsed stay collapsed.
void MktHotelClient::expandGroupsAfterNewSearch()
{
    const auto query = list->query();
    const bool hasSameConditions = query.hasSameConditions(lastExpandedQuery);
    const bool isSameQuery = hasSameConditions && query.page == lastExpandedQuery.page;
    lastExpandedQuery = query;
    if (isSameQuery)
        return;
    // Expanding a group inserts rows below it, so the last group is expanded first.
    for (int row = list->grid->model()->rowCount() - 1; row >= 0; --row)
        list->grid->expandItem(row);
}
