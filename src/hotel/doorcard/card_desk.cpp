#include "hotel/doorcard/card_desk.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_rows.h"
#include "local/options.h"
#include "local/store/kept.h"

using namespace DoorcardFacadeService;

namespace {

QString text(const char *key) { return Language::text(QLatin1String(key)); }

DoorcardDevice deviceOf(const DoorcardStation &station)
{
    if (const auto own = codeRow<DoorcardDevice>("id = ?", {station.deviceId.toInt()}))
        return *own;
    if (const auto any = codeRow<DoorcardDevice>("1"))
        return *any;
    DoorcardDevice here;
    here.ip = "127.0.0.1";
    here.descript = text("door_card_this_machine");
    return here;
}

} // namespace

void CardDesk::tell(const QString &what, const char *title)
{
    ask({what, title ? text(title) : Language::infoAlert()}, [](Answer) {});
}

void CardDesk::tell(const char *what, const char *title) { tell(text(what), title); }

QString CardDesk::period(const QString &room, const QDateTime &begin, const QDateTime &end)
{
    if (!begin.isValid())
        return text("rmno_colon") + room + text("lose_efficacy_time") + DateUtils::format(end);
    return LanguageUtil::getMessage(text("messageUtil_alert1"), room, DateUtils::format(begin), DateUtils::format(end));
}

CardDesk *CardDesk::desk()
{
    static QPointer<CardDesk> desk;
    if (!desk)
        desk = new CardDesk(UserManager::whileLoggedIn());
    return desk;
}

void CardDesk::prepare(const Reply<> &ready, const Reply<> &refused)
{
    rules = CardRules::read();
    if (!rules.isDirect) {
        encoder.place.reset();
        encoderName.clear();
        ready();
        return;
    }
    judgeRightsOfOpenWnd({this, [=, this](const QList<DoorcardStation> &stations) {
                              if (stations.isEmpty()) {
                                  tell("door_card_no_station");
                                  refused();
                                  return;
                              }
                              const auto device = deviceOf(stations[0]);
                              encoderName = device.descript;
                              // Only the port is the workstation's own.
                              const auto port = IntSocketUtil::address(IntSocketUtil::DOORCARD).port;
                              encoder.place = {device.ip, port};
                              ready();
                          }});
}

CardDesk::Busy CardDesk::begin()
{
    if (isBusy()) {
        tell("encoder_busy");
        return {};
    }
    const Busy now = std::make_shared<int>();
    busy = now;
    return now;
}

DeviceCommand CardDesk::command(const QString &operation, const DoorCardJob &card) const
{
    return encoder.place ? IntSocketUtil::directDoorCard(operation, card) : IntSocketUtil::doorCard(operation, card);
}

void CardDesk::make(const QList<DoorcardMakeDto> &rows, const Kind &kind)
{
    const auto now = begin();
    if (!now)
        return;
    const auto run = std::make_shared<Run>();
    run->rules = rules;
    run->kind = kind;
    run->busy = now;
    const int limit = kind.counts ? rules.limit(kind.ofStay) : 0;
    const auto isOver = [limit](const DoorcardMakeDto &row) { return row.selected && isOverLimit(row, limit); };
    if (std::none_of(rows.begin(), rows.end(), isOver)) {
        run->cards = chosenCards(rows, kind.byPerson);
        return start(run);
    }
    ask({text("overstep_card_count"), Language::infoAlert(), text("go_on_do"), {}, text("cancelLabel")},
        [=, this](Answer answer) {
            if (answer != Yes)
                return;
            auto left = rows;
            for (auto &row : left)
                if (isOver(row)) {
                    row.selected = false;
                    Q_EMIT counted(row, 0);
                }
            run->cards = chosenCards(left, run->kind.byPerson);
            start(run);
        });
}

void CardDesk::start(const RunPtr &run)
{
    if (run->cards.isEmpty())
        return tell("no_card_room_no", "write_card_error");
    run->card = run->cards[run->at];
    run->isWritten = std::make_shared<bool>(false);
    checkStay(run);
}

void CardDesk::checkStay(const RunPtr &run)
{
    if (run->card.id.orZero() == 0 || !(run->rules.onlyInHouse || run->kind.ofStay))
        return checkCard(run);
    MasterFacadeService::findMasterBaseByMasterBaseId(
        run->card.id.toString(),
        {this, [=, this](const std::optional<MasterBase> &stay) {
             static const QStringList may{StaySta::IN_HOUSE, StaySta::SUSPENDED, StaySta::DEPARTED};
             const auto &card = run->card;
             if (run->rules.onlyInHouse && !(stay && may.contains(stay->sta)))
                 return tell("door_card_not_in_house", "write_card_error");
             if (!run->kind.ofStay || !stay || stay->rmno.isEmpty() || stay->rmno == card.rmno)
                 return checkCard(run);
             // A colleague gave them another room.
             tell(LanguageUtil::getMessage(text("stay_moved"), card.name, stay->rmno), "write_card_error");
             Q_EMIT moved();
         }});
}

// A card that still opens somebody's door isn't written over.
void CardDesk::checkCard(const RunPtr &run)
{
    if (!encoder.place || !run->kind.counts)
        return findLock(run);
    encoder.send(command("20"), encoder.link(), [=, this](const CardReply &reply) {
        if (!reply.isAnswered)
            return notWritten(run, reply);
        if ((reply.physicalNo + reply.mark).isEmpty())
            return findLock(run);
        preReadCardByMake({}, reply.physicalNo, reply.mark,
                          {this,
                           [=, this](const std::optional<DoorcardReadMasterDto> &guest) {
                               if (!guest)
                                   return findLock(run);
                               tell(LanguageUtil::getMessage(text("door_card_in_use"), guest->rmno, guest->name),
                                    "write_card_error");
                           }},
                          {this, [=, this](const Fault &) {
                               ask({text("door_card_owner_unknown"),
                                    text("write_card_error"),
                                    text("go_on_do"),
                                    {},
                                    text("cancelLabel")},
                                   [=, this](Answer answer) {
                                       if (answer == Yes)
                                           findLock(run);
                                   });
                           }});
    });
}

void CardDesk::findLock(const RunPtr &run)
{
    singalDoorcardRead(run->card.rmno,
                       {this, [=, this](const std::optional<DoorcardMap> &lock) {
                            if (!lock)
                                return tell(LanguageUtil::getMessage(text("door_card_no_lock"), run->card.rmno),
                                            "write_card_error");
                            run->lock = *lock;
                            confirm(run);
                        }});
}

void CardDesk::confirm(const RunPtr &run)
{
    if (!run->kind.oneByOne)
        return findBooking(run);
    const auto &card = run->card;
    ask({period(card.rmno + u' ' + card.name, card.arr, card.dep), text("tack_door_card"), text("sure_take_card"),
         text("cancel_write_card")},
        [=, this](Answer answer) {
            if (answer == Yes)
                findBooking(run);
        });
}

void CardDesk::findBooking(const RunPtr &run)
{
    run->booking.clear();
    if (encoder.place || run->card.id.orZero() == 0)
        return findLot(run);
    getMasterSubById(run->card.id.toString(),
                     {this,
                      [=, this](const std::optional<MasterSub> &order) {
                          if (order)
                              run->booking = order->vyRsvNo;
                          findLot(run);
                      }},
                     {this, [=, this](const Fault &) { findLot(run); }});
}

// A copy has the lot of its room. A new card gets the next one of the room or of the hotel.
void CardDesk::findLot(const RunPtr &run)
{
    const auto &serial = run->rules.serial;
    const auto ofRoom = run->lock.lotNo.toLongLong();
    run->lot = QString::number(ofRoom);
    const bool isOfHotel = run->rules.isDirect ? serial != u"1" : !serial.isEmpty() && serial != u"1";
    if (!run->card.cardType || !isOfHotel) {
        if (run->card.cardType && !run->rules.isDirect && serial == u"1")
            run->lot = QString::number(ofRoom + 1);
        return write(run);
    }
    SysOptionFacadeService::findSysOptionByCatalogItem("interface", "doorcard_serial_number",
                                                       {this, [=, this](const std::optional<SysOption> &option) {
                                                            const auto last = option ? option->setValue : QString();
                                                            if (last.isEmpty() && run->rules.isDirect)
                                                                return tell("door_card_no_lot", "write_card_error");
                                                            if (!last.isEmpty())
                                                                run->lot = QString::number(
                                                                    last.toLongLong() + (run->rules.isDirect ? 0 : 1));
                                                            write(run);
                                                        }});
}

void CardDesk::write(const RunPtr &run)
{
    const auto &card = run->card;
    const auto &lock = run->lock;
    const DoorCardJob job{.rmno = card.rmno,
                          .lockNo = lock.lockNo,
                          .cardType = card.cardType ? "true" : "false",
                          .arr = card.arr,
                          .dep = card.dep,
                          .name = card.name,
                          .lotno = run->lot,
                          .building = lock.building,
                          .floor = lock.floor,
                          .accnt = QString::number(card.id.toId()),
                          .vyRsvNo = run->booking,
                          .extFlag = lock.extFlag};
    encoder.send(
        command(run->rules.reportsOld ? "40" : "10", job), encoder.link(),
        [=, this](const CardReply &reply) {
            if (!reply.isDone)
                return notWritten(run, reply);
            auto job = Job(*run);
            job.kind.counts = job.kind.counts && !std::exchange(*job.isWritten, true);
            written(job, reply, [=, this] { goOn(run, reply); });
        },
        [this, job = Job(*run)](const CardReply &reply) {
            if (reply.isDone && !std::exchange(*job.isWritten, true))
                written(job, reply, [job] {
                    tell(LanguageUtil::getMessage(text("door_card_late"), job.card.rmno), "write_card_success");
                });
        });
}

void CardDesk::notWritten(const RunPtr &run, const CardReply &reply)
{
    if (reply.reason.isEmpty())
        return;
    ask({run->card.rmno + ": " + reply.reason, reply.isInDoubt ? Language::infoAlert() : text("write_card_error"),
         text("door_card_again"), run->at + 1 < run->cards.size() ? text("door_card_skip") : QString(),
         text("cancel_write_card")},
        [=, this](Answer answer) {
            if (answer == Yes)
                checkCard(run); // another one may lie there now
            else if (answer == No && ++run->at < run->cards.size())
                start(run);
        });
}

// With the times that the encoder says it wrote.
void CardDesk::goOn(const RunPtr &run, const CardReply &reply)
{
    const bool isLast = ++run->at == run->cards.size();
    const auto &card = run->card;
    // A new one shuts the door to the others, also to those that weren't lost.
    const auto done = text(card.cardType ? "door_card_new" : "door_card_copied") + u'\n' +
                      period(card.rmno + u' ' + card.name, reply.begin.isValid() ? reply.begin : card.arr,
                             reply.end.isValid() ? reply.end : card.dep);
    const auto *title = run->kind.counts ? "write_card_success" : "door_card_refreshed";
    if (isLast)
        return tell(done, title);
    ask({done, text(title), text("go_on_write_card"), text("cancel_write_card")}, [=, this](Answer answer) {
        if (answer == Yes)
            start(run);
    });
}

void CardDesk::written(Job job, const CardReply &reply, const Next &next)
{
    auto &card = job.card;
    if (job.rules.isDirect) {
        card.lotno = reply.lotNo;
        card.physicalCardNo = reply.physicalNo;
        card.uniqueFlag = reply.mark;
        card.cardno = reply.physicalNo.isEmpty() ? reply.lotNo : reply.physicalNo;
        card.makeSource = job.kind.source;
        if (card.name.isEmpty())
            card.name = text("temporary_write_card");
    } else if (!reply.cardNo.isEmpty()) {
        card.cardno = reply.cardNo;
    }
    if (job.rules.keepsLot && !reply.lotNo.isEmpty()) {
        updateDoorCardMapLotNo({}, reply.lockNo, reply.lotNo);
        if (job.rules.serial == u"2" && card.cardType)
            SysOptionFacadeService::updateSysOptionByitem({}, "interface", "doorcard_serial_number", reply.lotNo);
    }
    if (!reply.oldMark.isEmpty() && reply.oldBegin.isValid() && reply.oldEnd.isValid()) {
        if (job.rules.byRow && card.num.orZero() > 0)
            recordCancelled(card, [this, card] { Q_EMIT counted(card, -1); });
        else if (!job.rules.byRow)
            recordCancelled(
                cancelledCard({.rmno = card.rmno, .begin = reply.oldBegin, .end = reply.oldEnd}, reply.remark), [] {});
    }
    const auto keep = [=, this] {
        Q_EMIT wrote(job.card);
        if (job.card.cardType)
            Kept::forget(lostRooms(), job.card.rmno);
        // Directly, who gives up its record ends the run.
        job.kind.counts ? record(job, next, job.rules.isDirect ? Next([] {}) : next) : next();
    };
    if (reply.lockNo.isEmpty() || reply.lockNo == job.lock.lockNo)
        return keep();
    readDoorcardMapbyLockNo(
        reply.lockNo,
        {this,
         [=, this](const std::optional<DoorcardMap> &lock) {
             if (!lock || lock->rmno == job.card.rmno)
                 return keep();
             // The books say which door it opens.
             auto wrong = job;
             wrong.card.rmno = lock->rmno;
             const auto warn = [=] {
                 tell(LanguageUtil::getMessage(text("door_card_wrong_room"), lock->rmno, job.card.rmno),
                      "write_card_error");
             };
             record(wrong, warn, warn);
         }},
        {this, [=](const Fault &) { keep(); }});
}

void CardDesk::record(const Job &job, const Next &recorded, const Next &givenUp)
{
    const Reply<> done{this, [=, this] {
                           Q_EMIT counted(job.card, 1);
                           recorded();
                       }};
    const Reply<Fault> failed{
        this, [=, this](const Fault &) {
            ask({text("logout_card_failed_error"),
                 text("write_card_fail"),
                 text("anew_record"),
                 {},
                 text("cancelLabel")},
                [=, this](Answer answer) { answer == Yes ? record(job, recorded, givenUp) : givenUp(); });
        }};
    if (job.rules.isDirect)
        writeMainCardByNew({}, job.card, true, done, failed);
    else
        singalDoorcardMake(job.card, job.kind.ofStay, done, failed);
}
