#include "practice_hotel.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.
//
// The `time_to_live` of messages and wake-up calls is 0 after they are done.

constexpr int dayInMilliseconds = 24 * 60 * 60 * 1000;

// Returns the messages for users and one for each changed code table, so that the client loads it again. They are
// sorted by time. `since` is the timestamp of the client's latest message. If it is empty, returns the messages of one
// day.
static QVariantList getMessagesByDate(Call &call, Ignored, Ignored, const TextOrNull &since)
{
    const auto after = since.isEmpty() ? QDateTime::currentMSecsSinceEpoch() - dayInMilliseconds : since.toLongLong();
    auto messages = call.database.queryRowsWithFieldNames("select * from async_message where timestamp > ?", {after});
    for (const auto &row : call.database.queryRows("select * from code_cache")) {
        const auto changeTime = value(row, "modify_datetime").toDateTime().toMSecsSinceEpoch();
        const auto body = QStringLiteral("%1|%2").arg(value(row, "entity_name").toString()).arg(changeTime);
        if (changeTime > after)
            messages << QVariantMap{{"id", value(row, "id")},
                                    {"header", "CODE_SYNC"},
                                    {"body", body},
                                    {"timestamp", changeTime},
                                    {"timeToLive", dayInMilliseconds}};
    }
    std::stable_sort(messages.begin(), messages.end(), [](const QVariant &a, const QVariant &b) {
        return value(a, "timestamp").toLongLong() < value(b, "timestamp").toLongLong();
    });
    return messages;
}

CallHandlers messageCallHandlers()
{
    return {
        {"asyncMessageFacadeService.getMessagesByDate", getMessagesByDate},
        {"asyncMessageFacadeService.saveNormalMessage",
         runSql(
             "insert into async_message(hotel_group_id, hotel_id, from_client, to_client, header, body, time_to_live, "
             "                          timestamp) "
             "values (?1, ?2, ?3, ?4, ?5, ?6, ?7, unixepoch() * 1000)")},
        {"asyncMessageFacadeService.updateAsyncMessageFalse",
         runSql("update async_message set time_to_live = 0 where id = ?3")},
        {"asyncMessageFacadeService.updateAsyncMessageForCompress", [](Call &) {}}, // the client ignores the reply

        {"fAlarmClockFacadeService.findAlarmClockEffective",
         returnRows("select * from alarm_clock where time_to_live > 0")},
        {"fAlarmClockFacadeService.findAlarmClockInvalid",
         returnRows("select * from alarm_clock where time_to_live = 0")},
        {"fAlarmClockFacadeService.findAlarmClockAllByAccnt", returnRows("select * from alarm_clock where accnt = ?3")},
        {"fAlarmClockFacadeService.updateAsyncMessageFalse",
         runSql("update alarm_clock set time_to_live = 0 where id = ?3")},
        {"fAlarmClockFacadeService.deleteAsyncMessageInvalid",
         runSql("delete from alarm_clock where time_to_live = 0")},

        {"messageLocatorFacadeService.auditMessageNotConvey",
         returnRows("select * from guest_message where sta = PENDING")},
        {"messageLocatorFacadeService.auditMessageConvey", returnRows("select * from guest_message "
                                                                      "where sta <> PENDING")},
        // The guest has got the message: 'O' replaces PENDING.
        {"messageLocatorFacadeService.conveyMessage", runSql("update message_locator set sta = 'O' where id = ?1")},
        {"messageLocatorFacadeService.deleteConverMessage", runSql("delete from message_locator where sta <> PENDING")},
        {"messageLocatorFacadeService.list",
         [](Call &call, const QVariant &searchCriteria) {
             return call.database.queryRowsWithFieldNames(
                 "select * from message_locator where accnt = ? and msg_type = ?",
                 {value(searchCriteria, "accnt"), value(searchCriteria, "msgType")});
         }},
        // Returns the notes about a stay or an online order. The practice hotel has none.
        {"alertsFacadeService.showAlerts", [](Call &) { return QVariantList(); }},
    };
}
