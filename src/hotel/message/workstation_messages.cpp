#include "hotel/message/workstation_messages.h"

#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/local_settings.h"

namespace AsyncMessageUtil {

static constexpr QLatin1String sharedSettingHeader{"LocalStoreDB"}, codeChangeHeader{"CODE_SYNC"};
static constexpr QLatin1String announcementHeaderPrefix{"MARQUEE"};
static constexpr auto timeToLiveInMilliseconds = "86400000"; // one day, sent as text

// The positions of the fields in the text of a shared setting.
enum SharedSettingField {
    TitleField,
    HotelGroupField,
    HotelField,
    SenderField,
    SenderAddressesField,
    ReceiversField,
    HeaderField,
    KeyField,
    DescriptionField,
    ValueField,
    SharedSettingFieldCount
};

// Despite its general name, only sends a device setting to other workstations.
bool saveAsyncMessage(const QString &receivers, const SharedSetting &setting, const Callback<> &success)
{
    const HotelIds hotel; // where the user is logged in
    const auto senderWorkStation = UserManager::getWorkStationCode();
    // In the order of SharedSettingField.
    const QStringList fields{Language::text("kestrin_interface_set" /* "Device settings" */),
                             hotel.group.toString(),
                             hotel.hotel.toString(),
                             senderWorkStation,
                             setting.senderNetworkAddresses,
                             receivers,
                             sharedSettingHeader,
                             setting.key,
                             setting.description,
                             setting.value};
    const auto body = fields.join(SPLIT_CHAR);
    const bool containsSplitChar = body.count(SPLIT_CHAR) != fields.size() - 1;
    if (!LocalSettings::isShareable(setting.key, setting.value) || containsSplitChar)
        return false;
    AsyncMessageFacadeService::saveNormalMessage(senderWorkStation, receivers, sharedSettingHeader, body,
                                                 timeToLiveInMilliseconds, success);
    return true;
}

std::optional<SharedSetting> parseSharedSetting(const AsyncMessage &message, const QString &workStation)
{
    const auto fields = message.body.split(SPLIT_CHAR);
    const bool isForWorkStation = !workStation.isEmpty() && message.toClient.split(u',').contains(workStation);
    if (message.header != sharedSettingHeader || !isForWorkStation || fields.size() != SharedSettingFieldCount)
        return {};
    const SharedSetting setting{.senderNetworkAddresses = fields[SenderAddressesField],
                                .key = fields[KeyField],
                                .description = fields[DescriptionField],
                                .value = fields[ValueField]};
    return LocalSettings::isShareable(setting.key, setting.value) ? std::optional(setting) : std::nullopt;
}

// The text has two fields: the name of the changed code table, and the time of the change in milliseconds.
std::optional<CodeChange> parseCodeChange(const AsyncMessage &message)
{
    bool isNumber;
    const qint64 time = message.body.section(SPLIT_CHAR, 1, 1).toLongLong(&isNumber);
    if (message.header != codeChangeHeader || !isNumber)
        return {};
    return CodeChange{message.body.section(SPLIT_CHAR, 0, 0), QDateTime::fromMSecsSinceEpoch(time)};
}

bool isForHumanReaders(const AsyncMessage &message)
{
    return message.header != sharedSettingHeader && message.header != codeChangeHeader &&
           !message.header.startsWith(announcementHeaderPrefix);
}

bool isAddressedToUser(const AsyncMessage &message, const QString &user, const QString &department)
{
    const bool isSentByThisUser = message.fromClient == user; // messages between programs have a workstation there
    if (!isForHumanReaders(message) || isSentByThisUser)
        return false;
    const auto receivers = message.toClient.split(u',', Qt::SkipEmptyParts);
    return receivers.isEmpty() || receivers.contains(user) ||
           (!department.isEmpty() && receivers.contains("DEP:" + department));
}

QString latestTimestamp(const QList<AsyncMessage> &answer, const QString &last)
{
    Num newestTimestamp;
    for (const auto &message : answer) {
        // Ignores announcements, because their time stamp can be in the future. With such a time stamp in the next
        // request, all messages before it would be missed.
        if (!message.timestamp.hasValue() || message.header.startsWith(announcementHeaderPrefix))
            continue;
        const bool isOlder = newestTimestamp.hasValue() && newestTimestamp > message.timestamp;
        if (!isOlder)
            newestTimestamp = message.timestamp;
    }
    return newestTimestamp.hasValue() ? newestTimestamp.toString() : last;
}

} // namespace AsyncMessageUtil
