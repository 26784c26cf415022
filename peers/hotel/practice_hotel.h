#pragma once

#include "http_server.h"
#include "method.h"

struct CardInfoDto;
struct MasterBase;
struct ReportDocument;

// A hotel's server for practice and tests, with one SQLite file as its database.
class PracticeHotel
{
public:
    // Creates the database if the file is missing, with `additionalCodeCount` additional code rows for speed tests.
    explicit PracticeHotel(const QString &file, int additionalCodeCount = 0);

    // Port 0 selects a free port.
    bool listen(quint16 port) { return httpServer.listen(port); }
    QString error() const { return httpServer.error(); }
    QString address() const { return QStringLiteral("http://127.0.0.1:%1/").arg(httpServer.port()); }

    // Returns a login token. Throws CallRejected if the password is wrong. With `byPhone`, there is no password: the
    // user has scanned a QR code with a phone instead.
    QByteArray createLoginToken(const QString &userCode, const QString &password, bool byPhone,
                                const QString &hotelCode, const QString &locale);
    bool isCorrectPassword(const QString &userCode, const QString &password);
    void setPassword(const QString &userCode, const QString &password);
    QDateTime businessDate();
    // The folder of the update files: update.xml, resource.xml, the files that they name, and hotel-texts.xml.
    QString updateFolder;
    QByteArray readUpdateFile(const QString &name) const; // null if there is no such file
    // Returns the user code of a login token, which is valid once.
    QString redeemLoginToken(const QString &token) { return loginTokens.take(token.toLatin1()); }
    // The sessions, by the client's session cookie.
    QHash<QByteArray, Session> sessions;
    // How long a request with the simulated failure "late" is delayed.
    std::chrono::seconds lateFailureDelay{6};
    HotelDatabase database;

private:
    HttpResponse handleRequest(const HttpRequest &request);
    HttpResponse handleTestCommand(const HttpRequest &request);
    HttpResponse handleRemoteCall(const HttpRequest &request);
    QVariant executeCall(Call &call, const QByteArray &name, const QString &failure);
    QVariant runInTransaction(Call &call, const QByteArray &name, const CallHandler &handler);
    QString takeSimulatedFailure(const QString &call);

    const QString databaseFile;
    HttpServer httpServer;
    QHash<QByteArray, CallHandler> callHandlers;
    QHash<QByteArray, QString> loginTokens;
    std::unique_ptr<PracticeHotel> trainingHotel;
    // The simulated failures, by the name of the call.
    QMultiHash<QString, QString> simulatedFailures;
};

// Functions that the areas in calls/ share. Each is defined in the file of its area.

// Plain HTTP pages, by the last part of their path.
using HttpPageHandler = std::function<HttpResponse(PracticeHotel &hotel, const HttpRequest &request)>;
const QHash<QString, HttpPageHandler> &httpPageHandlers();

// Returns the lists for emergencies in which the server can't be reached: zipped, and encrypted with the key of
// config.xml.
QByteArray createEmergencyArchive(HotelDatabase &database);

// The SQL of reports.sql.
QByteArray reportDefinitionsSql();
// Throws CallRejected if the report isn't defined.
ReportDocument createReportPages(Call &call, const QString &code, const QVariantMap &parameters);
// Some reports must be checked for each business date. Adds them to the list of reports to check, unless they are
// already listed.
void addReportsToAudit(HotelDatabase &database, const QDateTime &bizDate);

QByteArray randomToken();

// The record that a log entry belongs to: a stay, an account or a guest.
struct LogSubject
{
    const char *entity;
    QVariant id;
};
// Adds the change of a value to the log. `chinese` and `english` are the name of the value. Does nothing if both values
// are equal.
void logChange(Call &call, const LogSubject &subject, const char *chinese, const char *english,
               const QVariant &oldValue, const QVariant &newValue);

QString readHotelOption(Call &call, const char *catalog, const char *item);

// A folio is the account of a stay. The transaction code of a line says what was charged, or how the guest has paid.

// Returns the transaction code for a payment by phone. `scan` is its row in scan_log.
QString phonePaymentTransactionCode(Call &call, const QVariant &scan);

// Posts a line to a folio and returns its id. Missing fields are filled in from the transaction code and the stay. If a
// company pays later, the amount is also added to its receivable account.
double postFolioLine(Call &call, QVariantMap line);
// Moves all lines and pre-authorisations (amounts held on the guest's card) of an account to another account.
void moveFolioLines(Call &call, double from, double to);
// `condition` is an SQL condition on card_sum with a placeholder for the value, such as "card_no = ?".
std::optional<CardInfoDto> findMemberCard(Call &call, const QString &condition, const QVariant &value);
// Charges a payment by member card to that card. A payment with the opposite sign refunds it. Other payments and
// charges are ignored.
void chargeMemberCard(Call &call, const QVariantMap &payment);
// Adds points to a member's card, or deducts them if they are negative. Rejected if the card has too few points. The
// member's list of points shows the text `chinese` or `english`. `entry` can contain further fields of card_point.
void bookPoints(Call &call, const QString &card, double points, const char *chinese, const char *english,
                QVariantMap entry = {});
// Rejects an amount to be held on a member's card if it exceeds the available balance.
void requireCardBalance(Call &call, const QVariant &card, double amount);
// Rejects a posting that the receivable account doesn't accept. Without a transaction code, only checks whether it is
// in use.
void requireOpenReceivable(Call &call, const QString &account, const QString &taCode = {});
// Posts the amount of a folio line to the receivable account that pays it. `line` is the id of the folio line.
void postFolioLineToReceivable(Call &call, const QString &account, double line);
// The lines of a folio that are settled together have the number of their settlement in `close_id`.
int nextSettlementNumber(Call &call);
// Linked stays or accounts have the same `link_id`, which is the id of one of them. After one of them was unlinked, the
// others get a new `link_id`. If only one is left, it is unlinked, too. `linkId` is the `link_id` that they still have.
// `condition` is SQL that selects the rows to count.
void updateLinkIdsAfterUnlink(Call &call, const QString &table, const QString &condition, const QVariant &linkId);
// Returns the remark of a folio line with a further text. Data that a card terminal has written into it stays separate.
QString appendToLineRemark(const QString &existing, const QString &remark);
// Posts the automatic charges that aren't posted yet. `condition` is SQL that selects some of them, such as
// "d.fixed_id > 0". In it, `d` is a row of due_charge.
void postDueCharges(Call &call, const QString &condition = "1");
// Rejects the call unless an online marketplace guarantees the payment of the stay.
void requireMarketplaceGuarantee(Call &call, double stay);
// Rejects a stay if its room is occupied by another guest, reserved for an arrival or out of use.
void requireFreeRoom(Call &call, double id);
// Rejects the call if one of the rooms doesn't exist. The room numbers are separated by commas.
void requireExistingRooms(Call &call, const QString &rooms);
// Marks rooms as dirty after a departure, or as out of use if a repair is planned for today.
void markRoomsVacated(Call &call, const QString &rooms);
// Sets the state of rooms to "R" (clean) or "D" (dirty). Rejected for rooms that are out of use.
void setRoomState(Call &call, const QString &rooms, const QString &state);

// A range of nights: `from` is the first night, `to` the day after the last.
struct NightRange
{
    QDate from, to;
    bool contains(const QDate &night) const { return from <= night && night < to; }
};
// Rejects a stay if one of its nights can't be sold: the hotel has too few rooms, or the sales channel or the promotion
// has reached its quota or is closed. The stay must already be saved. The nights in `previousNights` aren't checked,
// because the stay had them before.
void requireSellableNights(Call &call, const MasterBase &stay, const QString &rmtype, const QString &ratecode,
                           const QDateTime &arr, const QDateTime &dep, const NightRange &previousNights = {});

// In the following SQL, ?2 is the arrival of a guest and ?3 the departure. ?1 is free for the statement that contains
// this SQL. Names such as RESERVED stand for codes: see sql_codes.h.

// Selects the reservations of a room for the same time. `room` is the SQL for the room number, such as "room_now.code".
inline QString conflictingReservationsSql(QLatin1String room)
{
    // One guest can leave and the next one arrive on the same day. Only a day use, a stay of some hours, needs exact
    // times.
    constexpr QLatin1String isOneOfThemDayUse{"date(?2) = date(?3) or date(m.arr) = date(m.dep)"},
        haveCommonHours{"m.arr < datetime(?3) and m.dep > datetime(?2)"},
        haveCommonNights{"date(m.arr) < date(?3) and date(m.dep) > date(?2)"};
    return QStringLiteral("select 1 from master_base m where m.rmno = %1 and m.sta = RESERVED and iif(%2, %3, %4)")
        .arg(room, isOneOfThemDayUse, haveCommonHours, haveCommonNights);
}

// Whether room `code` is vacant on arrival: nobody is in it now, or its guests leave before a later arrival.
inline constexpr auto isVacatedInTimeSql =
    "(occ_sta = VACANT or (date(?2) > date('now', 'localtime') and "
    "    not exists (select 1 from master_base guest "
    "                where guest.rmno = code and guest.sta = IN_HOUSE and date(guest.dep) > date(?2))))";

// Whether room `code` isn't closed during the stay.
inline constexpr auto isRoomUsableSql =
    // The room is usable now, or its current repair is planned. Such a repair may end before a later arrival.
    "((room_sta in (CLEAN, DIRTY) or "
    "    (date(?2) > date('now', 'localtime') and code in (select rmno from room_out))) and "
    // No repair is planned for the nights of the stay, or for the day of a day use.
    " not exists (select 1 from room_out repair "
    "             where repair.rmno = code and date(repair.end_date) >= date(?2) and "
    "                 date(repair.begin_date) < max(date(?3), date(?2, '+1 day'))))";

// Whether a row of the view room_now is a room that is free for the whole stay.
inline QString isRoomFreeSql()
{
    return QString(isVacatedInTimeSql) + " and " + isRoomUsableSql + " and not exists (" +
           conflictingReservationsSql(QLatin1String("room_now.code")) + ')';
}

// Returns a notice for users who log in while reports of the last night are missing, or an empty text.
QString missingReportsNotice(Call &call);

// Returns the keys of a user's rights, separated by commas.
QString rightCodesOf(HotelDatabase &database, const QString &userCode);
