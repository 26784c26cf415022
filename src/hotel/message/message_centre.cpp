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
    const HotelIds hotel; // where the user is logged in
    return {hotel.group.toDouble(), hotel.hotel.toDouble()};
}

// Converts a message that has to be passed on to a guest to a row with the fields of an AsyncMessage.
QVariant guestMessageToRow(const QVariant &row)
{
    const auto fieldText = [&](const char *field) { return value(row, field).toString(); };
    const QString body = Language::text("rmno_colon") + fieldText("rmno") + u';' + Language::text("name_colon") +
                         fieldText("name") + u';' + Language::text("leave_message_colon") + fieldText("content");
    const auto state = fieldText("sta") == MessageLocator::Pending ? AsyncMessage::Undelivered : AsyncMessage::Done;
    return QVariantMap{{"id", value(row, "id")},
                       {"accnt", value(row, "accnt")},
                       {"header", Language::text("guesthouse_ly" /* "Guest message" */)},
                       {"body", body},
                       {"createUser", value(row, "sendUser")},
                       {"timeToLive", state},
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
void updateRoomsInReminders(QList<AlarmClock> reminders, const Callback<QList<AlarmClock>> &done)
{
    QVariantList stayIds;
    for (const auto &reminder : reminders)
        if (reminder.accnt > 0)
            stayIds << reminder.accnt.toId();
    if (stayIds.isEmpty())
        return done(reminders);
    auto *login = UserManager::sessionContext();
    const auto updateTexts = [=](const QVariantList &stays) mutable {
        for (auto &reminder : reminders) {
            const auto staysOfReminder = filterRows(
                stays, [&](const QVariant &row) { return value(row, "id").toDouble() == reminder.accnt.toDouble(); });
            const auto stay = staysOfReminder.value(0); // invalid if no stay was found
            const auto roomAndName = value(stay, "rmno").toString() + u' ' + value(stay, "name").toString();
            reminder.updateRoomNumber(roomAndName); // without a stay, changes nothing
            // Marks the reminder if its guest has already left, because there may be another guest in the room now.
            // The server's list doesn't contain guests who have left and paid everything.
            const bool hasGuestLeft = !stay.isValid() || value(stay, "sta").toString() == StaySta::LEFT_ACCOUNT_OPEN;
            if (reminder.accnt > 0 && hasGuestLeft)
                reminder.body += QStringLiteral(" (") + Language::text("resrv_sta_left" /* "Checked out" */) + u')';
        }
        done(reminders);
    };
    FCommonFacadeService::listBySyslistMeta("list_master_cur_f", bindSqlValues(u"a.id in (?)", {QVariant(stayIds)}),
                                            {login, updateTexts}, {login, [=](const Fault &) { done(reminders); }});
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

// The requests that fetchMessages() sends.
enum MessageSource { DueAlarms, PastAlarms, UndeliveredGuestMessages, DeliveredGuestMessages, MessageSourceCount };

struct MessageCentre::FetchedMessages
{
    std::array<std::optional<QVariantList>, MessageSourceCount> rowsBySource; // unset if the request has failed
    int pendingReplyCount = MessageSourceCount;
};

// Sends a request for each MessageSource. Shows the messages when the last reply has arrived.
void MessageCentre::fetchMessages()
{
    auto *owner = UserManager::sessionContext();
    const auto fetched = std::make_shared<FetchedMessages>();
    // Does nothing if fetchMessages() was called again meanwhile.
    const auto showIfLatest = latestRefreshRequest([this, fetched, owner] { showFetchedMessages(*fetched, owner); });
    const auto finishRequest = [fetched, showIfLatest] {
        --fetched->pendingReplyCount;
        if (fetched->pendingReplyCount == 0)
            showIfLatest();
    };
    const auto storeRows = [fetched, finishRequest](MessageSource source, const QVariantList &rows) {
        fetched->rowsBySource[source] = rows;
        finishRequest();
    };
    // If a request fails, the previous messages of its kind are kept.
    const BackgroundCallScope backgroundScope({owner, [finishRequest](const Fault &) { finishRequest(); }});
    // Only uses the latest reply. An older one may contain reminders that are done by now, and they must not ring
    // again.
    const auto storeAlarms = latestAlarmRequest([storeRows](const QList<AlarmClock> &due) {
        StaticVar::timesArray = due; // the reminders that will ring
        storeRows(DueAlarms, toVariantRows(due));
    });
    // Also runs in the background, like the request for the reminders.
    const auto updateRoomsAndStoreAlarms = bindToCallContext([=](const QList<AlarmClock> &due) {
        updateRoomsInReminders(due, {owner, storeAlarms});
    });
    const auto storePastAlarms = [storeRows](const QList<AlarmClock> &alarms) {
        storeRows(PastAlarms, toVariantRows(alarms));
    };
    const auto storeUndeliveredMessages = [storeRows](const QVariantList &rows) {
        storeRows(UndeliveredGuestMessages, guestMessagesToRows(rows));
    };
    const auto storeDeliveredMessages = [storeRows](const QVariantList &rows) {
        storeRows(DeliveredGuestMessages, guestMessagesToRows(rows));
    };
    constexpr auto alwaysEmpty = ""; // the server expects this argument, but its meaning isn't known
    FAlarmClockFacadeService::findAlarmClockEffective(alwaysEmpty, {owner, updateRoomsAndStoreAlarms});
    FAlarmClockFacadeService::findAlarmClockInvalid(alwaysEmpty, {owner, storePastAlarms});
    MessageLocatorFacadeService::auditMessageNotConvey({owner, storeUndeliveredMessages});
    MessageLocatorFacadeService::auditMessageConvey({owner, storeDeliveredMessages});
}

void MessageCentre::showFetchedMessages(const FetchedMessages &fetched, QObject *currentLogin)
{
    const bool isOtherLogin = login != currentLogin;
    login = currentLogin;
    if (isOtherLogin)
        messagesBySource.clear();
    messagesBySource.resize(MessageSourceCount);
    hasFetchedAllKinds = true;
    for (int source = 0; source < MessageSourceCount; ++source) {
        const auto &rows = fetched.rowsBySource[source];
        if (rows)
            messagesBySource[source] = *rows;
        else
            hasFetchedAllKinds = false;
    }
    pendingRows = messagesBySource[DueAlarms] + messagesBySource[UndeliveredGuestMessages];
    doneRows = messagesBySource[PastAlarms] + messagesBySource[DeliveredGuestMessages];
    addMessagesFromLocalDatabase();
    Q_EMIT messagesChanged();
}

// Adds messages from the local database. It contains the messages of all users of this workstation, so they are
// filtered.
void MessageCentre::addMessagesFromLocalDatabase()
{
    const auto user = UserManager::getUser();
    const auto messagesOfHotel = Database::getInstance().select<AsyncMessage>(
        "WHERE hotelGroupId = ? AND hotelId = ? ORDER BY timestamp DESC", currentGroupAndHotelId());
    QVariantList pending, done;
    for (const auto &message : messagesOfHotel) {
        if (!user || !AsyncMessageUtil::isAddressedToUser(message, user->code, user->deptCode))
            continue;
        auto &rows = message.isDone() ? done : pending;
        rows << QVariant::fromValue(message);
    }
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
    // The requests run in the background, so that they don't interrupt the user.
    const BackgroundCallScope backgroundScope(this, &MessageCentre::refreshAndReportFailure);
    // A row is a reminder, a message from another user, or a map with a message to a guest.
    for (const auto &row : rows) {
        if (row.metaType() == QMetaType::fromType<AlarmClock>())
            markReminderAsDone(row.value<AlarmClock>());
        else if (row.metaType() == QMetaType::fromType<AsyncMessage>())
            markUserMessageAsDone(row.value<AsyncMessage>());
        else
            MessageLocatorFacadeService::conveyMessage(value(row, "id").value<Num>(),
                                                       {this, &MessageCentre::fetchMessages});
    }
    fetchMessages(); // messages from other users are already marked in the local database
}

void MessageCentre::refreshAndReportFailure(const Fault &fault)
{
    fetchMessages();
    constexpr bool showAlert = true;
    Q_EMIT Service::dispatcher()->remoteCallFailed(fault, showAlert);
}

// A colleague may have postponed the wake-up call after it rang here. Then it must not be marked as done.
void MessageCentre::markReminderAsDone(const AlarmClock &reminder)
{
    const auto finishUnlessPostponed = [=, this](const QList<AlarmClock> &currentReminders) {
        // The scope in markMessagesAsDone() ended before this reply arrived.
        const BackgroundCallScope backgroundScope(this, &MessageCentre::refreshAndReportFailure);
        const bool isPostponed = std::ranges::any_of(currentReminders, [&](const AlarmClock &current) {
            return current.id == reminder.id && current.times != reminder.times;
        });
        const auto &markAsDone = FAlarmClockFacadeService::updateAsyncMessageFalse;
        if (isPostponed)
            fetchMessages();
        else
            markAsDone(reminder.id, {this, &MessageCentre::fetchMessages});
    };
    constexpr auto alwaysEmpty = "";
    FAlarmClockFacadeService::findAlarmClockEffective(alwaysEmpty, {this, finishUnlessPostponed});
}

void MessageCentre::markUserMessageAsDone(const AsyncMessage &message)
{
    if (message.isDone())
        return;
    updateTimeToLiveOfStoredMessage(message, AsyncMessage::Done);
    const auto revertAndReportFailure = [=, this](const Fault &fault) {
        updateTimeToLiveOfStoredMessage(message, message.timeToLive); // `message` still has the former value
        refreshAndReportFailure(fault);
    };
    AsyncMessageFacadeService::updateAsyncMessageFalse(message.id, {this, &MessageCentre::fetchMessages},
                                                       {this, revertAndReportFailure});
}

void MessageCentre::deleteDoneMessages()
{
    for (const auto &row : std::as_const(doneRows))
        if (row.metaType() == QMetaType::fromType<AsyncMessage>())
            Database::getInstance().remove(row.value<AsyncMessage>());
    const auto deleteGuestMessages = [this] {
        MessageLocatorFacadeService::deleteConverMessage({this, [this] { fetchMessages(); }});
    };
    constexpr int alwaysZero = 0;
    FAlarmClockFacadeService::deleteAsyncMessageInvalid(alwaysZero, {this, deleteGuestMessages});
}
