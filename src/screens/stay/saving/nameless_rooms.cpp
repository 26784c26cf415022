#include "screens/stay/saving/nameless_rooms.h"

#include "app/window/notice_bar.h"
#include "hotel/calls/unfinished.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/language_util.h"
#include "remote/background.h"

#include <QCoreApplication>

static const char *const nameless = "nameless";

void NamelessRooms::await(const FMasterDto &stay)
{
    const Unfinished room(nameless, stay.masterBase.id.toString());
    if (!stay.masterGuest.name.isEmpty())
        return;
    room.keep(stay.masterBase.id.toDouble());
    room.claim();
    QObject::connect(UserManager::whileLoggedIn(), &QObject::destroyed, qApp, [room] { room.done(); });
}

void NamelessRooms::tell(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    if (stay.masterGuest.name.isEmpty() && base.sta == StaySta::IN_HOUSE)
        NoticeBar::say("nameless " + base.rmno, LanguageUtil::getMessage(Language::text("stay_nameless"), base.rmno),
                       {}, NoticeBar::MoneyOrDay);
}

void NamelessRooms::resume()
{
    for (const auto &room : Unfinished::all(nameless))
        room.attempt([room] {
            const auto look = [room](const std::optional<FMasterDto> &now) {
                tell(now.value_or(FMasterDto()));
                room.done();
            };
            const Unheard quiet;
            StayDesk::load(room.what().toDouble(), false, {UserManager::whileLoggedIn(), look});
        });
}
