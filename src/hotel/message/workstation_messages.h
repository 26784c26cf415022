#pragma once

#include "hotel/message/message_service.h"

// Messages that are processed by the program on another workstation, not read by a user. Their fields are separated by
// "|".
namespace AsyncMessageUtil {

inline constexpr QChar SPLIT_CHAR{u'|'};

// A setting that one workstation sends to others. The users there have to agree before it is stored.
struct SharedSetting
{
    QString senderNetworkAddresses;
    QString key, description, value;
};
// Sends a setting to other workstations. `receivers` are their codes, separated by ",". Returns false without sending
// anything if this setting must not be shared, or if it contains a "|".
bool saveAsyncMessage(const QString &receivers, const SharedSetting &setting, const Callback<> &success);
// Returns the setting that the message contains. Returns nothing if it contains none, is for another workstation, or if
// the setting must not be shared.
std::optional<SharedSetting> parseSharedSetting(const AsyncMessage &message, const QString &workStation);

// Says that a code table was changed on the server.
struct CodeChange
{
    QString entityName;
    QDateTime modifyDatetime;
};
std::optional<CodeChange> parseCodeChange(const AsyncMessage &message);

// Whether the message is for users to read. False for messages between programs, and for announcements in the top bar.
bool isForHumanReaders(const AsyncMessage &message);
// Whether another user has sent the message to this user, to this department or to everybody.
bool isAddressedToUser(const AsyncMessage &message, const QString &user, const QString &department);

// Returns the time stamp for the next request: that of the newest message in `answer`, or `last` if there is none.
QString latestTimestamp(const QList<AsyncMessage> &answer, const QString &last);

} // namespace AsyncMessageUtil
