#include "hotel/message/message_centre.h"

#include "base/language.h"
#include "base/rows.h"
#include "hotel/message/message_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/shared_state.h"
#include "local/store/database.h"
#include "remote/background.h"

namespace {

const QString whereHere = QStringLiteral("hotelGroupId = ? AND hotelId = ?");

QVariantList here()
{
    const HotelIds hotel;
    return {hotel.group.toDouble(), hotel.hotel.toDouble()};
}

QVariant guestMessage(const QVariant &row)
{
    const auto text = [&](const char *field) { return value(row, field).toString(); };
    const QString body = Language::text("rmno_colon") + text("rmno") + u';' + Language::text("name_colon") +
                         text("name") + u';' + Language::text("leave_message_colon") + text("content");
    return QVariantMap{{"id", value(row, "id")},
                       {"accnt", value(row, "accnt")},
                       {"header", Language::text("guesthouse_ly")},
                       {"body", body},
                       {"createUser", value(row, "sendUser")},
                       {"timeToLive", text("sta") == u"I" ? -1 : 0},
                       {"timestamp", value(row, "activeBegin").toDateTime().toMSecsSinceEpoch()}};
}

QVariantList guestMessages(const QVariantList &rows)
{
    QVariantList messages;
    for (const auto &row : rows)
        messages << guestMessage(row);
    return messages;
}

void store(AsyncMessage message, Num timeToLive)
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

void MessageCentre::refresh()
{
    struct Lists
    {
        QVariantList pending, done;
        int awaited = 4;
    };
    const auto lists = std::make_shared<Lists>();
    for (const auto &message : Database::getInstance().select<AsyncMessage>(
             "WHERE " + whereHere + " AND header NOT LIKE 'MARQUEE%' ORDER BY timestamp DESC", here()))
        (message.timeToLive == 0 ? lists->done : lists->pending) << QVariant::fromValue(message);

    const auto show = latest([this, lists] {
        open = lists->pending;
        closed = lists->done;
        Q_EMIT changed();
    });
    const auto take = [lists, show](QVariantList Lists::*list, const QVariantList &rows) {
        (*lists).*list += rows;
        if (!--lists->awaited)
            show();
    };
    auto *owner = UserManager::whileLoggedIn();
    const Unheard background;
    FAlarmClockFacadeService::findAlarmClockEffective({}, "", {owner, [take](const QList<AlarmClock> &alarms) {
                                                                   StaticVar::timesArray = alarms;
                                                                   take(&Lists::pending, asRows(alarms));
                                                               }});
    FAlarmClockFacadeService::findAlarmClockInvalid(
        {}, "", {owner, [take](const QList<AlarmClock> &alarms) { take(&Lists::done, asRows(alarms)); }});
    MessageLocatorFacadeService::auditMessageNotConvey(
        {}, {owner, [take](const QVariantList &rows) { take(&Lists::pending, guestMessages(rows)); }});
    MessageLocatorFacadeService::auditMessageConvey(
        {}, {owner, [take](const QVariantList &rows) { take(&Lists::done, guestMessages(rows)); }});
}

void MessageCentre::handle(const QVariantList &rows)
{
    const Reply<> refreshed{this, [this] { refresh(); }};
    const auto failed = [this](const Fault &fault) {
        refresh();
        Q_EMIT Service::dispatcher()->serviceError(fault, true);
    };
    // A call is answered while somebody types.
    const Background background({this, failed});
    for (const auto &row : rows) {
        const Num id = value(row, "id").value<Num>();
        if (row.metaType() == QMetaType::fromType<AlarmClock>()) {
            FAlarmClockFacadeService::updateAsyncMessageFalse({}, id, refreshed);
        } else if (row.metaType() == QMetaType::fromType<AsyncMessage>()) {
            const auto message = row.value<AsyncMessage>();
            if (message.timeToLive == 0)
                continue;
            store(message, 0);
            AsyncMessageFacadeService::updateAsyncMessageFalse({}, id, refreshed, {this, [=](const Fault &fault) {
                                                                                       store(message,
                                                                                             message.timeToLive);
                                                                                       failed(fault);
                                                                                   }});
        } else {
            MessageLocatorFacadeService::conveyMessage(id, refreshed);
        }
    }
    refresh();
}

void MessageCentre::clear()
{
    Database::getInstance().execute("DELETE FROM AsyncMessage WHERE timeToLive = 0 AND " + whereHere, here());
    const auto deleteGuests = [this] {
        MessageLocatorFacadeService::deleteConverMessage({}, {this, [this] { refresh(); }});
    };
    FAlarmClockFacadeService::deleteAsyncMessageInvalid({}, 0, {this, deleteGuests});
}
