#include "screens/stay/lists/arrange_rooms.h"

#include "base/text/language.h"
#include "hotel/reservation/rooms.h"
#include "hotel/room/room.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_service.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"

#include <QPushButton>

namespace {

// Those that are free on all nights of the room's guest.
QWidget *freeRooms(QWidget *parent, const QVariant &row)
{
    RoomQueryDto query;
    query.staOcc = "V";
    query.rmtype = value(row, "rmtype").toString();
    query.arr = value(row, "arr").toDateTime();
    query.dep = value(row, "dep").toDateTime();
    auto *rmno = new SuggestDataInput(
        SuggestRmno,
        [query](const SuggestAnswer &answer) { FRoomFacadeService::listByRoomQuery({}, {}, query, answer); }, parent);
    rmno->holdsKeys = true; // it may be of another type
    return rmno;
}

} // namespace

void ArrangeRooms::open(const QVariantList &lines, const Reply<> &arranged)
{
    QVariantList reserved;
    QStringList blocks;
    for (const auto &line : lines)
        if (StayLists::canArrange(line)) {
            reserved << line;
            blocks << StayLists::lineOf(line);
        }
    const auto show = [reserved, arranged](const QList<ResrvListDto> &found) {
        const auto [rooms, hasUnknown] = StayLists::roomsToArrange(reserved, found);
        if (!rooms.isEmpty())
            (new ArrangeRooms(rooms))->AbstractWnd::open(arranged);
        if (hasUnknown || rooms.isEmpty())
            TheAlert::show(Language::text(hasUnknown ? "data_error" : "no_rowhouse_note"));
    };
    FMasterFacadeService::listDetailResrvListDtoByRsvSrcs({}, blocks, {UserManager::whileLoggedIn(), show});
}

ArrangeRooms::ArrangeRooms(const QList<ResrvListDto> &rooms)
    : AbstractWnd("resrv_arrange")
    , list(new Grid({{"rmtype", "room_type", 90},
                     {.field = "rmno", .title = "room_no", .width = 150, .editor = freeRooms},
                     {"name", "name", 150},
                     {.field = "arr", .title = "arr_date", .width = 130, .format = "YYYY-MM-DD"},
                     {.field = "dep", .title = "dep_date", .width = 130, .format = "YYYY-MM-DD"}}))
{
    // Rooms that are only a count have no id of their own.
    auto numbered = rooms;
    for (int i = 0; i < numbered.size(); ++i)
        if (numbered[i].id.orZero() == 0)
            numbered[i].id = -1 - i;
    list->setRows(numbered);
    list->setFixedSize(Theme::size(690), Theme::size(300));
    auto *saveBtn = pushButton("save", this, [this] { save(); });
    setLook(saveBtn, "primary");
    Column{list, Row{pushButton("resrv_arrange_all", this, [this] { findAll(); }), stretch, saveBtn}}.attachTo(
        content());
}

void ArrangeRooms::save()
{
    auto rooms = asSent(list->rows<ResrvListDto>());
    rooms.removeIf([](const ResrvListDto &room) { return room.rmno.isEmpty(); }); // for another time
    FMasterFacadeService::saveOrUpdateArrangedRooms({}, rooms, {this, [this](const QVariant &) { close(); }});
}

void ArrangeRooms::findAll()
{
    auto rooms = asSent(list->rows<ResrvListDto>());
    rooms.removeIf([](const ResrvListDto &room) { return !room.rmno.isEmpty(); });
    FMasterFacadeService::autoArrangeRooms({}, rooms, "F", {this, [this](const QVariant &) { close(); }});
}
