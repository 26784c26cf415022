#include "hotel/guest/guest_identity.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"
#include "local/options.h"

namespace {

using MasterUtil::areDifferentPeople;

const QByteArray Name("name"), Latin("name2"), IdNo("idNo"), Card("masterBase.memberNo");
const QByteArrayList contacts{"mobile", "phone", "email"};
const QByteArrayList documentFields{"idEnd", "photoPic", "visaType", "visaNo", "visaBegin", "visaEnd", "visaGrant"};

// Fields that aren't tracked, because they have default values or are derived from other fields.
const QByteArrayList derivedFields{
    "profileType", "country", "nameCombine", "masterBase.memberType", "masterBase.innerCardId", "masterBase.isSend"};

const QByteArrayList &trackedFields()
{
    static const auto fields = [] {
        auto fields = MasterUtil::guestFields();
        fields.removeIf([](const QByteArray &field) { return derivedFields.contains(field); });
        return fields;
    }();
    return fields;
}

bool isEmpty(const QVariant &value)
{
    return value.toString().isEmpty() || (value.typeId() == QMetaType::Double && !(value.toDouble() > 0));
}

// Whether the ID numbers are equal, except for one character that may have been misread.
bool isSameIdNo(const QString &number, const QString &other)
{
    return number == other || (std::min(number.size(), other.size()) > 5 && MasterUtil::isTypo(number, other));
}

// Whether the names differ by a typing error. If the birthdays are different, too, it is another person, such as a
// brother.
bool isTypo(const MasterGuest &one, const MasterGuest &other)
{
    const bool areBorn = one.birth.isValid() && other.birth.isValid();
    return MasterUtil::isTypo(one.name, other.name) && (!areBorn || one.birth.date() == other.birth.date());
}

bool mayBeSameName(const MasterGuest &one, const MasterGuest &other)
{
    return MasterUtil::isSameName(one, other) || MasterUtil::isPartialName(one, other) || isTypo(one, other);
}

// Returns the fields that isPartialName() compares.
MasterGuest personOf(const auto &facts)
{
    MasterGuest person;
    person.name = facts.value(Name).toString();
    person.sex = facts.value("sex").toString();
    person.birth = facts.value("birth").toDateTime();
    return person;
}

bool isConfirmedDifferent(const GuestFacts &facts) { return facts.userDecision == IdentityMatch::Different; }

// Whether a fact is contact data from the stay or a document. The user hasn't entered it.
constexpr auto isContactFact = [](const auto &entry) {
    const auto &[field, fact] = entry;
    return (contacts.contains(field) || field == "street") &&
           (fact.source == FactSource::Stay || fact.source == FactSource::ReportDocument);
};

} // namespace

GuestFacts GuestFacts::fromSource(GuestSource source, const QVariant &known, const QString &number)
{
    const bool isCard = source == GuestSource::Card || (source == GuestSource::Member && number.isEmpty());
    GuestFacts telling{source == GuestSource::SelectedRow ? FactSource::ReportDocument
                       : isCard                           ? FactSource::MemberCard
                                                          : FactSource::IdNumber,
                       MasterUtil::factsFromSource(source, known)};
    if (telling.source == FactSource::IdNumber)
        telling.values[IdNo] = number;
    return telling;
}

IdentityMatch GuestIdentity::match(const GuestFacts &next) const
{
    const auto known = toMasterGuest(knownFacts);
    const bool isUserInput = next.source == FactSource::UserInput;
    if (known.name.isEmpty() || known.name == StaticConst::NoName || next.values.value(Name) == StaticConst::NoName ||
        knownFacts.at(Name).source == FactSource::FormDefault) // no guest was named yet
        return !isUserInput && areDifferentPeople(known, toMasterGuest(mergeFacts({}, next))) ? IdentityMatch::Different
                                                                                              : IdentityMatch::Same;
    return isUserInput ? matchTyped(next) : matchFound(next);
}

// Compares the known guest with an entered name or number.
IdentityMatch GuestIdentity::matchTyped(const GuestFacts &next) const
{
    const auto known = toMasterGuest(knownFacts), typed = toMasterGuest(mergeFacts(tentativeFacts, next));
    const bool isNamed = tentativeFacts.contains(Name) || next.values.contains(Name);
    const bool isNumbered = tentativeFacts.contains(IdNo) || next.values.contains(IdNo);
    const bool isKnown = MasterUtil::isIdentified(known), isSlip = ::isTypo(typed, known);

    if (!isNamed || MasterUtil::isSameName(known, typed))
        return IdentityMatch::Same;
    if (typed.name.isEmpty()) // the user has cleared the name to enter another guest
        return IdentityMatch::Unsure;
    if ((isSlip && isNameFrom(FactSource::UserInput)) || (!isKnown && mayBeSameName(known, typed)))
        return IdentityMatch::Same;
    if (isNameFrom(FactSource::Booking) && !isSlip) // another person may come instead of the guest who booked
        return IdentityMatch::Different;
    if (isNumbered && !known.idNo.isEmpty() && !isSameIdNo(typed.idNo, known.idNo)) // neither name nor number match
        return IdentityMatch::Different;
    const bool isMember = !isEmpty(value(Card)) && sourceOf(Card) != FactSource::FormDefault;
    return isKnown || isNumbered || isMember || isNameFromBooking() ? IdentityMatch::Unsure : IdentityMatch::Same;
}

// Compares the known guest with one who was found by number or card, has shown a document, or was selected.
IdentityMatch GuestIdentity::matchFound(const GuestFacts &next) const
{
    const auto known = toMasterGuest(knownFacts), typed = toMasterGuest(tentativeFacts),
               found = toMasterGuest(mergeFacts({}, next));
    const bool isKnown = MasterUtil::isIdentified(known) || !typed.idNo.isEmpty();
    const bool isOtherProfile =
        known.profileId.orZero() > 0 && found.profileId.orZero() > 0 && known.profileId != found.profileId;
    const bool isNamed = mayBeSameName(known, found);
    const bool isTyped =
        (tentativeFacts.contains(Name) && (typed.name.isEmpty() || MasterUtil::isSameName(typed, found))) ||
        (!typed.idNo.isEmpty() && found.idNo == typed.idNo);
    // The user has corrected one letter of the name. If the birthday is different, too, it is another person, such as a
    // brother.
    const bool isCorrected =
        isNameFrom(FactSource::UserInput) && knownFacts.contains("birth") && sourceOf("birth") < FactSource::UserInput;
    const bool isBrother = isCorrected && found.birth.isValid() && known.birth.date() != found.birth.date();

    // Two people of the same name with different birthdays and documents. For a guest in house, the birthday may have
    // been entered wrongly.
    const bool isNamesake = isNameFromBooking() && !known.idNo.isEmpty() && !isSameIdNo(known.idNo, found.idNo) &&
                            known.birth.isValid() && found.birth.isValid() && known.birth.date() != found.birth.date();

    if (!next.hasName())
        return areDifferentPeople(known, found) || isBrother ? IdentityMatch::Different : IdentityMatch::Same;
    if (!known.idNo.isEmpty() && found.idNo == known.idNo &&
        knownFacts.at(IdNo).source != FactSource::UserInput) // the known guest's document was scanned
        return IdentityMatch::Same;
    if (isNamed && !isOtherProfile && !isNamesake && !areDifferentPeople(known, found))
        return IdentityMatch::Same;
    // The card's holder only replaces a guest who is known by name alone, or whose name the user has overwritten.
    if (next.source == FactSource::MemberCard)
        return isTyped || !(isKnown || hasFactFrom(FactSource::Stay)) ? IdentityMatch::Different
                                                                      : IdentityMatch::Unsure;
    // The first document completes or corrects a name that was entered.
    const bool isFirst = !isKnown && !hasFactFrom(FactSource::IdNumber) && !hasFactFrom(FactSource::MemberCard) &&
                         !hasFactFrom(FactSource::ReportDocument);
    return next.source == FactSource::ReportDocument && isFirst && !isNameFromBooking() ? IdentityMatch::Same
                                                                                        : IdentityMatch::Different;
}

void GuestIdentity::apply(const GuestFacts &next)
{
    // The user has entered the ID number first. Only now does the name show that the number belongs to another guest,
    // so the former guest's contact data is removed.
    if (next.hasName() && knownFacts.contains(Name) && isNameFrom(FactSource::FormDefault) &&
        !mayBeSameName(toMasterGuest(knownFacts), toMasterGuest(mergeFacts({}, next))))
        std::erase_if(knownFacts, isContactFact);
    lastMatch = next.userDecision.value_or(match(next));
    if (lastMatch == IdentityMatch::Unsure &&
        next.source != FactSource::UserInput) // the user has accepted the card's holder
        lastMatch = IdentityMatch::Different;
    const bool isFound = next.source != FactSource::UserInput && next.hasName();
    if (lastMatch == IdentityMatch::Different) {
        if (next.source == FactSource::MemberCard &&
            !tentativeFacts.contains(Name)) // the number was entered for the replaced guest
            std::erase_if(tentativeFacts, [](const auto &entry) {
                return entry.first == IdNo || entry.second.source != FactSource::UserInput;
            });
        removeReplacedGuest(next);
    }
    if (lastMatch == IdentityMatch::Same && isFound) // replaces a name that the user has entered since
        std::erase_if(tentativeFacts, [](const auto &entry) { return entry.first == Name || entry.first == Latin; });
    if (next.source == FactSource::ReportDocument &&
        next.values.value(IdNo) != value(IdNo)) // the old visa isn't valid for a new document
        std::erase_if(knownFacts, [](const auto &entry) {
            return entry.second.source != FactSource::UserInput && documentFields.contains(entry.first);
        });
    if (lastMatch == IdentityMatch::Different || (lastMatch == IdentityMatch::Same && next.values.contains(Name)))
        for (const auto &[field, fact] : std::exchange(tentativeFacts, {}))
            knownFacts[field] = fact;
    // Values that the user enters over the data of a known guest may belong to another one, unless the user has also
    // entered the name.
    const bool isOtherNumber = next.values.contains(IdNo) && knownFacts.contains(IdNo);
    const bool isOver = next.source == FactSource::UserInput
                            ? !tentativeFacts.empty() || !isNameFrom(FactSource::UserInput) || isOtherNumber
                            : tentativeFacts.contains(IdNo);
    auto &facts =
        lastMatch == IdentityMatch::Unsure || (isOver && !next.values.contains(Name)) ? tentativeFacts : knownFacts;
    FMasterDto fresh;
    const auto name = value(Name);
    auto news = next.values;
    // All values are filtered before the first one is stored, because the filter compares the old ones.
    news.removeIf([&](const auto &fact) { return isExistingPreferred(fact.key(), next); });
    for (const auto &[field, told] : news.asKeyValueRange()) {
        MasterUtil::setGuestField(fresh, field, told); // converts the value to the field's type
        facts[field] = {MasterUtil::guestField(fresh, field), next.source};
    }
    if (value(Name) != name && isEmpty(news.value(Latin))) // the Latin form belonged to the old name
        facts[Latin] = {QString(), next.source};
}

// Removes the former guest's data, but keeps
//     - the name, until the new guest's name is known,
//     - contact data that the user has entered, because it belongs to the guest at the desk,
//     - everything that the user has entered, if the new guest was found by the ID number,
//     - all contact data, if only the ID number is new, because the old number may have been wrong.
void GuestIdentity::removeReplacedGuest(const GuestFacts &next)
{
    isReplaced = true;
    const bool isNumbered = !tentativeFacts.contains(Name) && !next.hasName();
    std::erase_if(knownFacts, [&](const auto &entry) {
        const auto &[field, fact] = entry;
        if (isNumbered && isContactFact(entry))
            return false;
        if (field == Name || field == Latin)
            return next.hasName();
        const bool isTheirs =
            fact.source == FactSource::UserInput && (next.source == FactSource::IdNumber || contacts.contains(field));
        return field != "idCode" && fact.source != FactSource::FormDefault && !isTheirs;
    });
    if (const auto name = knownFacts.find(Name); name != knownFacts.end())
        name->second.source = FactSource::FormDefault; // the new guest's name isn't confirmed yet
}

bool GuestIdentity::isExistingPreferred(const QByteArray &field, const GuestFacts &next) const
{
    const auto number = value(IdNo);
    const bool isTyped = sourceOf(IdNo) == FactSource::UserInput && !isEmpty(number);
    if (next.source == FactSource::UserInput || next.source == FactSource::FormDefault)
        return false;
    if (next.source != FactSource::IdNumber && next.source != FactSource::MemberCard)
        return isEmpty(next.values[field]) && (field == Latin || field == "birth" || field == "profileId");
    if (isEmpty(next.values[field]) ||
        (field == "profileId" && next.values.value(IdNo) == number)) // the profile was found by this number
        return true;
    if (!isEmpty(number) && !isTyped && sourceOf(IdNo) != next.source && MasterUtil::isOnDocument(field) &&
        (field != Latin || !isEmpty(value(Latin)))) // the document was scanned
        return true;
    if (field == "street" && !next.hasName() && !isEmpty(value(field))) // an ID number only contains the region
        return true;
    // The user has entered the number of a newer document.
    if (isTyped && (field == IdNo || (field == "idCode" && next.values.value(IdNo) != number)))
        return true;
    return sourceOf(field) == FactSource::UserInput && !isEmpty(value(field)) &&
           (contacts.contains(field) || field == "street");
}

bool GuestIdentity::hasFactFrom(FactSource teller) const
{
    return std::ranges::any_of(knownFacts, [teller](const auto &entry) { return entry.second.source == teller; });
}

GuestIdentity::Fact GuestIdentity::factFor(const QByteArray &field) const
{
    static const FMasterDto nobody;
    for (const auto *facts : {&tentativeFacts, &knownFacts})
        if (const auto found = facts->find(field); found != facts->end())
            return found->second;
    return {MasterUtil::guestField(nobody, field)};
}

bool GuestIdentity::isNameFrom(FactSource teller) const
{
    return !knownFacts.contains(Name) || knownFacts.at(Name).source == teller;
}

bool GuestIdentity::isNameFromBooking() const
{
    return isNameFrom(FactSource::Booking) || (isNameFrom(FactSource::Stay) && hasFactFrom(FactSource::Booking));
}

GuestIdentity::Facts GuestIdentity::mergeFacts(Facts facts, const GuestFacts &next)
{
    for (const auto &[field, value] : next.values.asKeyValueRange())
        facts[field] = {value, next.source};
    return facts;
}

MasterGuest GuestIdentity::toMasterGuest(const Facts &facts)
{
    FMasterDto guest;
    for (const auto &[field, fact] : facts)
        MasterUtil::setGuestField(guest, field, fact.value);
    return guest.masterGuest;
}

bool GuestFactLog::isReservation(const MasterBase &base)
{
    return base.sta == StaySta::RESERVED && (!(base.rsvId > 0) || base.rsvId == base.id);
}

GuestFactLog::GuestFactLog(const FMasterDto &guest, bool isBooking)
{
    const bool isBooked = guest.masterBase.sta == StaySta::RESERVED;
    // If only a name is known, these fields have the form's defaults.
    const bool isOnlyNamed = !MasterUtil::isIdentified(guest.masterGuest) && !guest.masterGuest.birth.isValid();
    const QByteArrayList begun{"sex", "nation", "race", "language"};
    GuestFacts loaded{isBooked        ? FactSource::Booking
                      : guest.isNew() ? FactSource::FormDefault
                                      : FactSource::Stay},
        form, typed{FactSource::UserInput};
    for (const auto &field : trackedFields()) {
        const auto value = MasterUtil::guestField(guest, field);
        const bool isTyped = guest.isNew() && !isBooked && (field == Name || field == IdNo);
        const bool isForms =
            field == "idCode" || (isBooking && contacts.contains(field)) || (isOnlyNamed && begun.contains(field));
        if (!isEmpty(value))
            (isTyped ? typed : isForms ? form : loaded).values[field] = value;
    }
    entries = {loaded, form, typed};
    // If the room was checked in before its guest arrived, the phone number is still the booker's.
    const auto &base = guest.masterBase;
    const auto &person = guest.masterGuest;
    if (base.sta == StaySta::IN_HOUSE && !MasterUtil::isIdentified(person) && !base.mobile.isEmpty() &&
        person.mobile == base.mobile && MasterUtil::isSameName(person.name, base.rsvMan))
        entries << GuestFacts{FactSource::Booking, {{"mobile", entries.first().values.take("mobile")}}};
}

void GuestFactLog::addEditedFields(const FMasterDto &guest, const FMasterDto &loaded, FactSource by)
{
    const auto now = currentIdentity();
    GuestFacts typed{by};
    for (const auto &field : trackedFields())
        if (const auto value = MasterUtil::guestField(guest, field);
            field != Name && field != IdNo && value != now.value(field)) {
            const bool isLoaded = value == MasterUtil::guestField(loaded, field);
            if (isLoaded)
                entries.first().values[field] = value;
            // The loaded value had already been replaced by a later one. If the form has it again, the user must have
            // entered it. Cards are different, because the loaded card is used if the guest has none.
            if (!isLoaded || (field != Card && currentIdentity().value(field) != value))
                typed.values[field] = value;
        }
    if (by == FactSource::ReportDocument)
        typed.values[IdNo] = now.value(IdNo);
    if (!typed.values.isEmpty())
        entries << typed;
}

void GuestFactLog::setTypedName(const QString &name)
{
    // The new name replaces the last name that the user has entered, unless another name or ID number came in between.
    const auto last = std::find_if(entries.rbegin(), entries.rend(), [](const GuestFacts &entry) {
        return entry.values.contains(Name) || entry.values.contains(IdNo);
    });
    if (last != entries.rend() && last->source == FactSource::UserInput && !last->userDecision &&
        !last->values.contains(IdNo))
        entries.erase(std::next(last).base());
    const auto now = currentIdentity();
    // After a guest was scanned, selected or confirmed by mistake, the user can enter the previous name to restore the
    // previous guest.
    const bool isRead =
        now.sourceOf(Name) == FactSource::MemberCard || now.sourceOf(Name) == FactSource::ReportDocument;
    const bool isSaid = std::ranges::any_of(entries, isConfirmedDifferent);
    if (now.value(Name) != name && !((isRead || isSaid) && restoreEarlierGuest(Name, name)))
        entries << GuestFacts{FactSource::UserInput, {{Name, name}, {Latin, ""}}};
}

// Restores an earlier guest with all known facts, if that guest's name or number is entered again.
bool GuestFactLog::restoreEarlierGuest(const QByteArray &field, const QString &typed)
{
    const auto earlier = std::find_if(entries.rbegin(), entries.rend(), [&](const GuestFacts &entry) {
        return entry.source != FactSource::UserInput && entry.hasName() && entry.values.value(field) == typed;
    });
    if (typed.isEmpty() || earlier == entries.rend() ||
        MasterUtil::isSameName(earlier->values[Name].toString(), currentIdentity().formerName()))
        return false;
    auto before = entries.first(entries.rend() - earlier);
    std::copy_if(earlier.base(), entries.end(), std::back_inserter(before), [&](const GuestFacts &entry) {
        return entry.source == FactSource::FormDefault ||
               (!entry.values.contains(IdNo) && !entry.values.contains("idCode") &&
                !(field == Name && entry.values.contains(Name)) && !isConfirmedDifferent(entry));
    });
    const bool isBack = currentIdentity(before).value(field) == typed;
    if (isBack)
        entries = before;
    return isBack;
}

// Removes the ID number that the user has entered, and the data that was found by it. This data is kept if it belongs
// to the guest whose name was entered, because that guest only has a new document. If no name was entered, the next
// number may belong to another person. The guest then also loses the profile and, unless `isSeen`, the fields that the
// form doesn't show.
void GuestFactLog::removeTypedIdNo(const MasterGuest &next, bool isSeen)
{
    const auto now = currentIdentity();
    const auto number = now.value(IdNo).toString();
    const auto isOf = [&](const GuestFacts &entry) { return entry.values.value(IdNo) == number; };
    const auto isTyped = [](const GuestFacts &entry) {
        return entry.source == FactSource::UserInput && !isEmpty(entry.values.value(IdNo));
    };
    if (number.isEmpty() || now.sourceOf(IdNo) != FactSource::UserInput)
        return;
    QString found;
    for (const auto &entry : std::as_const(entries))
        if (isOf(entry) && entry.source != FactSource::UserInput && entry.hasName())
            found = entry.values[Name].toString();
    const auto forgetIn = [&](QList<GuestFacts> &told) {
        for (auto &entry : told)
            if (isTyped(entry) && isOf(entry))
                entry.values.remove(IdNo);
    };
    auto others = entries;
    forgetIn(others);
    others.removeIf(isOf);
    const auto rest = currentIdentity(others);
    const auto name = rest.value(Name).toString();
    auto holder = next;
    holder.idNo = number;
    const bool isHolder =
        !found.isEmpty() && MasterUtil::isPartialName(name, found) && !areDifferentPeople(holder, next);
    // If the guest's name was entered, the first ID number is kept, in case the user enters another name after the next
    // number.
    const bool isTheirs = !isHolder && rest.sourceOf(Name) == FactSource::UserInput && !next.idNo.isEmpty() &&
                          !isSameIdNo(number, next.idNo) && std::ranges::count_if(entries, isTyped) == 1;
    if (!isTheirs)
        forgetIn(entries);
    entries.removeIf([&](const GuestFacts &entry) {
        return isOf(entry) && entry.source != FactSource::UserInput && !(isHolder && entry.hasName());
    });
    if (!name.isEmpty())
        return;
    const auto isDoubted = [&](const auto &fact) {
        return fact.key() == "profileId" || (!isSeen && (fact.key() == "birth" || fact.key() == "street"));
    };
    for (auto &entry : entries)
        if (isOf(entry))
            entry.values.removeIf(isDoubted);
}

void GuestFactLog::setTypedIdNo(const MasterGuest &guest, bool isSeen)
{
    removeTypedIdNo(guest, isSeen);
    if (currentIdentity().value(IdNo) == guest.idNo || restoreEarlierGuest(IdNo, guest.idNo))
        return;
    // If the user hasn't selected a document type, an ID number in the national format means an identity card.
    // Residence permits have the same format, but begin with 8.
    auto citizen = guest;
    if (currentIdentity().sourceOf("idCode") == FactSource::FormDefault && !guest.idNo.startsWith(u'8'))
        citizen.idCode = optionValue("profile", "cn_id_code");
    entries << GuestFacts{FactSource::UserInput, {{IdNo, guest.idNo}}};
    const auto born = MasterUtil::birthDateFromIdNo(citizen);
    if (!born.isValid())
        return;
    entries << GuestFacts{FactSource::IdNumber,
                          {{IdNo, guest.idNo},
                           {"idCode", citizen.idCode},
                           {"sex", guest.idNo[16].digitValue() % 2 ? "1" : "2"},
                           {"nation", "CN"}}};
    if (StringUtils::isIDCardNO(guest.idNo)) // otherwise the birthday in the number may be wrong, too
        entries.last().values["birth"] = born.startOfDay();
}

// Data that was found by an ID number is inserted right after this number.
void GuestFactLog::add(const GuestFacts &telling)
{
    if (telling.source == FactSource::ReportDocument && telling.values.value(IdNo) != currentIdentity().value(IdNo))
        removeTypedIdNo(MasterGuest());
    // If this document belongs to an earlier guest, the current guest's document was scanned by mistake. Restores the
    // earlier guest.
    const auto known = std::ranges::find_if(entries, [&](const GuestFacts &entry) {
        return entry.source != FactSource::UserInput &&
               MasterUtil::isPartialName(personOf(entry.values), personOf(telling.values));
    });
    if (telling.source == FactSource::ReportDocument && known != entries.end() &&
        !MasterUtil::isPartialName(personOf(known->values), personOf(currentIdentity())))
        restoreEarlierGuest(Name, known->values[Name].toString());
    if (telling.source == FactSource::IdNumber && telling.hasName()) // removes the guest found by the previous number
        entries.removeIf([&](const GuestFacts &entry) {
            return entry.source == FactSource::IdNumber && entry.values.value(IdNo) != telling.values[IdNo];
        });
    const auto question = std::find_if(entries.rbegin(), entries.rend(), [&](const GuestFacts &entry) {
        return telling.source == FactSource::IdNumber && entry.values.value(IdNo) == telling.values[IdNo];
    });
    entries.insert(question == entries.rend() ? entries.end() : question.base(), telling);
}

void GuestFactLog::setUserDecision(IdentityMatch decision)
{
    const auto isName = [](const GuestFacts &entry) {
        return entry.source == FactSource::UserInput && entry.hasName();
    };
    const auto last = std::find_if(entries.rbegin(), entries.rend(), isName);
    if (last != entries.rend() &&
        !(decision == IdentityMatch::Different && restoreEarlierGuest(Name, last->values[Name].toString())))
        last->userDecision = decision;
}

void GuestFactLog::addBookingGuest(const MasterGuest &booked)
{
    const auto person = personOf(currentIdentity());
    if (person.name.isEmpty() || !MasterUtil::isPartialName(booked, person) ||
        std::ranges::any_of(
            entries, [](const GuestFacts &entry) { return entry.source == FactSource::Booking && entry.hasName(); }))
        return;
    GuestFacts earlier{FactSource::Booking, {{Name, booked.name}}};
    FMasterDto guest;
    guest.masterGuest = booked;
    for (const auto &field : contacts)
        if (const auto value = MasterUtil::guestField(guest, field); !isEmpty(value))
            earlier.values[field] = value;
    entries.insert(1, earlier);
}

void GuestFactLog::removeCardFacts(const QString &cardNo)
{
    const auto isHolder = [&](const GuestFacts &entry) {
        return (entry.source == FactSource::MemberCard || entry.source == FactSource::IdNumber) &&
               entry.values.value(Card) == cardNo;
    };
    const auto holder = std::ranges::find_if(entries, isHolder);
    if (holder == entries.end())
        return;
    entries.removeIf([&, idNo = holder->values[IdNo].toString()](const GuestFacts &entry) {
        const bool isOfNumber = entry.source == FactSource::UserInput || entry.source == FactSource::IdNumber;
        return isHolder(entry) || (isOfNumber && !idNo.isEmpty() && entry.values.value(IdNo) == idNo);
    });
}

void GuestFactLog::setLatinName(const QString &name, const QString &latin)
{
    const auto isNamed = [&](const GuestFacts &entry) { return entry.values.value(Name) == name; };
    if (const auto last = std::find_if(entries.rbegin(), entries.rend(), isNamed); last != entries.rend())
        last->values[Latin] = latin;
}

GuestIdentity GuestFactLog::currentIdentity(const QList<GuestFacts> &told)
{
    GuestIdentity now;
    for (const auto &next : told)
        now.apply(next);
    return now;
}

void GuestFactLog::applyChanges(FMasterDto &guest, const GuestIdentity &before, const GuestIdentity &now)
{
    for (const auto &field : trackedFields())
        if (const auto oldValue = before.value(field), newValue = now.value(field);
            field != Card && oldValue != newValue && MasterUtil::guestField(guest, field) == oldValue)
            MasterUtil::setGuestField(guest, field, newValue);
}

// For records without a GuestFactLog.

bool MasterUtil::areDifferentPeople(const MasterGuest &one, const MasterGuest &other)
{
    const auto born = birthDateFromIdNo(one), otherBorn = birthDateFromIdNo(other);
    return born.isValid() && otherBorn.isValid() && born != otherBorn && !isSameIdNo(one.idNo, other.idNo);
}

bool MasterUtil::isGuestReplaced(const FMasterDto &guest, const FMasterDto &former)
{
    GuestFactLog facts(former);
    facts.setTypedIdNo(guest.masterGuest);
    facts.setTypedName(guest.masterGuest.name);
    facts.setLatinName(guest.masterGuest.name, guest.masterGuest.name2);
    const auto now = facts.currentIdentity();
    return now.needsUserDecision()
               ? std::ranges::none_of(QByteArrayList{IdNo, Card, "profileId", "birth"} + contacts,
                                      [&](const QByteArray &field) {
                                          const auto current = guestField(guest, field);
                                          return !isEmpty(current) && current == guestField(former, field);
                                      })
               : now.isReplaced;
}

QByteArrayList MasterUtil::personalFields(const MasterBase &base)
{
    auto fields = guestFields();
    if (GuestFactLog::isReservation(base))
        fields.removeIf([](const QByteArray &field) { return contacts.contains(field); });
    return fields;
}

void MasterUtil::copyGuest(FMasterDto &guest, const FMasterDto &from)
{
    for (const auto &field : personalFields(guest.masterBase))
        setGuestField(guest, field, guestField(from, field));
}

bool MasterUtil::clearFormerGuest(FMasterDto &guest, const FMasterDto &former)
{
    GuestFactLog facts(former, GuestFactLog::isReservation(guest.masterBase));
    auto typed = guest;
    typed.masterGuest.name2 = former.masterGuest.name2; // the Latin name is replaced together with the name
    facts.addEditedFields(typed, former);
    const auto before = facts.currentIdentity();
    facts.setTypedIdNo(guest.masterGuest);
    facts.setTypedName(guest.masterGuest.name);
    if (former.masterBase.sta == StaySta::RESERVED && facts.currentIdentity().needsUserDecision())
        facts.setUserDecision(IdentityMatch::Different);
    const auto now = facts.currentIdentity();
    GuestFactLog::applyChanges(guest, before, now);
    if (now.isReplaced && guest.masterBase.isSend == u'T') // the local police system still has the former guest
        guest.masterBase.isSend = 'F';
    return now.isReplaced;
}

bool MasterUtil::resetFormerGuest(FMasterDto &guest, const FMasterDto &former)
{
    if (!clearFormerGuest(guest, former))
        return false;
    auto &now = guest.masterGuest;
    if (now.sex.isEmpty())
        now.sex = optionValue("walkin", "default_sex");
    if (now.nation.isEmpty())
        now.nation = "CN";
    return true;
}

void MasterUtil::applySourceFacts(FMasterDto &guest, const FMasterDto &whenAsked, GuestSource source,
                                  const QVariant &known, bool hasDocument)
{
    GuestFactLog facts(whenAsked);
    const auto telling =
        GuestFacts::fromSource(source, known, source == GuestSource::Member ? "" : whenAsked.masterGuest.idNo);
    if (hasDocument)
        facts.add({FactSource::ReportDocument, {{IdNo, whenAsked.masterGuest.idNo}}});
    const auto before = facts.currentIdentity();
    facts.add(telling);
    GuestFactLog::applyChanges(guest, before, facts.currentIdentity());
    if (const auto card = telling.values.value(Card).toString();
        !card.isEmpty() && guest.masterBase.memberNo == whenAsked.masterBase.memberNo)
        guest.masterBase.setCard(card, telling.values["masterBase.innerCardId"].toDouble());
}

MasterGuest MasterUtil::guestFromSource(GuestSource source, const QVariant &known)
{
    FMasterDto guest;
    applySourceFacts(guest, guest, source, known, false);
    return guest.masterGuest;
}
