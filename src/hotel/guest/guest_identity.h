#pragma once

#include "hotel/guest/guest_matching.h"

// Where a value in a guest's data comes from. IdNumber and the sources after it identify a certain person.
enum class FactSource {
    FormDefault, // belongs to no particular guest, such as a form's default or the booker's phone number
    Booking,     // the booking; the guest who arrives may be another person
    Stay,        // the stay of a guest in house
    UserInput,
    IdNumber, // data that the server has for an ID number entered by the user
    MemberCard,
    ScannedOrSelected, // a scanned document, or a list row that the user selected
};
enum class IdentityMatch { Same, Different, Unsure };

// Data about a guest that one source has provided at the same time.
struct GuestFacts
{
    FactSource source = FactSource::FormDefault;
    QMap<QByteArray, QVariant> values{};                 // values by field name
    std::optional<IdentityMatch> userIdentityDecision{}; // the user's answer whether it is still the same guest

    // `idNo` is the ID number by which the data was found, if any.
    static GuestFacts fromSourceData(GuestDataSource source, const QVariant &sourceData, const QString &idNo = {});
    bool hasName() const { return !values.value("name").toString().isEmpty(); }
};

// Combines the data that several sources have provided about a guest. `tentativeFacts` are values that the user has
// entered over `knownFacts`. They may be corrections, or belong to another guest.
class GuestIdentity
{
public:
    QVariant value(const QByteArray &field) const { return findFact(field).value; }
    FactSource sourceOf(const QByteArray &field) const { return findFact(field).source; }
    // Whether the user has entered a name of which it isn't clear whether it corrects the old one or belongs to another
    // guest. Such a name is one of the `tentativeFacts`.
    bool needsUserDecision() const { return !toMasterGuest(tentativeFacts).name.isEmpty(); }
    QString knownName() const { return toMasterGuest(knownFacts).name; }
    bool hasFactsFromStayOrBooking() const { return hasFactFrom(FactSource::Stay) || hasFactFrom(FactSource::Booking); }
    IdentityMatch compareNewFacts(const GuestFacts &newFacts) const;
    void addFacts(const GuestFacts &newFacts);

    IdentityMatch lastComparisonResult = IdentityMatch::Same; // for the facts that were added last
    bool isReplaced = false;                                  // another guest has taken the place of the first one

private:
    struct Fact
    {
        QVariant value;
        FactSource source = FactSource::FormDefault;
    };
    using FactsByField = std::map<QByteArray, Fact>;
    IdentityMatch compareTypedFacts(const GuestFacts &newFacts) const;
    IdentityMatch compareScannedOrFoundFacts(const GuestFacts &newFacts) const;
    bool mayCorrectUnconfirmedBirthday(const GuestFacts &newFacts) const;
    bool isTentative(const GuestFacts &newFacts) const;
    void storeValues(const GuestFacts &newFacts, FactsByField &facts);
    static FactsByField mergeFacts(FactsByField facts, const GuestFacts &newFacts);
    static MasterGuest toMasterGuest(const FactsByField &facts);
    static MasterGuest toMasterGuest(const GuestFacts &facts) { return toMasterGuest(mergeFacts({}, facts)); }
    bool isNameMissingOrFrom(FactSource source) const;
    // Whether the name comes from the booking. That is possible even in house, because a room may be checked in before
    // its guest arrives.
    bool isNameFromBooking() const;
    bool hasFactFrom(FactSource source) const;
    void removeFormerGuestData(const GuestFacts &newFacts);
    Fact findFact(const QByteArray &field) const;
    bool keepsCurrentValue(const QByteArray &field, const GuestFacts &newFacts) const;

    FactsByField knownFacts, tentativeFacts;
};

// Logs all data about a guest since the form was loaded. The guest's identity is always computed from the whole log. So
// when a wrong name or number is corrected, the data that was found with it disappears, too.
class GuestFactLog
{
public:
    GuestFactLog() = default;
    explicit GuestFactLog(const FMasterDto &guest)
        : GuestFactLog(guest, isWholeReservation(guest.masterBase))
    {}
    GuestFactLog(const FMasterDto &guest, bool isWholeReservation);
    // Whether the record is a reservation itself, not one of its rooms. The contact data of a reservation belongs to
    // the booker, and is kept if the guest is replaced.
    static bool isWholeReservation(const MasterBase &base);

    // Whether the log was created for a guest. The default constructor adds one entry, the others at least three.
    bool isInitialized() const { return entries.size() > 1; }
    GuestIdentity currentIdentity() const { return computeIdentity(entries); }
    // Adds the fields that the user has edited, except for name and ID number.
    void addEditedFields(const FMasterDto &guest, const FMasterDto &loaded, FactSource source = FactSource::UserInput);
    void setTypedName(const QString &name);

    // `guest` contains the entered ID number and the type of the document. `isFullForm`: the form also shows the
    // guest's birthday and address. Otherwise, those that were found by the previous number are removed, because the
    // user couldn't correct them.
    void setTypedIdNo(const MasterGuest &guest, bool isFullForm = true);
    void addFacts(const GuestFacts &facts);
    void setUserIdentityDecision(IdentityMatch decision);
    // Restores the booker's contact data. Needed if the form already had another guest, and then the booker arrives
    // after all.
    void restoreBookerContactData(const MasterGuest &booked);
    void removeMemberCardFacts(const QString &cardNo);
    // Adds the Latin form of a name that is already in the log.
    void setLatinName(const QString &name, const QString &latin);
    // Copies the fields that differ between `before` and `now` into the record. Fields that the user has edited since
    // `before` are left unchanged, and so is the member card: MasterBase::setMemberCard() also sets its internal
    // number.
    static void copyIdentityChangesToStay(FMasterDto &guest, const GuestIdentity &before, const GuestIdentity &now);

private:
    static GuestIdentity computeIdentity(const QList<GuestFacts> &facts);
    bool restoreGuestIfEnteredAgain(const QByteArray &field, const QString &enteredValue);
    void restoreGuestIfDocumentScanned(const GuestFacts &scannedFacts);
    void removeFactsOfTypedIdNo(const MasterGuest &newGuest, bool isFullForm = true);

    QList<GuestFacts> entries{{}}; // the first entry contains the loaded record
};

// These functions are for records without a GuestFactLog.
namespace GuestMatching {

// Whether two guests with the same name must be different people. Only the birthdays in their national ID numbers can
// show that, because a birthday that was entered by hand may be wrong.
bool areDifferentPeopleByIdNo(const MasterGuest &one, const MasterGuest &other);
// Whether `guest` is another person than `former`. If the names alone don't show that, both count as the same person if
// they have a number, the birthday or contact data in common.
bool isDifferentGuest(const FMasterDto &guest, const FMasterDto &former);
// Returns the fields to replace if another guest comes. In a reservation, the contact data isn't among them, because it
// belongs to the booker.
QByteArrayList personalFields(const MasterBase &base);
// Replaces the guest's personal fields with those of `from`.
void copyPersonalFields(FMasterDto &guest, const FMasterDto &from);

// If the record now names another guest than `former`, removes the former guest's data and returns true. It is another
// guest if both name and document differ. In a booking, a different name is enough. Unlike isDifferentGuest(), doesn't
// compare other data. Fields that the user has edited are kept, and so is the contact data of a reservation.
bool clearFormerGuestIfReplaced(FMasterDto &guest, const FMasterDto &former);
// Like clearFormerGuestIfReplaced(), but also resets sex and nationality, for forms that only ask for the name.
bool clearReplacedGuestAndSetDefaults(FMasterDto &guest, const FMasterDto &former);
// Returns a guest who only has the data from the source.
MasterGuest guestFromSource(GuestDataSource source, const QVariant &sourceData);
// Fills in data that was found about the guest, for example by a member card. `guestAtQuery` is the record at the time
// of the query. Fields that the user has edited since, or that were read from a document, are left unchanged.
void applyFoundGuestData(FMasterDto &guest, const FMasterDto &guestAtQuery, GuestDataSource source,
                         const QVariant &sourceData, bool isDocumentScanned = false);

} // namespace GuestMatching
