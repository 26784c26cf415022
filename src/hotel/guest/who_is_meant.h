#pragma once

#include "hotel/guest/known_guest.h"

// Who told something of a guest; from Number on somebody who knows them.
enum class Teller {
    Form,     // nobody: what a form begins with, how to reach who booked, a card that was lent; stays, whoever comes
    Booking,  // in whose place anybody may come
    Stay,     // of who lives here
    Hand,     // the user's
    Number,   // what the hotel knows of a number that was typed
    Card,     // a member's
    Document, // read, or a row that was chosen
};
enum class Meant { Same, Another, Unsure };

struct Telling
{
    Teller by = Teller::Form;
    QMap<QByteArray, QVariant> facts{}; // by field
    std::optional<Meant> said{};        // by the user

    static Telling of(GuestSource source, const QVariant &known, const QString &number = {});
    bool names() const { return !facts.value("name").toString().isEmpty(); }
};

// A guest, and beside them what was typed over them since, which may be of who comes instead.
class MeantGuest
{
public:
    QVariant value(const QByteArray &field) const { return at(field).value; }
    Teller by(const QByteArray &field) const { return at(field).by; }
    // Whether only the user can say who is meant: whoever was there, or whose name was typed over theirs.
    bool isAsked() const { return !personOf(since).name.isEmpty(); }
    QString former() const { return personOf(known).name; }
    bool wasHere() const { return has(Teller::Stay) || has(Teller::Booking); }
    Meant whoIsMeant(const Telling &next) const;
    void hear(const Telling &next);

    Meant last = Meant::Same; // whom the last telling meant
    bool hasLeft = false;     // whoever was there first

private:
    struct Fact
    {
        QVariant value;
        Teller by = Teller::Form;
    };
    using Facts = std::map<QByteArray, Fact>;
    Meant whoIsTyped(const Telling &next) const;
    Meant whoIsFound(const Telling &next) const;
    static Facts with(Facts facts, const Telling &next);
    static MasterGuest personOf(const Facts &facts);
    bool isNamedBy(Teller teller) const;
    // By the booking alone, also where the room was checked in before anybody stood there.
    bool isBooked() const;
    bool has(Teller teller) const;
    void leave(const Telling &next);
    Fact at(const QByteArray &field) const;
    bool isKnownBetter(const QByteArray &field, const Telling &next) const;

    Facts known, since;
};

// All that was told of a guest since they were loaded, in its order. Who is meant follows from it each time anew, so
// that a name or a number that is typed again takes nothing along of what the one before had brought.
class ToldFacts
{
public:
    ToldFacts() = default;
    explicit ToldFacts(const FMasterDto &guest)
        : ToldFacts(guest, isBooking(guest.masterBase))
    {}
    ToldFacts(const FMasterDto &guest, bool isBooking);
    // A reservation itself, not one of its rooms: how to reach who made it stays, whoever comes.
    static bool isBooking(const MasterBase &base);

    bool hasBegun() const { return told.size() > 1; }
    MeantGuest meant() const { return meant(told); }
    // What was typed in other fields than name and number; what the form was loaded with is nobody's.
    void hear(const FMasterDto &guest, const FMasterDto &loaded, Teller by = Teller::Hand);
    void typeName(const QString &name);
    void typeNumber(const MasterGuest &guest, bool isSeen = true);
    void tell(const Telling &telling);
    void say(Meant who);
    // Who booked the room comes, too, after somebody else took their place in it: how to reach them goes along.
    void comesToo(const MasterGuest &booked);
    void takeBack(const QString &cardNo);
    void spell(const QString &name, const QString &latin);
    // Lays into the record what is another now; what is being typed stays.
    static void write(FMasterDto &guest, const MeantGuest &before, const MeantGuest &now);

private:
    static MeantGuest meant(const QList<Telling> &told);
    bool comeBack(const QByteArray &field, const QString &typed);
    void takeBackNumber(const MasterGuest &next, bool isSeen = true);

    QList<Telling> told{{}}; // first what the record began with
};

// The same for a record that nobody has kept account of.
namespace MasterUtil {

// Whether somebody else has taken the place of who was there. Where only the user could say it, what is still there of
// the former one tells what they said.
bool isAnother(const FMasterDto &guest, const FMasterDto &former);
// What goes with a guest whose place somebody else takes: all that belongs to them, but for how to reach who made a
// reservation.
QByteArrayList fieldsThatGo(const MasterBase &base);

// Somebody else may be named than the record was for: who comes in place of who booked, or who has another name and
// another document. Then what it still has of the former one goes, and what was typed since stays. A reservation keeps
// how to reach who made it; its rooms don't. Tells whether anything went.
bool forgetFormer(FMasterDto &guest, const FMasterDto &former);
// The same where nothing but the name is asked for. Sex and nationality are then those that each form begins with, or
// begin with them again.
bool forgetNamed(FMasterDto &guest, const FMasterDto &former);
// Whom a source knows.
MasterGuest guestOf(GuestSource source, const QVariant &known);
// Takes over what a source knows. What was changed since it was asked stays, and so does what was read from a document.
void takeKnown(FMasterDto &guest, const FMasterDto &whenAsked, GuestSource source, const QVariant &known,
               bool hasDocument);

} // namespace MasterUtil
