#include "hotel/doorcard/card_desk.h"

#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "local/store/kept.h"

using namespace DoorcardFacadeService;

// Door cards that are read and cancelled. How one is made stands in card_desk.cpp.

namespace {

// A card in the register, looked for by what is known of it.
DoorcardBusiness registered()
{
    DoorcardBusiness card;
    card.hotelGroupId = UserManager::getHotelGroupId().toString();
    card.hotelId = UserManager::getHotelId().toString();
    return card;
}
DoorcardBusiness registered(const CardReply &reply)
{
    auto card = registered();
    card.physicalCardNo = reply.physicalNo;
    card.accnt = reply.stay;
    card.uniqueFlag = reply.mark;
    return card;
}
DoorcardBusiness registeredByNumber(const QString &cardNo)
{
    auto card = registered();
    card.cardNo = cardNo;
    return card;
}

} // namespace

// Rooms whose lost card was cancelled wait for a new one, also after another login.
QString CardDesk::lostRooms() { return keptHere("lost cards"); }

// A cancelled card belongs to a room; whose it was the server finds out.
DoorcardMakeDto CardDesk::cancelledCard(const CardOwner &owner, const QString &remark)
{
    DoorcardMakeDto card;
    card.rmno = owner.rmno;
    card.arr = owner.begin.isValid() ? owner.begin : owner.end; // some encoders know only the end
    card.dep = owner.end;
    card.id = card.rsvId = card.linkId = 0;
    card.name = "no name";
    card.cardno = owner.cardNo;
    card.remark = remark;
    return card;
}

// The encoder cancelled the card, and the books don't say so.
void CardDesk::askToRecordAgain(const std::function<void()> &again)
{
    ask({Language::text("logout_card_failed_error"),
         Language::text("logout_card_failed"),
         Language::text("anew_record"),
         {},
         Language::text("cancelLabel")},
        [again](Answer answer) {
            if (answer == Yes)
                again();
        });
}

void CardDesk::recordCancelled(const DoorcardMakeDto &card, const Next &recorded)
{
    const auto done = [=, this] {
        if (card.id == 0)
            Q_EMIT cancelledFor(card.rmno);
        recorded();
    };
    doorcardCancel(card, true, {this, done}, {this, [=, this](const Fault &) {
                                                  askToRecordAgain([=, this] { recordCancelled(card, recorded); });
                                              }});
}

void CardDesk::findOwner(const CardReply &reply, const std::function<void(const CardOwner &)> &found,
                         const std::function<void()> &unknown)
{
    const Reply<Fault> failed{this, [unknown](const Fault &) { unknown(); }};
    const auto take = [=](const std::optional<DoorcardBusiness> &card) {
        if (card && card->cardSta != u"X")
            found({card->rmno, card->guestName, card->accnt, card->cardNo,
                   reply.begin.isValid() ? reply.begin : card->begin, reply.end.isValid() ? reply.end : card->end});
        else
            unknown();
    };
    if (reply.namesCard())
        getDoorcardBusinessByEntity(registered(reply), {this, take}, failed);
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
    else if (encoder.place)
        getDoorcardBusinessByCardNo(registeredByNumber(reply.cardNo),
                                    {this,
                                     [=](const QList<DoorcardBusiness> &cards) {
                                         take(cards.isEmpty() ? std::nullopt : std::optional(cards[0]));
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

void CardDesk::read(const Reply<CardOwner> &found)
{
    const auto now = begin();
    if (!now)
        return;
    encoder.send(command("20"), encoder.link(), [=, this](const CardReply &reply) {
        if (!found) // nobody waits for it any more
            return;
        if (!reply.isDone)
            return reply.reason.isEmpty() ? void() : tell(reply.reason, "read_doorcard_failed");
        findOwner(
            reply,
            [=](const CardOwner &owner) {
                Q_UNUSED(now)
                found(owner);
            },
            [now, found, isKnown = reply.lockNo.isEmpty() || reply.namesCard()] {
                if (found)
                    tell(isKnown ? "door_card_not_out" : "no_room_no", "read_doorcard_failed");
            });
    });
}

void CardDesk::cancel(const std::optional<DoorcardMakeDto> &selected)
{
    if (rules.byRow && !selected)
        return tell("door_card_select");
    const auto now = begin();
    if (!now)
        return;
    if (encoder.place)
        return cancelDirectly(now);
    encoder.send(command("30"), encoder.link(), [=, this](const CardReply &reply) {
        if (!reply.isDone)
            return reply.reason.isEmpty() ? void() : tell(reply.reason, "logout_card_failed");
        if (rules.byRow && selected->num.orZero() <= 0)
            return tell("door_card_cancelled_unknown", "logout_card_success");
        if (rules.byRow)
            return recordCancelled(*selected, [=, this] {
                Q_EMIT counted(*selected, -1);
                tell("door_card_uncounted", "logout_card_success");
            });
        findOwner(
            reply,
            [=, this](const CardOwner &owner) {
                recordCancelled(cancelledCard(owner, reply.remark), [=] {
                    Q_UNUSED(now)
                    tell(period(owner.rmno, owner.begin, owner.end), "logout_card_success");
                });
            },
            [now] { tell("door_card_cancelled_unknown", "logout_card_success"); });
    });
}

// The encoder is told which card it is, as far as that can be read.
void CardDesk::cancelDirectly(const Busy &now)
{
    const auto send = [=, this](const std::optional<DoorcardMap> &lock) {
        DoorCardJob card;
        if (lock) {
            card.rmno = lock->rmno;
            card.lockNo = lock->lockNo;
        }
        encoder.send(command("30", card), encoder.link(), [=, this](const CardReply &reply) {
            if (reply.isDone)
                cancelled(reply, card.rmno, now);
            else if (!reply.reason.isEmpty())
                tell(reply.reason, "logout_card_failed");
        });
    };
    const Reply<std::optional<DoorcardMap>> found{this, send};
    const Reply<Fault> unknown{this, [send](const Fault &) { send({}); }};
    encoder.send(command("20"), encoder.link(), [=, this](const CardReply &reply) {
        if (!reply.isAnswered)
            return reply.reason.isEmpty() ? void() : tell(reply.reason, "logout_card_failed");
        if (!reply.isDone)
            return send({});
        if (!reply.lockNo.isEmpty())
            return readDoorcardMapbyLockNo(reply.lockNo, found, unknown);
        // Under which the card was recorded when it was made.
        const auto number = reply.physicalNo.isEmpty() ? reply.cardNo : reply.physicalNo;
        if (number.isEmpty())
            return send({});
        getDoorcardBusinessByCardNo(registeredByNumber(number),
                                    {this,
                                     [=](const QList<DoorcardBusiness> &cards) {
                                         if (cards.isEmpty() || cards[0].rmno.isEmpty())
                                             send({});
                                         else
                                             singalDoorcardRead(cards[0].rmno, found, unknown);
                                     }},
                                    unknown);
    });
}

void CardDesk::cancelled(const CardReply &reply, const QString &room, const Busy &now)
{
    const CardOwner owner{.rmno = room, .begin = reply.begin, .end = reply.end};
    const auto unknown = [now] { tell("door_card_cancelled_unknown", "logout_card_success"); };
    if (reply.namesCard())
        return recordCancelled(registered(reply), owner, now);
    if (reply.lockNo.isEmpty() && reply.cardNo.isEmpty())
        return unknown();
    if (reply.lockNo.isEmpty())
        return getDoorcardBusinessByCardNo(registeredByNumber(reply.cardNo),
                                           {this, [=, this](const QList<DoorcardBusiness> &cards) {
                                                if (cards.isEmpty())
                                                    return unknown();
                                                auto card = registered();
                                                card.accnt = cards[0].accnt;
                                                card.physicalCardNo = cards[0].physicalCardNo;
                                                card.uniqueFlag = cards[0].uniqueFlag;
                                                recordCancelled(card, {.begin = cards[0].begin, .end = cards[0].end},
                                                                now);
                                            }});
    const auto ofGuest = [=, this](const DoorcardReadMasterDto &guest) {
        auto card = registered();
        card.accnt = guest.id;
        recordCancelled(card, owner, now);
    };
    readDoorcardMapbyLockNo(reply.lockNo,
                            {this, [=, this](const std::optional<DoorcardMap> &lock) {
                                 if (!lock)
                                     return unknown();
                                 getCardReadMasterByRmno({}, lock->rmno,
                                                         {this, [=](const QList<DoorcardReadMasterDto> &guests) {
                                                              guests.isEmpty()     ? unknown()
                                                              : guests.size() == 1 ? ofGuest(guests[0])
                                                                                   : choose(guests, ofGuest);
                                                          }});
                             }});
}

void CardDesk::recordCancelled(const DoorcardBusiness &card, const CardOwner &owner, const Busy &now,
                               const Next &recorded)
{
    cancelCardByGuest(card,
                      {this,
                       [=, this](const std::optional<DoorcardMakeDto> &row) {
                           if (!row)
                               return owner.end.isValid() ? tell("door_card_cancelled_unknown", "logout_card_success")
                                                          : tell("door_card_none_out");
                           Q_EMIT recounted(row->id, row->num);
                           if (recorded)
                               recorded();
                           tell(owner.end.isValid()
                                    ? period(owner.rmno.isEmpty() ? row->rmno : owner.rmno, owner.begin, owner.end)
                                    : Language::text("door_card_uncounted"),
                                "logout_card_success");
                       }},
                      {this, [=, this](const Fault &) {
                           askToRecordAgain([=, this] { recordCancelled(card, owner, now, recorded); });
                       }});
}

void CardDesk::cancelWithoutCard(const std::optional<DoorcardMakeDto> &selected)
{
    if (!selected)
        return tell("door_card_select");
    // Directly, the server also knows of cards for the room that the guest had before.
    if (!rules.isDirect && selected->num.orZero() <= 0)
        return tell("door_card_none_out");
    const auto now = begin();
    if (!now)
        return;
    if (rules.isDirect) {
        auto card = registered();
        card.accnt = selected->id.toString();
        return recordCancelled(card, {}, now, [=, this] { noteLost(*selected); });
    }
    auto card = cancelledCard({selected->rmno, selected->name, {}, {}, selected->arr, selected->dep}, {});
    card.id = selected->id;
    card.name = selected->name;
    recordCancelled(card, [=, this] {
        Q_UNUSED(now)
        Q_EMIT counted(*selected, -1);
        noteLost(*selected);
        tell("door_card_uncounted", "logout_card_success");
    });
}

void CardDesk::noteLost(const DoorcardMakeDto &card)
{
    Kept::keep(lostRooms(), card.rmno, true);
    Q_EMIT lost(card);
}

QStringList CardDesk::lostCards() const { return Kept::versions(lostRooms()).keys(); }
