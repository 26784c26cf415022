#include "sales_quotas.h"

#include "base/rows.h"
#include "base/text/string_utils.h"
#include "hotel/sales/activity_quota.h"
#include "local/codes/code_tables.h"

// The practice hotel simulates the hotel's server for tests.
//
// A market activity is a promotion. Its quota rules limit how many rooms can be sold in it.

namespace {

// The rules for single activities and for groups of activities have different names for the same fields.
template <class T>
QDateTime quotaRuleBegin(const T &rule)
{
    if constexpr (requires { rule.activityBeginDatetime; })
        return rule.activityBeginDatetime;
    else
        return rule.beginDatetime;
}
template <class T>
QDateTime quotaRuleEnd(const T &rule)
{
    if constexpr (requires { rule.activityEndDatetime; })
        return rule.activityEndDatetime;
    else
        return rule.endDatetime;
}
// Returns the code of the activity, or of the group of activities, that a rule is for.
template <class T>
QString quotaRuleActivity(const T &rule)
{
    if constexpr (requires { rule.activityCode; })
        return rule.activityCode;
    else
        return rule.codeGroup;
}

QList<MarketActivityHotelLimit> findQuotaRulesOfActivity(Call &call, const MarketActivity &activity)
{
    return call.database.find<MarketActivityHotelLimit>("activity_code = ? order by id desc", {activity.code});
}
QList<MarketActivityCodegroupLimit> findQuotaRulesOfActivityGroup(Call &call, const MarketActivity &activity)
{
    return call.database.find<MarketActivityCodegroupLimit>("code_group = ? order by id desc", {activity.codeGroup});
}

// Returns the quota of a room type for a night, from the newest rule that applies. Returns nothing if there is none.
template <class T>
std::optional<QuotaDay> findRoomTypeQuota(const QList<T> &rules, const QDate &night, const QString &rmtype)
{
    const auto weekdayPrefix = "w" + QByteArray::number(night.dayOfWeek() % 7); // as in "w0Num" for Sunday
    for (const auto &rule : rules) {
        const auto row = QVariant::fromValue(rule);
        const auto rooms = value(row, weekdayPrefix + "Num").toString();
        if (!rooms.isEmpty() && quotaRuleBegin(rule).date() <= night && quotaRuleEnd(rule).date() >= night &&
            rule.rmtypes.split(u',').contains(rmtype))
            return QuotaDay{.rooms = rooms.toInt(), .isOpen = value(row, weekdayPrefix + "Open") == QVariant("T")};
    }
    return {};
}

// Returns a row for each day. For each room type, it contains a text with the quota and the number of sold rooms, in
// the format of QuotaDay::toServerText().
template <class T>
QVariantList createQuotaCalendar(Call &call, const MarketActivity &activity, const QList<T> &rules)
{
    QVariantList days;
    const auto types = call.database.find<RoomType>("is_halt = 'F'");
    // An activity without a code stands for its whole group.
    const auto codes = call.database.queryRows(
        "select code from market_activity where code = ?1 or (?1 = '' and code_group = ?2)",
        {StringUtils::nullToEmpty(activity.code), StringUtils::nullToEmpty(activity.codeGroup)});
    for (auto day = activity.beginDatetime.date(); day.isValid() && day <= activity.endDatetime.date();
         day = day.addDays(1)) {
        QVariantMap row{{"date", day.startOfDay()}};
        for (const auto &type : types) {
            auto quota = findRoomTypeQuota(rules, day, type.code);
            if (!quota)
                continue;
            for (const auto &code : codes)
                quota->soldRooms +=
                    countSoldRooms(call, day, {.rmtype = type.code, .activity = value(code, "code").toString()});
            row[type.code] = quota->toServerText();
        }
        days << row;
    }
    return days;
}

template <class T>
void saveQuotaRules(Call &call, const QVariantList &rows)
{
    for (auto rule : toRecords<T>(rows)) {
        rule.id = {};
        // Replaces the rule for the same period and room types.
        for (const auto &other : call.database.find<T>())
            if (quotaRuleActivity(other) == quotaRuleActivity(rule) && other.rmtypes == rule.rmtypes &&
                quotaRuleBegin(other).date() == quotaRuleBegin(rule).date() &&
                quotaRuleEnd(other).date() == quotaRuleEnd(rule).date())
                call.database.run(
                    QStringLiteral("delete from %1 where id = ?").arg(fieldToColumnName(RecordType::of<T>().name)),
                    {other.id.toDouble()});
        call.database.save(rule);
        // The hotel can only view the log of the quotas of single activities.
        if constexpr (std::is_same_v<T, MarketActivityHotelLimit>) {
            auto row = toMap(QVariant::fromValue(rule));
            row.remove("id");
            call.database.upsert("mktact_limit_log", row);
        }
    }
}

// Returns SQL for 'T' if the hotel has signed up for an activity, otherwise for 'F'. `code` is the SQL for the code of
// the activity.
QString isSignedUpSql(const QString &code)
{
    return "coalesce((select sign_up from mktact_signup where activity_code = " + code +
           " order by id desc limit 1), 'F')";
}

} // namespace

QString activityRejectionReason(Call &call, const QString &code, const QString &rmtype, const QDateTime &arr,
                                const QDateTime &dep, int rooms, const NightRange &previousNights)
{
    const auto activity =
        call.database.first<MarketActivity>("code = ? and " + isSignedUpSql("market_activity.code") + " = 'T'", {code});
    const auto notApplicable = call.localized("该活动不适用", "The activity doesn't apply");
    if (!activity)
        return notApplicable;
    const bool isInPeriod = activity->beginDatetime.date() <= arr.date() && arr.date() <= activity->endDatetime.date();
    const int minimumNights = activity->tag.toInt();
    if (!isInPeriod || arr.date().daysTo(dep.date()) < minimumNights)
        return notApplicable;
    const auto rules = findQuotaRulesOfActivity(call, *activity);
    const auto groupRules = findQuotaRulesOfActivityGroup(call, *activity);
    for (auto night = arr.date(); night < dep.date(); night = night.addDays(1)) {
        if (previousNights.contains(night))
            continue;
        const int sold = countSoldRooms(call, night, {.rmtype = rmtype, .activity = code}) + rooms;
        const auto isClosedOrExceeded = [&](const std::optional<QuotaDay> &quota) {
            return quota && (!quota->isOpen || sold > quota->rooms);
        };
        const bool belongsToGroup = !activity->codeGroup.isEmpty();
        if (isClosedOrExceeded(findRoomTypeQuota(rules, night, rmtype)) ||
            (belongsToGroup && isClosedOrExceeded(findRoomTypeQuota(groupRules, night, rmtype))))
            return call.localized("活动配额已用完：", "The activity's rooms are sold: ") + rmtype + ' ' +
                   night.toString(Qt::ISODate);
    }
    return {};
}

namespace {

// The digits of `filter` select activities that the hotel has signed up for, those that it can sign up for, and all
// others: "100" selects the first kind. A filter without "1" selects all activities.
Container listActivities(Call &call, Ignored, Ignored, const QString &condition, const QString &page,
                         const QString &filter)
{
    constexpr int pageSize = 30;
    // The client's condition begins with "and". It contains field names, which are replaced by the columns.
    auto conditionSql = condition;
    for (const auto &field : RecordType::of<MarketActivity>().fields)
        conditionSql.replace("obj." + QString::fromLatin1(field.name), "obj." + fieldToColumnName(field.name));
    const bool showsAll = !filter.contains(u'1');
    const bool showsSignedUp = filter.mid(0, 1) == u'1', showsAvailable = filter.mid(1, 1) == u'1',
               showsOthers = filter.mid(2, 1) == u'1';
    const auto isSelected = [&](const MarketActivityAuditedDto &activity) {
        if (showsAll)
            return true;
        if (activity.signUp)
            return showsSignedUp;
        return activity.canSignUp == u"T" ? showsAvailable : showsOthers;
    };
    QVariantList activities;
    for (const auto &row : call.database.runClientQuery(
             QStringLiteral("select obj.id, %1 as sign_up from market_activity obj where 1 %2 order by obj.id")
                 .arg(isSignedUpSql("obj.code"), conditionSql))) {
        auto activity = toRecord<MarketActivityAuditedDto>(
            QVariant::fromValue(*call.database.first<MarketActivity>("id = ?", {value(row, "id")})));
        activity.signUp = value(row, "sign_up") == QVariant("T");
        if (isSelected(activity))
            activities << QVariant::fromValue(activity);
    }
    Container answer;
    answer.totalRows = int(activities.size());
    answer.maxResults = pageSize;
    const int pageNumber = std::max(1, page.toInt()), firstIndex = (pageNumber - 1) * pageSize;
    answer.firstResult = firstIndex + 1; // the client counts from 1
    answer.results = activities.mid(firstIndex, pageSize);
    return answer;
}

enum ActivitySignUp { SignUpForActivity, WithdrawFromActivity };

// Returns false if the activity isn't approved yet ("R"), or if hotels can't sign up for it.
bool recordActivitySignUp(Call &call, const MarketActivity &request, ActivitySignUp action)
{
    const auto activity =
        call.database.first<MarketActivity>("code = ? and sta <> 'R' and can_sign_up = 'T'", {request.code});
    if (!activity)
        return false;
    call.database.run(
        "insert into mktact_signup(activity_code, descript, sign_up, is_group, create_user, create_datetime) "
        "values (?, ?, ?, 'F', ?, now())",
        {activity->code, activity->descript, action == SignUpForActivity ? "T" : "F", call.session->userCode});
    return true;
}

} // namespace

CallHandlers marketActivityCallHandlers()
{
    return {
        {"superMarketActivityFacadeService.listMarketActivityCodeInput",
         [](Call &call, Ignored, Ignored, const QDateTime &arr, const QDateTime &dep, Ignored, const QString &rmtype) {
             constexpr int newRooms = 1;
             QVariantList activities;
             for (const auto &activity : call.database.find<MarketActivity>())
                 if (activityRejectionReason(call, activity.code, rmtype, arr, dep, newRooms).isEmpty())
                     activities << QVariantMap{{"code", activity.code}, {"descript", activity.descript}};
             return activities;
         }},
        {"superMarketActivityFacadeService.findMktactByCode",
         [](Call &call, Ignored, Ignored, const QString &code) {
             return call.database.first<MarketActivity>("code = ?", {code});
         }},
        {"superMarketActivityFacadeService.checkMarketActivityEffect",
         [](Call &call, Ignored, Ignored, Ignored, const QString &code, const QDateTime &arr, const QDateTime &dep,
            Ignored, Ignored, const QString &rmtype) {
             constexpr int newRooms = 0; // the stay may already have its room
             return activityRejectionReason(call, code, rmtype, arr, dep, newRooms).isEmpty();
         }},
        {"superMarketActivityFacadeService.listMarketActivityHasAuditedPage", listActivities},
        {"superMarketActivityFacadeService.updateSignUp",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return recordActivitySignUp(call, activity, SignUpForActivity);
         }},
        {"superMarketActivityFacadeService.updateSignUpCancel",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return recordActivitySignUp(call, activity, WithdrawFromActivity);
         }},
        {"superMarketActivityFacadeService.listSignupLog",
         [](Call &call, const MarketActivity &activity) {
             return call.database.queryRowsWithFieldNames(
                 "select * from mktact_signup where activity_code = ? order by id desc", {activity.code});
         }},
        {"superMarketActivityFacadeService.findHotelLimits",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return findQuotaRulesOfActivity(call, activity);
         }},
        {"superMarketActivityFacadeService.findGroupLimits",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return findQuotaRulesOfActivityGroup(call, activity);
         }},
        {"superMarketActivityFacadeService.findHotelLimitsDetail",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return createQuotaCalendar(call, activity, findQuotaRulesOfActivity(call, activity));
         }},
        {"superMarketActivityFacadeService.findGroupLimitsDetail",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return createQuotaCalendar(call, activity, findQuotaRulesOfActivityGroup(call, activity));
         }},
        {"superMarketActivityFacadeService.findHotelLimitsLog",
         [](Call &call, Ignored, Ignored, const MarketActivity &activity) {
             return call.database.queryRowsWithFieldNames(
                 "select * from mktact_limit_log where activity_code = ? order by id desc", {activity.code});
         }},
        // Returns the price changes that are allowed in a promotion: "*" and "0.9" reduce the price by 10 %.
        {"superMarketActivityFacadeService.listMktactHotelLimitConfig",
         returnRows(
             "select column1 as operation, column2 as value from (values ('*', '0.9'), ('*', '0.8'), ('-', '20'))")},
        {"superMarketActivityFacadeService.saveOrUpdateHotelLimits", saveQuotaRules<MarketActivityHotelLimit>},
        {"superMarketActivityFacadeService.saveOrUpdateGroupLimits", saveQuotaRules<MarketActivityCodegroupLimit>},
        // The limits for a quota are percentages of this number.
        {"superRoomFacadeService.countRoomNoHessian", returnCell("select count(*) from room_no")},
    };
}
