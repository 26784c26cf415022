#pragma once

#include "http_server.h"
#include "method.h"

struct CardInfoDto;
struct MasterBase;
struct ReportPages;

// Everything that a hotel's server answers, over one SQLite file.
class PracticeHotel
{
public:
    // Makes and fills the file when it is missing, then with that many code rows more.
    explicit PracticeHotel(const QString &file, int extraCodes = 0);

    // Port 0 takes a free one.
    bool listen(quint16 port) { return http.listen(port); }
    QString error() const { return http.error(); }
    QString address() const { return QStringLiteral("http://127.0.0.1:%1/").arg(http.port()); }

    // A token for the right password; refuses otherwise.
    QByteArray createLoginToken(const QString &userCode, const QString &password, bool byPhone,
                                const QString &hotelCode, const QString &locale);
    bool isCorrectPassword(const QString &userCode, const QString &password);
    void setPassword(const QString &userCode, const QString &password);
    QDateTime businessDate();
    // What updates are taken from: update.xml, resource.xml and what they name, hotel-texts.xml.
    QString updateFolder;
    QByteArray readUpdateFile(const QString &name) const;
    // The user code that a token stands for, once.
    QString redeemToken(const QString &token) { return tokens.take(token.toLatin1()); }
    // By the client's cookie.
    QHash<QByteArray, Session> sessions;
    // How long a "late" call is held up on its way.
    std::chrono::seconds lateCallDelay{6};
    HotelDatabase store;

private:
    HttpResponse handleRequest(const HttpRequest &request);
    HttpResponse handleTestCommand(const HttpRequest &request);
    HttpResponse handleRemoteCall(const HttpRequest &request);
    QVariant executeCall(Call &call, const QByteArray &name, const QString &trouble);
    QString takeSimulatedFailure(const QString &call);

    const QString databaseFile;
    HttpServer http;
    QHash<QByteArray, Method> methods;
    QHash<QByteArray, QString> tokens;
    std::unique_ptr<PracticeHotel> trainingHotel;
    // What goes wrong on purpose, by the name of the call.
    QMultiHash<QString, QString> simulatedFailures;
};

// What the areas do for each other. Each function stands with its area in calls/.

// Plain HTTP answers by the last part of the address.
using Page = std::function<HttpResponse(PracticeHotel &hotel, const HttpRequest &request)>;
const QHash<QString, Page> &pages();

// The lists for the hour when the server can't be reached: zipped, and encrypted with the key of config.xml.
QByteArray emergencyLists(HotelDatabase &store);

// The statements that define the hotel's reports, from reports.sql.
QByteArray reportDefinitions();
// A report out of the hotel's books as they are now. A report that was never defined is refused.
ReportPages makeReport(Call &call, const QString &code, const QVariantMap &parameters);
// Lists those reports of a business date that somebody has to look at; once, however often it is called.
void listReportsToAudit(HotelDatabase &store, const QDateTime &bizDate);

// A text that nobody guesses.
QByteArray randomToken();

// Whose log it is: a stay's, an account's, a guest's.
struct LogSubject
{
    const char *entity;
    QVariant id;
};
// A line of it, where the value is another one now.
void logChange(Call &call, const LogSubject &of, const char *chinese, const char *english, const QVariant &before,
               const QVariant &now);

// A setting of the hotel.
QString setting(Call &call, const char *catalog, const char *item);

// What a payment is booked as that a channel reports.
QString scanPaymentCode(Call &call, const QVariant &scan);

// A line of a folio, by whoever is working now; answers its id. What it doesn't say follows from its code and account.
// What it takes from a company is owed there.
double post(Call &call, QVariantMap line);
// What was one account's is another's from now on.
void moveFolio(Call &call, double from, double to);
// A member's card with its type, its level and what stands on it.
std::optional<CardInfoDto> findMemberCard(Call &call, const QString &condition, const QVariant &value);
// Takes what a payment by a member's card comes to from that card; the opposite payment brings it back.
void payFromCard(Call &call, const QVariantMap &payment);
// Points onto a member's card, or off it as long as there are any.
void bookPoints(Call &call, const QString &card, double points, const char *chinese, const char *english,
                QVariantMap entry = {});
// Refuses an amount that isn't there to be held on a member's card.
void requireCardBalance(Call &call, const QVariant &card, double amount);
// Whether something can be posted to a receivable account; refuses otherwise.
void requireOpenReceivable(Call &call, const QString &account, const QString &taCode = {});
// What a line of a folio leaves for a receivable account to pay.
void addToReceivable(Call &call, const QString &account, double line);
int nextSettlementNumber(Call &call);
// A party has the id of one of its members as its number, also after that one has left. Nobody is left alone in one.
void renumberParty(Call &call, const QString &table, const QString &members, const QVariant &number);
// The remark of an entry with what somebody adds to it.
QString appendRemark(const QString &known, const QString &remark);
// Posts what the hotel charges by itself, as far as it isn't posted yet: all of it, or some lines of due_charge.
void postDueCharges(Call &call, const QString &charges = "1");
// Refuses a stay for which no marketplace answers, or not any longer.
void requireGuarantee(Call &call, double stay);
// Refuses a room that is taken by somebody else, kept for an arrival or out of use.
void requireFreeRoom(Call &call, double id);
// Refuses numbers, separated by commas, that no room has.
void requireExistingRooms(Call &call, const QString &rooms);
// Rooms that somebody leaves have to be looked after, or are out of use if they are planned to be.
void markRoomsVacated(Call &call, const QString &rooms);
// Makes rooms clean ("R") or dirty ("D"). Those that are out of use are put back first.
void setRoomState(Call &call, const QString &rooms, const QString &state);

// From the first night to the morning after the last.
struct NightRange
{
    QDate from, to;
    bool contains(const QDate &night) const { return from <= night && night < to; }
};
// Refuses rooms that the hotel doesn't sell on these nights: beyond the limit that was set for a day, beyond what the
// sales channel or the activity gets, or on a day that is closed for them. They are in the books already. Nights that
// were sold before stay sold.
void requireSellableNights(Call &call, const MasterBase &stay, const QString &rmtype, const QString &ratecode,
                           const QDateTime &arr, const QDateTime &dep, const NightRange &sold = {});

// Who will come into room %1 while a stay from ?2 to ?3 has it. Between nights the room changes hands at noon, whoever
// stays for hours has it in these.
inline constexpr auto arrivalConflictSql =
    "select 1 from master_base m where m.rmno = %1 and m.sta = 'R' and iif(date(?2) = "
    "date(?3) or date(m.arr) = date(m.dep), m.arr < datetime(?3) and "
    "m.dep > datetime(?2), date(m.arr) < date(?3) and date(m.dep) > date(?2))";

// Whoever is in a room leaves it before a stay from ?2 on begins.
inline constexpr auto isVacatedInTimeSql =
    "(occ_sta = 'V' or (date(?2) > date('now', 'localtime') and not exists (select 1 from master_base f "
    "where f.rmno = code and f.sta = 'I' and date(f.dep) > date(?2))))";

// The room isn't out of use in any night of a stay from ?2 to ?3. One that is so now can be kept for the time after.
inline constexpr auto isInUse =
    "((room_sta in ('R', 'D') or (date(?2) > date('now', 'localtime') and code in (select rmno from room_out))) and "
    "not exists (select 1 from room_out o where o.rmno = code and date(o.end_date) >= date(?2) and date(o.begin_date) "
    "< max(date(?3), date(?2, '+1 day'))))";

// What is to be told to who logs in after a night whose reports aren't made; empty else.
QString missingReportsNotice(Call &call);

// The keys of what a user may do, separated by commas.
QString rightsOf(HotelDatabase &store, const QString &userCode);
