#pragma once

#include "hotel/message/message.h"
#include "remote/remote.h"

// Messages between users, and between workstations. `timeToLive` is a number of milliseconds, sent as text.
namespace AsyncMessageFacadeService {
inline constexpr auto destination = "asyncMessageFacadeService";
inline constexpr Remote<void(HotelIds, QString from, QString to, QString header, QString body, QString timeToLive)>
    saveNormalMessage{destination, "saveNormalMessage"};
// Returns the messages that are newer than `stamp`. Pass the time stamp of the last message that was received, or null
// in the first request.
inline constexpr Remote<QList<AsyncMessage>(HotelIds, TextOrNull stamp)> getMessagesByDate{
    destination, "getMessagesByDate", NoBusyMask};
// Marks a message as done.
inline constexpr Remote<void(HotelIds, Num message)> updateAsyncMessageFalse{destination, "updateAsyncMessageFalse"};
// Sent in the background after each login. The reply isn't used.
inline constexpr Remote<void(HotelIds)> updateAsyncMessageForCompress{destination, "updateAsyncMessageForCompress",
                                                                      NoBusyMask};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void(HotelIds, QString, QDateTime)> saveCodeSyncMessage{destination, "saveCodeSyncMessage"};
inline constexpr Remote<void(HotelIds, QString, QString, QString, QString, QString)> saveMessage{destination,
                                                                                                 "saveMessage"};
inline constexpr Remote<void(HotelIds, QString, QVariantList, QString, QString, QString)> saveMessageToMutliClient{
    destination, "saveMessageToMutliClient"};
} // namespace AsyncMessageFacadeService

// Reminders, such as a guest's wake-up calls.
namespace FAlarmClockFacadeService {
inline constexpr auto destination = "fAlarmClockFacadeService";
// Return the reminders that are still open, or those that are done.
inline constexpr Remote<QList<AlarmClock>(HotelIds, QString alwaysEmpty)> findAlarmClockEffective{
    destination, "findAlarmClockEffective", NoBusyMask},
    findAlarmClockInvalid{destination, "findAlarmClockInvalid", NoBusyMask};
inline constexpr Remote<QList<AlarmClock>(HotelIds, Num stay)> findAlarmClockAllByAccnt{destination,
                                                                                        "findAlarmClockAllByAccnt"};
// Adds a reminder. `time` is when it rings, and `timeToLive` a number of milliseconds.
inline constexpr Remote<void(HotelIds, QString from, QString to, QString header, QString body, Num stay, QString time,
                             QString timeToLive)>
    saveNormalMessage{destination, "saveNormalMessage"};
// Marks a reminder as done.
inline constexpr Remote<void(HotelIds, Num reminder)> updateAsyncMessageFalse{destination, "updateAsyncMessageFalse"};
// Deletes the reminders that are done.
inline constexpr Remote<void(HotelIds, Num alwaysZero)> deleteAsyncMessageInvalid{destination,
                                                                                  "deleteAsyncMessageInvalid"};
inline constexpr Remote<void(HotelIds, AlarmClock)> updateAlarmClockById{destination, "updateAlarmClockById"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void(HotelIds, Num, QString, QString, QString, QString, Num, QString, QString)>
    deleteByMasterIdAndSaveAlarmClock{destination, "deleteByMasterIdAndSaveAlarmClock"};
inline constexpr Remote<void(HotelIds, QString, QDateTime)> saveCodeSyncMessage{destination, "saveCodeSyncMessage"};
inline constexpr Remote<void(HotelIds, QString, QString, QString, QString, QString)> saveMessage{destination,
                                                                                                 "saveMessage"};
inline constexpr Remote<void(HotelIds, QString, QVariantList, QString, QString, QString)> saveMessageToMutliClient{
    destination, "saveMessageToMutliClient"};
inline constexpr Remote<QList<AsyncMessage>(HotelIds, TextOrNull stamp)> getMessagesByDate{
    destination, "getMessagesByDate", NoBusyMask};
inline constexpr Remote<void(HotelIds)> updateAsyncMessageForCompress{destination, "updateAsyncMessageForCompress"};
} // namespace FAlarmClockFacadeService

// Messages that have to be passed on to guests.
namespace MessageLocatorFacadeService {
inline constexpr auto destination = "messageLocatorFacadeService";
inline constexpr Remote<QList<MessageLocator>(MessageLocator searchCriteria)> list{destination, "list"};
// Return the messages that guests haven't got yet, or those that were passed on.
inline constexpr Remote<QVariantList(HotelIds)> auditMessageNotConvey{destination, "auditMessageNotConvey", NoBusyMask},
    auditMessageConvey{destination, "auditMessageConvey", NoBusyMask};
// Marks a message as passed on.
inline constexpr Remote<void(Num message)> conveyMessage{destination, "conveyMessage"};
inline constexpr Remote<void(Num message)> deleteMsgLoc{destination, "deleteMsgLoc"};
// Deletes all messages that were passed on.
inline constexpr Remote<void(HotelIds)> deleteConverMessage{destination, "deleteConverMessage"};
inline constexpr Remote<void(MessageLocator)> save{destination, "save"}, update{destination, "update"},
    saveOrUpdateMsgLoc{destination, "saveOrUpdateMsgLoc"};
} // namespace MessageLocatorFacadeService

// Notes that are shown when a stay or an online order is opened.
namespace AlertsFacadeService {
inline constexpr auto destination = "alertsFacadeService";
inline constexpr Remote<QList<Alerts>(QString ownerType, QString ownerId, QString alertType)> showAlerts{destination,
                                                                                                         "showAlerts"};
} // namespace AlertsFacadeService
