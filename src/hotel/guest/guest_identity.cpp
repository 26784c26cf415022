#include "hotel/guest/guest_identity.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"
#include "local/options.h"

namespace {

using GuestMatching::areDifferentPeople;

const QByteArray NameField("name"), LatinNameField("name2"), IdNoField("idNo"),
    MemberCardNoField("masterBase.memberNo");
const QByteArrayList contactFields{"mobile", "phone", "email"};
const QByteArrayList fieldsClearedForNewDocument{"idEnd",     "photoPic", "visaType", "visaNo",
                                                 "visaBegin", "visaEnd",  "visaGrant"};

// Fields for which no source is recorded, because they have default values or are derived from other fields.
const QByteArrayList untrackedFields{
    "profileType", "country", "nameCombine", "masterBase.memberType", "masterBase.innerCardId", "masterBase.isSend"};

const QByteArrayList &trackedFields()
{
    static const auto fields = [] {
        auto fields = GuestMatching::guestFieldNames();
        fields.removeIf([](const QByteArray &field) { return untrackedFields.contains(field); });
        return fields;
    }();
    return fields;
}

bool isEmpty(const QVariant &value)
{
    return value.toString().isEmpty() || (value.typeId() == QMetaType::Double && !(value.toDouble() > 0));
}

// Whether the ID numbers are equal, except for one character that may have been misread.
bool isSameIdNoDespiteTypo(const QString &number, const QString &other)
{
    return number == other ||
           (std::min(number.size(), other.size()) > 5 && GuestMatching::differsByOneTypo(number, other));
}

// Whether the names differ by a typing error. If the birthdays are different, too, it is another person, such as a
// brother.
bool isNameTypo(const MasterGuest &one, const MasterGuest &other)
{
    const bool haveBirthdays = one.birth.isValid() && other.birth.isValid();
    return GuestMatching::differsByOneTypo(one.name, other.name) &&
           (!haveBirthdays || one.birth.date() == other.birth.date());
}

bool mayBeSameName(const MasterGuest &one, const MasterGuest &other)
{
    return GuestMatching::isSameName(one, other) || GuestMatching::isPartialNameOf(one, other) ||
           isNameTypo(one, other);
}

// Returns a guest with only the fields that isPartialNameOf() compares.
MasterGuest toGuestWithOnlyNameSexAndBirth(const auto &facts)
{
    MasterGuest person;
    person.name = facts.value(NameField).toString();
    person.sex = facts.value("sex").toString();
    person.birth = facts.value("birth").toDateTime();
    return person;
}

bool hasUserConfirmedOtherGuest(const GuestFacts &facts)
{
    return facts.userIdentityDecision == IdentityMatch::Different;
}

// Whether a fact is contact data that comes from the stay or a document, not from the user.
constexpr auto isContactFromStayOrDocument = [](const auto &entry) {
    const auto &[field, fact] = entry;
    return (contactFields.contains(field) || field == "street") &&
           (fact.source == FactSource::Stay || fact.source == FactSource::ScannedOrSelected);
};

} // namespace

GuestFacts GuestFacts::fromSourceData(GuestDataSource source, const QVariant &sourceData, const QString &idNo)
{
    const bool isCard = source == GuestDataSource::Card || (source == GuestDataSource::Member && idNo.isEmpty());
    GuestFacts facts{isCard ? FactSource::MemberCard : FactSource::IdNumber,
                     GuestMatching::factsFromSource(source, sourceData)};
    if (source == GuestDataSource::ScannedOrSelectedRow)
        facts.source = FactSource::ScannedOrSelected;
    if (facts.source == FactSource::IdNumber)
        facts.values[IdNoField] = idNo;
    return facts;
}

IdentityMatch GuestIdentity::compareNewFacts(const GuestFacts &next) const
{
    const auto knownGuest = toMasterGuest(knownFacts);
    const bool isUserInput = next.source == FactSource::UserInput;
    const bool isGuestUnnamed = knownGuest.name.isEmpty() || knownGuest.name == StaticConst::NoName ||
                                next.values.value(NameField) == StaticConst::NoName ||
                                knownFacts.at(NameField).source == FactSource::FormDefault;
    if (isGuestUnnamed)
        return !isUserInput && areDifferentPeople(knownGuest, toMasterGuest(mergeFacts({}, next)))
                   ? IdentityMatch::Different
                   : IdentityMatch::Same;
    return isUserInput ? compareTypedFacts(next) : compareScannedOrFoundFacts(next);
}

// Compares the known guest with an entered name or number.
IdentityMatch GuestIdentity::compareTypedFacts(const GuestFacts &next) const
{
    const auto knownGuest = toMasterGuest(knownFacts),
               guestWithTypedData = toMasterGuest(mergeFacts(tentativeFacts, next));
    const bool isNameEntered = tentativeFacts.contains(NameField) || next.values.contains(NameField);
    const bool isIdNoEntered = tentativeFacts.contains(IdNoField) || next.values.contains(IdNoField);
    const bool isIdentified = GuestMatching::hasIdNoOrProfile(knownGuest),
               isTypingError = ::isNameTypo(guestWithTypedData, knownGuest);

    if (!isNameEntered || GuestMatching::isSameName(knownGuest, guestWithTypedData))
        return IdentityMatch::Same;
    if (guestWithTypedData.name.isEmpty()) // the user has cleared the name to enter another guest
        return IdentityMatch::Unsure;
    if ((isTypingError && isNameFrom(FactSource::UserInput)) ||
        (!isIdentified && mayBeSameName(knownGuest, guestWithTypedData)))
        return IdentityMatch::Same;
    if (isNameFrom(FactSource::Booking) && !isTypingError) // another person may come instead of the guest who booked
        return IdentityMatch::Different;
    if (isIdNoEntered && !knownGuest.idNo.isEmpty() &&
        !isSameIdNoDespiteTypo(guestWithTypedData.idNo, knownGuest.idNo)) // neither name nor number match
        return IdentityMatch::Different;
    const bool hasMemberCard =
        !isEmpty(value(MemberCardNoField)) && sourceOf(MemberCardNoField) != FactSource::FormDefault;
    return isIdentified || isIdNoEntered || hasMemberCard || isNameFromBooking() ? IdentityMatch::Unsure
                                                                                 : IdentityMatch::Same;
}

// Compares the known guest with one who was found by number or card, has shown a document, or was selected.
IdentityMatch GuestIdentity::compareScannedOrFoundFacts(const GuestFacts &next) const
{
    const auto knownGuest = toMasterGuest(knownFacts), typedGuest = toMasterGuest(tentativeFacts),
               found = toMasterGuest(mergeFacts({}, next));
    const bool isIdentified = GuestMatching::hasIdNoOrProfile(knownGuest) || !typedGuest.idNo.isEmpty();
    const bool isOtherProfile =
        knownGuest.profileId.orZero() > 0 && found.profileId.orZero() > 0 && knownGuest.profileId != found.profileId;
    const bool isNameSimilar = mayBeSameName(knownGuest, found);
    const bool matchesUserInput = (tentativeFacts.contains(NameField) &&
                                   (typedGuest.name.isEmpty() || GuestMatching::isSameName(typedGuest, found))) ||
                                  (!typedGuest.idNo.isEmpty() && found.idNo == typedGuest.idNo);
    // The user has corrected one letter of the name. If the birthday is different, too, it is another person, such as a
    // brother.
    const bool isNameCorrected =
        isNameFrom(FactSource::UserInput) && knownFacts.contains("birth") && sourceOf("birth") < FactSource::UserInput;
    const bool isBrother = isNameCorrected && found.birth.isValid() && knownGuest.birth.date() != found.birth.date();

    // Two people with the same name, but different birthdays and documents. Only checked if the name comes from the
    // booking, because the birthday of a guest in house may have been entered wrongly. So may that of a profile without
    // an ID number. The guest's document corrects it, and so does the member record of the booked card.
    const auto cardNo = value(MemberCardNoField).toString();
    const bool hasSameCard = !cardNo.isEmpty() && next.values.value(MemberCardNoField) == cardNo;
    const bool isBirthdayCorrection =
        knownGuest.idNo.isEmpty() && (next.source == FactSource::ScannedOrSelected || hasSameCard);
    const bool isNamesake = isNameFromBooking() && !isBirthdayCorrection &&
                            !isSameIdNoDespiteTypo(knownGuest.idNo, found.idNo) && knownGuest.birth.isValid() &&
                            found.birth.isValid() && knownGuest.birth.date() != found.birth.date();

    if (!next.hasName())
        return areDifferentPeople(knownGuest, found) || isBrother ? IdentityMatch::Different : IdentityMatch::Same;
    if (!knownGuest.idNo.isEmpty() && found.idNo == knownGuest.idNo &&
        knownFacts.at(IdNoField).source != FactSource::UserInput) // the known guest's document was scanned
        return IdentityMatch::Same;
    if (isNameSimilar && !isOtherProfile && !isNamesake && !areDifferentPeople(knownGuest, found))
        return IdentityMatch::Same;
    // The card's holder replaces a guest of whom only the name is known, or whose name the user has overwritten. In all
    // other cases, the user decides.
    if (next.source == FactSource::MemberCard)
        return matchesUserInput || !(isIdentified || hasFactFrom(FactSource::Stay)) ? IdentityMatch::Different
                                                                                    : IdentityMatch::Unsure;
    // The first document completes or corrects a name that was entered.
    const bool isFirstDocument = !isIdentified && !hasFactFrom(FactSource::IdNumber) &&
                                 !hasFactFrom(FactSource::MemberCard) && !hasFactFrom(FactSource::ScannedOrSelected);
    return next.source == FactSource::ScannedOrSelected && isFirstDocument && !isNameFromBooking()
               ? IdentityMatch::Same
               : IdentityMatch::Different;
}

void GuestIdentity::addFacts(const GuestFacts &next)
{
    // If the user enters the ID number before the name, only the name shows that the number belongs to another guest.
    // The former guest's contact data is removed then.
    if (next.hasName() && knownFacts.contains(NameField) && isNameFrom(FactSource::FormDefault) &&
        !mayBeSameName(toMasterGuest(knownFacts), toMasterGuest(mergeFacts({}, next))))
        std::erase_if(knownFacts, isContactFromStayOrDocument);
    lastComparisonResult = next.userIdentityDecision.value_or(compareNewFacts(next));
    if (lastComparisonResult == IdentityMatch::Unsure &&
        next.source != FactSource::UserInput) // the user has accepted the card's holder
        lastComparisonResult = IdentityMatch::Different;
    const bool isNamedBySource = next.source != FactSource::UserInput && next.hasName();
    if (lastComparisonResult == IdentityMatch::Different) {
        if (next.source == FactSource::MemberCard &&
            !tentativeFacts.contains(NameField)) // the number was entered for the replaced guest
            std::erase_if(tentativeFacts, [](const auto &entry) {
                return entry.first == IdNoField || entry.second.source != FactSource::UserInput;
            });
        removeFormerGuestData(next);
    }
    if (lastComparisonResult == IdentityMatch::Same &&
        isNamedBySource) // replaces a name that the user has entered since
        std::erase_if(tentativeFacts,
                      [](const auto &entry) { return entry.first == NameField || entry.first == LatinNameField; });
    if (next.source == FactSource::ScannedOrSelected &&
        next.values.value(IdNoField) != value(IdNoField)) // the old visa isn't valid for a new document
        std::erase_if(knownFacts, [](const auto &entry) {
            return entry.second.source != FactSource::UserInput && fieldsClearedForNewDocument.contains(entry.first);
        });
    if (lastComparisonResult == IdentityMatch::Different ||
        (lastComparisonResult == IdentityMatch::Same && next.values.contains(NameField)))
        for (const auto &[field, fact] : std::exchange(tentativeFacts, {}))
            knownFacts[field] = fact;
    // If the user overwrites the data of a known guest, the new values may belong to another guest. They are tentative
    // until the user has also entered the name.
    const bool isIdNoReplaced = next.values.contains(IdNoField) && knownFacts.contains(IdNoField);
    const bool mayBelongToOther = next.source == FactSource::UserInput
                                      ? !tentativeFacts.empty() || !isNameFrom(FactSource::UserInput) || isIdNoReplaced
                                      : tentativeFacts.contains(IdNoField);
    auto &facts =
        lastComparisonResult == IdentityMatch::Unsure || (mayBelongToOther && !next.values.contains(NameField))
            ? tentativeFacts
            : knownFacts;
    FMasterDto converted;
    const auto oldName = value(NameField);
    auto newValues = next.values;
    // All values are filtered before the first one is stored, because the filter compares the old ones.
    newValues.removeIf([&](const auto &fact) { return keepsCurrentValue(fact.key(), next); });
    for (const auto &[field, newValue] : newValues.asKeyValueRange()) {
        GuestMatching::setGuestFieldValue(converted, field, newValue); // converts the value to the field's type
        facts[field] = {GuestMatching::guestFieldValue(converted, field), next.source};
    }
    if (value(NameField) != oldName &&
        isEmpty(newValues.value(LatinNameField))) // the Latin form belonged to the old name
        facts[LatinNameField] = {QString(), next.source};
}

// Removes the former guest's data, but keeps
//     - the name, until the new guest's name is known,
//     - contact data that the user has entered, because it belongs to the guest at the desk,
//     - everything that the user has entered, if the new guest was found by the ID number,
//     - all contact data, if only the ID number is new, because the old number may have been wrong.
void GuestIdentity::removeFormerGuestData(const GuestFacts &next)
{
    isReplaced = true;
    const bool isOnlyIdNoNew = !tentativeFacts.contains(NameField) && !next.hasName();
    std::erase_if(knownFacts, [&](const auto &entry) {
        const auto &[field, fact] = entry;
        if (isOnlyIdNoNew && isContactFromStayOrDocument(entry))
            return false;
        if (field == NameField || field == LatinNameField)
            return next.hasName();
        const bool isEnteredForNewGuest = fact.source == FactSource::UserInput &&
                                          (next.source == FactSource::IdNumber || contactFields.contains(field));
        return field != "idCode" && fact.source != FactSource::FormDefault && !isEnteredForNewGuest;
    });
    if (const auto name = knownFacts.find(NameField); name != knownFacts.end())
        name->second.source = FactSource::FormDefault; // the new guest's name isn't confirmed yet
}

bool GuestIdentity::keepsCurrentValue(const QByteArray &field, const GuestFacts &next) const
{
    const auto idNo = value(IdNoField);
    const bool isIdNoEntered = sourceOf(IdNoField) == FactSource::UserInput && !isEmpty(idNo);
    if (next.source == FactSource::UserInput || next.source == FactSource::FormDefault)
        return false;
    if (next.source != FactSource::IdNumber && next.source != FactSource::MemberCard)
        return isEmpty(next.values[field]) && (field == LatinNameField || field == "birth" || field == "profileId");
    if (isEmpty(next.values[field]) ||
        (field == "profileId" && next.values.value(IdNoField) == idNo)) // the profile was found by this number
        return true;
    if (!isEmpty(idNo) && !isIdNoEntered && sourceOf(IdNoField) != next.source &&
        GuestMatching::isDocumentField(field) &&
        (field != LatinNameField || !isEmpty(value(LatinNameField)))) // data from a scanned document is kept
        return true;
    if (field == "street" && !next.hasName() && !isEmpty(value(field))) // an ID number only contains the region
        return true;
    // The user has entered the number of a newer document.
    if (isIdNoEntered && (field == IdNoField || (field == "idCode" && next.values.value(IdNoField) != idNo)))
        return true;
    return sourceOf(field) == FactSource::UserInput && !isEmpty(value(field)) &&
           (contactFields.contains(field) || field == "street");
}

bool GuestIdentity::hasFactFrom(FactSource source) const
{
    return std::ranges::any_of(knownFacts, [source](const auto &entry) { return entry.second.source == source; });
}

GuestIdentity::Fact GuestIdentity::findFact(const QByteArray &field) const
{
    static const FMasterDto emptyStay;
    for (const auto *facts : {&tentativeFacts, &knownFacts})
        if (const auto found = facts->find(field); found != facts->end())
            return found->second;
    return {GuestMatching::guestFieldValue(emptyStay, field)};
}

bool GuestIdentity::isNameFrom(FactSource source) const
{
    return !knownFacts.contains(NameField) || knownFacts.at(NameField).source == source;
}

bool GuestIdentity::isNameFromBooking() const
{
    return isNameFrom(FactSource::Booking) || (isNameFrom(FactSource::Stay) && hasFactFrom(FactSource::Booking));
}

GuestIdentity::FactsByField GuestIdentity::mergeFacts(FactsByField facts, const GuestFacts &next)
{
    for (const auto &[field, value] : next.values.asKeyValueRange())
        facts[field] = {value, next.source};
    return facts;
}

MasterGuest GuestIdentity::toMasterGuest(const FactsByField &facts)
{
    FMasterDto guest;
    for (const auto &[field, fact] : facts)
        GuestMatching::setGuestFieldValue(guest, field, fact.value);
    return guest.masterGuest;
}

bool GuestFactLog::isWholeReservation(const MasterBase &base)
{
    return base.sta == StaySta::RESERVED && (!(base.rsvId > 0) || base.rsvId == base.id);
}

GuestFactLog::GuestFactLog(const FMasterDto &guest, bool isWholeReservation)
{
    const bool isBooked = guest.masterBase.sta == StaySta::RESERVED;
    // If only a name is known, these fields have the form's defaults.
    const bool isOnlyNameKnown =
        !GuestMatching::hasIdNoOrProfile(guest.masterGuest) && !guest.masterGuest.birth.isValid();
    const QByteArrayList fieldsWithFormDefaults{"sex", "nation", "race", "language"};
    GuestFacts loaded{guest.isNew() ? FactSource::FormDefault : FactSource::Stay}, formDefaults,
        enteredFacts{FactSource::UserInput};
    if (isBooked)
        loaded.source = FactSource::Booking;
    for (const auto &field : trackedFields()) {
        const auto value = GuestMatching::guestFieldValue(guest, field);
        const bool isUserInput = guest.isNew() && !isBooked && (field == NameField || field == IdNoField);
        const bool isFormDefault = field == "idCode" || (isWholeReservation && contactFields.contains(field)) ||
                                   (isOnlyNameKnown && fieldsWithFormDefaults.contains(field));
        if (isEmpty(value))
            continue;
        if (isUserInput)
            enteredFacts.values[field] = value;
        else if (isFormDefault)
            formDefaults.values[field] = value;
        else
            loaded.values[field] = value;
    }
    entries = {loaded, formDefaults, enteredFacts};
    // If the room was checked in before its guest arrived, the phone number is still the booker's.
    const auto &base = guest.masterBase;
    const auto &person = guest.masterGuest;
    if (base.sta == StaySta::IN_HOUSE && !GuestMatching::hasIdNoOrProfile(person) && !base.mobile.isEmpty() &&
        person.mobile == base.mobile && GuestMatching::isSameName(person.name, base.rsvMan))
        entries << GuestFacts{FactSource::Booking, {{"mobile", entries.first().values.take("mobile")}}};
}

void GuestFactLog::addEditedFields(const FMasterDto &guest, const FMasterDto &loaded, FactSource source)
{
    const auto identity = currentIdentity();
    GuestFacts edits{source};
    for (const auto &field : trackedFields())
        if (const auto value = GuestMatching::guestFieldValue(guest, field);
            field != NameField && field != IdNoField && value != identity.value(field)) {
            const bool isLoaded = value == GuestMatching::guestFieldValue(loaded, field);
            if (isLoaded)
                entries.first().values[field] = value;
            // If the form still has the loaded value although the log has a later one, the user must have entered the
            // loaded value again. This isn't true for member cards, because the form keeps the loaded card if the guest
            // has none.
            if (!isLoaded || (field != MemberCardNoField && currentIdentity().value(field) != value))
                edits.values[field] = value;
        }
    if (source == FactSource::ScannedOrSelected)
        edits.values[IdNoField] = identity.value(IdNoField);
    if (!edits.values.isEmpty())
        entries << edits;
}

void GuestFactLog::setTypedName(const QString &name)
{
    // The new name replaces the last name that the user has entered, unless another name or ID number came in between.
    const auto lastNameOrIdNoEntry = std::find_if(entries.rbegin(), entries.rend(), [](const GuestFacts &entry) {
        return entry.values.contains(NameField) || entry.values.contains(IdNoField);
    });
    if (lastNameOrIdNoEntry != entries.rend() && lastNameOrIdNoEntry->source == FactSource::UserInput &&
        !lastNameOrIdNoEntry->userIdentityDecision && !lastNameOrIdNoEntry->values.contains(IdNoField))
        entries.erase(std::next(lastNameOrIdNoEntry).base());
    const auto identity = currentIdentity();
    // After a guest was scanned, selected or confirmed by mistake, the user can enter the previous name to restore the
    // previous guest.
    const bool isNameScanned = identity.sourceOf(NameField) == FactSource::MemberCard ||
                               identity.sourceOf(NameField) == FactSource::ScannedOrSelected;
    const bool isReplacementConfirmed = std::ranges::any_of(entries, hasUserConfirmedOtherGuest);
    if (identity.value(NameField) != name &&
        !((isNameScanned || isReplacementConfirmed) && restoreGuestIfEnteredAgain(NameField, name)))
        entries << GuestFacts{FactSource::UserInput, {{NameField, name}, {LatinNameField, ""}}};
}

// Restores an earlier guest with all known facts, if that guest's name or number is entered again.
bool GuestFactLog::restoreGuestIfEnteredAgain(const QByteArray &field, const QString &enteredValue)
{
    const auto entryOfEarlierGuest = std::find_if(entries.rbegin(), entries.rend(), [&](const GuestFacts &entry) {
        return entry.source != FactSource::UserInput && entry.hasName() && entry.values.value(field) == enteredValue;
    });
    if (enteredValue.isEmpty() || entryOfEarlierGuest == entries.rend() ||
        GuestMatching::isSameName(entryOfEarlierGuest->values[NameField].toString(), currentIdentity().knownName()))
        return false;
    auto earlierEntries = entries.first(entries.rend() - entryOfEarlierGuest);
    std::copy_if(
        entryOfEarlierGuest.base(), entries.end(), std::back_inserter(earlierEntries), [&](const GuestFacts &entry) {
            return entry.source == FactSource::FormDefault ||
                   (!entry.values.contains(IdNoField) && !entry.values.contains("idCode") &&
                    !(field == NameField && entry.values.contains(NameField)) && !hasUserConfirmedOtherGuest(entry));
        });
    const bool isRestored = currentIdentity(earlierEntries).value(field) == enteredValue;
    if (isRestored)
        entries = earlierEntries;
    return isRestored;
}

// Removes the ID number that the user has entered before, and the data that was found by it. If the found data belongs
// to the guest whose name was entered, it is kept, because this guest only has a new document. It is also kept if no
// name was entered. But the next number may belong to another person then, so the profile is removed, and in short
// forms also the birthday and the street, which these forms don't show.
void GuestFactLog::removeFactsOfTypedIdNo(const MasterGuest &newGuest, bool isFullForm)
{
    const auto identity = currentIdentity();
    const auto idNo = identity.value(IdNoField).toString();
    const auto hasIdNo = [&](const GuestFacts &entry) { return entry.values.value(IdNoField) == idNo; };
    const auto isEnteredIdNo = [](const GuestFacts &entry) {
        return entry.source == FactSource::UserInput && !isEmpty(entry.values.value(IdNoField));
    };
    if (idNo.isEmpty() || identity.sourceOf(IdNoField) != FactSource::UserInput)
        return;
    QString foundName;
    for (const auto &entry : std::as_const(entries))
        if (hasIdNo(entry) && entry.source != FactSource::UserInput && entry.hasName())
            foundName = entry.values[NameField].toString();
    const auto removeIdNoFrom = [&](QList<GuestFacts> &changedEntries) {
        for (auto &entry : changedEntries)
            if (isEnteredIdNo(entry) && hasIdNo(entry))
                entry.values.remove(IdNoField);
    };
    auto otherEntries = entries;
    removeIdNoFrom(otherEntries);
    otherEntries.removeIf(hasIdNo);
    const auto otherIdentity = currentIdentity(otherEntries);
    const auto name = otherIdentity.value(NameField).toString();
    auto holder = newGuest;
    holder.idNo = idNo;
    const bool isNameOfHolder = !foundName.isEmpty() && GuestMatching::isPartialNameOf(name, foundName) &&
                                !areDifferentPeople(holder, newGuest);
    // If the user has entered the guest's name, the first ID number is kept. If another name follows after the next
    // number, both the name and the number differ, which shows that it is another guest.
    const bool keepsFirstIdNo = !isNameOfHolder && otherIdentity.sourceOf(NameField) == FactSource::UserInput &&
                                !newGuest.idNo.isEmpty() && !isSameIdNoDespiteTypo(idNo, newGuest.idNo) &&
                                std::ranges::count_if(entries, isEnteredIdNo) == 1;
    if (!keepsFirstIdNo)
        removeIdNoFrom(entries);
    entries.removeIf([&](const GuestFacts &entry) {
        return hasIdNo(entry) && entry.source != FactSource::UserInput && !(isNameOfHolder && entry.hasName());
    });
    if (!name.isEmpty())
        return;
    const auto mayBelongToOther = [&](const auto &fact) {
        return fact.key() == "profileId" || (!isFullForm && (fact.key() == "birth" || fact.key() == "street"));
    };
    for (auto &entry : entries)
        if (hasIdNo(entry))
            entry.values.removeIf(mayBelongToOther);
}

void GuestFactLog::setTypedIdNo(const MasterGuest &guest, bool isFullForm)
{
    removeFactsOfTypedIdNo(guest, isFullForm);
    if (currentIdentity().value(IdNoField) == guest.idNo || restoreGuestIfEnteredAgain(IdNoField, guest.idNo))
        return;
    // If the user hasn't selected a document type, an ID number in the national format means an identity card.
    // Residence permits have the same format, but begin with 8.
    auto citizen = guest;
    if (currentIdentity().sourceOf("idCode") == FactSource::FormDefault && !guest.idNo.startsWith(u'8'))
        citizen.idCode = optionValue("profile", "cn_id_code");
    entries << GuestFacts{FactSource::UserInput, {{IdNoField, guest.idNo}}};
    const auto birthday = MasterUtil::birthDateFromIdNo(citizen);
    if (!birthday.isValid())
        return;
    entries << GuestFacts{FactSource::IdNumber,
                          {{IdNoField, guest.idNo},
                           {"idCode", citizen.idCode},
                           {"sex", guest.idNo[16].digitValue() % 2 ? StaticConst::SEX_MALE : StaticConst::SEX_FEMALE},
                           {"nation", "CN"}}};
    if (StringUtils::isIDCardNO(guest.idNo)) // otherwise the birthday in the number may be wrong, too
        entries.last().values["birth"] = birthday.startOfDay();
}

// Data that was found by an ID number is inserted right after this number, so that it doesn't replace values that the
// user has entered later.
void GuestFactLog::addFacts(const GuestFacts &facts)
{
    if (facts.source == FactSource::ScannedOrSelected &&
        facts.values.value(IdNoField) != currentIdentity().value(IdNoField))
        removeFactsOfTypedIdNo(MasterGuest());
    // If the document belongs to a guest who was in the form before, the current guest's document was scanned by
    // mistake. The earlier guest is restored then.
    const auto earlierEntry = std::ranges::find_if(entries, [&](const GuestFacts &entry) {
        return entry.source != FactSource::UserInput &&
               GuestMatching::isPartialNameOf(toGuestWithOnlyNameSexAndBirth(entry.values),
                                              toGuestWithOnlyNameSexAndBirth(facts.values));
    });
    if (facts.source == FactSource::ScannedOrSelected && earlierEntry != entries.end() &&
        !GuestMatching::isPartialNameOf(toGuestWithOnlyNameSexAndBirth(earlierEntry->values),
                                        toGuestWithOnlyNameSexAndBirth(currentIdentity())))
        restoreGuestIfEnteredAgain(NameField, earlierEntry->values[NameField].toString());
    if (facts.source == FactSource::IdNumber && facts.hasName()) // removes the guest found by the previous number
        entries.removeIf([&](const GuestFacts &entry) {
            return entry.source == FactSource::IdNumber && entry.values.value(IdNoField) != facts.values[IdNoField];
        });
    const auto entryWithSameIdNo = std::find_if(entries.rbegin(), entries.rend(), [&](const GuestFacts &entry) {
        return facts.source == FactSource::IdNumber && entry.values.value(IdNoField) == facts.values[IdNoField];
    });
    entries.insert(entryWithSameIdNo == entries.rend() ? entries.end() : entryWithSameIdNo.base(), facts);
}

void GuestFactLog::setUserIdentityDecision(IdentityMatch decision)
{
    const auto isEnteredName = [](const GuestFacts &entry) {
        return entry.source == FactSource::UserInput && entry.hasName();
    };
    const auto lastNameEntry = std::find_if(entries.rbegin(), entries.rend(), isEnteredName);
    if (lastNameEntry != entries.rend() &&
        !(decision == IdentityMatch::Different &&
          restoreGuestIfEnteredAgain(NameField, lastNameEntry->values[NameField].toString())))
        lastNameEntry->userIdentityDecision = decision;
}

void GuestFactLog::restoreBookerContactData(const MasterGuest &booked)
{
    const auto person = toGuestWithOnlyNameSexAndBirth(currentIdentity());
    if (person.name.isEmpty() || !GuestMatching::isPartialNameOf(booked, person) ||
        std::ranges::any_of(
            entries, [](const GuestFacts &entry) { return entry.source == FactSource::Booking && entry.hasName(); }))
        return;
    GuestFacts bookingFacts{FactSource::Booking, {{NameField, booked.name}}};
    FMasterDto guest;
    guest.masterGuest = booked;
    for (const auto &field : contactFields)
        if (const auto value = GuestMatching::guestFieldValue(guest, field); !isEmpty(value))
            bookingFacts.values[field] = value;
    entries.insert(1, bookingFacts);
}

void GuestFactLog::removeMemberCardFacts(const QString &cardNo)
{
    const auto isFromCard = [&](const GuestFacts &entry) {
        return (entry.source == FactSource::MemberCard || entry.source == FactSource::IdNumber) &&
               entry.values.value(MemberCardNoField) == cardNo;
    };
    const auto cardFacts = std::ranges::find_if(entries, isFromCard);
    if (cardFacts == entries.end())
        return;
    entries.removeIf([&, idNo = cardFacts->values[IdNoField].toString()](const GuestFacts &entry) {
        const bool isFromIdNo = entry.source == FactSource::UserInput || entry.source == FactSource::IdNumber;
        return isFromCard(entry) || (isFromIdNo && !idNo.isEmpty() && entry.values.value(IdNoField) == idNo);
    });
}

void GuestFactLog::setLatinName(const QString &name, const QString &latin)
{
    const auto hasSameName = [&](const GuestFacts &entry) { return entry.values.value(NameField) == name; };
    if (const auto last = std::find_if(entries.rbegin(), entries.rend(), hasSameName); last != entries.rend())
        last->values[LatinNameField] = latin;
}

GuestIdentity GuestFactLog::currentIdentity(const QList<GuestFacts> &facts)
{
    GuestIdentity identity;
    for (const auto &next : facts)
        identity.addFacts(next);
    return identity;
}

void GuestFactLog::copyIdentityChangesToStay(FMasterDto &guest, const GuestIdentity &before, const GuestIdentity &now)
{
    for (const auto &field : trackedFields())
        if (const auto oldValue = before.value(field), newValue = now.value(field);
            field != MemberCardNoField && oldValue != newValue &&
            GuestMatching::guestFieldValue(guest, field) == oldValue)
            GuestMatching::setGuestFieldValue(guest, field, newValue);
}

bool GuestMatching::areDifferentPeople(const MasterGuest &one, const MasterGuest &other)
{
    const auto birthday = MasterUtil::birthDateFromIdNo(one), otherBirthday = MasterUtil::birthDateFromIdNo(other);
    return birthday.isValid() && otherBirthday.isValid() && birthday != otherBirthday &&
           !isSameIdNoDespiteTypo(one.idNo, other.idNo);
}

bool GuestMatching::isDifferentGuest(const FMasterDto &guest, const FMasterDto &former)
{
    GuestFactLog facts(former);
    facts.setTypedIdNo(guest.masterGuest);
    facts.setTypedName(guest.masterGuest.name);
    facts.setLatinName(guest.masterGuest.name, guest.masterGuest.name2);
    const auto identity = facts.currentIdentity();
    if (!identity.needsUserDecision())
        return identity.isReplaced;
    const auto isSameInBoth = [&](const QByteArray &field) {
        const auto currentValue = guestFieldValue(guest, field);
        return !isEmpty(currentValue) && currentValue == guestFieldValue(former, field);
    };
    return std::ranges::none_of(QByteArrayList{IdNoField, MemberCardNoField, "profileId", "birth"} + contactFields,
                                isSameInBoth);
}

QByteArrayList GuestMatching::personalFields(const MasterBase &base)
{
    auto fields = guestFieldNames();
    if (GuestFactLog::isWholeReservation(base))
        fields.removeIf([](const QByteArray &field) { return contactFields.contains(field); });
    return fields;
}

void GuestMatching::copyPersonalFields(FMasterDto &guest, const FMasterDto &from)
{
    for (const auto &field : personalFields(guest.masterBase))
        setGuestFieldValue(guest, field, guestFieldValue(from, field));
}

bool GuestMatching::clearFormerGuestIfReplaced(FMasterDto &guest, const FMasterDto &former)
{
    GuestFactLog facts(former, GuestFactLog::isWholeReservation(guest.masterBase));
    auto guestWithTypedData = guest;
    guestWithTypedData.masterGuest.name2 =
        former.masterGuest.name2; // the Latin name is replaced together with the name
    facts.addEditedFields(guestWithTypedData, former);
    const auto identityBefore = facts.currentIdentity();
    facts.setTypedIdNo(guest.masterGuest);
    facts.setTypedName(guest.masterGuest.name);
    if (former.masterBase.sta == StaySta::RESERVED && facts.currentIdentity().needsUserDecision())
        facts.setUserIdentityDecision(IdentityMatch::Different);
    const auto identityNow = facts.currentIdentity();
    GuestFactLog::copyIdentityChangesToStay(guest, identityBefore, identityNow);
    if (identityNow.isReplaced && guest.masterBase.isSend == u'T') // the local police system still has the former guest
        guest.masterBase.isSend = 'F';
    return identityNow.isReplaced;
}

bool GuestMatching::clearReplacedGuestAndSetDefaults(FMasterDto &guest, const FMasterDto &former)
{
    if (!clearFormerGuestIfReplaced(guest, former))
        return false;
    auto &now = guest.masterGuest;
    if (now.sex.isEmpty())
        now.sex = optionValue("walkin", "default_sex");
    if (now.nation.isEmpty())
        now.nation = "CN";
    return true;
}

void GuestMatching::applyFoundGuestData(FMasterDto &guest, const FMasterDto &guestAtQuery, GuestDataSource source,
                                        const QVariant &sourceData, bool isDocumentScanned)
{
    GuestFactLog facts(guestAtQuery);
    const auto sourceFacts = GuestFacts::fromSourceData(
        source, sourceData, source == GuestDataSource::Member ? "" : guestAtQuery.masterGuest.idNo);
    if (isDocumentScanned)
        facts.addFacts({FactSource::ScannedOrSelected, {{IdNoField, guestAtQuery.masterGuest.idNo}}});
    const auto identityBefore = facts.currentIdentity();
    facts.addFacts(sourceFacts);
    GuestFactLog::copyIdentityChangesToStay(guest, identityBefore, facts.currentIdentity());
    if (const auto card = sourceFacts.values.value(MemberCardNoField).toString();
        !card.isEmpty() && guest.masterBase.memberNo == guestAtQuery.masterBase.memberNo)
        guest.masterBase.setMemberCard(card, sourceFacts.values["masterBase.innerCardId"].toDouble());
}

MasterGuest GuestMatching::guestFromSource(GuestDataSource source, const QVariant &sourceData)
{
    FMasterDto guest;
    applyFoundGuestData(guest, guest, source, sourceData);
    return guest.masterGuest;
}
