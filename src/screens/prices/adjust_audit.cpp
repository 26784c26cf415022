#include "screens/prices/adjust_audit.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "hotel/rate/rate_service.h"
#include "hotel/staff/session.h"
#include "screens/rates/sync_light.h"
#include "ui/dates/date_pads.h"
#include "ui/forms/button_bar.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"

namespace {

constexpr const char *states[] = {"", "F", "T", "X"}; // of the buttons

QList<GridColumn> columns()
{
    const auto day = [](const char *field, const char *title) {
        return GridColumn{field, title, 104, GridColumn::Text, "YYYY-MM-DD"};
    };
    QList<GridColumn> columns{
        {"name", "rates_name", 120},
        {.field = "isAudit",
         .title = "status",
         .width = 110,
         .text = [](const QVariant &row) { return toRecord<CodeRatecodeDetailAdjust>(row).auditText(); }},
        {"ratecodes", "rates_codes", 100},
        {"rmtypes", "rates_room_types", 100},
        day("beginDate", "begin_date"),
        day("endDate", "end_date"),
    };
    for (int weekday = 0; weekday < 7; ++weekday)
        columns += {.field = 'w' + QByteArray::number(weekday),
                    .title = weekdayHeads()[weekday],
                    .width = 62,
                    .text = [weekday](const QVariant &row) {
                        return toRecord<CodeRatecodeDetailAdjust>(row).weekdayText(weekday);
                    }};
    columns += {"hotelDescript", "rates_hotel", 140};
    columns += {"createUser", "create_user", 80};
    columns += {"createDatetime", "rates_created", 140, GridColumn::Text, DateUtils::timeformat};
    return columns;
}

} // namespace

ListRatecodeAdjustAudit::ListRatecodeAdjustAudit()
    : statusRadioBtnGroup(new ButtonBar({"all", "ar_weishenhe", "pass", "refuse"}, 110))
    , dg(new Grid)
{
    followLanguage(this, [this] { dg->setColumns(columns()); });
    Column{noMargin,
           Row{noMargin, statusRadioBtnGroup, stretch, new SyncLightContent("price", "ratedetail")},
           {dg, 1},
           Row{noMargin, pushButton("cancelLabel", this, [this] { Q_EMIT left(); }),
               pushButton("rates_pass", this, [this] { update("T"); }),
               pushButton("rates_refuse", this, [this] { update("X"); }), stretch}}
        .attachTo(this);
    connect(statusRadioBtnGroup, &ButtonBar::changed, this, &ListRatecodeAdjustAudit::load);
}

void ListRatecodeAdjustAudit::load()
{
    RatecodeFacadeService::listRatecodeAdjustUnAudit(
        UserManager::getHotelGroupId(), states[statusRadioBtnGroup->selectedIndex()],
        {this, latest([this](const QList<CodeRatecodeDetailAdjustDto> &rows) { dg->setRows(rows); })});
}

void ListRatecodeAdjustAudit::update(const QString &state)
{
    const auto row = dg->selectedItem();
    if (!row.isValid())
        return void(TheAlert::show(Language::text("choise_need_do_note")));
    auto adjustment = CodeRatecodeDetailAdjustDto::getCodeRatecodeDetailAdjust(row);
    if (adjustment.isAudit != u'F' || !UserManager::checkAuthAndAlert("ratecode!detail!adjust"))
        return;
    RatecodeFacadeService::checkRuleHotel(
        adjustment, {whileOpen(), [=, this](bool may) mutable {
                         if (!may)
                             return void(TheAlert::show(Language::text("sorry_adjust_group_audit_beyond")));
                         adjustment.isAudit = state;
                         decide(adjustment);
                     }});
}

void ListRatecodeAdjustAudit::decide(const CodeRatecodeDetailAdjust &adjustment)
{
    RatecodeFacadeService::listCodeRatecodeDetailAdjustSub(
        adjustment.id, {UserManager::getHotelGroupId(), adjustment.hotelId},
        {whileOpen(), [=, this](const QList<CodeRatecodeDetailAdjustSub> &periods) {
             RatecodeFacadeService::updateRatecodeAdjustAndSub(
                 adjustment, periods.isEmpty() ? QVariant() : QVariant::fromValue(periods),
                 {this, [this] { Q_EMIT saved(); }});
         }});
}
