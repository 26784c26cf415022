#include "hotel/guest/guest_identity.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"
#include "local/options.h"

namespace {

const QByteArray Name("name"), Latin("name2"), IdNo("idNo"), Card("masterBase.memberNo");
const QByteArrayList contacts{"mobile", "phone", "email"};
const QByteArrayList documentFields{"idEnd", "photoPic", "visaType", "visaNo", "visaBegin", "visaEnd", "visaGrant"};

// Nobody tells them: each record begins with them, or they follow from others.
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

// A character may have been misread.
bool isSameIdNo(const QString &number, const QString &other)
{
    return number == other || (std::min(number.size(), other.size()) > 5 && MasterUtil::isTypo(number, other));
}

// A namesake, as only their national numbers tell: a regular guest's birthday may have been mistyped.
bool areDifferentPeople(const MasterGuest &one, const MasterGuest &other)
{
    const auto born = MasterUtil::birthDateFromIdNo(one), otherBorn = MasterUtil::birthDateFromIdNo(other);
    return born.isValid() && otherBorn.isValid() && born != otherBorn && !isSameIdNo(one.idNo, other.idNo);
}

// One letter differs, and nothing says that it is a brother.
bool isTypo(const MasterGuest &one, const MasterGuest &other)
{
    const bool areBorn = one.birth.isValid() && other.birth.isValid();
    return MasterUtil::isTypo(one.name, other.name) && (!areBorn || one.birth.date() == other.birth.date());
}

// By the name it may be one guest, of whom more is known later.
bool mayBeSameName(const MasterGuest &one, const MasterGuest &other)
{
    return MasterUtil::isSameName(one, other) || MasterUtil::isPartialName(one, other) || isTypo(one, other);
}

// As far as it tells who booked under a part of the name.
MasterGuest personOf(const auto &facts)
{
    MasterGuest person;
    person.name = facts.value(Name).toString();
    person.sex = facts.value("sex").toString();
    person.birth = facts.value("birth").toDateTime();
    return person;
}

bool isConfirmedDifferent(const GuestFacts &each) { return each.userDecision == IdentityMatch::Different; }

// How to reach a guest, as it came with them.
constexpr auto isContactFact = [](const auto &each) {
    const auto &[field, fact] = each;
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
    const auto is = toMasterGuest(knownFacts);
    const bool isHand = next.source == FactSource::UserInput;
    if (is.name.isEmpty() || is.name == StaticConst::NoName || next.values.value(Name) == StaticConst::NoName ||
        knownFacts.at(Name).source == FactSource::FormDefault) // nobody was named
        return !isHand && areDifferentPeople(is, toMasterGuest(mergeFacts({}, next))) ? IdentityMatch::Different
                                                                                      : IdentityMatch::Same;
    return isHand ? matchTyped(next) : matchFound(next);
}

// A name or a number is typed over the guest who is known.
IdentityMatch GuestIdentity::matchTyped(const GuestFacts &next) const
{
    const auto is = toMasterGuest(knownFacts), typed = toMasterGuest(mergeFacts(tentativeFacts, next));
    const bool isNamed = tentativeFacts.contains(Name) || next.values.contains(Name);
    const bool isNumbered = tentativeFacts.contains(IdNo) || next.values.contains(IdNo);
    const bool isKnown = MasterUtil::isIdentified(is), isSlip = ::isTypo(typed, is);

    if (!isNamed || MasterUtil::isSameName(is, typed))
        return IdentityMatch::Same;
    if (typed.name.isEmpty()) // who comes instead is typed next
        return IdentityMatch::Unsure;
    if ((isSlip && isNameFrom(FactSource::UserInput)) || (!isKnown && mayBeSameName(is, typed)))
        return IdentityMatch::Same;
    if (isNameFrom(FactSource::Booking) && !isSlip) // anybody may come in place of who booked
        return IdentityMatch::Different;
    if (isNumbered && !is.idNo.isEmpty() && !isSameIdNo(typed.idNo, is.idNo)) // neither name nor number is theirs
        return IdentityMatch::Different;
    const bool isMember = !isEmpty(value(Card)) && sourceOf(Card) != FactSource::FormDefault;
    return isKnown || isNumbered || isMember || isNameFromBooking() ? IdentityMatch::Unsure : IdentityMatch::Same;
}

// Somebody is found by a number, is the holder of a card, has shown a document or was chosen.
IdentityMatch GuestIdentity::matchFound(const GuestFacts &next) const
{
    const auto is = toMasterGuest(knownFacts), typed = toMasterGuest(tentativeFacts),
               found = toMasterGuest(mergeFacts({}, next));
    const bool isKnown = MasterUtil::isIdentified(is) || !typed.idNo.isEmpty();
    const bool isOtherProfile =
        is.profileId.orZero() > 0 && found.profileId.orZero() > 0 && is.profileId != found.profileId;
    const bool isNamed = mayBeSameName(is, found);
    const bool isTyped =
        (tentativeFacts.contains(Name) && (typed.name.isEmpty() || MasterUtil::isSameName(typed, found))) ||
        (!typed.idNo.isEmpty() && found.idNo == typed.idNo);
    // A letter of the name was corrected, but a brother has come.
    const bool isCorrected =
        isNameFrom(FactSource::UserInput) && knownFacts.contains("birth") && sourceOf("birth") < FactSource::UserInput;
    const bool isBrother = isCorrected && found.birth.isValid() && is.birth.date() != found.birth.date();

    if (!next.hasName())
        return areDifferentPeople(is, found) || isBrother ? IdentityMatch::Different : IdentityMatch::Same;
    if (!is.idNo.isEmpty() && found.idNo == is.idNo &&
        knownFacts.at(IdNo).source != FactSource::UserInput) // their document was seen
        return IdentityMatch::Same;
    if (isNamed && !isOtherProfile && !areDifferentPeople(is, found))
        return IdentityMatch::Same;
    if (next.source ==
        FactSource::MemberCard) // takes the place of nobody of whom more than a name is known, unless they gave way
        return isTyped || !(isKnown || hasFactFrom(FactSource::Stay)) ? IdentityMatch::Different
                                                                      : IdentityMatch::Unsure;
    // A document tells the name of whom only a name was known.
    const bool isFirst = !isKnown && !hasFactFrom(FactSource::IdNumber) && !hasFactFrom(FactSource::MemberCard) &&
                         !hasFactFrom(FactSource::ReportDocument);
    return next.source == FactSource::ReportDocument && isFirst && !isNameFromBooking() ? IdentityMatch::Same
                                                                                        : IdentityMatch::Different;
}

void GuestIdentity::apply(const GuestFacts &next)
{
    // Their number was typed first, and it wasn't that of who lives here.
    if (next.hasName() && knownFacts.contains(Name) && isNameFrom(FactSource::FormDefault) &&
        !mayBeSameName(toMasterGuest(knownFacts), toMasterGuest(mergeFacts({}, next))))
        std::erase_if(knownFacts, isContactFact);
    lastMatch = next.userDecision.value_or(match(next));
    if (lastMatch == IdentityMatch::Unsure &&
        next.source != FactSource::UserInput) // the user has taken the card's holder
        lastMatch = IdentityMatch::Different;
    const bool isFound = next.source != FactSource::UserInput && next.hasName();
    if (lastMatch == IdentityMatch::Different) {
        if (next.source == FactSource::MemberCard &&
            !tentativeFacts.contains(Name)) // the number was typed for who goes, with what it told
            std::erase_if(tentativeFacts, [](const auto &each) {
                return each.first == IdNo || each.second.source != FactSource::UserInput;
            });
        removeReplacedGuest(next);
    }
    if (lastMatch == IdentityMatch::Same && isFound) // whatever name was typed meanwhile
        std::erase_if(tentativeFacts, [](const auto &each) { return each.first == Name || each.first == Latin; });
    if (next.source == FactSource::ReportDocument &&
        next.values.value(IdNo) != value(IdNo)) // a new one, without the old visa
        std::erase_if(knownFacts, [](const auto &each) {
            return each.second.source != FactSource::UserInput && documentFields.contains(each.first);
        });
    if (lastMatch == IdentityMatch::Different || (lastMatch == IdentityMatch::Same && next.values.contains(Name)))
        for (const auto &[field, fact] : std::exchange(tentativeFacts, {}))
            knownFacts[field] = fact;
    // What is typed over a guest whom the user hasn't named may be of who comes instead, with what that tells.
    const bool isOtherNumber = next.values.contains(IdNo) && knownFacts.contains(IdNo);
    const bool isOver = next.source == FactSource::UserInput
                            ? !tentativeFacts.empty() || !isNameFrom(FactSource::UserInput) || isOtherNumber
                            : tentativeFacts.contains(IdNo);
    auto &facts =
        lastMatch == IdentityMatch::Unsure || (isOver && !next.values.contains(Name)) ? tentativeFacts : knownFacts;
    FMasterDto fresh;
    const auto name = value(Name);
    auto news = next.values;
    news.removeIf(
        [&](const auto &fact) { return isExistingPreferred(fact.key(), next); }); // before any of them is taken
    for (const auto &[field, told] : news.asKeyValueRange()) {
        MasterUtil::setGuestField(fresh, field, told); // with the field's own type
        facts[field] = {MasterUtil::guestField(fresh, field), next.source};
    }
    if (value(Name) != name && isEmpty(news.value(Latin))) // that of the other name
        facts[Latin] = {QString(), next.source};
}

// What came from or with the former one goes. A namesake has the name, too; whoever is found by a number that was typed
// has whatever was typed; and a telephone that was typed is that of who stands here. Where only the number is another,
// it may have been somebody else's before.
void GuestIdentity::removeReplacedGuest(const GuestFacts &next)
{
    isReplaced = true;
    const bool isNumbered = !tentativeFacts.contains(Name) && !next.hasName();
    std::erase_if(knownFacts, [&](const auto &each) {
        const auto &[field, fact] = each;
        if (isNumbered && isContactFact(each))
            return false;
        if (field == Name || field == Latin)
            return next.hasName();
        const bool isTheirs =
            fact.source == FactSource::UserInput && (next.source == FactSource::IdNumber || contacts.contains(field));
        return field != "idCode" && fact.source != FactSource::FormDefault && !isTheirs;
    });
    if (const auto name = knownFacts.find(Name); name != knownFacts.end())
        name->second.source = FactSource::FormDefault; // which nobody has told of them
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
        (field == "profileId" && next.values.value(IdNo) == number)) // the hotel finds it
        return true;
    if (!isEmpty(number) && !isTyped && sourceOf(IdNo) != next.source && MasterUtil::isOnDocument(field) &&
        (field != Latin || !isEmpty(value(Latin)))) // which was seen
        return true;
    if (field == "street" && !next.hasName() && !isEmpty(value(field))) // the number tells no more than the region
        return true;
    if (isTyped && (field == IdNo || (field == "idCode" && next.values.value(IdNo) != number))) // of a newer document
        return true;
    return sourceOf(field) == FactSource::UserInput && !isEmpty(value(field)) &&
           (contacts.contains(field) || field == "street");
}

bool GuestIdentity::hasFactFrom(FactSource teller) const
{
    return std::ranges::any_of(knownFacts, [teller](const auto &each) { return each.second.source == teller; });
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
    // Of whom no more than a name was told, these are still what the form began with.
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
    // The room may have been checked in before anybody stood there: its telephone is still that of who booked.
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
            // Something else was told since. The card that was agreed only stands in for whoever has none.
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
    // One that nothing came after is typed anew.
    const auto last = std::find_if(entries.rbegin(), entries.rend(), [](const GuestFacts &each) {
        return each.values.contains(Name) || each.values.contains(IdNo);
    });
    if (last != entries.rend() && last->source == FactSource::UserInput && !last->userDecision &&
        !last->values.contains(IdNo))
        entries.erase(std::next(last).base());
    const auto now = currentIdentity();
    // Who was read or chosen by mistake takes nothing along, nor does who was said to be another guest.
    const bool isRead =
        now.sourceOf(Name) == FactSource::MemberCard || now.sourceOf(Name) == FactSource::ReportDocument;
    const bool isSaid = std::ranges::any_of(entries, isConfirmedDifferent);
    if (now.value(Name) != name && !((isRead || isSaid) && restoreEarlierGuest(Name, name)))
        entries << GuestFacts{FactSource::UserInput, {{Name, name}, {Latin, ""}}};
}

// Whose name or number is typed again is there again, with all that was known of them.
bool GuestFactLog::restoreEarlierGuest(const QByteArray &field, const QString &typed)
{
    const auto whose = std::find_if(entries.rbegin(), entries.rend(), [&](const GuestFacts &each) {
        return each.source != FactSource::UserInput && each.hasName() && each.values.value(field) == typed;
    });
    if (typed.isEmpty() || whose == entries.rend() ||
        MasterUtil::isSameName(whose->values[Name].toString(), currentIdentity().formerName()))
        return false;
    auto before = entries.first(entries.rend() - whose);
    std::copy_if(whose.base(), entries.end(), std::back_inserter(before), [&](const GuestFacts &each) {
        return each.source == FactSource::FormDefault ||
               (!each.values.contains(IdNo) && !each.values.contains("idCode") &&
                !(field == Name && each.values.contains(Name)) && !isConfirmedDifferent(each));
    });
    const bool isBack = currentIdentity(before).value(field) == typed;
    if (isBack)
        entries = before;
    return isBack;
}

// What was known of a typed number goes with it, unless it was of who is named: they have a new document. Who was named
// by the number alone may be somebody else: without their profile, and what nobody sees in the form.
void GuestFactLog::removeTypedIdNo(const MasterGuest &next, bool isSeen)
{
    const auto now = currentIdentity();
    const auto number = now.value(IdNo).toString();
    const auto isOf = [&](const GuestFacts &each) { return each.values.value(IdNo) == number; };
    const auto isTyped = [](const GuestFacts &each) {
        return each.source == FactSource::UserInput && !isEmpty(each.values.value(IdNo));
    };
    if (number.isEmpty() || now.sourceOf(IdNo) != FactSource::UserInput)
        return;
    QString found;
    for (const auto &each : std::as_const(entries))
        if (isOf(each) && each.source != FactSource::UserInput && each.hasName())
            found = each.values[Name].toString();
    const auto forgetIn = [&](QList<GuestFacts> &told) {
        for (auto &each : told)
            if (isTyped(each) && isOf(each))
                each.values.remove(IdNo);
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
    // The first one of a named guest is still theirs if another name follows the next one.
    const bool isTheirs = !isHolder && rest.sourceOf(Name) == FactSource::UserInput && !next.idNo.isEmpty() &&
                          !isSameIdNo(number, next.idNo) && std::ranges::count_if(entries, isTyped) == 1;
    if (!isTheirs)
        forgetIn(entries);
    entries.removeIf([&](const GuestFacts &each) {
        return isOf(each) && each.source != FactSource::UserInput && !(isHolder && each.hasName());
    });
    if (!name.isEmpty())
        return;
    const auto isDoubted = [&](const auto &fact) {
        return fact.key() == "profileId" || (!isSeen && (fact.key() == "birth" || fact.key() == "street"));
    };
    for (auto &each : entries)
        if (isOf(each))
            each.values.removeIf(isDoubted);
}

void GuestFactLog::setTypedIdNo(const MasterGuest &guest, bool isSeen)
{
    removeTypedIdNo(guest, isSeen);
    if (currentIdentity().value(IdNo) == guest.idNo || restoreEarlierGuest(IdNo, guest.idNo))
        return;
    // Nobody has chosen the kind, and a citizen's number tells it. That of a residence permit begins with an 8.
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
    if (StringUtils::isIDCardNO(guest.idNo)) // a slip may be in the birthday
        entries.last().values["birth"] = born.startOfDay();
}

// What is found by a number is as old as that.
void GuestFactLog::add(const GuestFacts &telling)
{
    if (telling.source == FactSource::ReportDocument && telling.values.value(IdNo) != currentIdentity().value(IdNo))
        removeTypedIdNo(MasterGuest());
    // Who was known before is here after all, and somebody else's document was read by mistake.
    const auto known = std::ranges::find_if(entries, [&](const GuestFacts &each) {
        return each.source != FactSource::UserInput &&
               MasterUtil::isPartialName(personOf(each.values), personOf(telling.values));
    });
    if (telling.source == FactSource::ReportDocument && known != entries.end() &&
        !MasterUtil::isPartialName(personOf(known->values), personOf(currentIdentity())))
        restoreEarlierGuest(Name, known->values[Name].toString());
    if (telling.source == FactSource::IdNumber && telling.hasName()) // and not who was found by the one before
        entries.removeIf([&](const GuestFacts &each) {
            return each.source == FactSource::IdNumber && each.values.value(IdNo) != telling.values[IdNo];
        });
    const auto question = std::find_if(entries.rbegin(), entries.rend(), [&](const GuestFacts &each) {
        return telling.source == FactSource::IdNumber && each.values.value(IdNo) == telling.values[IdNo];
    });
    entries.insert(question == entries.rend() ? entries.end() : question.base(), telling);
}

void GuestFactLog::setUserDecision(IdentityMatch who)
{
    const auto isName = [](const GuestFacts &each) { return each.source == FactSource::UserInput && each.hasName(); };
    const auto last = std::find_if(entries.rbegin(), entries.rend(), isName);
    if (last != entries.rend() &&
        !(who == IdentityMatch::Different && restoreEarlierGuest(Name, last->values[Name].toString())))
        last->userDecision = who;
}

void GuestFactLog::addBookingGuest(const MasterGuest &booked)
{
    const auto person = personOf(currentIdentity());
    if (person.name.isEmpty() || !MasterUtil::isPartialName(booked, person) ||
        std::ranges::any_of(
            entries, [](const GuestFacts &each) { return each.source == FactSource::Booking && each.hasName(); }))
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
    const auto isHolder = [&](const GuestFacts &each) {
        return (each.source == FactSource::MemberCard || each.source == FactSource::IdNumber) &&
               each.values.value(Card) == cardNo;
    };
    const auto holder = std::ranges::find_if(entries, isHolder);
    if (holder == entries.end())
        return;
    entries.removeIf([&, idNo = holder->values[IdNo].toString()](const GuestFacts &each) {
        const bool isOfNumber = each.source == FactSource::UserInput || each.source == FactSource::IdNumber;
        return isHolder(each) || (isOfNumber && !idNo.isEmpty() && each.values.value(IdNo) == idNo);
    });
}

void GuestFactLog::setLatinName(const QString &name, const QString &latin)
{
    const auto isNamed = [&](const GuestFacts &each) { return each.values.value(Name) == name; };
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
        if (const auto was = before.value(field), is = now.value(field);
            field != Card && was != is && MasterUtil::guestField(guest, field) == was)
            MasterUtil::setGuestField(guest, field, is);
}

// For records that nobody has kept account of.

bool MasterUtil::isGuestReplaced(const FMasterDto &guest, const FMasterDto &former)
{
    GuestFactLog facts(former);
    facts.setTypedIdNo(guest.masterGuest);
    facts.setTypedName(guest.masterGuest.name);
    facts.setLatinName(guest.masterGuest.name, guest.masterGuest.name2);
    const auto now = facts.currentIdentity();
    return now.needsUserDecision() ? std::ranges::none_of(QByteArrayList{IdNo, Card, "profileId", "birth"} + contacts,
                                                          [&](const QByteArray &field) {
                                                              const auto is = guestField(guest, field);
                                                              return !isEmpty(is) && is == guestField(former, field);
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

bool MasterUtil::clearFormerGuest(FMasterDto &guest, const FMasterDto &former)
{
    GuestFactLog facts(former, GuestFactLog::isReservation(guest.masterBase));
    auto typed = guest;
    typed.masterGuest.name2 = former.masterGuest.name2; // goes with the name
    facts.addEditedFields(typed, former);
    const auto before = facts.currentIdentity();
    facts.setTypedIdNo(guest.masterGuest);
    facts.setTypedName(guest.masterGuest.name);
    if (former.masterBase.sta == StaySta::RESERVED && facts.currentIdentity().needsUserDecision())
        facts.setUserDecision(IdentityMatch::Different);
    const auto now = facts.currentIdentity();
    GuestFactLog::applyChanges(guest, before, now);
    if (now.isReplaced && guest.masterBase.isSend == u'T') // the police's machine knows the former one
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
