#pragma once

#include "hotel/message/message_service.h"

// Messages that are for workstations, not for people. Their fields are separated by "|".
namespace AsyncMessageUtil {

inline constexpr QChar SPLIT_CHAR{u'|'};

// A setting of this workstation that another one sends to others; their users are asked before it is stored.
struct Setting
{
    QString addresses; // of the sender
    QString key, description, value;
};
// Sends a setting to the workstations in `receivers`, whose codes are separated by ",". Answers false, and sends
// nothing, for text that can't travel.
bool saveAsyncMessage(const QString &receivers, const Setting &setting, const Callback<> &success);
// Nothing unless the message brings this workstation a setting that may be sent.
std::optional<Setting> parseSetting(const AsyncMessage &message, const QString &workStation);

// A code table that changed on the server.
struct CodeChange
{
    QString entityName;
    QDateTime modifyDatetime;
};
std::optional<CodeChange> parseCodeChange(const AsyncMessage &message);

// Not for workstations, and no announcement.
bool isForUsers(const AsyncMessage &message);
// Whether a message is for this user: from somebody else, to the user, the department or everybody.
bool isAddressedTo(const AsyncMessage &message, const QString &user, const QString &department);

// What the next question for messages starts from.
QString latestTimestamp(const QList<AsyncMessage> &answer, const QString &last);

} // namespace AsyncMessageUtil
