#include "hotel/doorcard/door_card_manager.h"

#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "local/store/sealed_store.h"

using namespace DoorcardFacadeService;

// The functions of DoorCardManager that read and cancel door cards. Those that make cards are in door_card_manager.cpp.
// They are called after loadSettingsAndFindEncoder() has found the encoder. From then on, `directConnectionAddress` is
// set if, and only if, `cardSettings.usesEncoderWithoutGateway` is true.

namespace {

DoorcardBusiness doorCardSearchCriteria()
{
    DoorcardBusiness card;
    card.hotelGroupId = UserManager::getHotelGroupId().toString();
    card.hotelId = UserManager::getHotelId().toString();
    return card;
}
DoorcardBusiness doorCardSearchCriteria(const EncoderReply &reply)
{
    auto card = doorCardSearchCriteria();
    card.physicalCardNo = reply.physicalNo;
    card.accnt = reply.stay;
    card.uniqueFlag = reply.uniqueFlag;
    return card;
}
DoorcardBusiness doorCardSearchCriteriaByNumber(const QString &cardNo)
{
    auto card = doorCardSearchCriteria();
    card.cardNo = cardNo;
    return card;
}

// Return whom the card belongs to; some records only tell the room. Return nothing if the card isn't, or is no longer,
// a guest's card.
std::optional<DoorCardOwner> ownerOfCard(const std::optional<DoorcardBusiness> &card, const EncoderReply &reply)
{
    if (!card || card->isCancelled())
        return {};
    return DoorCardOwner{.rmno = card->rmno,
                         .name = card->guestName,
                         .stayId = card->accnt,
                         .cardNo = card->cardNo,
                         .begin = reply.begin.isValid() ? reply.begin : card->begin,
                         .end = reply.end.isValid() ? reply.end : card->end};
}
std::optional<DoorCardOwner> ownerInRoomOfLock(const std::optional<DoorcardMap> &lock, const EncoderReply &reply)
{
    if (!lock)
        return {};
    return DoorCardOwner{.rmno = lock->rmno, .begin = reply.begin, .end = reply.end};
}
std::optional<DoorCardOwner> ownerInLogEntry(const std::optional<DoorcardLog> &log)
{
    if (!log || !log->isGuestCard())
        return {};
    return DoorCardOwner{
        .rmno = log->rmno, .name = log->guestName, .cardNo = log->cardNo, .begin = log->arr, .end = log->dep};
}

} // namespace

// The place where rooms with a lost card are stored. They are remembered after a logout, because the next card for such
// a room must not be a copy. Otherwise, the lost card would still open the door.
QString DoorCardManager::lostCardStorePath() { return hotelStorePath("lost cards"); }

// Returns the record that tells the server which card was cancelled. It doesn't name the guest, so the server finds the
// guest by the room.
DoorcardMakeDto DoorCardManager::createCancelledCardRecord(const DoorCardOwner &owner, const QString &remark)
{
    DoorcardMakeDto card;
    card.rmno = owner.rmno;
    card.arr = owner.begin.isValid() ? owner.begin : owner.end; // some encoders don't report the begin
    card.dep = owner.end;
    card.id = card.rsvId = card.linkId = 0; // the guest is unknown
    card.name = "no name";
    card.cardno = owner.cardNo;
    card.remark = remark;
    return card;
}

// Asks the user whether to send the cancellation to the server again. The encoder has already cancelled the card, but
// the request to the server has failed.
void DoorCardManager::promptToRetryRecordingCancellation(const std::function<void()> &again)
{
    const Prompt question{.text = Language::text("logout_card_failed_error"),
                          .title = Language::text("logout_card_failed"),
                          .yesLabel = Language::text("anew_record"),
                          .cancelLabel = Language::text("cancelLabel")};
    showMessageOrQuestion(question, [again](Answer answer) {
        if (answer == Yes)
            again();
    });
}

void DoorCardManager::recordCancellation(const DoorcardMakeDto &card, const Continuation &recorded)
{
    const auto reportCancelled = [=, this] {
        const bool isGuestUnknown = card.id == 0;
        if (isGuestUnknown)
            Q_EMIT roomCardCancelled(card.rmno);
        recorded();
    };
    constexpr bool ofStay = true; // also sent for reservations
    doorcardCancel(card, ofStay, {this, reportCancelled},
                   {this, [=, this](const Fault &) {
                        promptToRetryRecordingCancellation([=, this] { recordCancellation(card, recorded); });
                    }});
}

// Which record leads to the owner depends on the data that the encoder has read from the card.
void DoorCardManager::fetchCardOwner(const EncoderReply &reply, const std::function<void(const DoorCardOwner &)> &found,
                                     const std::function<void()> &unknown)
{
    const auto reportOwner = [=](const std::optional<DoorCardOwner> &owner) {
        if (owner)
            found(*owner);
        else
            unknown();
    };
    const Callback<Fault> failed{this, [unknown](const Fault &) { unknown(); }};
    if (reply.identifiesCard()) {
        const auto reportCard = [=](const std::optional<DoorcardBusiness> &card) {
            reportOwner(ownerOfCard(card, reply));
        };
        getDoorcardBusinessByEntity(doorCardSearchCriteria(reply), {this, reportCard}, failed);
    } else if (!reply.lockNo.isEmpty()) {
        const auto reportRoomOfLock = [=](const std::optional<DoorcardMap> &lock) {
            reportOwner(ownerInRoomOfLock(lock, reply));
        };
        readDoorcardMapbyLockNo(reply.lockNo, {this, reportRoomOfLock}, failed);
    } else if (reply.cardNo.isEmpty()) {
        unknown();
    } else if (encoder.directConnectionAddress) {
        const auto reportFirstCard = [=](const QList<DoorcardBusiness> &cards) {
            reportOwner(cards.isEmpty() ? std::nullopt : ownerOfCard(cards[0], reply));
        };
        getDoorcardBusinessByCardNo(doorCardSearchCriteriaByNumber(reply.cardNo), {this, reportFirstCard}, failed);
    } else {
        const auto reportLogEntry = [=](const std::optional<DoorcardLog> &log) { reportOwner(ownerInLogEntry(log)); };
        fingLastDoorCardLogByCardno(reply.cardNo, {this, reportLogEntry}, failed);
    }
}

void DoorCardManager::readCard(const Callback<DoorCardOwner> &found)
{
    const auto operationToken = beginOperation(); // other operations are refused until its last copy is destroyed
    if (!operationToken)
        return;
    const auto readCommand = createEncoderCommand(DoorCardOperation::Read);
    encoder.sendCommand(readCommand, encoder.link(), [=, this](const EncoderReply &reply) {
        if (!found) // the window that has called this function was closed
            return;
        if (!reply.isDone)
            return showErrorOfReply(reply, "read_doorcard_failed");
        const bool isOnlyLockKnown = !reply.lockNo.isEmpty() && !reply.identifiesCard();
        const auto reportUnknown = [found, isOnlyLockKnown] {
            if (!found) // the window was closed meanwhile
                return;
            // "No room was found for this card." or "There is no record of this card ..."
            showMessageByKey(isOnlyLockKnown ? "no_room_no" : "door_card_not_out", "read_doorcard_failed");
        };
        // Neither callback contains the token, so releaseAfter() holds it until one of them has run.
        fetchCardOwner(reply, releaseAfter(operationToken, found), releaseAfter(operationToken, reportUnknown));
    });
}

void DoorCardManager::cancelCard(const std::optional<DoorcardMakeDto> &selected)
{
    if (cardSettings.subtractsCancelledCardFromGuest && !selected)
        return showMessageByKey("door_card_select");
    const auto operationToken = beginOperation();
    if (!operationToken)
        return;
    if (encoder.directConnectionAddress)
        return cancelCardWithDirectEncoder(operationToken);
    const auto cancelCommand = createEncoderCommand(DoorCardOperation::Cancel);
    encoder.sendCommand(cancelCommand, encoder.link(), [=, this](const EncoderReply &reply) {
        if (!reply.isDone)
            showErrorOfReply(reply, "logout_card_failed");
        else if (cardSettings.subtractsCancelledCardFromGuest)
            subtractCancelledCard(*selected); // doesn't get the token, so the next operation can begin at once
        else
            findAndRecordCancelledCard(reply, operationToken);
    });
}

void DoorCardManager::showCancelledCardUnknown()
{
    showMessageByKey("door_card_cancelled_unknown", "logout_card_success");
}

void DoorCardManager::subtractCancelledCard(const DoorcardMakeDto &guest)
{
    const bool hasCards = guest.num.orZero() > 0;
    if (!hasCards)
        return showCancelledCardUnknown();
    recordCancellation(guest, [=, this] {
        Q_EMIT guestCardCountChangedBy(guest, -1);
        showMessageByKey("door_card_uncounted", "logout_card_success");
    });
}

void DoorCardManager::findAndRecordCancelledCard(const EncoderReply &reply, const OperationToken &operationToken)
{
    const auto recordCard = [=, this](const DoorCardOwner &owner) {
        const auto showCancelledCard = [=] {
            showMessage(validityText(owner.rmno, owner.begin, owner.end), "logout_card_success");
        };
        recordCancellation(createCancelledCardRecord(owner, reply.remark),
                           releaseAfter(operationToken, showCancelledCard));
    };
    fetchCardOwner(reply, recordCard, releaseAfter(operationToken, showCancelledCardUnknown));
}

// An encoder without a gateway needs the room and the lock of the card that it should cancel, so the card is read
// first.
void DoorCardManager::cancelCardWithDirectEncoder(const OperationToken &operationToken)
{
    const auto cancelCardOfLock = [=, this](const std::optional<DoorcardMap> &lock) {
        sendCancellationToDirectEncoder(lock, operationToken);
    };
    const auto readCommand = createEncoderCommand(DoorCardOperation::Read);
    encoder.sendCommand(readCommand, encoder.link(), [=, this](const EncoderReply &reply) {
        if (!reply.hasReply)
            showErrorOfReply(reply, "logout_card_failed");
        else if (reply.isDone)
            fetchLockOfCard(reply, cancelCardOfLock);
        else // the card can't be read, but may still be cancelled
            cancelCardOfLock(std::nullopt);
    });
}

// Calls `found` without a lock if it is unknown.
void DoorCardManager::fetchLockOfCard(const EncoderReply &reply,
                                      const std::function<void(const std::optional<DoorcardMap> &)> &found)
{
    const Callback<std::optional<DoorcardMap>> lockFetched{this, found};
    const Callback<Fault> failed{this, [found](const Fault &) { found(std::nullopt); }};
    if (!reply.lockNo.isEmpty())
        return readDoorcardMapbyLockNo(reply.lockNo, lockFetched, failed);
    // The card was stored with this number when it was made.
    const auto number = reply.physicalNo.isEmpty() ? reply.cardNo : reply.physicalNo;
    if (number.isEmpty())
        return found(std::nullopt);
    const auto fetchLockOfRoom = [=](const QList<DoorcardBusiness> &cards) {
        if (cards.isEmpty() || cards[0].rmno.isEmpty())
            found(std::nullopt);
        else
            singalDoorcardRead(cards[0].rmno, lockFetched, failed); // returns the lock of the room
    };
    getDoorcardBusinessByCardNo(doorCardSearchCriteriaByNumber(number), {this, fetchLockOfRoom}, failed);
}

void DoorCardManager::sendCancellationToDirectEncoder(const std::optional<DoorcardMap> &lock,
                                                      const OperationToken &operationToken)
{
    DoorCardData card;
    if (lock) {
        card.rmno = lock->rmno;
        card.lockNo = lock->lockNo;
    }
    const auto cancelCommand = createEncoderCommand(DoorCardOperation::Cancel, card);
    encoder.sendCommand(cancelCommand, encoder.link(), [=, this](const EncoderReply &reply) {
        if (reply.isDone)
            recordCardCancelledByDirectEncoder(reply, card.rmno, operationToken);
        else
            showErrorOfReply(reply, "logout_card_failed");
    });
}

void DoorCardManager::recordCardCancelledByDirectEncoder(const EncoderReply &reply, const QString &room,
                                                         const OperationToken &operationToken)
{
    const DoorCardOwner owner{.rmno = room, .begin = reply.begin, .end = reply.end};
    if (reply.identifiesCard())
        cancelCardOnServerAndShowResult(doorCardSearchCriteria(reply), owner, operationToken);
    else if (!reply.lockNo.isEmpty())
        cancelCardOfLockOnServer(reply.lockNo, owner, operationToken);
    else if (!reply.cardNo.isEmpty())
        cancelCardWithNumberOnServer(reply.cardNo, operationToken);
    else
        showCancelledCardUnknown();
}

void DoorCardManager::cancelCardWithNumberOnServer(const QString &cardNo, const OperationToken &operationToken)
{
    const auto cancelFirstCard = [=, this](const QList<DoorcardBusiness> &cards) {
        if (cards.isEmpty())
            return showCancelledCardUnknown();
        auto card = doorCardSearchCriteria();
        card.accnt = cards[0].accnt;
        card.physicalCardNo = cards[0].physicalCardNo;
        card.uniqueFlag = cards[0].uniqueFlag;
        cancelCardOnServerAndShowResult(card, {.begin = cards[0].begin, .end = cards[0].end}, operationToken);
    };
    getDoorcardBusinessByCardNo(doorCardSearchCriteriaByNumber(cardNo), {this, cancelFirstCard});
}

void DoorCardManager::cancelCardOfLockOnServer(const QString &lockNo, const DoorCardOwner &owner,
                                               const OperationToken &operationToken)
{
    const auto cancelCardOfRoom = [=, this](const QList<DoorcardReadMasterDto> &guests) {
        chooseGuestAndCancelCardOnServer(guests, owner, operationToken);
    };
    const auto fetchGuestsOfRoom = [=, this](const std::optional<DoorcardMap> &lock) {
        if (lock)
            getCardReadMasterByRmno(lock->rmno, {this, cancelCardOfRoom});
        else
            showCancelledCardUnknown();
    };
    readDoorcardMapbyLockNo(lockNo, {this, fetchGuestsOfRoom});
}

void DoorCardManager::chooseGuestAndCancelCardOnServer(const QList<DoorcardReadMasterDto> &guests,
                                                       const DoorCardOwner &owner, const OperationToken &operationToken)
{
    const auto cancelCardOfGuest = [=, this](const DoorcardReadMasterDto &guest) {
        auto card = doorCardSearchCriteria();
        card.accnt = guest.id;
        cancelCardOnServerAndShowResult(card, owner, operationToken);
    };
    if (guests.isEmpty())
        showCancelledCardUnknown();
    else if (guests.size() == 1)
        cancelCardOfGuest(guests[0]);
    else
        askForCardOwner(guests, cancelCardOfGuest);
}

void DoorCardManager::cancelCardOnServerAndShowResult(const DoorcardBusiness &searchCriteria,
                                                      const DoorCardOwner &owner, const OperationToken &operationToken,
                                                      const Continuation &cancelled)
{
    const bool wasCardOnEncoder = owner.end.isValid(); // `owner` is empty if the guest has lost the card
    const auto showResult = [=, this](const std::optional<DoorcardMakeDto> &guestOfCard) {
        if (!guestOfCard && wasCardOnEncoder)
            return showCancelledCardUnknown();
        if (!guestOfCard)
            return showMessageByKey("door_card_none_out");
        Q_EMIT guestCardCountChangedTo(guestOfCard->id, guestOfCard->num);
        if (cancelled)
            cancelled();
        if (!wasCardOnEncoder)
            return showMessageByKey("door_card_uncounted", "logout_card_success");
        const auto room = owner.rmno.isEmpty() ? guestOfCard->rmno : owner.rmno;
        showMessage(validityText(room, owner.begin, owner.end), "logout_card_success");
    };
    const auto promptToRetry = [=, this](const Fault &) {
        promptToRetryRecordingCancellation(
            [=, this] { cancelCardOnServerAndShowResult(searchCriteria, owner, operationToken, cancelled); });
    };
    cancelCardByGuest(searchCriteria, {this, showResult}, {this, promptToRetry});
}

void DoorCardManager::cancelLostCard(const std::optional<DoorcardMakeDto> &selected)
{
    if (!selected)
        return showMessageByKey("door_card_select");
    // If the encoder is connected directly, `num` isn't checked: the server can also find cards that `num` doesn't
    // include, for example for the guest's previous room.
    if (!cardSettings.usesEncoderWithoutGateway && selected->num.orZero() <= 0)
        return showMessageByKey("door_card_none_out");
    const auto operationToken = beginOperation();
    if (!operationToken)
        return;
    if (cardSettings.usesEncoderWithoutGateway) {
        auto cardOfGuest = doorCardSearchCriteria();
        cardOfGuest.accnt = selected->id.toString();
        const DoorCardOwner notOnEncoder;
        return cancelCardOnServerAndShowResult(cardOfGuest, notOnEncoder, operationToken,
                                               [=, this] { saveLostCardLocally(*selected); });
    }
    auto card = createCancelledCardRecord({.rmno = selected->rmno, .begin = selected->arr, .end = selected->dep});
    card.id = selected->id;
    card.name = selected->name;
    recordCancellation(card, releaseAfter(operationToken, [=, this] {
                           Q_EMIT guestCardCountChangedBy(*selected, -1);
                           saveLostCardLocally(*selected);
                           showMessageByKey("door_card_uncounted", "logout_card_success");
                       }));
}

void DoorCardManager::saveLostCardLocally(const DoorcardMakeDto &card)
{
    const bool unusedValue = true; // only the key, the room, is used
    SealedStore::save(lostCardStorePath(), card.rmno, unusedValue);
    Q_EMIT cardLost(card);
}

QStringList DoorCardManager::roomsWithLostCard() const
{
    return SealedStore::keys(lostCardStorePath()); // the rooms
}
