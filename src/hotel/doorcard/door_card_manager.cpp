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

constexpr auto stopLabel = "cancel_write_card"; // ends the batch; cards that are already written stay valid

DoorcardDevice encoderForWorkstation(const DoorcardStation &station)
{
    if (const auto configuredDevice = findCodeRowByCondition<DoorcardDevice>("id = ?", {station.deviceId.toInt()}))
        return *configuredDevice;
    // Without a configured encoder, tries the hotel's first one.
    const char *const anyDevice = "1"; // an SQL condition that is always true
    if (const auto firstDevice = findCodeRowByCondition<DoorcardDevice>(anyDevice))
        return *firstDevice;
    DoorcardDevice thisMachine;
    thisMachine.ip = "127.0.0.1";
    thisMachine.descript = text("door_card_this_machine");
    return thisMachine;
}

} // namespace

void DoorCardManager::showMessage(const QString &message, const char *titleKey)
{
    showMessageOrQuestion({message, titleKey ? text(titleKey) : Language::infoAlert()}, [](Answer) {});
}

void DoorCardManager::showMessageByKey(const char *messageKey, const char *titleKey)
{
    showMessage(text(messageKey), titleKey);
}

void DoorCardManager::showErrorOfReply(const EncoderReply &reply, const char *titleKey)
{
    if (!reply.errorText.isEmpty())
        showMessage(reply.errorText, titleKey);
}

QString DoorCardManager::validityText(const QString &room, const QDateTime &begin, const QDateTime &end)
{
    if (!begin.isValid())
        return text("rmno_colon") + room + text("lose_efficacy_time" /* ", expires: " */) + DateUtils::format(end);
    constexpr auto roomBeginAndEnd = "messageUtil_alert1";
    return Language::text(roomBeginAndEnd, room, DateUtils::format(begin), DateUtils::format(end));
}

DoorCardManager *DoorCardManager::instance()
{
    static QPointer<DoorCardManager> manager;
    if (!manager)
        manager = new DoorCardManager(UserManager::sessionContext());
    return manager;
}

void DoorCardManager::loadSettingsAndFindEncoder(const Callback<> &ready, const Callback<> &refused)
{
    cardSettings = DoorCardSettings::load();
    if (!cardSettings.usesEncoderWithoutGateway) {
        encoder.directConnectionAddress.reset();
        encoderName.clear();
        ready();
        return;
    }
    const auto findEncoder = [=, this](const QList<DoorcardStation> &stations) {
        if (stations.isEmpty()) {
            showMessageByKey("door_card_no_station");
            refused();
            return;
        }
        const auto &thisWorkstation = stations[0];
        const auto device = encoderForWorkstation(thisWorkstation);
        encoderName = device.descript;
        // The server returns the address of the encoder, but not its port, which is a setting of this workstation.
        const auto port = IntSocketUtil::gatewayAddress(IntSocketUtil::DOORCARD).port;
        encoder.directConnectionAddress = {device.ip, port};
        ready();
    };
    judgeRightsOfOpenWnd({this, findEncoder}); // in spite of its name, returns workstations
}

DoorCardManager::OperationToken DoorCardManager::beginOperation()
{
    if (isBusy()) {
        showMessageByKey("encoder_busy");
        return {};
    }
    // Any object will do: isBusy() until the last copy is destroyed.
    const OperationToken operationToken = std::make_shared<int>();
    activeOperationToken = operationToken;
    return operationToken;
}

DeviceCommand DoorCardManager::createEncoderCommand(const QString &operation, const DoorCardData &card) const
{
    return encoder.directConnectionAddress ? IntSocketUtil::createCommandForDirectEncoder(operation, card)
                                           : IntSocketUtil::doorCard(operation, card);
}

void DoorCardManager::makeCards(const QList<DoorcardMakeDto> &rows, const MakeOptions &options)
{
    const auto operationToken = beginOperation();
    if (!operationToken)
        return;
    const auto batch = std::make_shared<Batch>();
    batch->cardSettings = cardSettings;
    batch->options = options;
    batch->operationToken = operationToken;
    constexpr int unlimited = 0;
    const int limit =
        options.increasesGuestCardCount ? cardSettings.maxCardsPerGuest(options.isGuestCheckedIn) : unlimited;
    const auto exceedsLimit = [limit](const DoorcardMakeDto &row) {
        return row.selected && hasGuestReachedCardLimit(row, limit);
    };
    if (std::none_of(rows.begin(), rows.end(), exceedsLimit)) {
        batch->cards = listCardsToMakeForSelectedRows(rows, options.makesCardForEachGuest);
        return startNextCard(batch);
    }
    const Prompt question{.text = text("overstep_card_count"),
                          .title = Language::infoAlert(),
                          .yesLabel = text("go_on_do"),
                          .cancelLabel = text("cancelLabel")};
    showMessageOrQuestion(question, [=, this](Answer answer) {
        if (answer != Yes)
            return;
        auto remainingRows = rows;
        for (auto &row : remainingRows)
            if (exceedsLimit(row)) {
                row.selected = false;
                constexpr int noCardMade = 0; // tells the screens that this guest was skipped
                Q_EMIT guestCardCountChangedBy(row, noCardMade);
            }
        batch->cards = listCardsToMakeForSelectedRows(remainingRows, batch->options.makesCardForEachGuest);
        startNextCard(batch);
    });
}

void DoorCardManager::startNextCard(const BatchPtr &batch)
{
    if (batch->cards.isEmpty()) // the user has selected no guest
        return showMessageByKey("no_card_room_no", "write_card_error");
    batch->card = batch->cards[batch->currentCardIndex];
    batch->isWritten = std::make_shared<bool>(false);
    checkStayAndWriteCard(batch);
}

void DoorCardManager::checkStayAndWriteCard(const BatchPtr &batch)
{
    const bool mayHaveMoved = batch->options.isGuestCheckedIn; // to another room, since the list was loaded
    const bool mustCheckStay = batch->cardSettings.requiresCheckIn || mayHaveMoved;
    if (batch->card.isTemporary() || !mustCheckStay)
        return checkCardOwnerAndWriteCard(batch);
    const auto checkStay = [=, this](const std::optional<MasterBase> &stay) {
        // A guest who has left, but still has to pay, can get a card, too.
        static const QStringList statesAfterCheckIn{StaySta::IN_HOUSE, StaySta::LEFT_ACCOUNT_OPEN,
                                                    StaySta::LEFT_ACCOUNT_OPEN_ALIAS};
        const auto &card = batch->card;
        const bool hasCheckedIn = stay && statesAfterCheckIn.contains(stay->sta);
        if (batch->cardSettings.requiresCheckIn && !hasCheckedIn)
            return showMessageByKey("door_card_not_in_house", "write_card_error");
        const bool isInOtherRoom = stay && !stay->rmno.isEmpty() && stay->rmno != card.rmno;
        const bool hasMovedSinceListWasLoaded = batch->options.isGuestCheckedIn && isInOtherRoom;
        if (!hasMovedSinceListWasLoaded)
            return checkCardOwnerAndWriteCard(batch);
        showMessage(Language::text("stay_moved", card.name, stay->rmno), "write_card_error");
        Q_EMIT guestRoomChangeDetected();
    };
    MasterFacadeService::findMasterBaseByMasterBaseId(batch->card.id.toString(), {this, checkStay});
}

// Checks the card that lies on the encoder. If it is still valid for another guest, it must not be overwritten.
void DoorCardManager::checkCardOwnerAndWriteCard(const BatchPtr &batch)
{
    const bool isExistingCardWrittenAgain = !batch->options.increasesGuestCardCount;
    if (!encoder.directConnectionAddress || isExistingCardWrittenAgain)
        return fetchDoorLockAndWriteCard(batch);
    const auto readCommand = createEncoderCommand(DoorCardOperation::Read);
    encoder.sendCommand(readCommand, encoder.link(), [=, this](const EncoderReply &reply) {
        if (!reply.hasReply)
            return handleWriteFailure(batch, reply);
        const bool isCardEmpty = reply.physicalNo.isEmpty() && reply.uniqueFlag.isEmpty();
        if (isCardEmpty)
            return fetchDoorLockAndWriteCard(batch);
        const auto refuseIfInUse = [=, this](const std::optional<DoorcardReadMasterDto> &guest) {
            if (guest)
                showMessage(Language::text("door_card_in_use", guest->rmno, guest->name), "write_card_error");
            else
                fetchDoorLockAndWriteCard(batch);
        };
        preReadCardByMake(reply.physicalNo, reply.uniqueFlag, {this, refuseIfInUse},
                          {this, [=, this](const Fault &) { promptToOverwriteUnknownCard(batch); }});
    });
}

void DoorCardManager::promptToOverwriteUnknownCard(const BatchPtr &batch)
{
    const Prompt question{.text = text("door_card_owner_unknown"),
                          .title = text("write_card_error"),
                          .yesLabel = text("go_on_do"),
                          .cancelLabel = text("cancelLabel")};
    showMessageOrQuestion(question, [=, this](Answer answer) {
        if (answer == Yes)
            fetchDoorLockAndWriteCard(batch);
    });
}

void DoorCardManager::fetchDoorLockAndWriteCard(const BatchPtr &batch)
{
    const auto useLock = [=, this](const std::optional<DoorcardMap> &lock) {
        if (!lock)
            return showMessage(Language::text("door_card_no_lock", batch->card.rmno), "write_card_error");
        batch->doorLock = *lock;
        promptForCardAndWriteCard(batch);
    };
    singalDoorcardRead(batch->card.rmno, {this, useLock});
}

void DoorCardManager::promptForCardAndWriteCard(const BatchPtr &batch)
{
    if (!batch->options.promptsForEachCard)
        return fetchBookingNumberAndWriteCard(batch);
    const auto &card = batch->card;
    const Prompt question{.text = validityText(card.rmno + u' ' + card.name, card.arr, card.dep),
                          .title = text("tack_door_card"),
                          .yesLabel = text("sure_take_card"),
                          .noLabel = text(stopLabel)};
    showMessageOrQuestion(question, [=, this](Answer answer) {
        if (answer == Yes)
            fetchBookingNumberAndWriteCard(batch);
    });
}

void DoorCardManager::fetchBookingNumberAndWriteCard(const BatchPtr &batch)
{
    batch->bookingNumber.clear();
    if (encoder.directConnectionAddress || batch->card.isTemporary()) // the encoder or the card needs none
        return determineSeriesNumberAndWriteCard(batch);
    const auto useBookingNumber = [=, this](const std::optional<MasterSub> &masterSub) {
        if (masterSub)
            batch->bookingNumber = masterSub->vyRsvNo;
        determineSeriesNumberAndWriteCard(batch);
    };
    getMasterSubById(batch->card.id.toString(), {this, useBookingNumber},
                     {this, [=, this](const Fault &) { determineSeriesNumberAndWriteCard(batch); }});
}

// Every new card gets the next series number (the lot number), and its copies get the same one. Depending on the
// settings, the numbers are counted for each room or for the whole hotel. An encoder without a gateway gets the last
// number instead of the next one.
void DoorCardManager::determineSeriesNumberAndWriteCard(const BatchPtr &batch)
{
    const bool isNewCard = batch->card.isNewCard();
    const int increment = batch->cardSettings.usesEncoderWithoutGateway ? 0 : 1;
    const auto lastNumberOfRoom = batch->doorLock.lotNo.toLongLong();
    const bool getsNextNumberOfRoom = isNewCard && batch->cardSettings.areSeriesNumbersCountedByRoom();
    batch->cardSeriesNumber = QString::number(getsNextNumberOfRoom ? lastNumberOfRoom + increment : lastNumberOfRoom);
    const bool getsNextNumberOfHotel = isNewCard && batch->cardSettings.areSeriesNumbersCountedByHotel();
    if (!getsNextNumberOfHotel)
        return writeCard(batch);
    const auto useNumberOfHotel = [=, this](const std::optional<SysOption> &option) {
        const auto lastNumberOfHotel = option ? option->setValue : QString();
        if (lastNumberOfHotel.isEmpty() && batch->cardSettings.usesEncoderWithoutGateway)
            return showMessageByKey("door_card_no_lot", "write_card_error");
        if (!lastNumberOfHotel.isEmpty()) // otherwise, a new card gets the same number as the room's earlier cards
            batch->cardSeriesNumber = QString::number(lastNumberOfHotel.toLongLong() + increment);
        writeCard(batch);
    };
    SysOptionFacadeService::findSysOptionByCatalogItem("interface", "doorcard_serial_number", {this, useNumberOfHotel});
}

void DoorCardManager::writeCard(const BatchPtr &batch)
{
    const auto &card = batch->card;
    const auto &lock = batch->doorLock;
    const bool isNewCard = card.isNewCard();
    const DoorCardData cardToWrite{.rmno = card.rmno,
                                   .lockNo = lock.lockNo,
                                   .cardType = isNewCard ? "true" : "false",
                                   .arr = card.arr,
                                   .dep = card.dep,
                                   .name = card.name,
                                   .lotno = batch->cardSeriesNumber,
                                   .building = lock.building,
                                   .floor = lock.floor,
                                   .accnt = QString::number(card.id.toId()),
                                   .vyRsvNo = batch->bookingNumber,
                                   .extFlag = lock.extFlag};
    const auto operation = batch->cardSettings.reportsOverwrittenCard ? DoorCardOperation::WriteAndReportOverwritten
                                                                      : DoorCardOperation::Write;
    // The late reply gets a copy of the job, because the batch may have continued with the next card.
    encoder.sendCommand(
        createEncoderCommand(operation, cardToWrite), encoder.link(),
        [=, this](const EncoderReply &reply) { handleWriteReply(batch, reply); },
        [this, job = CardWriteJob(*batch)](const EncoderReply &reply) { handleLateWriteReply(job, reply); });
}

void DoorCardManager::handleWriteReply(const BatchPtr &batch, const EncoderReply &reply)
{
    if (!reply.isDone)
        return handleWriteFailure(batch, reply);
    CardWriteJob job = *batch; // copies only the data of the current card
    if (job.options.increasesGuestCardCount) {
        // The reply to an earlier attempt may have arrived late. Then the server already has a record of this card, and
        // recordWrittenCard() must not add another.
        const bool isAlreadyRecorded = *job.isWritten;
        job.options.increasesGuestCardCount = !isAlreadyRecorded;
        *job.isWritten = true;
    }
    handleWrittenCard(job, reply, [=, this] { showResultAndContinue(batch, reply); });
}

void DoorCardManager::handleLateWriteReply(const CardWriteJob &job, const EncoderReply &reply)
{
    if (!reply.isDone || *job.isWritten)
        return;
    *job.isWritten = true;
    handleWrittenCard(job, reply,
                      [job] { showMessage(Language::text("door_card_late", job.card.rmno), "write_card_success"); });
}

void DoorCardManager::handleWriteFailure(const BatchPtr &batch, const EncoderReply &reply)
{
    if (reply.errorText.isEmpty()) // the user has already got an error message
        return;
    const bool hasNextCard = batch->currentCardIndex + 1 < batch->cards.size();
    const Prompt question{.text = batch->card.rmno + ": " + reply.errorText,
                          .title = reply.isOutcomeUnknown ? Language::infoAlert() : text("write_card_error"),
                          .yesLabel = text("door_card_again"),
                          .noLabel = hasNextCard ? text("door_card_skip") : QString(),
                          .cancelLabel = text(stopLabel)};
    showMessageOrQuestion(question, [=, this](Answer answer) {
        if (answer == Yes) {
            checkCardOwnerAndWriteCard(batch); // the user may have put another card on the encoder
        } else if (answer == No && hasNextCard) {
            ++batch->currentCardIndex;
            startNextCard(batch);
        }
    });
}

// Shows the validity that the encoder has reported, then continues with the next card.
void DoorCardManager::showResultAndContinue(const BatchPtr &batch, const EncoderReply &reply)
{
    ++batch->currentCardIndex;
    const bool isLast = batch->currentCardIndex == batch->cards.size();
    const auto &card = batch->card;
    const auto begin = reply.begin.isValid() ? reply.begin : card.arr;
    const auto end = reply.end.isValid() ? reply.end : card.dep;
    // "door_card_new" tells the user that a new card invalidates all other cards of the room.
    const auto successText = text(card.isNewCard() ? "door_card_new" : "door_card_copied") + u'\n' +
                             validityText(card.rmno + u' ' + card.name, begin, end);
    const bool isExistingCardWrittenAgain = !batch->options.increasesGuestCardCount;
    const auto *title = isExistingCardWrittenAgain ? "door_card_refreshed" : "write_card_success";
    if (isLast)
        return showMessage(successText, title);
    const Prompt question{
        .text = successText, .title = text(title), .yesLabel = text("go_on_write_card"), .noLabel = text(stopLabel)};
    showMessageOrQuestion(question, [=, this](Answer answer) {
        if (answer == Yes)
            startNextCard(batch);
    });
}

void DoorCardManager::handleWrittenCard(CardWriteJob job, const EncoderReply &reply, const Continuation &next)
{
    auto &card = job.card;
    if (job.cardSettings.usesEncoderWithoutGateway) {
        card.lotno = reply.lotNo;
        card.physicalCardNo = reply.physicalNo;
        card.uniqueFlag = reply.uniqueFlag;
        card.cardno = reply.physicalNo.isEmpty() ? reply.lotNo : reply.physicalNo;
        card.makeSource = job.options.source;
        if (card.name.isEmpty())
            card.name = text("temporary_write_card");
    } else if (!reply.cardNo.isEmpty()) {
        card.cardno = reply.cardNo;
    }
    recordSeriesNumber(job, reply);
    recordOverwrittenCard(job, reply);
    const auto recordAndContinue = [=, this] { recordWrittenCard(job, next); };
    if (reply.lockNo.isEmpty() || reply.lockNo == job.doorLock.lockNo)
        return recordAndContinue();

    // The encoder reported another lock. If it belongs to another room, the card is recorded for that room.
    const auto checkRoomOfLock = [=, this](const std::optional<DoorcardMap> &lock) {
        if (!lock || lock->rmno == job.card.rmno)
            return recordAndContinue();
        auto actualJob = job;
        actualJob.card.rmno = lock->rmno;
        const auto warnAboutWrongRoom = [=] {
            showMessage(Language::text("door_card_wrong_room", lock->rmno, job.card.rmno), "write_card_error");
        };
        // Doesn't emit cardWritten(), because the intended room still needs its card. Also warns the user if they give
        // up recording the card.
        recordCard(actualJob, warnAboutWrongRoom, warnAboutWrongRoom);
    };
    readDoorcardMapbyLockNo(reply.lockNo, {this, checkRoomOfLock}, {this, [=](const Fault &) { recordAndContinue(); }});
}

void DoorCardManager::recordSeriesNumber(const CardWriteJob &job, const EncoderReply &reply)
{
    if (!job.cardSettings.storesSeriesNumberFromEncoder || reply.lotNo.isEmpty())
        return;
    updateDoorCardMapLotNo(reply.lockNo, reply.lotNo);
    const bool isNewCard = job.card.isNewCard();
    // With the other settings for which areSeriesNumbersCountedByHotel() is true, this program never changes the
    // hotel's number.
    if (isNewCard && job.cardSettings.cardSeriesNumberScope == DoorCardSettings::CountedByHotel)
        SysOptionFacadeService::updateSysOptionByitem("interface", "doorcard_serial_number", reply.lotNo);
}

// If another card was overwritten, tells the server that it no longer exists.
void DoorCardManager::recordOverwrittenCard(const CardWriteJob &job, const EncoderReply &reply)
{
    const auto &card = job.card;
    const bool hasOverwrittenCard = !reply.overwrittenCardId.isEmpty() && reply.overwrittenCardValidFrom.isValid() &&
                                    reply.overwrittenCardValidUntil.isValid();
    if (!hasOverwrittenCard)
        return;
    // This setting subtracts the card from the guest who gets the new one, no matter whose card it was.
    if (job.cardSettings.subtractsCancelledCardFromGuest) {
        if (card.num.orZero() > 0)
            recordCancellation(card, [this, card] { Q_EMIT guestCardCountChangedBy(card, -1); });
        return;
    }
    const DoorCardOwner overwrittenCard{
        .rmno = card.rmno, .begin = reply.overwrittenCardValidFrom, .end = reply.overwrittenCardValidUntil};
    recordCancellation(createCancelledCardRecord(overwrittenCard, reply.remark), [] {});
}

void DoorCardManager::recordWrittenCard(const CardWriteJob &job, const Continuation &next)
{
    Q_EMIT cardWritten(job.card);
    const bool isNewCard = job.card.isNewCard();
    if (isNewCard) // a lost card no longer opens the door
        SealedStore::remove(lostCardStorePath(), job.card.rmno);
    const bool isAlreadyRecorded = !job.options.increasesGuestCardCount;
    if (isAlreadyRecorded)
        return next();
    // If the server can't record the card, the user may give up. With a direct encoder, no further cards are made then.
    const Continuation stop = [] {};
    recordCard(job, next, job.cardSettings.usesEncoderWithoutGateway ? stop : next);
}

void DoorCardManager::recordCard(const CardWriteJob &job, const Continuation &recorded, const Continuation &givenUp)
{
    const auto reportRecorded = [=, this] {
        Q_EMIT guestCardCountChangedBy(job.card, 1);
        recorded();
    };
    const auto promptToRetry = [=, this](const Fault &) {
        const Prompt question{.text = text("logout_card_failed_error"), // "The card couldn't be recorded. ..."
                              .title = text("write_card_fail"),
                              .yesLabel = text("anew_record"),
                              .cancelLabel = text("cancelLabel")};
        showMessageOrQuestion(question, [=, this](Answer answer) {
            if (answer == Yes)
                recordCard(job, recorded, givenUp);
            else
                givenUp();
        });
    };
    constexpr bool alwaysTrue = true;
    if (job.cardSettings.usesEncoderWithoutGateway)
        writeMainCardByNew(job.card, alwaysTrue, {this, reportRecorded}, {this, promptToRetry});
    else
        singalDoorcardMake(job.card, /*ofStay=*/job.options.isGuestCheckedIn, {this, reportRecorded},
                           {this, promptToRetry});
}
