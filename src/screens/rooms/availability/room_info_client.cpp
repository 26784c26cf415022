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
#include "ui/hands/second_press.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QPushButton>

static QDate today() { return DateUtils::serverTime().date(); }

RoomInfoClient::RoomInfoClient()
    : startDate(new DateField)
    , back(new QPushButton(icon("left"), {}))
    , minSal(new QCheckBox)
    , rooms(new Grid)
{
    setRefreshEnable(true);
    rooms->setTree(true);
    rooms->setRowColour([](const QVariant &row, const QColor &plain) {
        return value(row, "id") == "*" ? Theme::colour(Theme::GreenPale) : plain;
    });
    auto *forward = new QPushButton(icon("right"), {});
    auto *limits = pushButton("availability_limits", this, [] { openScreen(StaticConst::CLIENT_RSV_LIMIT); });
    setTip(back, "availability_earlier");
    setTip(forward, "availability_later");
    setText(minSal, "availability_min");
    Column{Row{"begin_date_colon", startDate, back, forward, minSal, stretch, limits,
               pushButton("availability_rebuild", this, [this] { rebuild(); })},
           {rooms, 1}}
        .attachTo(this);

    connect(startDate, &DropField::changed, this, [this] { choose(startDate->selectedDate().date()); });
    SecondPress::steps(back);
    SecondPress::steps(forward);
    connect(back, &QPushButton::clicked, this,
            [this] { choose(Availability::paged(startDate->selectedDate().date(), -1, today())); });
    connect(forward, &QPushButton::clicked, this,
            [this] { choose(Availability::paged(startDate->selectedDate().date(), 1, today())); });
    connect(minSal, &QCheckBox::toggled, this, &RoomInfoClient::refresh);
    connect(Language::object(), &Language::changed, this, [this] {
        if (openFlag())
            refresh();
    });
}

void RoomInfoClient::opened()
{
    startDate->selectableRange = {today(), {}};
    choose(today());
    rooms->setFocus();
}

void RoomInfoClient::dayBegun() { choose(startDate->selectedDate().date()); }

void RoomInfoClient::choose(const QDate &start)
{
    startDate->setSelectedDate(std::max(start.isValid() ? start : today(), today()).startOfDay());
    back->setEnabled(startDate->selectedDate().date() != today());
    refresh();
}

void RoomInfoClient::refresh()
{
    RoomOccQueryDto query;
    query.startDate = startDate->selectedDate();
    query.isMinSal = minSal->isChecked() ? "T" : "F";
    const LookUp background(this);
    FRoomFacadeService::findRoomUseOccByRoomOccQueryDto(
        query, {}, {whileOpen(), latest([this, start = query.startDate.date()](const QVariant &answer) {
                        QList<GridColumn> columns{{"descript|descriptEn", "room_type", 145}};
                        for (int day = 0; day < Availability::days; ++day) {
                            const auto field = "day" + QByteArray::number(day);
                            columns.append({.field = field,
                                            .title = MivoUtil::formatDateToWeekDate(start.addDays(day).startOfDay()),
                                            .width = 86,
                                            .icon = [field](const QVariant &row) {
                                                const bool isOversold = value(row, field).toInt() < 0;
                                                return isOversold ? icon("warning", Theme::Warning) : QIcon();
                                            }});
                        }
                        rooms->setColumns(columns);
                        rooms->setRows(Availability::lines(answer.toList(), start));
                        if (!rooms->selectedItem().isValid())
                            rooms->selectRow(0);
                    })});
}

void RoomInfoClient::rebuild()
{
    const auto tell = [](const char *text) { TheAlert::show(Language::text(text)); };
    TheAlert::ask(Language::text("is_sure_rebuild"),
                  {whileOpen(), [this, tell] {
                       FMasterFacadeService::rebuildResource({},
                                                             {this,
                                                              [=, this] {
                                                                  tell("rep_jour_custom_reBuild");
                                                                  refresh();
                                                              }},
                                                             {this, [=](const Fault &) { tell("hander_failure"); }});
                   }});
}
