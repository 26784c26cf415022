#include "screens/rooms/doorcard/outdated_cards.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/background.h"
#include "screens/rooms/doorcard/door_card_make.h"

using namespace DoorcardFacadeService;

namespace {

struct OutdatedCard
{
    Num guest;
    QString called{}, rmno{}; // the room that it opens
    QString why{};            // names the notice, too
};

// Those that nobody has answered yet.
QList<OutdatedCard> &outdatedCards()
{
    static QList<OutdatedCard> cards;
    cards.removeIf([](const OutdatedCard &card) { return !NoticeBar::says(card.why); });
    return cards;
}

// In place of what was said of the guest's card; nothing without a reason.
void tell(const OutdatedCard &card)
{
    auto &cards = outdatedCards();
    QStringList changed{card.why};
    cards.removeIf([&](const OutdatedCard &other) {
        if (other.guest == card.guest)
            changed << other.why;
        return other.guest == card.guest;
    });
    if (!card.why.isEmpty())
        cards << card;
    changed.removeDuplicates();
    for (const auto &why : std::as_const(changed)) {
        QList<Num> guests;
        QStringList names;
        for (const auto &each : std::as_const(cards))
            if (each.why == why) {
                guests << each.guest;
                names << each.called;
            }
        names.sort();
        const auto make = [guests] { DoorCardMake::makeAll(guests); };
        if (guests.isEmpty())
            NoticeBar::takeBack(why);
        else
            NoticeBar::say(why, names.join(", ") + ": " + why,
                           {{"door_card", {UserManager::whileLoggedIn(), make}}, {"okLabel"}});
    }
}

// Not every cancelled card says whose it was.
void lookAgain()
{
    const Unheard quiet;
    for (const auto &card : outdatedCards())
        sumDoorcardByaccnt(card.guest, card.rmno, {UserManager::whileLoggedIn(), [guest = card.guest](Num cards) {
                                                       if (cards.orZero() < 1)
                                                           OutdatedCards::forget({guest});
                                                   }});
}

// Not the window, which may be closed while the encoder works.
void followDesk()
{
    static QPointer<CardDesk> followed;
    auto *desk = CardDesk::desk();
    if (followed == desk)
        return;
    followed = desk;
    QObject::connect(desk, &CardDesk::wrote, desk,
                     [](const DoorcardMakeDto &card) { OutdatedCards::forget({card.id}); });
    QObject::connect(desk, &CardDesk::counted, desk, lookAgain);
    QObject::connect(desk, &CardDesk::recounted, desk, lookAgain);
    QObject::connect(desk, &CardDesk::cancelledFor, desk, lookAgain);
}

// It may have been written again since.
void askEnd(const OutdatedCard &card, const QDateTime &dep)
{
    DoorcardBusiness out;
    out.hotelGroupId = UserManager::getHotelGroupId().toString();
    out.hotelId = UserManager::getHotelId().toString();
    out.accnt = card.guest.toString();
    const auto take = [=](const std::optional<DoorcardBusiness> &known) {
        const bool lasts = known && known->end.isValid() && known->end >= dep;
        tell({card.guest, card.called, card.rmno, lasts ? QString() : Language::text("door_card_ends_early")});
    };
    auto *login = UserManager::whileLoggedIn();
    const Unheard quiet;
    getDoorcardBusinessByEntity(out, {login, take}, {login, [take](const Fault &) { take({}); }});
}

} // namespace

void OutdatedCards::look(const FMasterDto &before, const FMasterDto &now)
{
    followDesk();
    auto former = before;
    for (const auto &guest : QList{now} + now.masterLiveList) {
        const auto &base = guest.masterBase;
        const auto *was = StayDesk::guestOf(former, base.id);
        if (!was || was->masterBase.rmno.isEmpty() || base.rmno.isEmpty())
            continue;
        const auto &told = outdatedCards();
        const auto card = std::ranges::find(told, base.id, &OutdatedCard::guest);
        const bool isTold = card != told.end(), hasMoved = base.rmno != was->masterBase.rmno;
        const auto longer = was->masterBase.dep.secsTo(base.dep);
        if (!hasMoved && (longer == 0 || (longer < 0 && !isTold)))
            continue;
        const auto opens = isTold ? card->rmno : was->masterBase.rmno;
        const auto take = [=, called = guest.called(), id = base.id, rmno = base.rmno, dep = base.dep](Num cards) {
            OutdatedCard card{id, called, opens};
            if (cards.orZero() > 0 && opens == rmno)
                return askEnd(card, dep);
            if (cards.orZero() > 0)
                card.why = LanguageUtil::getMessage(Language::text("door_card_opens_old"), opens, rmno);
            tell(card);
        };
        const Unheard quiet;
        sumDoorcardByaccnt(base.id, opens, {UserManager::whileLoggedIn(), take});
    }
}

void OutdatedCards::forget(const QList<Num> &guests)
{
    for (const auto guest : guests)
        tell({guest});
}
