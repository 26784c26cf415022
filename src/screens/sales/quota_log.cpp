#include "screens/sales/quota_log.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/sales/activity_quota.h"
#include "hotel/sales/market_activity_service.h"
#include "ui/dates/date_pads.h"
#include "ui/lists/list_view.h"
#include "ui/panels/dialog.h"
#include "ui/theme/theme.h"

using namespace MarketActivityFacadeService;

namespace {

struct MarketActivityLogWindow : AbstractWnd
{
    MarketActivityLogWindow(const char *title, const ListView::Table &table)
        : AbstractWnd(title)
    {
        auto *list = new ListView(table);
        list->setMinimumSize(Theme::size(880), Theme::size(360));
        Column{{list, 1}}.attachTo(content());
        showCloseButton(true);
        list->search();
        open();
    }
};

} // namespace

QList<GridColumn> createQuotaListColumns(const QByteArray &begin, const QByteArray &end, const QString &format)
{
    QList<GridColumn> columns{{.field = begin,
                               .title = "quota_period",
                               .width = format.size() > 5 ? 175 : 100,
                               .text = [=](const QVariant &quota) {
                                   return DateUtils::format(value(quota, begin), format) + u'-' +
                                          DateUtils::format(value(quota, end), format);
                               }}};
    const auto weekdayTitles = weekdayHeaders(1);
    for (int day = 1; day <= 7; ++day)
        columns << GridColumn{.title = weekdayTitles[day - 1],
                              .width = 82,
                              .kind = GridColumn::Wrapped,
                              .text = [=](const QVariant &quota) { return quotaTextForWeekday(quota, day % 7); }};
    return columns << GridColumn{"rmtypes", "rates_room_types", 85} << GridColumn{"createUser", "quota_who", 65}
                   << GridColumn{"createDatetime", "quota_when", 145, GridColumn::Text, DateUtils::timeformat};
}

void openQuotaLog(const MarketActivity &activity)
{
    new MarketActivityLogWindow(
        "log", {.source = [=](const ListCallback &answer) { findHotelLimitsLog(activity, answer); },
                .columns = createQuotaListColumns("activityBeginDatetime", "activityEndDatetime", "YYYY/MM/DD")});
}

void openActivityHotelSignUpLog(const MarketActivity &activity)
{
    new MarketActivityLogWindow(
        "quota_sign_up",
        {.source = [=](const ListCallback &answer) { listSignupLog(activity, answer); },
         .columns = {{"activityCode", "code", 90},
                     {"descript", "descript", 200},
                     {.field = "signUp",
                      .title = "quota_sign_up",
                      .width = 110,
                      .text =
                          [](const QVariant &row) {
                              return Language::text(value(row, "signUp") == QVariant("T") ? "enroll" : "cancel_enroll");
                          }},
                     {.field = "isGroup",
                      .title = "quota_level",
                      .width = 110,
                      .text =
                          [](const QVariant &row) {
                              return Language::text(value(row, "isGroup") == QVariant("T")
                                                        ? "hotel_group"
                                                        : "hotel_gridColumn_vy_no_pay");
                          }},
                     {"createUser", "quota_who", 90},
                     {"createDatetime", "quota_when", 140, GridColumn::Text, DateUtils::timeformat}}});
}
