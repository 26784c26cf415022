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
const ChoiceBox::Choices categories{{"0", "offline"}, {"1", "online"}, {"2", "all"}};

MarketActivity toActivity(const QVariant &row)
{
    auto activity = toRecord<MarketActivity>(row);
    activity.grpArId = {};
    activity.descript = localizedValue(row, "descript|descriptEn").toString();
    return activity;
}
bool isActivity(const QVariant &row) { return !value(row, "code").toString().isEmpty(); }
bool isGroup(const QVariant &row) { return row.isValid() && !isActivity(row); }
bool isSignedUp(const QVariant &row) { return value(row, "signUp").toBool(); }
bool canSignUp(const QVariant &row) { return value(row, "canSignUp") == QVariant("T"); }
bool isAudited(const QVariant &row) { return value(row, "sta") != QVariant("R"); }
bool hasEnded(const QVariant &row)
{
    return DateUtils::dateCompare(value(row, "endDatetime").toDateTime(), DateUtils::localTime()) < 0;
}

QVariant signUpText(const QVariant &row)
{
    return !isActivity(row)  ? QString()
           : !isAudited(row) ? Language::text("activity_not_audit")
           : isSignedUp(row) ? Language::text("quota_signed_up")
           : canSignUp(row)  ? Language::text("quota_can_sign_up")
                             : Language::text("not_enroll");
}

QVariant shareText(const QVariant &row)
{
    const auto percent = [&](const char *field) {
        return Num(std::round(value(row, field).toDouble() * 1e4) / 100).toString() + u'%';
    };
    return percent("hotelLowerLimitPer") + QStringLiteral(" – ") + percent("hotelUpperLimitPer");
}

Action<QVariant> signUpAction(const char *caption, const char *icon, bool isForSignedUp, const char *question,
                              const Remote<bool(HotelIds, MarketActivity)> &call)
{
    return {.caption = caption,
            .icon = icon,
            .isEnabled =
                [=](const QVariant &row) {
                    return isActivity(row) && isAudited(row) && canSignUp(row) && isSignedUp(row) == isForSignedUp;
                },
            .permission = "mktact!sign",
            .allowsSupervisorOverride = true,
            .question = question,
            .call =
                [call](const QVariant &row, const CompletionHandler &done) {
                    const auto activity = toActivity(row);
                    const auto showRefusal = [](bool isDone) {
                        if (!isDone)
                            TheAlert::show(Language::text("quota_sign_up_refused"));
                    };
                    call({activity.hotelGroupId, activity.hotelId}, activity, done.after(showRefusal));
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
                   listMarketActivityHasAuditedPage({}, condition.isEmpty() ? condition : " and " + condition,
                                                    QString::number(std::max(1, query.page)), flags, answer);
               },
           .columns = {{"descript|descriptEn", "simple_m_active", 200},
                       {"code", "code", 80},
                       choiceColumn("category", "online_category", 70, categories),
                       {"beginDatetime", "begin_date", 85, GridColumn::Text, dayFormat},
                       {"endDatetime", "end_date", 85, GridColumn::Text, dayFormat},
                       {.field = "ended",
                        .title = "status",
                        .width = 80,
                        .text =
                            [](const QVariant &row) {
                                return Language::text(hasEnded(row) ? "overtime" : "not_overtime");
                            }},
                       {.field = "share", .title = "quota_share", .width = 110, .text = shareText},
                       {.field = "signUp", .title = "quota_sign_up", .width = 130, .text = signUpText}},
           .identity =
               [](const QVariant &row) {
                   return value(row, isActivity(row) ? "code" : "codeGroup").toString() + (isActivity(row) ? "" : "*");
               },
           .nameFields = "descript|descriptEn",
           .search = {{"simple_m_active", new QLineEdit, "obj.code LIKE %?% OR obj.descript LIKE %?%"},
                      {.caption = "online_category",
                       .field = new ChoiceBox({{"", "all"}, {"1", "online"}, {"0", "offline"}}),
                       .condition = "obj.category = ?",
                       .searchesOnEdit = true},
                      {.caption = "quota_sign_up",
                       .field = new CheckBoxX("quota_signed_up"),
                       .condition = "signedUp",
                       .searchesOnEdit = true},
                      {.caption = nullptr,
                       .field = new CheckBoxX("quota_can_sign_up"),
                       .condition = "open",
                       .rules = {.sharesCaption = true},
                       .searchesOnEdit = true},
                      {.caption = nullptr,
                       .field = new CheckBoxX("quota_cant_sign_up"),
                       .condition = "closed",
                       .rules = {.sharesCaption = true},
                       .searchesOnEdit = true},
                      {.caption = nullptr,
                       .field = new CheckBoxX("quota_with_ended"),
                       .condition = "ended",
                       .rules = {.sharesCaption = true},
                       .searchesOnEdit = true}},
           .pageSize = activitiesPerPage,
           .arrangeRows = activityTree},
          {signUpAction("enroll", "add", false, "quota_sign_up_question", updateSignUp),
           signUpAction("cancel_enroll", "undo", true, "quota_withdraw_question", updateSignUpCancel),
           {.caption = "quota_of_hotel",
            .icon = "edit",
            .isEnabled =
                [](const QVariant &row) { return isActivity(row) && value(row, "canEditLimit") != QVariant("F"); },
            .permission = "mktact!quota!edit",
            .allowsSupervisorOverride = true,
            .refusalReason =
                [](const QVariant &row) {
                    return isSignedUp(row) ? "" : canSignUp(row) ? "please_sign_up_act" : "sorry_act_not_sign_up";
                },
            .call =
                [](const QVariant &row, const CompletionHandler &) {
                    Views::openClient(StaticConst::CLIENT_MKT_LIMIT, QVariant::fromValue(toActivity(row)));
                }},
           {.caption = "quota_of_group",
            .icon = "edit",
            .isEnabled = isGroup,
            .permission = "mktact!grptal!edit",
            .allowsSupervisorOverride = true,
            .call =
                [](const QVariant &row, const CompletionHandler &) {
                    Views::openClient(StaticConst::CLIENT_MKT_GRP_LIMIT, QVariant::fromValue(toActivity(row)));
                }},
           {.caption = "log",
            .icon = "history",
            .isEnabled = isActivity,
            .call = [](const QVariant &row, const CompletionHandler &) { openSignupLog(toActivity(row)); }},
           quitAction()})
{
    list->grid->setTree(true);
    // Expands all groups after a search. Later reloads keep the groups that the user has collapsed.
    const auto expandGroups = [this, lastQuery = ListQuery{.page = -1}]() mutable {
        const auto previousQuery = std::exchange(lastQuery, list->query());
        if (lastQuery == previousQuery && lastQuery.page == previousQuery.page)
            return;
        for (int row = list->grid->model()->rowCount() - 1; row >= 0; --row)
            list->grid->expandItem(row);
    };
    connect(list, &ListView::filled, this, expandGroups);
}
