#include "hotel/guest/guest_identity.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"
#include "local/options.h"

namespace {

using GuestMatching::areDifferentPeopleByIdNo;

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
    if (value.typeId() == QMetaType::Double) { // an id; 0 or NaN if there is none
        const bool isId = value.toDouble() > 0;
        return !isId;
    }
    return value.toString().isEmpty();
}

// Whether the ID numbers are equal, except for one character that may have been misread.
bool isSameIdNoDespiteTypo(const QString &number, const QString &other)
{
    constexpr int minLengthForTypo = 6; // shorter numbers that differ in one character probably aren't the same
    const bool areLongEnoughForTypo = std::min(number.size(), other.size()) >= minLengthForTypo;
    return number == other || (areLongEnoughForTypo && GuestMatching::differsByOneTypo(number, other));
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

// Returns the index of the last entry that matches, or -1.
qsizetype findLastIndex(const QList<GuestFacts> &entries, const std::function<bool(const GuestFacts &)> &matches)
{
    auto index = entries.size() - 1;
    while (index >= 0 && !matches(entries[index]))
        --index;
    return index;
}

// Returns a guest with only the fields that isPartialNameOf() compares. `facts` is a GuestIdentity or
// GuestFacts::values.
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

// Removes data that was found by an ID number from a log without a name. The next number may belong to another person,
// and the user can only correct fields that the form shows.
void removeHiddenFactsOfIdNo(QList<GuestFacts> &entries, const QString &idNo, bool isFullForm)
{
    const auto isHidden = [&](const auto &fact) {
        const bool isHiddenInShortForm = fact.key() == "birth" || fact.key() == "street";
        return fact.key() == "profileId" || (!isFullForm && isHiddenInShortForm);
    };
    for (auto &entry : entries)
        if (entry.values.value(IdNoField) == idNo)
            entry.values.removeIf(isHidden);
}

// Removes an ID number that the user has entered, and the data that was found by it.
void removeEnteredIdNoWithFoundData(auto &facts)
{
    std::erase_if(facts, [](const auto &entry) {
        const auto &[field, fact] = entry;
        const bool isFoundByIdNo = fact.source != FactSource::UserInput; // the user hasn't entered it
        return field == IdNoField || isFoundByIdNo;
    });
}

// Removes the data of the guest's former document, such as the visa, except for what the user has entered.
void removeDataOfFormerDocument(auto &facts)
{
    std::erase_if(facts, [](const auto &entry) {
        const auto &[field, fact] = entry;
        return fact.source != FactSource::UserInput && fieldsClearedForNewDocument.contains(field);
    });
}

} // namespace

GuestFacts GuestFacts::fromSourceData(GuestDataSource source, const QVariant &sourceData, const QString &idNo)
{
    // Members are found by their ID number or, if it is unknown, by their card.
    const bool isFoundByCard = source == GuestDataSource::Card || (source == GuestDataSource::Member && idNo.isEmpty());
    GuestFacts facts{FactSource::IdNumber, GuestMatching::factsFromSource(source, sourceData)};
    if (source == GuestDataSource::ScannedOrSelectedRow)
        facts.source = FactSource::ScannedOrSelected;
    else if (isFoundByCard)
        facts.source = FactSource::MemberCard;
    else
        facts.values[IdNoField] = idNo;
    return facts;
}

IdentityMatch GuestIdentity::compareNewFacts(const GuestFacts &newFacts) const
{
    const auto knownGuest = toMasterGuest(knownFacts);
    const bool isUserInput = newFacts.source == FactSource::UserInput;
    const bool areNamesComparable = !knownGuest.name.isEmpty() && knownGuest.name != StaticConst::NoName &&
                                    newFacts.values.value(NameField) != StaticConst::NoName &&
                                    knownFacts.at(NameField).source != FactSource::FormDefault;
    if (areNamesComparable)
        return isUserInput ? compareTypedFacts(newFacts) : compareScannedOrFoundFacts(newFacts);
    // Without names, only the ID numbers can show that it is another guest.
    if (!isUserInput && areDifferentPeopleByIdNo(knownGuest, toMasterGuest(newFacts)))
        return IdentityMatch::Different;
    return IdentityMatch::Same;
}

// Compares the known guest with an entered name or number.
IdentityMatch GuestIdentity::compareTypedFacts(const GuestFacts &newFacts) const
{
    const auto knownGuest = toMasterGuest(knownFacts), typedGuest = toMasterGuest(mergeFacts(tentativeFacts, newFacts));
    const bool isNameEntered = tentativeFacts.contains(NameField) || newFacts.values.contains(NameField);
    if (!isNameEntered || GuestMatching::isSameName(knownGuest, typedGuest))
        return IdentityMatch::Same;
    if (typedGuest.name.isEmpty()) // the user has cleared the name to enter another guest
        return IdentityMatch::Unsure;

    const bool isIdentified = GuestMatching::hasIdNoOrProfile(knownGuest);
    const bool isTypingError = isNameTypo(typedGuest, knownGuest);
    const auto nameSource = knownFacts.at(NameField).source; // compareNewFacts() has checked that there is a name
    const bool isOwnTypingErrorCorrected = isTypingError && nameSource == FactSource::UserInput;
    if (isOwnTypingErrorCorrected || (!isIdentified && mayBeSameName(knownGuest, typedGuest)))
        return IdentityMatch::Same;
    const bool isOtherThanBookedGuest = nameSource == FactSource::Booking && !isTypingError;
    if (isOtherThanBookedGuest)
        return IdentityMatch::Different;

    const bool isIdNoEntered = tentativeFacts.contains(IdNoField) || newFacts.values.contains(IdNoField);
    const bool isOtherIdNo =
        isIdNoEntered && !knownGuest.idNo.isEmpty() && !isSameIdNoDespiteTypo(typedGuest.idNo, knownGuest.idNo);
    if (isOtherIdNo) // neither name nor number match
        return IdentityMatch::Different;
    const bool hasMemberCard =
        !isEmpty(value(MemberCardNoField)) && sourceOf(MemberCardNoField) != FactSource::FormDefault;
    // If nothing but the name is known, the new name counts as a correction. But if the known name comes from the
    // booking, another guest may have arrived, so the user has to decide.
    const bool isOnlyNameKnown = !isIdentified && !isIdNoEntered && !hasMemberCard && !isNameFromBooking();
    return isOnlyNameKnown ? IdentityMatch::Same : IdentityMatch::Unsure;
}

// Compares the known guest with one who was found by number or card, has shown a document, or was selected.
IdentityMatch GuestIdentity::compareScannedOrFoundFacts(const GuestFacts &newFacts) const
{
    const auto knownGuest = toMasterGuest(knownFacts), found = toMasterGuest(newFacts);
    // Whether the birthday differs from the known one, or none was known.
    const bool isBirthdayNew = found.birth.isValid() && knownGuest.birth.date() != found.birth.date();
    if (!newFacts.hasName()) {
        // The user has corrected one letter of the name. If the birthday is different, too, it is another person, such
        // as a brother. Sources before UserInput are the form, the booking and the stay.
        const bool isBirthdayLoaded = knownFacts.contains("birth") && sourceOf("birth") < FactSource::UserInput;
        const bool isBrother = isNameMissingOrFrom(FactSource::UserInput) && isBirthdayLoaded && isBirthdayNew;
        const bool isOtherPerson = isBrother || areDifferentPeopleByIdNo(knownGuest, found);
        return isOtherPerson ? IdentityMatch::Different : IdentityMatch::Same;
    }
    const bool isKnownDocument = !knownGuest.idNo.isEmpty() && found.idNo == knownGuest.idNo &&
                                 knownFacts.at(IdNoField).source != FactSource::UserInput;
    if (isKnownDocument)
        return IdentityMatch::Same;

    // Whether the booking is for another person with the same name. In house, different birthdays don't show that,
    // because the user may have entered a wrong one.
    const bool isNamesake = isNameFromBooking() && knownGuest.birth.isValid() && isBirthdayNew &&
                            !isSameIdNoDespiteTypo(knownGuest.idNo, found.idNo) &&
                            !mayCorrectUnconfirmedBirthday(newFacts);
    const bool isOtherProfile =
        knownGuest.profileId.orZero() > 0 && found.profileId.orZero() > 0 && knownGuest.profileId != found.profileId;
    const bool isOtherPersonDespiteName = isOtherProfile || isNamesake || areDifferentPeopleByIdNo(knownGuest, found);
    if (mayBeSameName(knownGuest, found) && !isOtherPersonDespiteName)
        return IdentityMatch::Same;

    const auto typedGuest = toMasterGuest(tentativeFacts);
    const bool isIdentified = GuestMatching::hasIdNoOrProfile(knownGuest) || !typedGuest.idNo.isEmpty();
    if (newFacts.source == FactSource::MemberCard) {
        const bool isNameTyped = tentativeFacts.contains(NameField);
        const bool isNameCleared = isNameTyped && typedGuest.name.isEmpty();
        const bool isHoldersNameTyped = isNameTyped && GuestMatching::isSameName(typedGuest, found);
        const bool isHoldersIdNoTyped = !typedGuest.idNo.isEmpty() && found.idNo == typedGuest.idNo;
        const bool isUnidentifiedArrival = !isIdentified && !hasFactFrom(FactSource::Stay);
        const bool isReplacedByHolder =
            isNameCleared || isHoldersNameTyped || isHoldersIdNoTyped || isUnidentifiedArrival;
        return isReplacedByHolder ? IdentityMatch::Different : IdentityMatch::Unsure; // if unsure, the user decides
    }
    const bool hasConfirmedFacts = hasFactFrom(FactSource::IdNumber) || hasFactFrom(FactSource::MemberCard) ||
                                   hasFactFrom(FactSource::ScannedOrSelected);
    // If only an entered name is known, the first document corrects it, even if the names are completely different.
    const bool isFirstDocument =
        newFacts.source == FactSource::ScannedOrSelected && !isIdentified && !hasConfirmedFacts;
    const bool isEnteredNameCorrected = isFirstDocument && !isNameFromBooking();
    return isEnteredNameCorrected ? IdentityMatch::Same : IdentityMatch::Different;
}

// Whether the new facts may correct the known birthday, because it wasn't confirmed by an ID number.
bool GuestIdentity::mayCorrectUnconfirmedBirthday(const GuestFacts &newFacts) const
{
    const auto cardNo = value(MemberCardNoField).toString();
    const bool isFromBookedCard = !cardNo.isEmpty() && newFacts.values.value(MemberCardNoField) == cardNo;
    return toMasterGuest(knownFacts).idNo.isEmpty() &&
           (newFacts.source == FactSource::ScannedOrSelected || isFromBookedCard);
}

void GuestIdentity::addFacts(const GuestFacts &newFacts)
{
    // The user may have entered the ID number of another guest. Only the name that follows shows that the contact data
    // in the form isn't this guest's. When the number was entered, removeFormerGuestData() marked the old name as a
    // default.
    const bool isNameUnconfirmed =
        knownFacts.contains(NameField) && knownFacts.at(NameField).source == FactSource::FormDefault;
    if (newFacts.hasName() && isNameUnconfirmed && !mayBeSameName(toMasterGuest(knownFacts), toMasterGuest(newFacts)))
        std::erase_if(knownFacts, isContactFromStayOrDocument);

    lastComparisonResult = newFacts.userIdentityDecision.value_or(compareNewFacts(newFacts));
    if (lastComparisonResult == IdentityMatch::Unsure && newFacts.source != FactSource::UserInput)
        lastComparisonResult = IdentityMatch::Different; // the form has asked the user, who wants the card's holder
    const bool isSameGuest = lastComparisonResult == IdentityMatch::Same;
    const bool isOtherGuest = lastComparisonResult == IdentityMatch::Different;

    if (isOtherGuest) {
        // An ID number without a name belongs to the former guest, not to the card's holder.
        const bool isIdNoOfReplacedGuest =
            newFacts.source == FactSource::MemberCard && !tentativeFacts.contains(NameField);
        if (isIdNoOfReplacedGuest)
            removeEnteredIdNoWithFoundData(tentativeFacts);
        removeFormerGuestData(newFacts);
    }
    const bool isNamedBySource = newFacts.source != FactSource::UserInput && newFacts.hasName();
    if (isSameGuest && isNamedBySource) { // the source's name replaces the one that the user has entered
        tentativeFacts.erase(NameField);
        tentativeFacts.erase(LatinNameField);
    }
    const bool isNewDocument =
        newFacts.source == FactSource::ScannedOrSelected && newFacts.values.value(IdNoField) != value(IdNoField);
    if (isNewDocument)
        removeDataOfFormerDocument(knownFacts);
    const bool isIdentityDecided = isOtherGuest || (isSameGuest && newFacts.values.contains(NameField));
    if (isIdentityDecided) { // so the tentative facts belong to the current guest
        for (const auto &[field, fact] : tentativeFacts)
            knownFacts[field] = fact;
        tentativeFacts.clear();
    }
    storeValues(newFacts, isTentative(newFacts) ? tentativeFacts : knownFacts);
}

// Whether the new values may belong to another guest. If the user overwrites the data of a known guest, only the name
// that is entered next can show this.
bool GuestIdentity::isTentative(const GuestFacts &newFacts) const
{
    if (lastComparisonResult == IdentityMatch::Unsure)
        return true;
    if (newFacts.values.contains(NameField))
        return false;
    if (newFacts.source != FactSource::UserInput)
        return tentativeFacts.contains(IdNoField); // the data was found by this tentative number
    // For example, the user enters a phone number after the ID number of another guest, overwrites the data of a guest
    // whose name was booked or scanned, or enters a second ID number.
    const bool continuesTentativeInput = !tentativeFacts.empty();
    const bool isGuestFromOtherSource = !isNameMissingOrFrom(FactSource::UserInput);
    const bool isIdNoReplaced = newFacts.values.contains(IdNoField) && knownFacts.contains(IdNoField);
    return continuesTentativeInput || isGuestFromOtherSource || isIdNoReplaced;
}

void GuestIdentity::storeValues(const GuestFacts &newFacts, FactsByField &facts)
{
    const auto oldName = value(NameField);
    // All values are filtered before the first one is stored, because the filter compares the old ones.
    auto newValues = newFacts.values;
    newValues.removeIf([&](const auto &fact) { return keepsCurrentValue(fact.key(), newFacts); });
    FMasterDto typeConverter; // its fields convert the values to their types
    for (const auto &[field, newValue] : newValues.asKeyValueRange()) {
        GuestMatching::setGuestFieldValue(typeConverter, field, newValue);
        facts[field] = {GuestMatching::guestFieldValue(typeConverter, field), newFacts.source};
    }
    const bool isLatinNameOutdated = value(NameField) != oldName && isEmpty(newValues.value(LatinNameField));
    if (isLatinNameOutdated)
        facts[LatinNameField] = {QString(), newFacts.source};
}

// Removes the former guest's data, but keeps
//     - the name, until the new guest's name is known,
//     - contact data that the user has entered, because it belongs to the guest at the desk,
//     - everything that the user has entered, if the new guest was found by the ID number,
//     - all contact data, if only the ID number is new, because the old number may have been wrong.
void GuestIdentity::removeFormerGuestData(const GuestFacts &newFacts)
{
    isReplaced = true;
    const bool isOnlyIdNoNew = !tentativeFacts.contains(NameField) && !newFacts.hasName();
    std::erase_if(knownFacts, [&](const auto &entry) {
        const auto &[field, fact] = entry;
        if (isOnlyIdNoNew && isContactFromStayOrDocument(entry))
            return false;
        if (field == NameField || field == LatinNameField)
            return newFacts.hasName();
        const bool isEnteredForNewGuest = fact.source == FactSource::UserInput &&
                                          (newFacts.source == FactSource::IdNumber || contactFields.contains(field));
        // The selected type of document (`idCode`) probably applies to the new guest, too.
        const bool isDefaultForNewGuest = field == "idCode" || fact.source == FactSource::FormDefault;
        return !isDefaultForNewGuest && !isEnteredForNewGuest;
    });
    if (const auto name = knownFacts.find(NameField); name != knownFacts.end())
        name->second.source = FactSource::FormDefault; // the new guest's name isn't confirmed yet
}

// Whether the new facts don't replace the current value of the field. The first rule that applies decides.
bool GuestIdentity::keepsCurrentValue(const QByteArray &field, const GuestFacts &newFacts) const
{
    if (newFacts.source == FactSource::UserInput || newFacts.source == FactSource::FormDefault)
        return false;
    const bool isNewValueEmpty = isEmpty(newFacts.values[field]);
    const bool isFoundByIdNoOrCard =
        newFacts.source == FactSource::IdNumber || newFacts.source == FactSource::MemberCard;
    if (!isFoundByIdNoOrCard) {
        // A document may not contain these fields. Other empty values replace the current ones.
        const bool mayBeMissing = field == LatinNameField || field == "birth" || field == "profileId";
        return isNewValueEmpty && mayBeMissing;
    }
    if (isNewValueEmpty)
        return true;

    const auto idNo = value(IdNoField);
    const bool hasSameIdNo = newFacts.values.value(IdNoField) == idNo;
    // An ID number alone doesn't connect the guest with the profile that was found by it.
    if (field == "profileId" && hasSameIdNo)
        return true;
    const bool hasCurrentValue = !isEmpty(value(field));
    const bool isIdNoEntered = !isEmpty(idNo) && sourceOf(IdNoField) == FactSource::UserInput;
    const bool isIdNoFromOtherSource = !isEmpty(idNo) && !isIdNoEntered && sourceOf(IdNoField) != newFacts.source;
    const bool isLatinNameMissing = field == LatinNameField && !hasCurrentValue;
    // Data from a scanned document is kept.
    if (isIdNoFromOtherSource && GuestMatching::isKeptAfterScan(field) && !isLatinNameMissing)
        return true;
    if (field == "street" && !newFacts.hasName() && hasCurrentValue) // an ID number only contains the region
        return true;
    // The user has entered the number of a newer document.
    if (isIdNoEntered && (field == IdNoField || (field == "idCode" && !hasSameIdNo)))
        return true;
    const bool isContactData = contactFields.contains(field) || field == "street";
    return isContactData && hasCurrentValue && sourceOf(field) == FactSource::UserInput;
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

bool GuestIdentity::isNameMissingOrFrom(FactSource source) const
{
    return !knownFacts.contains(NameField) || knownFacts.at(NameField).source == source;
}

bool GuestIdentity::isNameFromBooking() const
{
    // In house, GuestFactLog only adds a fact from the booking if the room was checked in before its guest arrived.
    const bool isCheckedInBeforeArrival = isNameMissingOrFrom(FactSource::Stay) && hasFactFrom(FactSource::Booking);
    return isNameMissingOrFrom(FactSource::Booking) || isCheckedInBeforeArrival;
}

GuestIdentity::FactsByField GuestIdentity::mergeFacts(FactsByField facts, const GuestFacts &newFacts)
{
    for (const auto &[field, value] : newFacts.values.asKeyValueRange())
        facts[field] = {value, newFacts.source};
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
    const bool belongsToReservation = base.rsvId > 0 && base.rsvId != base.id; // `rsvId` is the id of the reservation
    return base.sta == StaySta::RESERVED && !belongsToReservation;
}

GuestFactLog::GuestFactLog(const FMasterDto &guest, bool isWholeReservation)
{
    const auto &base = guest.masterBase;
    const auto &person = guest.masterGuest;
    const bool isBooked = base.sta == StaySta::RESERVED;
    // If only a name is known, these fields have the form's defaults.
    const bool isOnlyNameKnown = !GuestMatching::hasIdNoOrProfile(person) && !person.birth.isValid();
    const QByteArrayList fieldsWithFormDefaults{"sex", "nation", "race", "language"};
    GuestFacts loaded{FactSource::Stay}, formDefaults{FactSource::FormDefault}, enteredFacts{FactSource::UserInput};
    if (isBooked)
        loaded.source = FactSource::Booking;
    else if (guest.isNew())
        loaded.source = FactSource::FormDefault;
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
    const bool hasBookersPhone =
        !base.mobile.isEmpty() && person.mobile == base.mobile && GuestMatching::isSameName(person.name, base.rsvMan);
    if (base.sta == StaySta::IN_HOUSE && !GuestMatching::hasIdNoOrProfile(person) && hasBookersPhone) {
        const auto bookersPhone = entries.first().values.take("mobile");
        entries << GuestFacts{FactSource::Booking, {{"mobile", bookersPhone}}};
    }
}

void GuestFactLog::addEditedFields(const FMasterDto &guest, const FMasterDto &loaded, FactSource source)
{
    const auto identity = currentIdentity(); // before the edits
    GuestFacts edits{source};
    for (const auto &field : trackedFields()) {
        const auto value = GuestMatching::guestFieldValue(guest, field);
        if (field == NameField || field == IdNoField || value == identity.value(field))
            continue;
        const bool isLoadedValue = value == GuestMatching::guestFieldValue(loaded, field);
        if (isLoadedValue)
            entries.first().values[field] = value; // the loaded record, which may have been loaded again since
        // If the form still has the loaded value although the log has a later one, the user must have entered the
        // loaded value again. This isn't true for member cards: if the guest has none, the form keeps the loaded card.
        // The identity is computed again, because the loaded record has just changed.
        const bool isLoadedValueEnteredAgain =
            isLoadedValue && field != MemberCardNoField && currentIdentity().value(field) != value;
        if (!isLoadedValue || isLoadedValueEnteredAgain)
            edits.values[field] = value;
    }
    if (source == FactSource::ScannedOrSelected) // without the ID number, the edits would count as another document
        edits.values[IdNoField] = identity.value(IdNoField);
    if (!edits.values.isEmpty())
        entries << edits;
}

void GuestFactLog::setTypedName(const QString &name)
{
    // The new name replaces the last name that the user has entered, unless another name or ID number came in between.
    const auto lastNameOrIdNo = findLastIndex(entries, [](const GuestFacts &entry) {
        return entry.values.contains(NameField) || entry.values.contains(IdNoField);
    });
    const auto isReplaceableName = [](const GuestFacts &entry) {
        return entry.source == FactSource::UserInput && !entry.userIdentityDecision &&
               !entry.values.contains(IdNoField);
    };
    if (lastNameOrIdNo >= 0 && isReplaceableName(entries[lastNameOrIdNo]))
        entries.removeAt(lastNameOrIdNo);

    const auto identity = currentIdentity();
    if (identity.value(NameField) == name)
        return;
    // After a guest was scanned, selected or confirmed by mistake, the user can enter the previous name to restore the
    // previous guest.
    const bool isNameScanned = identity.sourceOf(NameField) == FactSource::MemberCard ||
                               identity.sourceOf(NameField) == FactSource::ScannedOrSelected;
    const bool isReplacementConfirmed = std::ranges::any_of(entries, hasUserConfirmedOtherGuest);
    const bool mayBeMistake = isNameScanned || isReplacementConfirmed;
    if (mayBeMistake && restoreGuestIfEnteredAgain(NameField, name))
        return;
    // The former Latin name doesn't belong to the new name.
    entries << GuestFacts{FactSource::UserInput, {{NameField, name}, {LatinNameField, ""}}};
}

// Restores an earlier guest with all known facts, if that guest's name or number is entered again.
bool GuestFactLog::restoreGuestIfEnteredAgain(const QByteArray &field, const QString &enteredValue)
{
    if (enteredValue.isEmpty())
        return false;
    const auto indexOfEarlierGuest = findLastIndex(entries, [&](const GuestFacts &entry) {
        return entry.source != FactSource::UserInput && entry.hasName() && entry.values.value(field) == enteredValue;
    });
    if (indexOfEarlierGuest < 0)
        return false;
    const auto earlierName = entries[indexOfEarlierGuest].values[NameField].toString();
    if (GuestMatching::isSameName(earlierName, currentIdentity().knownName()))
        return false;

    const auto belongsToLaterGuest = [&](const GuestFacts &entry) {
        if (entry.source == FactSource::FormDefault)
            return false;
        const bool hasDocument = entry.values.contains(IdNoField) || entry.values.contains("idCode");
        const bool hasReplacedName = field == NameField && entry.values.contains(NameField);
        return hasDocument || hasReplacedName || hasUserConfirmedOtherGuest(entry);
    };
    auto laterEntries = entries.sliced(indexOfEarlierGuest + 1);
    laterEntries.removeIf(belongsToLaterGuest);
    const auto restoredEntries = entries.first(indexOfEarlierGuest + 1) + laterEntries;
    // False if one of the remaining later entries replaces the earlier guest again.
    const bool isRestored = computeIdentity(restoredEntries).value(field) == enteredValue;
    if (isRestored)
        entries = restoredEntries;
    return isRestored;
}

// Removes the ID number that the user has entered before, and the data that was found by it. If that data belongs to
// the guest whose name was entered, it is kept: this guest only has a new document.
void GuestFactLog::removeFactsOfTypedIdNo(const MasterGuest &newGuest, bool isFullForm)
{
    const auto identity = currentIdentity();
    const auto oldIdNo = identity.value(IdNoField).toString();
    if (oldIdNo.isEmpty() || identity.sourceOf(IdNoField) != FactSource::UserInput)
        return;
    const auto hasOldIdNo = [&](const GuestFacts &entry) { return entry.values.value(IdNoField) == oldIdNo; };
    const auto isFoundByOldIdNo = [&](const GuestFacts &entry) {
        return hasOldIdNo(entry) && entry.source != FactSource::UserInput;
    };
    const auto isEnteredIdNo = [](const GuestFacts &entry) {
        return entry.source == FactSource::UserInput && !isEmpty(entry.values.value(IdNoField));
    };
    const auto removeOldIdNoFrom = [&](QList<GuestFacts> &changedEntries) {
        for (auto &entry : changedEntries)
            if (isEnteredIdNo(entry) && hasOldIdNo(entry))
                entry.values.remove(IdNoField);
    };

    QString foundName;
    for (const auto &entry : std::as_const(entries))
        if (isFoundByOldIdNo(entry) && entry.hasName())
            foundName = entry.values[NameField].toString();
    auto otherEntries = entries;
    removeOldIdNoFrom(otherEntries);
    otherEntries.removeIf(hasOldIdNo); // removes the data that was found by the number
    const auto identityWithoutIdNo = computeIdentity(otherEntries);
    const auto name = identityWithoutIdNo.value(NameField).toString();
    auto holderOfOldIdNo = newGuest;
    holderOfOldIdNo.idNo = oldIdNo;
    const bool isNameOfHolder = !foundName.isEmpty() && GuestMatching::isPartialNameOf(name, foundName) &&
                                !areDifferentPeopleByIdNo(holderOfOldIdNo, newGuest);
    // If the user has entered the guest's name, the first ID number is kept. If another name follows after the next
    // number, both the name and the number differ, which shows that it is another guest.
    const bool isOtherIdNo = !newGuest.idNo.isEmpty() && !isSameIdNoDespiteTypo(oldIdNo, newGuest.idNo);
    const bool isNameEntered = identityWithoutIdNo.sourceOf(NameField) == FactSource::UserInput;
    const bool isFirstIdNo = std::ranges::count_if(entries, isEnteredIdNo) == 1;
    const bool keepsFirstIdNo = !isNameOfHolder && isOtherIdNo && isNameEntered && isFirstIdNo;
    if (!keepsFirstIdNo)
        removeOldIdNoFrom(entries);
    entries.removeIf([&](const GuestFacts &entry) {
        const bool isDataOfNamedGuest = isNameOfHolder && entry.hasName();
        return isFoundByOldIdNo(entry) && !isDataOfNamedGuest;
    });
    if (name.isEmpty())
        removeHiddenFactsOfIdNo(entries, oldIdNo, isFullForm);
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
        citizen.idCode = optionValue("profile", "cn_id_code"); // the hotel's code for identity cards
    entries << GuestFacts{FactSource::UserInput, {{IdNoField, guest.idNo}}};
    const auto birthday = MasterUtil::birthDateFromIdNo(citizen);
    if (!birthday.isValid())
        return;
    GuestFacts factsInIdNo{FactSource::IdNumber,
                           {{IdNoField, guest.idNo},
                            {"idCode", citizen.idCode},
                            {"sex", MasterUtil::sexFromIdNo(guest.idNo)},
                            {"nation", "CN"}}};
    const bool isIdNoValid = StringUtils::isIDCardNO(guest.idNo);
    if (isIdNoValid) // otherwise the birthday in the number may be wrong, too
        factsInIdNo.values["birth"] = birthday.startOfDay();
    entries << factsInIdNo;
}

// Data that was found by an ID number is inserted right after this number, so that it doesn't replace values that the
// user has entered later.
void GuestFactLog::addFacts(const GuestFacts &facts)
{
    const auto hasIdNoOfFacts = [&](const GuestFacts &entry) {
        return entry.values.value(IdNoField) == facts.values.value(IdNoField);
    };
    if (facts.source == FactSource::ScannedOrSelected) {
        if (facts.values.value(IdNoField) != currentIdentity().value(IdNoField))
            removeFactsOfTypedIdNo(MasterGuest()); // the user hasn't entered another number
        restoreGuestIfDocumentScanned(facts);
    }
    if (facts.source != FactSource::IdNumber) {
        entries << facts;
        return;
    }
    if (facts.hasName()) // removes the guest found by the previous number
        entries.removeIf(
            [&](const GuestFacts &entry) { return entry.source == FactSource::IdNumber && !hasIdNoOfFacts(entry); });
    const auto indexOfIdNo = findLastIndex(entries, hasIdNoOfFacts);
    entries.insert(indexOfIdNo < 0 ? entries.size() : indexOfIdNo + 1, facts);
}

// If the scanned document belongs to a guest who was in the form before, the current guest's document was scanned by
// mistake. Restores the earlier guest then.
void GuestFactLog::restoreGuestIfDocumentScanned(const GuestFacts &scannedFacts)
{
    const auto holder = toGuestWithOnlyNameSexAndBirth(scannedFacts.values);
    const auto earlierEntry = std::ranges::find_if(entries, [&](const GuestFacts &entry) {
        return entry.source != FactSource::UserInput &&
               GuestMatching::isPartialNameOf(toGuestWithOnlyNameSexAndBirth(entry.values), holder);
    });
    if (earlierEntry == entries.end())
        return;
    const bool isCurrentGuest = GuestMatching::isPartialNameOf(toGuestWithOnlyNameSexAndBirth(earlierEntry->values),
                                                               toGuestWithOnlyNameSexAndBirth(currentIdentity()));
    if (!isCurrentGuest)
        restoreGuestIfEnteredAgain(NameField, earlierEntry->values[NameField].toString());
}

void GuestFactLog::setUserIdentityDecision(IdentityMatch decision)
{
    const auto lastEnteredName = findLastIndex(
        entries, [](const GuestFacts &entry) { return entry.source == FactSource::UserInput && entry.hasName(); });
    if (lastEnteredName < 0)
        return;
    const auto name = entries[lastEnteredName].values[NameField].toString();
    if (decision == IdentityMatch::Different && restoreGuestIfEnteredAgain(NameField, name))
        return; // the facts of this earlier guest have replaced the entered name
    entries[lastEnteredName].userIdentityDecision = decision;
}

void GuestFactLog::restoreBookerContactData(const MasterGuest &booked)
{
    const auto person = toGuestWithOnlyNameSexAndBirth(currentIdentity());
    const bool isBooker = !person.name.isEmpty() && GuestMatching::isPartialNameOf(booked, person);
    const bool hasNamedBooking = std::ranges::any_of(
        entries, [](const GuestFacts &entry) { return entry.source == FactSource::Booking && entry.hasName(); });
    if (!isBooker || hasNamedBooking)
        return;
    GuestFacts bookingFacts{FactSource::Booking, {{NameField, booked.name}}};
    FMasterDto guest;
    guest.masterGuest = booked;
    for (const auto &field : contactFields)
        if (const auto value = GuestMatching::guestFieldValue(guest, field); !isEmpty(value))
            bookingFacts.values[field] = value;
    entries.insert(1, bookingFacts); // after the loaded record, so that all later entries replace them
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
    const auto holdersIdNo = cardFacts->values[IdNoField].toString();
    entries.removeIf([&](const GuestFacts &entry) {
        const bool isFromIdNo = entry.source == FactSource::UserInput || entry.source == FactSource::IdNumber;
        const bool hasHoldersIdNo = !holdersIdNo.isEmpty() && entry.values.value(IdNoField) == holdersIdNo;
        return isFromCard(entry) || (isFromIdNo && hasHoldersIdNo);
    });
}

void GuestFactLog::setLatinName(const QString &name, const QString &latin)
{
    const auto indexOfName =
        findLastIndex(entries, [&](const GuestFacts &entry) { return entry.values.value(NameField) == name; });
    if (indexOfName >= 0)
        entries[indexOfName].values[LatinNameField] = latin;
}

GuestIdentity GuestFactLog::computeIdentity(const QList<GuestFacts> &facts)
{
    GuestIdentity identity;
    for (const auto &newFacts : facts)
        identity.addFacts(newFacts);
    return identity;
}

void GuestFactLog::copyIdentityChangesToStay(FMasterDto &guest, const GuestIdentity &before, const GuestIdentity &now)
{
    for (const auto &field : trackedFields()) {
        const auto oldValue = before.value(field), newValue = now.value(field);
        const bool isEditedSince = GuestMatching::guestFieldValue(guest, field) != oldValue;
        if (field != MemberCardNoField && oldValue != newValue && !isEditedSince)
            GuestMatching::setGuestFieldValue(guest, field, newValue);
    }
}

bool GuestMatching::areDifferentPeopleByIdNo(const MasterGuest &one, const MasterGuest &other)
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
    const auto identifyingFields = QByteArrayList{IdNoField, MemberCardNoField, "profileId", "birth"} + contactFields;
    return std::ranges::none_of(identifyingFields, isSameInBoth);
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
    auto guestWithFormerLatinName = guest; // the Latin name is replaced together with the name
    guestWithFormerLatinName.masterGuest.name2 = former.masterGuest.name2;
    facts.addEditedFields(guestWithFormerLatinName, former);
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
    // The callers find members by their card, not by the ID number.
    const bool isFoundByCard = source == GuestDataSource::Member;
    const auto sourceFacts =
        GuestFacts::fromSourceData(source, sourceData, isFoundByCard ? "" : guestAtQuery.masterGuest.idNo);
    // Marks the ID number as scanned. The found data then doesn't replace that of the document: see
    // keepsCurrentValue().
    if (isDocumentScanned)
        facts.addFacts({FactSource::ScannedOrSelected, {{IdNoField, guestAtQuery.masterGuest.idNo}}});
    const auto identityBefore = facts.currentIdentity();
    facts.addFacts(sourceFacts);
    GuestFactLog::copyIdentityChangesToStay(guest, identityBefore, facts.currentIdentity());
    const auto cardNo = sourceFacts.values.value(MemberCardNoField).toString();
    const bool isCardEditedSince = guest.masterBase.memberNo != guestAtQuery.masterBase.memberNo;
    if (!cardNo.isEmpty() && !isCardEditedSince)
        guest.masterBase.setMemberCard(cardNo, sourceFacts.values["masterBase.innerCardId"].toDouble());
}

MasterGuest GuestMatching::guestFromSource(GuestDataSource source, const QVariant &sourceData)
{
    const FMasterDto emptyGuest;
    auto guest = emptyGuest;
    applyFoundGuestData(guest, emptyGuest, source, sourceData);
    return guest.masterGuest;
}
