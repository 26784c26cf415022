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
    Num guestId; // id of the guest's stay
    QString guestName{};
    QString rmno{};   // the room that the card opens
    QString reason{}; // the text of the notice, which also identifies it
};

// Returns the cards whose notices are still displayed.
QList<OutdatedCard> &cardsWithDisplayedNotices()
{
    static QList<OutdatedCard> cards;
    cards.removeIf([](const OutdatedCard &card) { return !NoticeBar::hasNotice(card.reason); });
    return cards;
}

// Shows a single notice for all guests whose cards are outdated for the same reason.
void updateNoticeForReason(const QString &reason, const QList<OutdatedCard> &cards)
{
    QList<Num> guestIds;
    QStringList names;
    for (const auto &card : cards)
        if (card.reason == reason) {
            guestIds << card.guestId;
            names << card.guestName;
        }
    if (guestIds.isEmpty())
        return NoticeBar::removeNotice(reason);
    names.sort();
    const auto openCardWindow = [guestIds] { DoorCardMake::openForStays(guestIds); };
    // The notice has a button that opens the window for making cards, and an OK button that only closes it.
    NoticeBar::showNotice(reason, names.join(", ") + ": " + reason,
                          {{"door_card", {UserManager::sessionContext(), openCardWindow}}, {"okLabel"}});
}

// Replaces the previous notice about the guest's card. Without a reason, only removes it.
void updateCardNotice(const OutdatedCard &card)
{
    auto &cards = cardsWithDisplayedNotices();
    QStringList changedReasons{card.reason}; // may be empty; updating the notice for an empty reason has no effect
    for (const auto &previousCard : std::as_const(cards))
        if (previousCard.guestId == card.guestId)
            changedReasons << previousCard.reason;
    cards.removeIf([&](const OutdatedCard &previousCard) { return previousCard.guestId == card.guestId; });
    if (!card.reason.isEmpty())
        cards << card;
    changedReasons.removeDuplicates();
    for (const auto &reason : std::as_const(changedReasons))
        updateNoticeForReason(reason, cards);
}

// Removes the notices about guests who have no cards any more. Asks the server about each guest with a notice, because
// a cancelled card doesn't always tell to which guest it belonged.
void dismissNoticesWithoutCards()
{
    const IgnoreFailuresScope backgroundCallScope;
    for (const auto &card : cardsWithDisplayedNotices()) {
        const auto dismissIfNoCardIsLeft = [guest = card.guestId](Num cardCount) {
            if (cardCount.orZero() < 1)
                OutdatedCards::dismissNoticesOfGuests({guest});
        };
        sumDoorcardByaccnt(card.guestId, card.rmno, {UserManager::sessionContext(), dismissIfNoCardIsLeft});
    }
}

// Updates the notices when a card is written or cancelled. The signals come from the manager, because the door card
// window may be closed while the encoder is working.
void connectNoticesToCardManager()
{
    static QPointer<DoorCardManager> watchedManager; // each login creates another manager
    auto *cardManager = DoorCardManager::instance();
    const bool isConnected = watchedManager == cardManager;
    if (isConnected)
        return;
    watchedManager = cardManager;
    QObject::connect(cardManager, &DoorCardManager::cardWritten, cardManager,
                     [](const DoorcardMakeDto &card) { OutdatedCards::dismissNoticesOfGuests({card.id}); });
    QObject::connect(cardManager, &DoorCardManager::guestCardCountChangedBy, cardManager, dismissNoticesWithoutCards);
    QObject::connect(cardManager, &DoorCardManager::guestCardCountChangedTo, cardManager, dismissNoticesWithoutCards);
    QObject::connect(cardManager, &DoorCardManager::roomCardCancelled, cardManager, dismissNoticesWithoutCards);
}

// Shows a notice if the guest's card expires before the departure `dep`, and otherwise removes it. Asks the server,
// because the card may have been written again meanwhile.
void updateEarlyCardExpiryNotice(const OutdatedCard &card, const QDateTime &dep)
{
    DoorcardBusiness query;
    query.hotelGroupId = UserManager::getHotelGroupId().toString();
    query.hotelId = UserManager::getHotelId().toString();
    query.accnt = card.guestId.toString();
    const auto updateNotice = [card, dep](const std::optional<DoorcardBusiness> &cardData) {
        const bool isValidUntilDeparture = cardData && cardData->end.isValid() && cardData->end >= dep;
        const auto reason = isValidUntilDeparture ? QString() : Language::text("door_card_ends_early");
        updateCardNotice({card.guestId, card.guestName, card.rmno, reason});
    };
    // If the server doesn't tell how long the card is valid, the notice is shown, too.
    const auto handleFailure = [updateNotice](const Fault &) { updateNotice(std::nullopt); };
    auto *session = UserManager::sessionContext();
    const IgnoreFailuresScope backgroundCallScope;
    getDoorcardBusinessByEntity(query, {session, updateNotice}, {session, handleFailure});
}

// Updates the notice about a guest after the stay was saved.
void updateNoticeOfGuest(const FMasterDto &previousGuest, const FMasterDto &guest)
{
    const auto &previousBase = previousGuest.masterBase, &base = guest.masterBase;
    // A notice compares the room that the card opens with the guest's current room, so both are needed.
    if (previousBase.rmno.isEmpty() || base.rmno.isEmpty())
        return;
    const auto &noticedCards = cardsWithDisplayedNotices();
    const auto noticedCard = std::ranges::find(noticedCards, base.id, &OutdatedCard::guestId);
    const bool hasNotice = noticedCard != noticedCards.end(), hasMoved = base.rmno != previousBase.rmno;
    const auto addedSeconds = previousBase.dep.secsTo(base.dep);
    const bool mayCardExpireTooEarly = addedSeconds > 0;
    const bool mayNoticeBeObsolete = addedSeconds < 0 && hasNotice;
    const bool isNoticeAffected = hasMoved || mayCardExpireTooEarly || mayNoticeBeObsolete;
    if (!isNoticeAffected)
        return;
    // The room that the card opens. If the guest has moved several times, only the notice still knows it.
    const auto cardRoom = hasNotice ? noticedCard->rmno : previousBase.rmno;
    const auto updateNotice = [cardRoom, guestName = guest.roomAndGuestName(), id = base.id, rmno = base.rmno,
                               dep = base.dep](Num cardCount) {
        OutdatedCard card{id, guestName, cardRoom};
        const bool hasCard = cardCount.orZero() > 0, opensCurrentRoom = cardRoom == rmno;
        if (hasCard && opensCurrentRoom)
            return updateEarlyCardExpiryNotice(card, dep);
        if (hasCard)
            card.reason = Language::text("door_card_opens_old", cardRoom, rmno);
        updateCardNotice(card); // if the guest has no card, there is no reason, and the notice disappears
    };
    const IgnoreFailuresScope backgroundCallScope;
    sumDoorcardByaccnt(base.id, cardRoom, {UserManager::sessionContext(), updateNotice});
}

} // namespace

void OutdatedCards::updateNoticesAfterStayChange(const FMasterDto &before, const FMasterDto &current)
{
    connectNoticesToCardManager();
    auto previousStay = before; // a copy, because findGuestInStay() doesn't accept a constant record
    for (const auto &guest : QList{current} + current.masterLiveList)
        if (const auto *previousGuest = StayDesk::findGuestInStay(previousStay, guest.masterBase.id))
            updateNoticeOfGuest(*previousGuest, guest);
}

void OutdatedCards::dismissNoticesOfGuests(const QList<Num> &guests)
{
    for (const auto guest : guests)
        updateCardNotice({guest}); // without a reason, so that the notice disappears
}
