#include "screens/rooms/doorcard/outdated_cards.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "remote/call_context.h"
#include "screens/rooms/doorcard/door_card_make.h"

using namespace DoorcardFacadeService;

namespace {

struct OutdatedCard
{
    Num guestId;
    QString guestName{}, rmno{}; // the room that it opens
    QString reason{};            // names the notice, too
};

// Those that nobody has answered yet.
QList<OutdatedCard> &outdatedCards()
{
    static QList<OutdatedCard> cards;
    cards.removeIf([](const OutdatedCard &card) { return !NoticeBar::hasNotice(card.reason); });
    return cards;
}

// In place of what was said of the guest's card; nothing without a reason.
void updateNotice(const OutdatedCard &card)
{
    auto &cards = outdatedCards();
    QStringList changed{card.reason};
    cards.removeIf([&](const OutdatedCard &other) {
        if (other.guestId == card.guestId)
            changed << other.reason;
        return other.guestId == card.guestId;
    });
    if (!card.reason.isEmpty())
        cards << card;
    changed.removeDuplicates();
    for (const auto &why : std::as_const(changed)) {
        QList<Num> guests;
        QStringList names;
        for (const auto &each : std::as_const(cards))
            if (each.reason == why) {
                guests << each.guestId;
                names << each.guestName;
            }
        names.sort();
        const auto make = [guests] { DoorCardMake::openForStays(guests); };
        if (guests.isEmpty())
            NoticeBar::removeNotice(why);
        else
            NoticeBar::showNotice(why, names.join(", ") + ": " + why,
                                  {{"door_card", {UserManager::sessionContext(), make}}, {"okLabel"}});
    }
}

// Not every cancelled card says whose it was.
void recheckCards()
{
    const IgnoreFailures quiet;
    for (const auto &card : outdatedCards())
        sumDoorcardByaccnt(card.guestId, card.rmno, {UserManager::sessionContext(), [guest = card.guestId](Num cards) {
                                                         if (cards.orZero() < 1)
                                                             OutdatedCards::dismissNotices({guest});
                                                     }});
}

// Not the window, which may be closed while the encoder works.
void watchCardManager()
{
    static QPointer<DoorCardManager> followed;
    auto *desk = DoorCardManager::instance();
    if (followed == desk)
        return;
    followed = desk;
    QObject::connect(desk, &DoorCardManager::cardWritten, desk,
                     [](const DoorcardMakeDto &card) { OutdatedCards::dismissNotices({card.id}); });
    QObject::connect(desk, &DoorCardManager::cardCountChangedBy, desk, recheckCards);
    QObject::connect(desk, &DoorCardManager::cardCountChangedTo, desk, recheckCards);
    QObject::connect(desk, &DoorCardManager::roomCardCancelled, desk, recheckCards);
}

// It may have been written again since.
void checkCardExpiry(const OutdatedCard &card, const QDateTime &dep)
{
    DoorcardBusiness out;
    out.hotelGroupId = UserManager::getHotelGroupId().toString();
    out.hotelId = UserManager::getHotelId().toString();
    out.accnt = card.guestId.toString();
    const auto take = [=](const std::optional<DoorcardBusiness> &known) {
        const bool lasts = known && known->end.isValid() && known->end >= dep;
        updateNotice(
            {card.guestId, card.guestName, card.rmno, lasts ? QString() : Language::text("door_card_ends_early")});
    };
    auto *login = UserManager::sessionContext();
    const IgnoreFailures quiet;
    getDoorcardBusinessByEntity(out, {login, take}, {login, [take](const Fault &) { take({}); }});
}

} // namespace

void OutdatedCards::checkAfterChange(const FMasterDto &before, const FMasterDto &now)
{
    watchCardManager();
    auto former = before;
    for (const auto &guest : QList{now} + now.masterLiveList) {
        const auto &base = guest.masterBase;
        const auto *was = StayDesk::findGuest(former, base.id);
        if (!was || was->masterBase.rmno.isEmpty() || base.rmno.isEmpty())
            continue;
        const auto &told = outdatedCards();
        const auto card = std::ranges::find(told, base.id, &OutdatedCard::guestId);
        const bool isTold = card != told.end(), hasMoved = base.rmno != was->masterBase.rmno;
        const auto longer = was->masterBase.dep.secsTo(base.dep);
        if (!hasMoved && (longer == 0 || (longer < 0 && !isTold)))
            continue;
        const auto opens = isTold ? card->rmno : was->masterBase.rmno;
        const auto take = [=, called = guest.displayName(), id = base.id, rmno = base.rmno, dep = base.dep](Num cards) {
            OutdatedCard card{id, called, opens};
            if (cards.orZero() > 0 && opens == rmno)
                return checkCardExpiry(card, dep);
            if (cards.orZero() > 0)
                card.reason = LanguageUtil::getMessage(Language::text("door_card_opens_old"), opens, rmno);
            updateNotice(card);
        };
        const IgnoreFailures quiet;
        sumDoorcardByaccnt(base.id, opens, {UserManager::sessionContext(), take});
    }
}

void OutdatedCards::dismissNotices(const QList<Num> &guests)
{
    for (const auto guest : guests)
        updateNotice({guest});
}
