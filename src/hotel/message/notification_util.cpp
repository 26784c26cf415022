#include "hotel/message/notification_util.h"

#include "base/program/config.h"
#include "hotel/message/message_centre.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "local/store/database.h"
#include "local/store/key_value_store.h"
#include "local/sync.h"

#include <cmath>

using namespace EncryptedLocalStoreUtil;

// Returns the key under which the time stamp of the last message is stored. Each hotel has its own.
static QString pollTimestampKey()
{
    const HotelIds hotel; // where the user is logged in
    return hotel.group.toString() + '_' + hotel.hotel.toString() + '_' + UserManager::getHotelCode() + "_asyncdate" +
           (LoadConfig::isTrain ? "_training" : "");
}

NotificationUtil::NotificationUtil()
    : pollTask(/*seconds=*/1, [this] { pollServer(); }) // start() sets the interval
{}

NotificationUtil &NotificationUtil::getInstance()
{
    static NotificationUtil util;
    return util;
}

std::optional<int> NotificationUtil::pollSecondsToTicks(const QString &seconds)
{
    bool isNumber;
    const double interval = seconds.toDouble(&isNumber);
    constexpr double tooLong = 1e6; // more than eleven days; a much larger number wouldn't fit into an int
    const bool isValid = isNumber && interval > 0 && interval < tooLong;
    if (!isValid)
        return {};
    return int(std::ceil(interval)) + 1; // periodic requests are sent a second later than configured
}

void NotificationUtil::start()
{
    isPollReplyPending = false;                        // may still be set from the previous login
    Database::getInstance().loadClass<AsyncMessage>(); // creates the table for messages if there is none
    const auto pollTicks = pollSecondsToTicks(optionValue("system", "message_cycle"));
    if (pollTicks) {
        pollTask.setInterval(*pollTicks);
        pollTask.start();
    }
    pollServer();
}

void NotificationUtil::stop()
{
    pollTask.stop();
    MessageCentre::getInstance().clearCachedMessages();
}

void NotificationUtil::pollServer()
{
    if (isPollReplyPending)
        return;
    isPollReplyPending = true;
    SyncDBUtil::clearCacheIfTablesChanged(); // another instance of the program may have updated the code tables
    auto *owner = UserManager::sessionContext();
    const auto stamp = getItem(pollTimestampKey());
    const auto stampOrNull = stamp.isEmpty() ? QString() : stamp; // null before the first message
    const auto handleMessages = [this](const QList<AsyncMessage> &messages) {
        isPollReplyPending = false;
        processMessages(messages);
    };
    AsyncMessageFacadeService::getMessagesByDate(stampOrNull, {owner, handleMessages},
                                                 {owner, [this](const Fault &) { isPollReplyPending = false; }});
    Q_EMIT pollRequestSent();
}

void NotificationUtil::processMessages(const QList<AsyncMessage> &messages)
{
    for (auto message : messages) { // copies, because insert() needs a record that it can change
        if (const auto change = AsyncMessageUtil::parseCodeChange(message)) {
            const HotelIds currentHotel;
            // Fetches the changed code table.
            SyncDBUtil().asyncCode(currentHotel, change->entityName, change->modifyDatetime);
        } else if (const auto setting =
                       AsyncMessageUtil::parseSharedSetting(message, UserManager::getWorkStationCode())) {
            Q_EMIT sharedSettingReceived(*setting, message.fromClient);
        } else if (AsyncMessageUtil::isForHumanReaders(message)) {
            Database::getInstance().insert(RecordType::of<AsyncMessage>(), &message, Database::Replace);
        }
    }
    const auto previousTimestamp = getItem(pollTimestampKey());
    const auto latestTimestamp = AsyncMessageUtil::latestTimestamp(messages, previousTimestamp);
    if (latestTimestamp != previousTimestamp)
        setItem(pollTimestampKey(), latestTimestamp);
    MessageCentre::getInstance().fetchMessages();
}
