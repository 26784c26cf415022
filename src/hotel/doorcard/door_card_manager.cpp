#include "hotel/doorcard/door_card_manager.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_table_cache.h"
#include "local/options.h"
#include "local/store/sealed_store.h"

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

void DoorCardManager::showMessage(const QString &what, const char *title)
{
    promptUser({what, title ? text(title) : Language::infoAlert()}, [](Answer) {});
}

void DoorCardManager::showMessage(const char *what, const char *title) { showMessage(text(what), title); }

QString DoorCardManager::validityText(const QString &room, const QDateTime &begin, const QDateTime &end)
{
    if (!begin.isValid())
        return text("rmno_colon") + room + text("lose_efficacy_time") + DateUtils::format(end);
    return LanguageUtil::getMessage(text("messageUtil_alert1"), room, DateUtils::format(begin), DateUtils::format(end));
}

DoorCardManager *DoorCardManager::instance()
{
    static QPointer<DoorCardManager> desk;
    if (!desk)
        desk = new DoorCardManager(UserManager::sessionContext());
    return desk;
}

void DoorCardManager::prepare(const Callback<> &ready, const Callback<> &refused)
{
    rules = DoorCardRules::load();
    if (!rules.usesDirectEncoder) {
        encoder.directAddress.reset();
        encoderName.clear();
        ready();
        return;
    }
    judgeRightsOfOpenWnd({this, [=, this](const QList<DoorcardStation> &stations) {
                              if (stations.isEmpty()) {
                                  showMessage("door_card_no_station");
                                  refused();
                                  return;
                              }
                              const auto device = deviceOf(stations[0]);
                              encoderName = device.descript;
                              // Only the port is the workstation's own.
                              const auto port = IntSocketUtil::address(IntSocketUtil::DOORCARD).port;
                              encoder.directAddress = {device.ip, port};
                              ready();
                          }});
}

DoorCardManager::OperationToken DoorCardManager::beginOperation()
{
    if (isBusy()) {
        showMessage("encoder_busy");
        return {};
    }
    const OperationToken now = std::make_shared<int>();
    activeOperation = now;
    return now;
}

DeviceCommand DoorCardManager::command(const QString &operation, const DoorCardJob &card) const
{
    return encoder.directAddress ? IntSocketUtil::directDoorCard(operation, card)
                                 : IntSocketUtil::doorCard(operation, card);
}

void DoorCardManager::makeCards(const QList<DoorcardMakeDto> &rows, const MakeOptions &kind)
{
    const auto now = beginOperation();
    if (!now)
        return;
    const auto run = std::make_shared<Batch>();
    run->rules = rules;
    run->kind = kind;
    run->operationToken = now;
    const int limit = kind.isCounted ? rules.limit(kind.isForStay) : 0;
    const auto isOver = [limit](const DoorcardMakeDto &row) { return row.selected && isOverLimit(row, limit); };
    if (std::none_of(rows.begin(), rows.end(), isOver)) {
        run->cards = selectedCards(rows, kind.onePerPerson);
        return startNextCard(run);
    }
    promptUser({text("overstep_card_count"), Language::infoAlert(), text("go_on_do"), {}, text("cancelLabel")},
               [=, this](Answer answer) {
                   if (answer != Yes)
                       return;
                   auto left = rows;
                   for (auto &row : left)
                       if (isOver(row)) {
                           row.selected = false;
                           Q_EMIT cardCountChangedBy(row, 0);
                       }
                   run->cards = selectedCards(left, run->kind.onePerPerson);
                   startNextCard(run);
               });
}

void DoorCardManager::startNextCard(const BatchPtr &run)
{
    if (run->cards.isEmpty())
        return showMessage("no_card_room_no", "write_card_error");
    run->card = run->cards[run->index];
    run->isWritten = std::make_shared<bool>(false);
    checkStay(run);
}

void DoorCardManager::checkStay(const BatchPtr &run)
{
    if (run->card.id.orZero() == 0 || !(run->rules.requiresCheckIn || run->kind.isForStay))
        return checkCardOnEncoder(run);
    MasterFacadeService::findMasterBaseByMasterBaseId(
        run->card.id.toString(),
        {this, [=, this](const std::optional<MasterBase> &stay) {
             static const QStringList may{StaySta::IN_HOUSE, StaySta::SUSPENDED, StaySta::DEPARTED};
             const auto &card = run->card;
             if (run->rules.requiresCheckIn && !(stay && may.contains(stay->sta)))
                 return showMessage("door_card_not_in_house", "write_card_error");
             if (!run->kind.isForStay || !stay || stay->rmno.isEmpty() || stay->rmno == card.rmno)
                 return checkCardOnEncoder(run);
             // A colleague gave them another room.
             showMessage(LanguageUtil::getMessage(text("stay_moved"), card.name, stay->rmno), "write_card_error");
             Q_EMIT guestMoved();
         }});
}

// A card that still opens somebody's door isn't written over.
void DoorCardManager::checkCardOnEncoder(const BatchPtr &run)
{
    if (!encoder.directAddress || !run->kind.isCounted)
        return findLock(run);
    encoder.send(command("20"), encoder.link(), [=, this](const EncoderReply &reply) {
        if (!reply.hasReply)
            return handleWriteFailure(run, reply);
        if ((reply.physicalNo + reply.uniqueFlag).isEmpty())
            return findLock(run);
        preReadCardByMake({}, reply.physicalNo, reply.uniqueFlag,
                          {this,
                           [=, this](const std::optional<DoorcardReadMasterDto> &guest) {
                               if (!guest)
                                   return findLock(run);
                               showMessage(LanguageUtil::getMessage(text("door_card_in_use"), guest->rmno, guest->name),
                                           "write_card_error");
                           }},
                          {this, [=, this](const Fault &) {
                               promptUser({text("door_card_owner_unknown"),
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

void DoorCardManager::findLock(const BatchPtr &run)
{
    singalDoorcardRead(run->card.rmno,
                       {this, [=, this](const std::optional<DoorcardMap> &lock) {
                            if (!lock)
                                return showMessage(LanguageUtil::getMessage(text("door_card_no_lock"), run->card.rmno),
                                                   "write_card_error");
                            run->lock = *lock;
                            confirmCard(run);
                        }});
}

void DoorCardManager::confirmCard(const BatchPtr &run)
{
    if (!run->kind.confirmsEachCard)
        return findBooking(run);
    const auto &card = run->card;
    promptUser({validityText(card.rmno + u' ' + card.name, card.arr, card.dep), text("tack_door_card"),
                text("sure_take_card"), text("cancel_write_card")},
               [=, this](Answer answer) {
                   if (answer == Yes)
                       findBooking(run);
               });
}

void DoorCardManager::findBooking(const BatchPtr &run)
{
    run->booking.clear();
    if (encoder.directAddress || run->card.id.orZero() == 0)
        return findLotNumber(run);
    getMasterSubById(run->card.id.toString(),
                     {this,
                      [=, this](const std::optional<MasterSub> &order) {
                          if (order)
                              run->booking = order->vyRsvNo;
                          findLotNumber(run);
                      }},
                     {this, [=, this](const Fault &) { findLotNumber(run); }});
}

// A copy has the lot of its room. A new card gets the next one of the room or of the hotel.
void DoorCardManager::findLotNumber(const BatchPtr &run)
{
    const auto &serial = run->rules.lotNumberSource;
    const auto ofRoom = run->lock.lotNo.toLongLong();
    run->lotNumber = QString::number(ofRoom);
    const bool isOfHotel = run->rules.usesDirectEncoder ? serial != u"1" : !serial.isEmpty() && serial != u"1";
    if (!run->card.cardType || !isOfHotel) {
        if (run->card.cardType && !run->rules.usesDirectEncoder && serial == u"1")
            run->lotNumber = QString::number(ofRoom + 1);
        return writeCard(run);
    }
    SysOptionFacadeService::findSysOptionByCatalogItem(
        "interface", "doorcard_serial_number",
        {this, [=, this](const std::optional<SysOption> &option) {
             const auto last = option ? option->setValue : QString();
             if (last.isEmpty() && run->rules.usesDirectEncoder)
                 return showMessage("door_card_no_lot", "write_card_error");
             if (!last.isEmpty())
                 run->lotNumber = QString::number(last.toLongLong() + (run->rules.usesDirectEncoder ? 0 : 1));
             writeCard(run);
         }});
}

void DoorCardManager::writeCard(const BatchPtr &run)
{
    const auto &card = run->card;
    const auto &lock = run->lock;
    const DoorCardJob job{.rmno = card.rmno,
                          .lockNo = lock.lockNo,
                          .cardType = card.cardType ? "true" : "false",
                          .arr = card.arr,
                          .dep = card.dep,
                          .name = card.name,
                          .lotno = run->lotNumber,
                          .building = lock.building,
                          .floor = lock.floor,
                          .accnt = QString::number(card.id.toId()),
                          .vyRsvNo = run->booking,
                          .extFlag = lock.extFlag};
    encoder.send(
        command(run->rules.reportsOverwrittenCard ? "40" : "10", job), encoder.link(),
        [=, this](const EncoderReply &reply) {
            if (!reply.isDone)
                return handleWriteFailure(run, reply);
            auto job = Job(*run);
            job.kind.isCounted = job.kind.isCounted && !std::exchange(*job.isWritten, true);
            handleWrittenCard(job, reply, [=, this] { continueBatch(run, reply); });
        },
        [this, job = Job(*run)](const EncoderReply &reply) {
            if (reply.isDone && !std::exchange(*job.isWritten, true))
                handleWrittenCard(job, reply, [job] {
                    showMessage(LanguageUtil::getMessage(text("door_card_late"), job.card.rmno), "write_card_success");
                });
        });
}

void DoorCardManager::handleWriteFailure(const BatchPtr &run, const EncoderReply &reply)
{
    if (reply.reason.isEmpty())
        return;
    promptUser({run->card.rmno + ": " + reply.reason,
                reply.isOutcomeUnknown ? Language::infoAlert() : text("write_card_error"), text("door_card_again"),
                run->index + 1 < run->cards.size() ? text("door_card_skip") : QString(), text("cancel_write_card")},
               [=, this](Answer answer) {
                   if (answer == Yes)
                       checkCardOnEncoder(run); // another one may lie there now
                   else if (answer == No && ++run->index < run->cards.size())
                       startNextCard(run);
               });
}

// With the times that the encoder says it wrote.
void DoorCardManager::continueBatch(const BatchPtr &run, const EncoderReply &reply)
{
    const bool isLast = ++run->index == run->cards.size();
    const auto &card = run->card;
    // A new one shuts the door to the others, also to those that weren't lost.
    const auto done = text(card.cardType ? "door_card_new" : "door_card_copied") + u'\n' +
                      validityText(card.rmno + u' ' + card.name, reply.begin.isValid() ? reply.begin : card.arr,
                                   reply.end.isValid() ? reply.end : card.dep);
    const auto *title = run->kind.isCounted ? "write_card_success" : "door_card_refreshed";
    if (isLast)
        return showMessage(done, title);
    promptUser({done, text(title), text("go_on_write_card"), text("cancel_write_card")}, [=, this](Answer answer) {
        if (answer == Yes)
            startNextCard(run);
    });
}

void DoorCardManager::handleWrittenCard(Job job, const EncoderReply &reply, const Continuation &next)
{
    auto &card = job.card;
    if (job.rules.usesDirectEncoder) {
        card.lotno = reply.lotNo;
        card.physicalCardNo = reply.physicalNo;
        card.uniqueFlag = reply.uniqueFlag;
        card.cardno = reply.physicalNo.isEmpty() ? reply.lotNo : reply.physicalNo;
        card.makeSource = job.kind.source;
        if (card.name.isEmpty())
            card.name = text("temporary_write_card");
    } else if (!reply.cardNo.isEmpty()) {
        card.cardno = reply.cardNo;
    }
    if (job.rules.storesLotNumber && !reply.lotNo.isEmpty()) {
        updateDoorCardMapLotNo({}, reply.lockNo, reply.lotNo);
        if (job.rules.lotNumberSource == u"2" && card.cardType)
            SysOptionFacadeService::updateSysOptionByitem({}, "interface", "doorcard_serial_number", reply.lotNo);
    }
    if (!reply.oldUniqueFlag.isEmpty() && reply.oldBegin.isValid() && reply.oldEnd.isValid()) {
        if (job.rules.cancelsForSelectedGuest && card.num.orZero() > 0)
            recordCancellation(card, [this, card] { Q_EMIT cardCountChangedBy(card, -1); });
        else if (!job.rules.cancelsForSelectedGuest)
            recordCancellation(
                toCancelledCard({.rmno = card.rmno, .begin = reply.oldBegin, .end = reply.oldEnd}, reply.remark),
                [] {});
    }
    const auto keep = [=, this] {
        Q_EMIT cardWritten(job.card);
        if (job.card.cardType)
            SealedStore::remove(lostCardStorePath(), job.card.rmno);
        // Directly, who gives up its record ends the run.
        job.kind.isCounted ? recordCard(job, next, job.rules.usesDirectEncoder ? Continuation([] {}) : next) : next();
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
                 showMessage(LanguageUtil::getMessage(text("door_card_wrong_room"), lock->rmno, job.card.rmno),
                             "write_card_error");
             };
             recordCard(wrong, warn, warn);
         }},
        {this, [=](const Fault &) { keep(); }});
}

void DoorCardManager::recordCard(const Job &job, const Continuation &recorded, const Continuation &givenUp)
{
    const Callback<> done{this, [=, this] {
                              Q_EMIT cardCountChangedBy(job.card, 1);
                              recorded();
                          }};
    const Callback<Fault> failed{
        this, [=, this](const Fault &) {
            promptUser({text("logout_card_failed_error"),
                        text("write_card_fail"),
                        text("anew_record"),
                        {},
                        text("cancelLabel")},
                       [=, this](Answer answer) { answer == Yes ? recordCard(job, recorded, givenUp) : givenUp(); });
        }};
    if (job.rules.usesDirectEncoder)
        writeMainCardByNew({}, job.card, true, done, failed);
    else
        singalDoorcardMake(job.card, job.kind.isForStay, done, failed);
}
