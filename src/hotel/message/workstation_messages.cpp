#include "hotel/message/workstation_messages.h"

#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/local_settings.h"

namespace AsyncMessageUtil {

static constexpr QLatin1String sharedSettingHeader{"LocalStoreDB"}, codeChangeHeader{"CODE_SYNC"};

bool saveAsyncMessage(const QString &receivers, const SharedSetting &setting, const Callback<> &success)
{
    const HotelIds hotel;
    const auto senderWorkStation = UserManager::getWorkStationCode();
    const QStringList fields{Language::text("kestrin_interface_set"),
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
    if (!LocalSettings::isShareable(setting.key, setting.value) || body.count(SPLIT_CHAR) != fields.size() - 1)
        return false;
    AsyncMessageFacadeService::saveNormalMessage(hotel, senderWorkStation, receivers, sharedSettingHeader, body,
                                                 "86400000", success);
    return true;
}

std::optional<SharedSetting> parseSharedSetting(const AsyncMessage &message, const QString &workStation)
{
    const auto fields = message.body.split(SPLIT_CHAR);
    if (message.header != sharedSettingHeader || workStation.isEmpty() ||
        !message.toClient.split(u',').contains(workStation) || fields.size() != 10 ||
        !LocalSettings::isShareable(fields[7], fields[9]))
        return {};
    return SharedSetting{fields[4], fields[7], fields[8], fields[9]};
}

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
           !message.header.startsWith(u"MARQUEE");
}

bool isAddressedToUser(const AsyncMessage &message, const QString &user, const QString &department)
{
    if (!isForHumanReaders(message) || message.fromClient == user)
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
        const bool isWritten = message.timestamp.hasValue() && !message.header.startsWith(u"MARQUEE");
        if (isWritten && !(newestTimestamp.hasValue() && newestTimestamp > message.timestamp))
            newestTimestamp = message.timestamp;
    }
    return newestTimestamp.hasValue() ? newestTimestamp.toString() : last;
}

} // namespace AsyncMessageUtil
