#include "screens/rooms/availability/room_info_client.h"

#include "app/commands.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/availability.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_service.h"
#include "hotel/texts/row_texts.h"
#include "ui/dates/date_field.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/queued_click.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QPushButton>

static QDate today() { return DateUtils::serverTime().date(); }

// The screen shows how many rooms of each type are free on each day.
RoomInfoClient::RoomInfoClient()
    : startDate(new DateField)
    , previousWeekButton(new QPushButton(icon("left"), {}))
    , excludeOverbookingCheckBox(new QCheckBox)
    , availabilityGrid(new Grid)
{
    setRefreshButtonEnabled(true);
    availabilityGrid->setTreeMode(true); // a row can be opened to see how its numbers were calculated
    availabilityGrid->setRowColourFunction([](const QVariant &row, const QColor &plain) {
        const bool isHotelTotal = value(row, "id") == "*";
        return isHotelTotal ? Theme::colour(Theme::GreenPale) : plain;
    });
    auto *nextWeekButton = new QPushButton(icon("right"), {});
    auto *overbookingLimitsButton =
        createPushButton("availability_limits", this, [] { openScreenIfPermitted(StaticConst::CLIENT_RSV_LIMIT); });
    setTip(previousWeekButton, "availability_earlier");
    setTip(nextWeekButton, "availability_later");
    setText(excludeOverbookingCheckBox, "availability_min");
    Column{Row{"begin_date_colon", startDate, previousWeekButton, nextWeekButton, excludeOverbookingCheckBox, stretch,
               overbookingLimitsButton,
               createPushButton("availability_rebuild", this, [this] { confirmAndRebuildAvailability(); })},
           {availabilityGrid, 1}}
        .attachTo(this);

    connect(startDate, &DropField::changedByUser, this, [this] { setStartDate(startDate->selectedDate().date()); });
    allowRepeatedClicks(previousWeekButton);
    allowRepeatedClicks(nextWeekButton);
    connect(previousWeekButton, &QPushButton::clicked, this, [this] { shiftStartDateByWeeks(-1); });
    connect(nextWeekButton, &QPushButton::clicked, this, [this] { shiftStartDateByWeeks(1); });
    connect(excludeOverbookingCheckBox, &QCheckBox::toggled, this, &RoomInfoClient::refresh);
    connect(Language::instance(), &Language::textsChanged, this, [this] {
        if (openFlag()) // otherwise, opened() fetches the rows
            refresh();
    });
}

void RoomInfoClient::opened()
{
    startDate->selectableRange = {today(), {}};
    setStartDate(today());
    availabilityGrid->setFocus();
}

// If the list begins in the past now, setStartDate() makes it begin today.
void RoomInfoClient::handleNewBusinessDay() { setStartDate(startDate->selectedDate().date()); }

void RoomInfoClient::shiftStartDateByWeeks(int weeks)
{
    setStartDate(Availability::shiftStartByWeeks(startDate->selectedDate().date(), weeks, today()));
}

// Shows the days from this date. If it is missing or in the past, begins today.
void RoomInfoClient::setStartDate(const QDate &start)
{
    const bool isInFuture = start.isValid() && start > today();
    startDate->setSelectedDate((isInFuture ? start : today()).startOfDay());
    previousWeekButton->setEnabled(startDate->selectedDate().date() != today());
    refresh();
}

void RoomInfoClient::refresh()
{
    RoomOccQueryDto query;
    query.startDate = startDate->selectedDate();
    query.isMinSal = excludeOverbookingCheckBox->isChecked() ? "T" : "F"; // "minimum sale": without overbooking
    const auto showAnswer = [this, start = query.startDate.date()](const QVariant &answer) {
        showAvailability(answer.toList(), start);
    };
    const LookupScope lookupScope(this); // the user can continue while the request is pending
    FRoomFacadeService::findRoomUseOccByRoomOccQueryDto(query,
                                                        {contextWhileOpen(), latestAvailabilityRequest(showAnswer)});
}

void RoomInfoClient::showAvailability(const QVariantList &roomsByTypeAndDay, const QDate &start)
{
    QList<GridColumn> columns{{"descript|descriptEn", "room_type", 145}};
    for (int day = 0; day < Availability::dayCount; ++day) {
        const auto field = "day" + QByteArray::number(day); // Availability::buildRows() creates these fields
        const auto oversoldIcon = [field](const QVariant &row) {
            const bool isOversold = value(row, field).toInt() < 0;
            return isOversold ? icon("warning", Theme::Warning) : QIcon();
        };
        columns.append({.field = field,
                        .title = MivoUtil::formatDateToWeekDate(start.addDays(day).startOfDay()),
                        .width = 86,
                        .icon = oversoldIcon});
    }
    availabilityGrid->setColumns(columns);
    availabilityGrid->setRows(Availability::buildRows(roomsByTypeAndDay, start));
    if (!availabilityGrid->selectedItem().isValid())
        availabilityGrid->selectRow(0);
}

void RoomInfoClient::confirmAndRebuildAvailability()
{
    TheAlert::confirm(Language::text("is_sure_rebuild"), {contextWhileOpen(), [this] { rebuildAvailability(); }});
}

void RoomInfoClient::rebuildAvailability()
{
    const auto reportSuccess = [this] {
        TheAlert::show(Language::text("rep_jour_custom_reBuild")); // "Rebuilt."
        refresh();
    };
    const auto reportFailure = [](const Fault &) { TheAlert::show(Language::text("hander_failure")); };
    FMasterFacadeService::rebuildResource({this, reportSuccess}, {this, reportFailure});
}
