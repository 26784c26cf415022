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
    QString guestName{}, rmno{}; // the room that the card opens
    QString reason{};            // also the key of the notice
};

// Returns the cards whose notices are still displayed.
QList<OutdatedCard> &outdatedCards()
{
    static QList<OutdatedCard> cards;
    cards.removeIf([](const OutdatedCard &card) { return !NoticeBar::hasNotice(card.reason); });
    return cards;
}

// Replaces the previous notice about the guest's card. Without a reason, only removes it.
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
    for (const auto &reason : std::as_const(changed)) {
        QList<Num> guests;
        QStringList names;
        for (const auto &outdated : std::as_const(cards))
            if (outdated.reason == reason) {
                guests << outdated.guestId;
                names << outdated.guestName;
            }
        names.sort();
        const auto make = [guests] { DoorCardMake::openForStays(guests); };
        if (guests.isEmpty())
            NoticeBar::removeNotice(reason);
        else
            NoticeBar::showNotice(reason, names.join(", ") + ": " + reason,
                                  {{"door_card", {UserManager::sessionContext(), make}}, {"okLabel"}});
    }
}

// Removes the notices about guests who have no cards any more. All guests are checked, because a cancelled card doesn't
// always contain its guest.
void recheckCards()
{
    const IgnoreFailures quiet;
    for (const auto &card : outdatedCards())
        sumDoorcardByaccnt(card.guestId, card.rmno, {UserManager::sessionContext(), [guest = card.guestId](Num cards) {
                                                         if (cards.orZero() < 1)
                                                             OutdatedCards::dismissNotices({guest});
                                                     }});
}

// The window may be closed while the encoder is working.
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

// Shows a notice if the guest's card expires before the departure `dep`, and otherwise removes it. Asks the server,
// because the card may have been written again meanwhile.
void checkCardExpiry(const OutdatedCard &card, const QDateTime &dep)
{
    DoorcardBusiness query;
    query.hotelGroupId = UserManager::getHotelGroupId().toString();
    query.hotelId = UserManager::getHotelId().toString();
    query.accnt = card.guestId.toString();
    const auto updateReason = [=](const std::optional<DoorcardBusiness> &known) {
        const bool lasts = known && known->end.isValid() && known->end >= dep;
        updateNotice(
            {card.guestId, card.guestName, card.rmno, lasts ? QString() : Language::text("door_card_ends_early")});
    };
    auto *login = UserManager::sessionContext();
    const IgnoreFailures quiet;
    getDoorcardBusinessByEntity(query, {login, updateReason},
                                {login, [updateReason](const Fault &) { updateReason({}); }});
}

} // namespace

void OutdatedCards::checkAfterChange(const FMasterDto &before, const FMasterDto &current)
{
    watchCardManager();
    auto former = before;
    for (const auto &guest : QList{current} + current.masterLiveList) {
        const auto &base = guest.masterBase;
        const auto *was = StayDesk::findGuest(former, base.id);
        if (!was || was->masterBase.rmno.isEmpty() || base.rmno.isEmpty())
            continue;
        const auto &reported = outdatedCards();
        const auto card = std::ranges::find(reported, base.id, &OutdatedCard::guestId);
        const bool isReported = card != reported.end(), hasMoved = base.rmno != was->masterBase.rmno;
        const auto longer = was->masterBase.dep.secsTo(base.dep);
        if (!hasMoved && (longer == 0 || (longer < 0 && !isReported)))
            continue;
        const auto opens = isReported ? card->rmno : was->masterBase.rmno;
        const auto updateReason = [=, called = guest.displayName(), id = base.id, rmno = base.rmno,
                                   dep = base.dep](Num cards) {
            OutdatedCard card{id, called, opens};
            if (cards.orZero() > 0 && opens == rmno)
                return checkCardExpiry(card, dep);
            if (cards.orZero() > 0)
                card.reason = LanguageUtil::getMessage(Language::text("door_card_opens_old"), opens, rmno);
            updateNotice(card);
        };
        const IgnoreFailures quiet;
        sumDoorcardByaccnt(base.id, opens, {UserManager::sessionContext(), updateReason});
    }
}

void OutdatedCards::dismissNotices(const QList<Num> &guests)
{
    for (const auto guest : guests)
        updateNotice({guest});
}
