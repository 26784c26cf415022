#pragma once

#include "hotel/guest/guest_matching.h"

// Who told something of a guest; from Number on somebody who knows them.
enum class FactSource {
    FormDefault, // nobody: what a form begins with, how to reach who booked, a card that was lent; stays, whoever comes
    Booking,     // in whose place anybody may come
    Stay,        // of who lives here
    UserInput,   // the user's
    IdNumber,    // what the hotel knows of a number that was typed
    MemberCard,  // a member's
    ReportDocument, // read, or a row that was chosen
};
enum class IdentityMatch { Same, Different, Unsure };

struct GuestFacts
{
    FactSource source = FactSource::FormDefault;
    QMap<QByteArray, QVariant> values{};         // by field
    std::optional<IdentityMatch> userDecision{}; // by the user

    static GuestFacts fromSource(GuestSource source, const QVariant &known, const QString &number = {});
    bool hasName() const { return !values.value("name").toString().isEmpty(); }
};

// A guest, and beside them what was typed over them since, which may be of who comes instead.
class GuestIdentity
{
public:
    QVariant value(const QByteArray &field) const { return factFor(field).value; }
    FactSource sourceOf(const QByteArray &field) const { return factFor(field).source; }
    // Whether only the user can say who is meant: whoever was there, or whose name was typed over theirs.
    bool needsUserDecision() const { return !toMasterGuest(tentativeFacts).name.isEmpty(); }
    QString formerName() const { return toMasterGuest(knownFacts).name; }
    bool isFromStayOrBooking() const { return hasFactFrom(FactSource::Stay) || hasFactFrom(FactSource::Booking); }
    IdentityMatch match(const GuestFacts &next) const;
    void apply(const GuestFacts &next);

    IdentityMatch lastMatch = IdentityMatch::Same; // whom the last telling meant
    bool isReplaced = false;                       // whoever was there first

private:
    struct Fact
    {
        QVariant value;
        FactSource source = FactSource::FormDefault;
    };
    using Facts = std::map<QByteArray, Fact>;
    IdentityMatch matchTyped(const GuestFacts &next) const;
    IdentityMatch matchFound(const GuestFacts &next) const;
    static Facts mergeFacts(Facts facts, const GuestFacts &next);
    static MasterGuest toMasterGuest(const Facts &facts);
    bool isNameFrom(FactSource teller) const;
    // By the booking alone, also where the room was checked in before anybody stood there.
    bool isNameFromBooking() const;
    bool hasFactFrom(FactSource teller) const;
    void removeReplacedGuest(const GuestFacts &next);
    Fact factFor(const QByteArray &field) const;
    bool isExistingPreferred(const QByteArray &field, const GuestFacts &next) const;

    Facts knownFacts, tentativeFacts;
};

// All that was told of a guest since they were loaded, in its order. Who is meant follows from it each time anew, so
// that a name or a number that is typed again takes nothing along of what the one before had brought.
class GuestFactLog
{
public:
    GuestFactLog() = default;
    explicit GuestFactLog(const FMasterDto &guest)
        : GuestFactLog(guest, isReservation(guest.masterBase))
    {}
    GuestFactLog(const FMasterDto &guest, bool isBooking);
    // A reservation itself, not one of its rooms: how to reach who made it stays, whoever comes.
    static bool isReservation(const MasterBase &base);

    bool isInitialized() const { return entries.size() > 1; }
    GuestIdentity currentIdentity() const { return currentIdentity(entries); }
    // What was typed in other fields than name and number; what the form was loaded with is nobody's.
    void addEditedFields(const FMasterDto &guest, const FMasterDto &loaded, FactSource by = FactSource::UserInput);
    void setTypedName(const QString &name);
    void setTypedIdNo(const MasterGuest &guest, bool isSeen = true);
    void add(const GuestFacts &telling);
    void setUserDecision(IdentityMatch who);
    // Who booked the room comes, too, after somebody else took their place in it: how to reach them goes along.
    void addBookingGuest(const MasterGuest &booked);
    void removeCardFacts(const QString &cardNo);
    void setLatinName(const QString &name, const QString &latin);
    // Lays into the record what is another now; what is being typed stays.
    static void applyChanges(FMasterDto &guest, const GuestIdentity &before, const GuestIdentity &now);

private:
    static GuestIdentity currentIdentity(const QList<GuestFacts> &told);
    bool restoreEarlierGuest(const QByteArray &field, const QString &typed);
    void removeTypedIdNo(const MasterGuest &next, bool isSeen = true);

    QList<GuestFacts> entries{{}}; // first what the record began with
};

// The same for a record that nobody has kept account of.
namespace MasterUtil {

// Whether somebody else has taken the place of who was there. Where only the user could say it, what is still there of
// the former one tells what they said.
bool isGuestReplaced(const FMasterDto &guest, const FMasterDto &former);
// What goes with a guest whose place somebody else takes: all that belongs to them, but for how to reach who made a
// reservation.
QByteArrayList personalFields(const MasterBase &base);

// Somebody else may be named than the record was for: who comes in place of who booked, or who has another name and
// another document. Then what it still has of the former one goes, and what was typed since stays. A reservation keeps
// how to reach who made it; its rooms don't. Tells whether anything went.
bool clearFormerGuest(FMasterDto &guest, const FMasterDto &former);
// The same where nothing but the name is asked for. Sex and nationality are then those that each form begins with, or
// begin with them again.
bool resetFormerGuest(FMasterDto &guest, const FMasterDto &former);
// Whom a source knows.
MasterGuest guestFromSource(GuestSource source, const QVariant &known);
// Takes over what a source knows. What was changed since it was asked stays, and so does what was read from a document.
void applySourceFacts(FMasterDto &guest, const FMasterDto &whenAsked, GuestSource source, const QVariant &known,
                      bool hasDocument);

} // namespace MasterUtil
