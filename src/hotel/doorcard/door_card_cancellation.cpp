#include "hotel/doorcard/door_card_manager.h"

#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "local/store/sealed_store.h"

using namespace DoorcardFacadeService;

// The functions of DoorCardManager that read and cancel door cards. Those that make cards are in door_card_manager.cpp.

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

} // namespace

// The place where rooms with a lost card are stored. They are remembered after a logout, because the next card for such
// a room must not be a copy. Otherwise, the lost card would still open the door.
QString DoorCardManager::lostCardStorePath() { return hotelStorePath("lost cards"); }

// Returns the record that tells the server which card was cancelled. It only contains the room, so the server has to
// find the guest itself.
DoorcardMakeDto DoorCardManager::createCancelledCardRecord(const DoorCardOwner &owner, const QString &remark)
{
    DoorcardMakeDto card;
    card.rmno = owner.rmno;
    card.arr = owner.begin.isValid() ? owner.begin : owner.end; // some encoders don't report the begin
    card.dep = owner.end;
    card.id = card.rsvId = card.linkId = 0;
    card.name = "no name";
    card.cardno = owner.cardNo;
    card.remark = remark;
    return card;
}

// Asks the user whether to send the cancellation to the server again. The encoder has already cancelled the card, but
// the request to the server has failed.
void DoorCardManager::promptToRetryRecordingCancellation(const std::function<void()> &again)
{
    showMessageOrQuestion({Language::text("logout_card_failed_error"),
                           Language::text("logout_card_failed"),
                           Language::text("anew_record"),
                           {},
                           Language::text("cancelLabel")},
                          [again](Answer answer) {
                              if (answer == Yes)
                                  again();
                          });
}

void DoorCardManager::recordCancellation(const DoorcardMakeDto &card, const Continuation &recorded)
{
    const auto reportCancelled = [=, this] {
        if (card.id == 0)
            Q_EMIT roomCardCancelled(card.rmno);
        recorded();
    };
    doorcardCancel(card, true, {this, reportCancelled},
                   {this, [=, this](const Fault &) {
                        promptToRetryRecordingCancellation([=, this] { recordCancellation(card, recorded); });
                    }});
}

void DoorCardManager::fetchCardOwner(const EncoderReply &reply, const std::function<void(const DoorCardOwner &)> &found,
                                     const std::function<void()> &unknown)
{
    const Callback<Fault> failed{this, [unknown](const Fault &) { unknown(); }};
    const auto reportHolder = [=](const std::optional<DoorcardBusiness> &card) {
        if (card && card->cardSta != u"X")
            found({card->rmno, card->guestName, card->accnt, card->cardNo,
                   reply.begin.isValid() ? reply.begin : card->begin, reply.end.isValid() ? reply.end : card->end});
        else
            unknown();
    };
    if (reply.identifiesCard())
        getDoorcardBusinessByEntity(doorCardSearchCriteria(reply), {this, reportHolder}, failed);
    else if (!reply.lockNo.isEmpty())
        readDoorcardMapbyLockNo(reply.lockNo,
                                {this,
                                 [=](const std::optional<DoorcardMap> &lock) {
                                     if (lock)
                                         found({.rmno = lock->rmno, .begin = reply.begin, .end = reply.end});
                                     else
                                         unknown();
                                 }},
                                failed);
    else if (reply.cardNo.isEmpty())
        unknown();
    else if (encoder.directConnectionAddress)
        getDoorcardBusinessByCardNo(doorCardSearchCriteriaByNumber(reply.cardNo),
                                    {this,
                                     [=](const QList<DoorcardBusiness> &cards) {
                                         reportHolder(cards.isEmpty() ? std::nullopt : std::optional(cards[0]));
                                     }},
                                    failed);
    else
        fingLastDoorCardLogByCardno(reply.cardNo, {},
                                    {this,
                                     [=](const std::optional<DoorcardLog> &log) {
                                         if (log && log->isGuestCard())
                                             found({log->rmno, log->guestName, {}, log->cardNo, log->arr, log->dep});
                                         else
                                             unknown();
                                     }},
                                    failed);
}

void DoorCardManager::readCard(const Callback<DoorCardOwner> &found)
{
    const auto token = beginOperation();
    if (!token)
        return;
    encoder.sendCommand(createEncoderCommand("20"), encoder.link(), [=, this](const EncoderReply &reply) {
        if (!found) // the window that has called this function was closed
            return;
        if (!reply.isDone)
            return reply.errorText.isEmpty() ? void() : showMessage(reply.errorText, "read_doorcard_failed");
        fetchCardOwner(
            reply,
            [=](const DoorCardOwner &owner) {
                Q_UNUSED(token)
                found(owner);
            },
            [token, found, isKnown = reply.lockNo.isEmpty() || reply.identifiesCard()] {
                if (found)
                    showMessage(isKnown ? "door_card_not_out" : "no_room_no", "read_doorcard_failed");
            });
    });
}

void DoorCardManager::cancelCard(const std::optional<DoorcardMakeDto> &selected)
{
    if (cardSettings.subtractsCancelledCardFromGuest && !selected)
        return showMessage("door_card_select");
    const auto token = beginOperation();
    if (!token)
        return;
    if (encoder.directConnectionAddress)
        return cancelCardWithDirectEncoder(token);
    encoder.sendCommand(createEncoderCommand("30"), encoder.link(), [=, this](const EncoderReply &reply) {
        if (!reply.isDone)
            return reply.errorText.isEmpty() ? void() : showMessage(reply.errorText, "logout_card_failed");
        if (cardSettings.subtractsCancelledCardFromGuest && selected->num.orZero() <= 0)
            return showMessage("door_card_cancelled_unknown", "logout_card_success");
        if (cardSettings.subtractsCancelledCardFromGuest)
            return recordCancellation(*selected, [=, this] {
                Q_EMIT guestCardCountChangedBy(*selected, -1);
                showMessage("door_card_uncounted", "logout_card_success");
            });
        fetchCardOwner(
            reply,
            [=, this](const DoorCardOwner &owner) {
                recordCancellation(createCancelledCardRecord(owner, reply.remark), [=] {
                    Q_UNUSED(token)
                    showMessage(validityText(owner.rmno, owner.begin, owner.end), "logout_card_success");
                });
            },
            [token] { showMessage("door_card_cancelled_unknown", "logout_card_success"); });
    });
}

// An encoder without a gateway needs the room and the lock of the card that it should cancel, so the card is read
// first.
void DoorCardManager::cancelCardWithDirectEncoder(const OperationLock &token)
{
    const auto sendCancellation = [=, this](const std::optional<DoorcardMap> &lock) {
        DoorCardData card;
        if (lock) {
            card.rmno = lock->rmno;
            card.lockNo = lock->lockNo;
        }
        encoder.sendCommand(createEncoderCommand("30", card), encoder.link(), [=, this](const EncoderReply &reply) {
            if (reply.isDone)
                recordCardCancelledByDirectEncoder(reply, card.rmno, token);
            else if (!reply.errorText.isEmpty())
                showMessage(reply.errorText, "logout_card_failed");
        });
    };
    const Callback<std::optional<DoorcardMap>> found{this, sendCancellation};
    const Callback<Fault> unknown{this, [sendCancellation](const Fault &) { sendCancellation({}); }};
    encoder.sendCommand(createEncoderCommand("20"), encoder.link(), [=, this](const EncoderReply &reply) {
        if (!reply.hasReply)
            return reply.errorText.isEmpty() ? void() : showMessage(reply.errorText, "logout_card_failed");
        if (!reply.isDone)
            return sendCancellation({});
        if (!reply.lockNo.isEmpty())
            return readDoorcardMapbyLockNo(reply.lockNo, found, unknown);
        // The card was stored with this number when it was made.
        const auto number = reply.physicalNo.isEmpty() ? reply.cardNo : reply.physicalNo;
        if (number.isEmpty())
            return sendCancellation({});
        getDoorcardBusinessByCardNo(doorCardSearchCriteriaByNumber(number),
                                    {this,
                                     [=](const QList<DoorcardBusiness> &cards) {
                                         if (cards.isEmpty() || cards[0].rmno.isEmpty())
                                             sendCancellation({});
                                         else
                                             singalDoorcardRead(cards[0].rmno, found, unknown);
                                     }},
                                    unknown);
    });
}

void DoorCardManager::recordCardCancelledByDirectEncoder(const EncoderReply &reply, const QString &room,
                                                         const OperationLock &token)
{
    const DoorCardOwner owner{.rmno = room, .begin = reply.begin, .end = reply.end};
    const auto unknown = [token] { showMessage("door_card_cancelled_unknown", "logout_card_success"); };
    if (reply.identifiesCard())
        return recordCancellation(doorCardSearchCriteria(reply), owner, token);
    if (reply.lockNo.isEmpty() && reply.cardNo.isEmpty())
        return unknown();
    if (reply.lockNo.isEmpty())
        return getDoorcardBusinessByCardNo(doorCardSearchCriteriaByNumber(reply.cardNo),
                                           {this, [=, this](const QList<DoorcardBusiness> &cards) {
                                                if (cards.isEmpty())
                                                    return unknown();
                                                auto card = doorCardSearchCriteria();
                                                card.accnt = cards[0].accnt;
                                                card.physicalCardNo = cards[0].physicalCardNo;
                                                card.uniqueFlag = cards[0].uniqueFlag;
                                                recordCancellation(card, {.begin = cards[0].begin, .end = cards[0].end},
                                                                   token);
                                            }});
    const auto cancelForGuest = [=, this](const DoorcardReadMasterDto &guest) {
        auto card = doorCardSearchCriteria();
        card.accnt = guest.id;
        recordCancellation(card, owner, token);
    };
    readDoorcardMapbyLockNo(reply.lockNo, {this, [=, this](const std::optional<DoorcardMap> &lock) {
                                               if (!lock)
                                                   return unknown();
                                               getCardReadMasterByRmno(
                                                   {}, lock->rmno,
                                                   {this, [=](const QList<DoorcardReadMasterDto> &guests) {
                                                        guests.isEmpty()     ? unknown()
                                                        : guests.size() == 1 ? cancelForGuest(guests[0])
                                                                             : askForCardOwner(guests, cancelForGuest);
                                                    }});
                                           }});
}

void DoorCardManager::recordCancellation(const DoorcardBusiness &card, const DoorCardOwner &owner,
                                         const OperationLock &token, const Continuation &recorded)
{
    cancelCardByGuest(
        card,
        {this,
         [=, this](const std::optional<DoorcardMakeDto> &row) {
             if (!row)
                 return owner.end.isValid() ? showMessage("door_card_cancelled_unknown", "logout_card_success")
                                            : showMessage("door_card_none_out");
             Q_EMIT guestCardCountChangedTo(row->id, row->num);
             if (recorded)
                 recorded();
             showMessage(owner.end.isValid()
                             ? validityText(owner.rmno.isEmpty() ? row->rmno : owner.rmno, owner.begin, owner.end)
                             : Language::text("door_card_uncounted"),
                         "logout_card_success");
         }},
        {this, [=, this](const Fault &) {
             promptToRetryRecordingCancellation([=, this] { recordCancellation(card, owner, token, recorded); });
         }});
}

void DoorCardManager::cancelLostCard(const std::optional<DoorcardMakeDto> &selected)
{
    if (!selected)
        return showMessage("door_card_select");
    // If the encoder is connected directly, `num` isn't checked: the server can also find cards that `num` doesn't
    // include, for example for the guest's previous room.
    if (!cardSettings.usesEncoderWithoutGateway && selected->num.orZero() <= 0)
        return showMessage("door_card_none_out");
    const auto token = beginOperation();
    if (!token)
        return;
    if (cardSettings.usesEncoderWithoutGateway) {
        auto card = doorCardSearchCriteria();
        card.accnt = selected->id.toString();
        return recordCancellation(card, {}, token, [=, this] { saveLostCardLocally(*selected); });
    }
    auto card = createCancelledCardRecord({selected->rmno, selected->name, {}, {}, selected->arr, selected->dep}, {});
    card.id = selected->id;
    card.name = selected->name;
    recordCancellation(card, [=, this] {
        Q_UNUSED(token)
        Q_EMIT guestCardCountChangedBy(*selected, -1);
        saveLostCardLocally(*selected);
        showMessage("door_card_uncounted", "logout_card_success");
    });
}

void DoorCardManager::saveLostCardLocally(const DoorcardMakeDto &card)
{
    SealedStore::save(lostCardStorePath(), card.rmno, true);
    Q_EMIT cardLost(card);
}

QStringList DoorCardManager::roomsWithLostCard() const
{
    return SealedStore::versionNumbersByKey(lostCardStorePath()).keys();
}
