#include "screens/sales/mkt_hotel_client.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/sales/activity_quota.h"
#include "hotel/sales/market_activity_service.h"
#include "screens/sales/quota_log.h"
#include "ui/fields/check_box.h"
#include "ui/panels/the_alert.h"

using namespace MarketActivityFacadeService;

namespace {

constexpr int activitiesPerPage = 30;
const ChoiceBox::Choices promotionCategoryChoices{{"0", "offline"}, {"1", "online"}, {"2", "all"}};

MarketActivity toMarketActivity(const QVariant &row)
{
    auto activity = toRecord<MarketActivity>(row);
    activity.grpArId = {};
    activity.descript = localizedValue(row, "descript|descriptEn").toString();
    return activity;
}
bool isSingleActivityRow(const QVariant &row) { return !value(row, "code").toString().isEmpty(); }
bool isActivityGroupRow(const QVariant &row) { return row.isValid() && !isSingleActivityRow(row); }
bool isHotelSignedUpForActivity(const QVariant &row) { return value(row, "signUp").toBool(); }
bool canHotelSignUpForActivity(const QVariant &row) { return value(row, "canSignUp") == QVariant("T"); }
bool isActivityApproved(const QVariant &row) { return value(row, "sta") != QVariant("R"); }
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
    return Language::text(canHotelSignUpForActivity(row) ? "quota_can_sign_up" : "not_enroll");
}

QVariant quotaLimitsText(const QVariant &row)
{
    const auto percent = [&](const char *field) {
        return Num(std::round(value(row, field).toDouble() * 1e4) / 100).toString() + u'%';
    };
    return percent("hotelLowerLimitPer") + QStringLiteral(" – ") + percent("hotelUpperLimitPer");
}

// The action is only enabled if `isForActivity` returns true.
Action<QVariant> createSignUpStatusAction(const char *caption, const char *icon,
                                          const std::function<bool(const QVariant &row)> &isForActivity,
                                          const char *question, const Remote<bool(HotelIds, MarketActivity)> &call)
{
    return {.caption = caption,
            .icon = icon,
            .isEnabled =
                [=](const QVariant &row) {
                    return isSingleActivityRow(row) && isActivityApproved(row) && canHotelSignUpForActivity(row) &&
                           isForActivity(row);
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

} // namespace

MktHotelClient::MktHotelClient()
    : ListScreen(
          {.source =
               [](const ListQuery &query, const ListCallback &answer) {
                   QString flags;
                   for (const auto *flag : {"signedUp", "open", "closed"})
                       flags += query.fields.contains(flag) ? u'1' : u'0';
                   // Hides ended activities unless the box is checked.
                   auto condition = query.condition;
                   if (!query.fields.contains("ended"))
                       condition +=
                           (condition.isEmpty() ? "" : " AND ") + QStringLiteral("(obj.endDatetime >= DATE(now()))");
                   listMarketActivityHasAuditedPage(condition.isEmpty() ? condition : " and " + condition,
                                                    QString::number(std::max(1, query.page)), flags, answer);
               },
           .columns = {{"descript|descriptEn", "simple_m_active", 200},
                       {"code", "code", 80},
                       createChoiceTextColumn("category", "online_category", 70, promotionCategoryChoices),
                       {"beginDatetime", "begin_date", 85},
                       {"endDatetime", "end_date", 85},
                       {.field = "ended",
                        .title = "status",
                        .width = 80,
                        .text =
                            [](const QVariant &row) {
                                return Language::text(hasActivityEnded(row) ? "overtime" : "not_overtime");
                            }},
                       {.field = "share", .title = "quota_share", .width = 110, .text = quotaLimitsText},
                       {.field = "signUp", .title = "quota_sign_up", .width = 130, .text = activitySignUpStateText}},
           .identity =
               [](const QVariant &row) {
                   return isSingleActivityRow(row) ? value(row, "code").toString()
                                                   : value(row, "codeGroup").toString() + '*';
               },
           .rowNameFields = "descript|descriptEn",
           .search = {{"simple_m_active", new QLineEdit, "obj.code LIKE %?% OR obj.descript LIKE %?%"},
                      {.caption = "online_category",
                       .field = new ChoiceBox({{"", "all"}, {"1", "online"}, {"0", "offline"}}),
                       .conditionTemplate = "obj.category = ?",
                       .searchesOnEdit = true},
                      {.caption = "quota_sign_up",
                       .field = new CheckBoxX("quota_signed_up"),
                       .conditionTemplate = "signedUp",
                       .searchesOnEdit = true},
                      {.caption = nullptr,
                       .field = new CheckBoxX("quota_can_sign_up"),
                       .conditionTemplate = "open",
                       .rules = {.isBesidePreviousField = true},
                       .searchesOnEdit = true},
                      {.caption = nullptr,
                       .field = new CheckBoxX("quota_cant_sign_up"),
                       .conditionTemplate = "closed",
                       .rules = {.isBesidePreviousField = true},
                       .searchesOnEdit = true},
                      {.caption = nullptr,
                       .field = new CheckBoxX("quota_with_ended"),
                       .conditionTemplate = "ended",
                       .rules = {.isBesidePreviousField = true},
                       .searchesOnEdit = true}},
           .pageSize = activitiesPerPage,
           .filterOrSortRows = groupPromotionsIntoTree},
          {createSignUpStatusAction("enroll", "add", std::not_fn(isHotelSignedUpForActivity), "quota_sign_up_question",
                                    updateSignUp),
           createSignUpStatusAction("cancel_enroll", "undo", isHotelSignedUpForActivity, "quota_withdraw_question",
                                    updateSignUpCancel),
           {.caption = "quota_of_hotel",
            .icon = "edit",
            .isEnabled =
                [](const QVariant &row) {
                    return isSingleActivityRow(row) && value(row, "canEditLimit") != QVariant("F");
                },
            .permission = "mktact!quota!edit",
            .allowsSupervisorOverride = true,
            .refusalReason =
                [](const QVariant &row) {
                    if (isHotelSignedUpForActivity(row))
                        return "";
                    return canHotelSignUpForActivity(row) ? "please_sign_up_act" : "sorry_act_not_sign_up";
                },
            .execute =
                [](const QVariant &row) {
                    Views::openClient(StaticConst::CLIENT_MKT_LIMIT, QVariant::fromValue(toMarketActivity(row)));
                }},
           {.caption = "quota_of_group",
            .icon = "edit",
            .isEnabled = isActivityGroupRow,
            .permission = "mktact!grptal!edit",
            .allowsSupervisorOverride = true,
            .execute =
                [](const QVariant &row) {
                    Views::openClient(StaticConst::CLIENT_MKT_GRP_LIMIT, QVariant::fromValue(toMarketActivity(row)));
                }},
           {.caption = "log",
            .icon = "history",
            .isEnabled = isSingleActivityRow,
            .execute = [](const QVariant &row) { openActivityHotelSignUpLog(toMarketActivity(row)); }},
           createReturnToHomeScreenAction()})
{
    list->grid->setTreeMode(true);
    // Expands all groups after a search. Later reloads keep the groups that the user has collapsed.
    const auto expandAllGroupsIfQueryChanged = [this, lastQuery = ListQuery{.page = -1}]() mutable {
        const auto previousQuery = std::exchange(lastQuery, list->query());
        if (lastQuery == previousQuery && lastQuery.page == previousQuery.page)
            return;
        for (int row = list->grid->model()->rowCount() - 1; row >= 0; --row)
            list->grid->expandItem(row);
    };
    connect(list, &ListView::displayedRowsChanged, this, expandAllGroupsIfQueryChanged);
}
