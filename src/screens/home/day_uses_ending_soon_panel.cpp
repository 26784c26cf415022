#include "screens/home/day_uses_ending_soon_panel.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/day_use.h"
#include "ui/grids/grid.h"
#include "ui/lists/list_view.h"

namespace {

QString timeUntilDepartureText(const QVariant &row)
{
    if (!value(row, "dep").toDateTime().isValid())
        return {};
    const int minutes = DayUseShow::minutesUntilDeparture(row, DateUtils::serverTime());
    const auto overdueText = minutes < 0 ? Language::text("already_timeout" /* "Overdue" */) : QString();
    return overdueText + QString::number(std::abs(minutes)) + Language::text("minute");
}

} // namespace

DayUsesEndingSoonPanel::DayUsesEndingSoonPanel(QWidget *owner)
    : CalloutPanel("note_hourroom_coming" /* "Day-use rooms due out" */, owner)
    , emptyListLabel(new QLabel)
{
    guestGrid =
        new Grid({{"rmno", "rmno_gridColumn_vy_note_hourroom_coming", 70},
                  {"name", "name_gridColumn_vy_note_hourroom_coming", 130},
                  {"arr", "arriving_vy_note_hourroom_coming", 70, GridColumn::Text, DateUtils::timeMask},
                  {"dep", "leaving_vy_note_hourroom_coming", 70, GridColumn::Text, DateUtils::timeMask},
                  createAmountColumn("balance", "leav_money_vy_note_hourroom_coming" /* "Balance" */, 90),
                  {.title = "time_remaining_vy_note_hourroom_coming", .width = 110, .text = timeUntilDepartureText}});
    arrowStyle = "top";
    showTopCloseButton(true);
    guestGrid->setRowIdentity("masterId");
    guestGrid->setFixedSize(Theme::size(560), Theme::size(200));
    guestGrid->setRowColourFunction([](const QVariant &row, const QColor &plain) {
        const bool isOverdue = DayUseShow::minutesUntilDeparture(row, DateUtils::serverTime()) < 0;
        return isOverdue ? Theme::colour(Theme::ErrorPale) : plain;
    });
    setText(emptyListLabel, "list_nothing_found");
    setStyleClass(emptyListLabel, "muted");
    Column{guestGrid, emptyListLabel}.attachTo(content());
    connect(guestGrid, &Grid::rowActivated, this, [this](const QVariant &row) {
        const QString firstPage;
        const auto closePanelIfStayExists = [panel = QPointer(this)](FMasterDto &) {
            if (panel)
                panel->dismiss();
        };
        // Guests are also checked out in the check-in screen.
        openStay(value(row, "masterId").toDouble(), StayScreenChoice::CheckIn, firstPage, closePanelIfStayExists);
    });
    connect(&DayUseShow::getInstance(), &DayUseShow::endingDayUsesChanged, this, &DayUsesEndingSoonPanel::showGuests);
}

void DayUsesEndingSoonPanel::opened()
{
    showGuests();
    DayUseShow::getInstance().getDayUseRoomList(); // fetches the current list, and then calls showGuests() again
}

void DayUsesEndingSoonPanel::showGuests()
{
    const auto rows = DayUseShow::getInstance().endingDayUses();
    guestGrid->setRows(rows);
    emptyListLabel->setVisible(rows.isEmpty());
}
