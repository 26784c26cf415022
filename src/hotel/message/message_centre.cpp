#include "hotel/message/message_centre.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/message/workstation_messages.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_parts.h"
#include "local/store/database.h"
#include "remote/call_context.h"

namespace {

QVariantList currentGroupAndHotelId()
{
    const HotelIds hotel;
    return {hotel.group.toDouble(), hotel.hotel.toDouble()};
}

QVariant guestMessageToRow(const QVariant &row)
{
    const auto fieldText = [&](const char *field) { return value(row, field).toString(); };
    const QString body = Language::text("rmno_colon") + fieldText("rmno") + u';' + Language::text("name_colon") +
                         fieldText("name") + u';' + Language::text("leave_message_colon") + fieldText("content");
    return QVariantMap{
        {"id", value(row, "id")},
        {"accnt", value(row, "accnt")},
        {"header", Language::text("guesthouse_ly")},
        {"body", body},
        {"createUser", value(row, "sendUser")},
        {"timeToLive", fieldText("sta") == MessageLocator::Pending ? AsyncMessage::Undelivered : AsyncMessage::Done},
        {"timestamp", value(row, "activeBegin").toDateTime().toMSecsSinceEpoch()}};
}

QVariantList guestMessagesToRows(const QVariantList &rows)
{
    QVariantList messages;
    for (const auto &row : rows)
        messages << guestMessageToRow(row);
    return messages;
}

// Updates the guests' room numbers in the texts of reminders.
void updateRoomsInReminders(QList<AlarmClock> calls, const Callback<QList<AlarmClock>> &done)
{
    QVariantList accounts;
    for (const auto &call : calls)
        if (call.accnt > 0)
            accounts << call.accnt.toId();
    if (accounts.isEmpty())
        return done(calls);
    auto *login = UserManager::sessionContext();
    const auto addNames = [=](const QVariantList &stays) mutable {
        for (auto &call : calls) {
            const auto stay = filterRows(stays, [&](const QVariant &row) {
                                  return value(row, "id").toDouble() == call.accnt.toDouble();
                              }).value(0);
            call.updateRoomNumber(value(stay, "rmno").toString() + u' ' + value(stay, "name").toString());
            // Marks the reminder if its guest has already left, because there may be another guest in the room now.
            const bool hasGuestLeft = !stay.isValid() || value(stay, "sta").toString() == StaySta::LEFT_ACCOUNT_OPEN;
            if (call.accnt > 0 && hasGuestLeft)
                call.body += QStringLiteral(" (") + Language::text("resrv_sta_left") + u')';
        }
        done(calls);
    };
    FCommonFacadeService::listBySyslistMeta("list_master_cur_f", bindSqlValues(u"a.id in (?)", {QVariant(accounts)}),
                                            {login, addNames}, {login, [=](const Fault &) { done(calls); }});
}

void updateTimeToLiveOfStoredMessage(AsyncMessage message, Num timeToLive)
{
    message.timeToLive = timeToLive;
    Database::getInstance().update(message);
}

} // namespace

MessageCentre &MessageCentre::getInstance()
{
    static MessageCentre centre;
    return centre;
}

void MessageCentre::fetchMessages()
{
    enum Source { DueAlarms, PastAlarms, Undelivered, Delivered, SourceCount };
    struct Answers
    {
        std::array<std::optional<QVariantList>, SourceCount> rows;
        int pendingReplyCount = SourceCount;
    };
    const auto answers = std::make_shared<Answers>();
    auto *owner = UserManager::sessionContext();
    const auto showFetchedMessages = latestRefreshRequest([this, answers, owner] {
        if (std::exchange(login, owner) != owner)
            messagesBySource.clear();
        messagesBySource.resize(SourceCount);
        hasFetchedAllKinds = true;
        for (int source = 0; source < SourceCount; ++source) {
            hasFetchedAllKinds &= answers->rows[source].has_value();
            if (answers->rows[source])
                messagesBySource[source] = *answers->rows[source];
        }
        pendingRows = messagesBySource[DueAlarms] + messagesBySource[Undelivered];
        doneRows = messagesBySource[PastAlarms] + messagesBySource[Delivered];
        addMessagesFromLocalDatabase();
        Q_EMIT messagesChanged();
    });
    const auto finishRequest = [answers, showFetchedMessages] {
        --answers->pendingReplyCount;
        if (answers->pendingReplyCount == 0)
            showFetchedMessages();
    };
    const auto storeRows = [answers, finishRequest](Source source, const QVariantList &rows) {
        answers->rows[source] = rows;
        finishRequest();
    };
    const BackgroundCallScope backgroundScope({owner, [finishRequest](const Fault &) { finishRequest(); }});
    // Only uses the latest reply. An older one may contain reminders that are done by now, and they must not ring
    // again.
    const auto storeAlarms = latestAlarmRequest([storeRows](const QList<AlarmClock> &due) {
        StaticVar::timesArray = due;
        storeRows(DueAlarms, toVariantRows(due));
    });
    const auto fetchRooms = bindToCallContext([=](const QList<AlarmClock> &due) {
        updateRoomsInReminders(due, {owner, storeAlarms});
    });
    FAlarmClockFacadeService::findAlarmClockEffective("", {owner, fetchRooms});
    FAlarmClockFacadeService::findAlarmClockInvalid(
        "", {owner, [storeRows](const QList<AlarmClock> &alarms) { storeRows(PastAlarms, toVariantRows(alarms)); }});
    MessageLocatorFacadeService::auditMessageNotConvey(
        {owner, [storeRows](const QVariantList &rows) { storeRows(Undelivered, guestMessagesToRows(rows)); }});
    MessageLocatorFacadeService::auditMessageConvey(
        {owner, [storeRows](const QVariantList &rows) { storeRows(Delivered, guestMessagesToRows(rows)); }});
}

// Adds messages from the local database. It contains the messages of all users of this workstation, so they are
// filtered.
void MessageCentre::addMessagesFromLocalDatabase()
{
    const auto user = UserManager::getUser();
    QVariantList pending, done;
    for (const auto &message : Database::getInstance().select<AsyncMessage>(
             "WHERE hotelGroupId = ? AND hotelId = ? ORDER BY timestamp DESC", currentGroupAndHotelId()))
        if (user && AsyncMessageUtil::isAddressedToUser(message, user->code, user->deptCode))
            (message.isDone() ? done : pending) << QVariant::fromValue(message);
    pendingRows = pending + pendingRows;
    doneRows = done + doneRows;
}

void MessageCentre::clearCachedMessages()
{
    pendingRows.clear();
    doneRows.clear();
    StaticVar::timesArray.clear();
}

void MessageCentre::markMessagesAsDone(const QVariantList &rows)
{
    const Callback<> refreshed{this, [this] { fetchMessages(); }};
    const auto failed = [this](const Fault &fault) {
        fetchMessages();
        Q_EMIT Service::dispatcher()->remoteCallFailed(fault, true);
    };
    // The requests run in the background, so that they don't interrupt the user.
    const BackgroundCallScope backgroundScope({this, failed});
    for (const auto &row : rows) {
        const Num id = value(row, "id").value<Num>();
        if (row.metaType() == QMetaType::fromType<AlarmClock>()) {
            // A colleague may have postponed the wake-up call after it rang here. Then it must not be marked as done.
            const auto finishCall = [=, this, times = row.value<AlarmClock>().times](const QList<AlarmClock> &current) {
                const BackgroundCallScope nestedBackground({this, failed});
                if (std::ranges::any_of(current,
                                        [&](const AlarmClock &call) { return call.id == id && call.times != times; }))
                    fetchMessages();
                else
                    FAlarmClockFacadeService::updateAsyncMessageFalse(id, refreshed);
            };
            FAlarmClockFacadeService::findAlarmClockEffective("", {this, finishCall});
        } else if (row.metaType() == QMetaType::fromType<AsyncMessage>()) {
            const auto message = row.value<AsyncMessage>();
            if (message.isDone())
                continue;
            updateTimeToLiveOfStoredMessage(message, AsyncMessage::Done);
            AsyncMessageFacadeService::updateAsyncMessageFalse(id, refreshed, {this, [=](const Fault &fault) {
                                                                                   updateTimeToLiveOfStoredMessage(
                                                                                       message, message.timeToLive);
                                                                                   failed(fault);
                                                                               }});
        } else {
            MessageLocatorFacadeService::conveyMessage(id, refreshed);
        }
    }
    fetchMessages();
}

void MessageCentre::deleteDoneMessages()
{
    for (const auto &row : std::as_const(doneRows))
        if (row.metaType() == QMetaType::fromType<AsyncMessage>())
            Database::getInstance().remove(row.value<AsyncMessage>());
    const auto deleteGuestMessages = [this] {
        MessageLocatorFacadeService::deleteConverMessage({this, [this] { fetchMessages(); }});
    };
    FAlarmClockFacadeService::deleteAsyncMessageInvalid(0, {this, deleteGuestMessages});
}
