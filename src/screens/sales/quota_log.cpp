#include "screens/sales/quota_log.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/sales/activity_quota.h"
#include "hotel/sales/market_activity_service.h"
#include "ui/dates/date_pads.h"
#include "ui/lists/list_view.h"
#include "ui/panels/dialog.h"
#include "ui/theme/theme.h"

using namespace MarketActivityFacadeService; // the server's requests for marketing activities

namespace {

void openMarketActivityLog(const char *title, const ListView::Table &listDefinition)
{
    auto *window = new AbstractWnd(title);
    auto *list = new ListView(listDefinition);
    list->setMinimumSize(Theme::size(880), Theme::size(360));
    Column{{list, 1}}.attachTo(window->content());
    window->showCloseButton(true);
    list->search();
    window->open();
}

} // namespace

QList<GridColumn> createQuotaListColumns(const QByteArray &beginField, const QByteArray &endField,
                                         const QString &dateFormat)
{
    const auto periodText = [=](const QVariant &quota) {
        return DateUtils::format(value(quota, beginField), dateFormat) + u'-' +
               DateUtils::format(value(quota, endField), dateFormat);
    };
    const bool showsYear = dateFormat.contains("YYYY");
    QList<GridColumn> columns{
        {.field = beginField, .title = "quota_period", .width = showsYear ? 175 : 100, .text = periodText}};
    constexpr int monday = 1;
    const auto titlesFromMonday = weekdayHeaders(monday);
    for (int column = 0; column < 7; ++column) {
        const int weekday = (monday + column) % 7; // the last column is Sunday, which has the number 0
        columns << GridColumn{.title = titlesFromMonday[column],
                              .width = 82,
                              .kind = GridColumn::Wrapped,
                              .text = [=](const QVariant &quota) { return quotaTextForWeekday(quota, weekday); }};
    }
    columns << GridColumn{"rmtypes", "rates_room_types", 85} << GridColumn{"createUser", "quota_who", 65}
            << GridColumn{"createDatetime", "quota_when", 145, GridColumn::Text, DateUtils::timeformat};
    return columns;
}

void openQuotaLog(const MarketActivity &activity)
{
    openMarketActivityLog(
        "log", {.source = [=](const ListCallback &answer) { findHotelLimitsLog(activity, answer); },
                .columns = createQuotaListColumns("activityBeginDatetime", "activityEndDatetime", "YYYY/MM/DD")});
}

void openActivityHotelSignUpLog(const MarketActivity &activity)
{
    const auto joinedOrLeftText = [](const QVariant &row) {
        const bool hasJoined = value(row, "signUp") == QVariant("T"); // in an activity's own record, this is a bool
        return Language::text(hasJoined ? "enroll" : "cancel_enroll");
    };
    const auto groupOrHotelText = [](const QVariant &row) {
        constexpr auto hotelText = "hotel_gridColumn_vy_no_pay";
        return Language::text(value(row, "isGroup") == QVariant("T") ? "hotel_group" : hotelText);
    };
    openMarketActivityLog(
        "quota_sign_up",
        {.source = [=](const ListCallback &answer) { listSignupLog(activity, answer); },
         .columns = {{"activityCode", "code", 90},
                     {"descript", "descript", 200},
                     {.field = "signUp", .title = "quota_sign_up", .width = 110, .text = joinedOrLeftText},
                     {.field = "isGroup", .title = "quota_level", .width = 110, .text = groupOrHotelText},
                     {"createUser", "quota_who", 90},
                     {"createDatetime", "quota_when", 140, GridColumn::Text, DateUtils::timeformat}}});
}
