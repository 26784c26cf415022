#include "hotel/guest/who_is_meant.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"
#include "local/options.h"

namespace {

const QByteArray Name("name"), Latin("name2"), IdNo("idNo"), Card("masterBase.memberNo");
const QByteArrayList contacts{"mobile", "phone", "email"};
const QByteArrayList ofDocument{"idEnd", "photoPic", "visaType", "visaNo", "visaBegin", "visaEnd", "visaGrant"};

// Nobody tells them: each record begins with them, or they follow from others.
const QByteArrayList untoldFields{
    "profileType", "country", "nameCombine", "masterBase.memberType", "masterBase.innerCardId", "masterBase.isSend"};

const QByteArrayList &toldFields()
{
    static const auto fields = [] {
        auto fields = MasterUtil::guestFields();
        fields.removeIf([](const QByteArray &field) { return untoldFields.contains(field); });
        return fields;
    }();
    return fields;
}

bool isEmpty(const QVariant &value)
{
    return value.toString().isEmpty() || (value.typeId() == QMetaType::Double && !(value.toDouble() > 0));
}

// A character may have been misread.
bool isSameNumber(const QString &number, const QString &other)
{
    return number == other || (std::min(number.size(), other.size()) > 5 && MasterUtil::isSlip(number, other));
}

// A namesake, as only their national numbers tell: a regular guest's birthday may have been mistyped.
bool areTwo(const MasterGuest &one, const MasterGuest &other)
{
    const auto born = MasterUtil::birthOf(one), otherBorn = MasterUtil::birthOf(other);
    return born.isValid() && otherBorn.isValid() && born != otherBorn && !isSameNumber(one.idNo, other.idNo);
}

// One letter differs, and nothing says that it is a brother.
bool isSlip(const MasterGuest &one, const MasterGuest &other)
{
    const bool areBorn = one.birth.isValid() && other.birth.isValid();
    return MasterUtil::isSlip(one.name, other.name) && (!areBorn || one.birth.date() == other.birth.date());
}

// By the name it may be one guest, of whom more is known later.
bool isLikeNamed(const MasterGuest &one, const MasterGuest &other)
{
    return MasterUtil::isSameName(one, other) || MasterUtil::isPart(one, other) || isSlip(one, other);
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

bool isSaidToBeAnother(const Telling &each) { return each.said == Meant::Another; }

// How to reach a guest, as it came with them.
constexpr auto isReach = [](const auto &each) {
    const auto &[field, fact] = each;
    return (contacts.contains(field) || field == "street") && (fact.by == Teller::Stay || fact.by == Teller::Document);
};

} // namespace

Telling Telling::of(GuestSource source, const QVariant &known, const QString &number)
{
    const bool isCard = source == GuestSource::Card || (source == GuestSource::Member && number.isEmpty());
    Telling telling{source == GuestSource::Chosen ? Teller::Document
                    : isCard                      ? Teller::Card
                                                  : Teller::Number,
                    MasterUtil::factsOf(source, known)};
    if (telling.by == Teller::Number)
        telling.facts[IdNo] = number;
    return telling;
}

Meant MeantGuest::whoIsMeant(const Telling &next) const
{
    const auto is = personOf(known);
    const bool isHand = next.by == Teller::Hand;
    if (is.name.isEmpty() || is.name == StaticConst::NoName || next.facts.value(Name) == StaticConst::NoName ||
        known.at(Name).by == Teller::Form) // nobody was named
        return !isHand && areTwo(is, personOf(with({}, next))) ? Meant::Another : Meant::Same;
    return isHand ? whoIsTyped(next) : whoIsFound(next);
}

// A name or a number is typed over the guest who is known.
Meant MeantGuest::whoIsTyped(const Telling &next) const
{
    const auto is = personOf(known), typed = personOf(with(since, next));
    const bool isNamed = since.contains(Name) || next.facts.contains(Name);
    const bool isNumbered = since.contains(IdNo) || next.facts.contains(IdNo);
    const bool isKnown = MasterUtil::isKnown(is), isSlip = ::isSlip(typed, is);

    if (!isNamed || MasterUtil::isSameName(is, typed))
        return Meant::Same;
    if (typed.name.isEmpty()) // who comes instead is typed next
        return Meant::Unsure;
    if ((isSlip && isNamedBy(Teller::Hand)) || (!isKnown && isLikeNamed(is, typed)))
        return Meant::Same;
    if (isNamedBy(Teller::Booking) && !isSlip) // anybody may come in place of who booked
        return Meant::Another;
    if (isNumbered && !is.idNo.isEmpty() && !isSameNumber(typed.idNo, is.idNo)) // neither name nor number is theirs
        return Meant::Another;
    const bool isMember = !isEmpty(value(Card)) && by(Card) != Teller::Form;
    return isKnown || isNumbered || isMember || isBooked() ? Meant::Unsure : Meant::Same;
}

// Somebody is found by a number, is the holder of a card, has shown a document or was chosen.
Meant MeantGuest::whoIsFound(const Telling &next) const
{
    const auto is = personOf(known), typed = personOf(since), found = personOf(with({}, next));
    const bool isKnown = MasterUtil::isKnown(is) || !typed.idNo.isEmpty();
    const bool isOtherProfile =
        is.profileId.orZero() > 0 && found.profileId.orZero() > 0 && is.profileId != found.profileId;
    const bool isNamed = isLikeNamed(is, found);
    const bool isTyped = (since.contains(Name) && (typed.name.isEmpty() || MasterUtil::isSameName(typed, found))) ||
                         (!typed.idNo.isEmpty() && found.idNo == typed.idNo);
    // A letter of the name was corrected, but a brother has come.
    const bool isCorrected = isNamedBy(Teller::Hand) && known.contains("birth") && by("birth") < Teller::Hand;
    const bool isBrother = isCorrected && found.birth.isValid() && is.birth.date() != found.birth.date();

    if (!next.names())
        return areTwo(is, found) || isBrother ? Meant::Another : Meant::Same;
    if (!is.idNo.isEmpty() && found.idNo == is.idNo && known.at(IdNo).by != Teller::Hand) // their document was seen
        return Meant::Same;
    if (isNamed && !isOtherProfile && !areTwo(is, found))
        return Meant::Same;
    if (next.by == Teller::Card) // takes the place of nobody of whom more than a name is known, unless they gave way
        return isTyped || !(isKnown || has(Teller::Stay)) ? Meant::Another : Meant::Unsure;
    // A document tells the name of whom only a name was known.
    const bool isFirst = !isKnown && !has(Teller::Number) && !has(Teller::Card) && !has(Teller::Document);
    return next.by == Teller::Document && isFirst && !isBooked() ? Meant::Same : Meant::Another;
}

void MeantGuest::hear(const Telling &next)
{
    // Their number was typed first, and it wasn't that of who lives here.
    if (next.names() && known.contains(Name) && isNamedBy(Teller::Form) &&
        !isLikeNamed(personOf(known), personOf(with({}, next))))
        std::erase_if(known, isReach);
    last = next.said.value_or(whoIsMeant(next));
    if (last == Meant::Unsure && next.by != Teller::Hand) // the user has taken the card's holder
        last = Meant::Another;
    const bool isFound = next.by != Teller::Hand && next.names();
    if (last == Meant::Another) {
        if (next.by == Teller::Card && !since.contains(Name)) // the number was typed for who goes, with what it told
            std::erase_if(since, [](const auto &each) { return each.first == IdNo || each.second.by != Teller::Hand; });
        leave(next);
    }
    if (last == Meant::Same && isFound) // whatever name was typed meanwhile
        std::erase_if(since, [](const auto &each) { return each.first == Name || each.first == Latin; });
    if (next.by == Teller::Document && next.facts.value(IdNo) != value(IdNo)) // a new one, without the old visa
        std::erase_if(
            known, [](const auto &each) { return each.second.by != Teller::Hand && ofDocument.contains(each.first); });
    if (last == Meant::Another || (last == Meant::Same && next.facts.contains(Name)))
        for (const auto &[field, fact] : std::exchange(since, {}))
            known[field] = fact;
    // What is typed over a guest whom the user hasn't named may be of who comes instead, with what that tells.
    const bool isOtherNumber = next.facts.contains(IdNo) && known.contains(IdNo);
    const bool isOver =
        next.by == Teller::Hand ? !since.empty() || !isNamedBy(Teller::Hand) || isOtherNumber : since.contains(IdNo);
    auto &facts = last == Meant::Unsure || (isOver && !next.facts.contains(Name)) ? since : known;
    FMasterDto fresh;
    const auto name = value(Name);
    auto news = next.facts;
    news.removeIf([&](const auto &fact) { return isKnownBetter(fact.key(), next); }); // before any of them is taken
    for (const auto &[field, told] : news.asKeyValueRange()) {
        MasterUtil::setGuestField(fresh, field, told); // with the field's own type
        facts[field] = {MasterUtil::guestField(fresh, field), next.by};
    }
    if (value(Name) != name && isEmpty(news.value(Latin))) // that of the other name
        facts[Latin] = {QString(), next.by};
}

// What came from or with the former one goes. A namesake has the name, too; whoever is found by a number that was typed
// has whatever was typed; and a telephone that was typed is that of who stands here. Where only the number is another,
// it may have been somebody else's before.
void MeantGuest::leave(const Telling &next)
{
    hasLeft = true;
    const bool isNumbered = !since.contains(Name) && !next.names();
    std::erase_if(known, [&](const auto &each) {
        const auto &[field, fact] = each;
        if (isNumbered && isReach(each))
            return false;
        if (field == Name || field == Latin)
            return next.names();
        const bool isTheirs = fact.by == Teller::Hand && (next.by == Teller::Number || contacts.contains(field));
        return field != "idCode" && fact.by != Teller::Form && !isTheirs;
    });
    if (const auto name = known.find(Name); name != known.end())
        name->second.by = Teller::Form; // which nobody has told of them
}

bool MeantGuest::isKnownBetter(const QByteArray &field, const Telling &next) const
{
    const auto number = value(IdNo);
    const bool isTyped = by(IdNo) == Teller::Hand && !isEmpty(number);
    if (next.by == Teller::Hand || next.by == Teller::Form)
        return false;
    if (next.by != Teller::Number && next.by != Teller::Card)
        return isEmpty(next.facts[field]) && (field == Latin || field == "birth" || field == "profileId");
    if (isEmpty(next.facts[field]) || (field == "profileId" && next.facts.value(IdNo) == number)) // the hotel finds it
        return true;
    if (!isEmpty(number) && !isTyped && by(IdNo) != next.by && MasterUtil::isOnDocument(field) &&
        (field != Latin || !isEmpty(value(Latin)))) // which was seen
        return true;
    if (field == "street" && !next.names() && !isEmpty(value(field))) // the number tells no more than the region
        return true;
    if (isTyped && (field == IdNo || (field == "idCode" && next.facts.value(IdNo) != number))) // of a newer document
        return true;
    return by(field) == Teller::Hand && !isEmpty(value(field)) && (contacts.contains(field) || field == "street");
}

bool MeantGuest::has(Teller teller) const
{
    return std::ranges::any_of(known, [teller](const auto &each) { return each.second.by == teller; });
}

MeantGuest::Fact MeantGuest::at(const QByteArray &field) const
{
    static const FMasterDto nobody;
    for (const auto *facts : {&since, &known})
        if (const auto found = facts->find(field); found != facts->end())
            return found->second;
    return {MasterUtil::guestField(nobody, field)};
}

bool MeantGuest::isNamedBy(Teller teller) const { return !known.contains(Name) || known.at(Name).by == teller; }

bool MeantGuest::isBooked() const
{
    return isNamedBy(Teller::Booking) || (isNamedBy(Teller::Stay) && has(Teller::Booking));
}

MeantGuest::Facts MeantGuest::with(Facts facts, const Telling &next)
{
    for (const auto &[field, value] : next.facts.asKeyValueRange())
        facts[field] = {value, next.by};
    return facts;
}

MasterGuest MeantGuest::personOf(const Facts &facts)
{
    FMasterDto guest;
    for (const auto &[field, fact] : facts)
        MasterUtil::setGuestField(guest, field, fact.value);
    return guest.masterGuest;
}

bool ToldFacts::isBooking(const MasterBase &base)
{
    return base.sta == StaySta::RESERVED && (!(base.rsvId > 0) || base.rsvId == base.id);
}

ToldFacts::ToldFacts(const FMasterDto &guest, bool isBooking)
{
    const bool isBooked = guest.masterBase.sta == StaySta::RESERVED;
    // Of whom no more than a name was told, these are still what the form began with.
    const bool isOnlyNamed = !MasterUtil::isKnown(guest.masterGuest) && !guest.masterGuest.birth.isValid();
    const QByteArrayList begun{"sex", "nation", "race", "language"};
    Telling loaded{isBooked ? Teller::Booking : guest.isNew() ? Teller::Form : Teller::Stay}, form, typed{Teller::Hand};
    for (const auto &field : toldFields()) {
        const auto value = MasterUtil::guestField(guest, field);
        const bool isTyped = guest.isNew() && !isBooked && (field == Name || field == IdNo);
        const bool isForms =
            field == "idCode" || (isBooking && contacts.contains(field)) || (isOnlyNamed && begun.contains(field));
        if (!isEmpty(value))
            (isTyped ? typed : isForms ? form : loaded).facts[field] = value;
    }
    told = {loaded, form, typed};
    // The room may have been checked in before anybody stood there: its telephone is still that of who booked.
    const auto &base = guest.masterBase;
    const auto &person = guest.masterGuest;
    if (base.sta == StaySta::IN_HOUSE && !MasterUtil::isKnown(person) && !base.mobile.isEmpty() &&
        person.mobile == base.mobile && MasterUtil::isSameName(person.name, base.rsvMan))
        told << Telling{Teller::Booking, {{"mobile", told.first().facts.take("mobile")}}};
}

void ToldFacts::hear(const FMasterDto &guest, const FMasterDto &loaded, Teller by)
{
    const auto now = meant();
    Telling typed{by};
    for (const auto &field : toldFields())
        if (const auto value = MasterUtil::guestField(guest, field);
            field != Name && field != IdNo && value != now.value(field)) {
            const bool isLoaded = value == MasterUtil::guestField(loaded, field);
            if (isLoaded)
                told.first().facts[field] = value;
            // Something else was told since. The card that was agreed only stands in for whoever has none.
            if (!isLoaded || (field != Card && meant().value(field) != value))
                typed.facts[field] = value;
        }
    if (by == Teller::Document)
        typed.facts[IdNo] = now.value(IdNo);
    if (!typed.facts.isEmpty())
        told << typed;
}

void ToldFacts::typeName(const QString &name)
{
    // One that nothing came after is typed anew.
    const auto last = std::find_if(told.rbegin(), told.rend(), [](const Telling &each) {
        return each.facts.contains(Name) || each.facts.contains(IdNo);
    });
    if (last != told.rend() && last->by == Teller::Hand && !last->said && !last->facts.contains(IdNo))
        told.erase(std::next(last).base());
    const auto now = meant();
    // Who was read or chosen by mistake takes nothing along, nor does who was said to be another guest.
    const bool isRead = now.by(Name) == Teller::Card || now.by(Name) == Teller::Document;
    const bool isSaid = std::ranges::any_of(told, isSaidToBeAnother);
    if (now.value(Name) != name && !((isRead || isSaid) && comeBack(Name, name)))
        told << Telling{Teller::Hand, {{Name, name}, {Latin, ""}}};
}

// Whose name or number is typed again is there again, with all that was known of them.
bool ToldFacts::comeBack(const QByteArray &field, const QString &typed)
{
    const auto whose = std::find_if(told.rbegin(), told.rend(), [&](const Telling &each) {
        return each.by != Teller::Hand && each.names() && each.facts.value(field) == typed;
    });
    if (typed.isEmpty() || whose == told.rend() ||
        MasterUtil::isSameName(whose->facts[Name].toString(), meant().former()))
        return false;
    auto before = told.first(told.rend() - whose);
    std::copy_if(whose.base(), told.end(), std::back_inserter(before), [&](const Telling &each) {
        return each.by == Teller::Form || (!each.facts.contains(IdNo) && !each.facts.contains("idCode") &&
                                           !(field == Name && each.facts.contains(Name)) && !isSaidToBeAnother(each));
    });
    const bool isBack = meant(before).value(field) == typed;
    if (isBack)
        told = before;
    return isBack;
}

// What was known of a typed number goes with it, unless it was of who is named: they have a new document. Who was named
// by the number alone may be somebody else: without their profile, and what nobody sees in the form.
void ToldFacts::takeBackNumber(const MasterGuest &next, bool isSeen)
{
    const auto now = meant();
    const auto number = now.value(IdNo).toString();
    const auto isOf = [&](const Telling &each) { return each.facts.value(IdNo) == number; };
    const auto isTyped = [](const Telling &each) {
        return each.by == Teller::Hand && !isEmpty(each.facts.value(IdNo));
    };
    if (number.isEmpty() || now.by(IdNo) != Teller::Hand)
        return;
    QString found;
    for (const auto &each : std::as_const(told))
        if (isOf(each) && each.by != Teller::Hand && each.names())
            found = each.facts[Name].toString();
    const auto forgetIn = [&](QList<Telling> &told) {
        for (auto &each : told)
            if (isTyped(each) && isOf(each))
                each.facts.remove(IdNo);
    };
    auto others = told;
    forgetIn(others);
    others.removeIf(isOf);
    const auto rest = meant(others);
    const auto name = rest.value(Name).toString();
    auto holder = next;
    holder.idNo = number;
    const bool isHolder = !found.isEmpty() && MasterUtil::isPart(name, found) && !areTwo(holder, next);
    // The first one of a named guest is still theirs if another name follows the next one.
    const bool isTheirs = !isHolder && rest.by(Name) == Teller::Hand && !next.idNo.isEmpty() &&
                          !isSameNumber(number, next.idNo) && std::ranges::count_if(told, isTyped) == 1;
    if (!isTheirs)
        forgetIn(told);
    told.removeIf(
        [&](const Telling &each) { return isOf(each) && each.by != Teller::Hand && !(isHolder && each.names()); });
    if (!name.isEmpty())
        return;
    const auto isDoubted = [&](const auto &fact) {
        return fact.key() == "profileId" || (!isSeen && (fact.key() == "birth" || fact.key() == "street"));
    };
    for (auto &each : told)
        if (isOf(each))
            each.facts.removeIf(isDoubted);
}

void ToldFacts::typeNumber(const MasterGuest &guest, bool isSeen)
{
    takeBackNumber(guest, isSeen);
    if (meant().value(IdNo) == guest.idNo || comeBack(IdNo, guest.idNo))
        return;
    // Nobody has chosen the kind, and a citizen's number tells it. That of a residence permit begins with an 8.
    auto citizen = guest;
    if (meant().by("idCode") == Teller::Form && !guest.idNo.startsWith(u'8'))
        citizen.idCode = option("profile", "cn_id_code");
    told << Telling{Teller::Hand, {{IdNo, guest.idNo}}};
    const auto born = MasterUtil::birthOf(citizen);
    if (!born.isValid())
        return;
    told << Telling{Teller::Number,
                    {{IdNo, guest.idNo},
                     {"idCode", citizen.idCode},
                     {"sex", guest.idNo[16].digitValue() % 2 ? "1" : "2"},
                     {"nation", "CN"}}};
    if (StringUtils::isIDCardNO(guest.idNo)) // a slip may be in the birthday
        told.last().facts["birth"] = born.startOfDay();
}

// What is found by a number is as old as that.
void ToldFacts::tell(const Telling &telling)
{
    if (telling.by == Teller::Document && telling.facts.value(IdNo) != meant().value(IdNo))
        takeBackNumber(MasterGuest());
    // Who was known before is here after all, and somebody else's document was read by mistake.
    const auto known = std::ranges::find_if(told, [&](const Telling &each) {
        return each.by != Teller::Hand && MasterUtil::isPart(personOf(each.facts), personOf(telling.facts));
    });
    if (telling.by == Teller::Document && known != told.end() &&
        !MasterUtil::isPart(personOf(known->facts), personOf(meant())))
        comeBack(Name, known->facts[Name].toString());
    if (telling.by == Teller::Number && telling.names()) // and not who was found by the one before
        told.removeIf([&](const Telling &each) {
            return each.by == Teller::Number && each.facts.value(IdNo) != telling.facts[IdNo];
        });
    const auto question = std::find_if(told.rbegin(), told.rend(), [&](const Telling &each) {
        return telling.by == Teller::Number && each.facts.value(IdNo) == telling.facts[IdNo];
    });
    told.insert(question == told.rend() ? told.end() : question.base(), telling);
}

void ToldFacts::say(Meant who)
{
    const auto isName = [](const Telling &each) { return each.by == Teller::Hand && each.names(); };
    const auto last = std::find_if(told.rbegin(), told.rend(), isName);
    if (last != told.rend() && !(who == Meant::Another && comeBack(Name, last->facts[Name].toString())))
        last->said = who;
}

void ToldFacts::comesToo(const MasterGuest &booked)
{
    const auto person = personOf(meant());
    if (person.name.isEmpty() || !MasterUtil::isPart(booked, person) ||
        std::ranges::any_of(told, [](const Telling &each) { return each.by == Teller::Booking && each.names(); }))
        return;
    Telling earlier{Teller::Booking, {{Name, booked.name}}};
    FMasterDto guest;
    guest.masterGuest = booked;
    for (const auto &field : contacts)
        if (const auto value = MasterUtil::guestField(guest, field); !isEmpty(value))
            earlier.facts[field] = value;
    told.insert(1, earlier);
}

void ToldFacts::takeBack(const QString &cardNo)
{
    const auto isHolder = [&](const Telling &each) {
        return (each.by == Teller::Card || each.by == Teller::Number) && each.facts.value(Card) == cardNo;
    };
    const auto holder = std::ranges::find_if(told, isHolder);
    if (holder == told.end())
        return;
    told.removeIf([&, idNo = holder->facts[IdNo].toString()](const Telling &each) {
        const bool isOfNumber = each.by == Teller::Hand || each.by == Teller::Number;
        return isHolder(each) || (isOfNumber && !idNo.isEmpty() && each.facts.value(IdNo) == idNo);
    });
}

void ToldFacts::spell(const QString &name, const QString &latin)
{
    const auto isNamed = [&](const Telling &each) { return each.facts.value(Name) == name; };
    if (const auto last = std::find_if(told.rbegin(), told.rend(), isNamed); last != told.rend())
        last->facts[Latin] = latin;
}

MeantGuest ToldFacts::meant(const QList<Telling> &told)
{
    MeantGuest now;
    for (const auto &next : told)
        now.hear(next);
    return now;
}

void ToldFacts::write(FMasterDto &guest, const MeantGuest &before, const MeantGuest &now)
{
    for (const auto &field : toldFields())
        if (const auto was = before.value(field), is = now.value(field);
            field != Card && was != is && MasterUtil::guestField(guest, field) == was)
            MasterUtil::setGuestField(guest, field, is);
}

// For records that nobody has kept account of.

bool MasterUtil::isAnother(const FMasterDto &guest, const FMasterDto &former)
{
    ToldFacts facts(former);
    facts.typeNumber(guest.masterGuest);
    facts.typeName(guest.masterGuest.name);
    facts.spell(guest.masterGuest.name, guest.masterGuest.name2);
    const auto now = facts.meant();
    return now.isAsked() ? std::ranges::none_of(QByteArrayList{IdNo, Card, "profileId", "birth"} + contacts,
                                                [&](const QByteArray &field) {
                                                    const auto is = guestField(guest, field);
                                                    return !isEmpty(is) && is == guestField(former, field);
                                                })
                         : now.hasLeft;
}

QByteArrayList MasterUtil::fieldsThatGo(const MasterBase &base)
{
    auto fields = guestFields();
    if (ToldFacts::isBooking(base))
        fields.removeIf([](const QByteArray &field) { return contacts.contains(field); });
    return fields;
}

bool MasterUtil::forgetFormer(FMasterDto &guest, const FMasterDto &former)
{
    ToldFacts facts(former, ToldFacts::isBooking(guest.masterBase));
    auto typed = guest;
    typed.masterGuest.name2 = former.masterGuest.name2; // goes with the name
    facts.hear(typed, former);
    const auto before = facts.meant();
    facts.typeNumber(guest.masterGuest);
    facts.typeName(guest.masterGuest.name);
    if (former.masterBase.sta == StaySta::RESERVED && facts.meant().isAsked())
        facts.say(Meant::Another);
    const auto now = facts.meant();
    ToldFacts::write(guest, before, now);
    if (now.hasLeft && guest.masterBase.isSend == u'T') // the police's machine knows the former one
        guest.masterBase.isSend = 'F';
    return now.hasLeft;
}

bool MasterUtil::forgetNamed(FMasterDto &guest, const FMasterDto &former)
{
    if (!forgetFormer(guest, former))
        return false;
    auto &now = guest.masterGuest;
    if (now.sex.isEmpty())
        now.sex = option("walkin", "default_sex");
    if (now.nation.isEmpty())
        now.nation = "CN";
    return true;
}

void MasterUtil::takeKnown(FMasterDto &guest, const FMasterDto &whenAsked, GuestSource source, const QVariant &known,
                           bool hasDocument)
{
    ToldFacts facts(whenAsked);
    const auto telling = Telling::of(source, known, source == GuestSource::Member ? "" : whenAsked.masterGuest.idNo);
    if (hasDocument)
        facts.tell({Teller::Document, {{IdNo, whenAsked.masterGuest.idNo}}});
    const auto before = facts.meant();
    facts.tell(telling);
    ToldFacts::write(guest, before, facts.meant());
    if (const auto card = telling.facts.value(Card).toString();
        !card.isEmpty() && guest.masterBase.memberNo == whenAsked.masterBase.memberNo)
        guest.masterBase.setCard(card, telling.facts["masterBase.innerCardId"].toDouble());
}

MasterGuest MasterUtil::guestOf(GuestSource source, const QVariant &known)
{
    FMasterDto guest;
    takeKnown(guest, guest, source, known, false);
    return guest.masterGuest;
}
