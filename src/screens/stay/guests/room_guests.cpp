#include "screens/stay/guests/room_guests.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_text.h"
#include "local/codes/code_lists.h"
#include "remote/background.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/unread_guests.h"
#include "ui/fields/inputs.h"
#include "ui/forms/control.h"
#include "ui/forms/refusal.h"
#include "ui/panels/the_alert.h"

#include <QTimer>

QString RoomGuests::nameOf(const FMasterDto &guest)
{
    return guest.isNew() ? 'n' + guest.serialVersionUID.toString() : guest.masterBase.id.toString();
}

RoomGuests::RoomGuests(QWidget *form, ShownStay &stay, DocumentScanner *scanner, const Ways &ways)
    : QObject(form)
    , stay(stay)
    , scanner(scanner)
    , ways(ways)
    , identity(new IdentityCheck(stay, ways.comeIn, ways.onlyNational))
{
    identity->setParent(form);
    const auto noteNumbers = [this] {
        if (at(0).isNew() && at(0).masterGuest.language.isEmpty())
            this->stay.learn([](FMasterDto &stay) {
                stay.masterGuest.language = LocalDBUtil::getLanguageByCountry(stay.masterGuest.nation);
            });
        auto earlier = std::exchange(traces, {});
        for (int i = 0; i < count(); ++i) {
            const auto &known = earlier[nameOf(at(i))];
            tracesOf(at(i)).isNewcomer = known.isNewcomer;
            begin(i, known.facts);
        }
        // A number that came with a new guest is looked at like one that was typed.
        const auto &main = at(0);
        const bool isTyped = main.isNew() && !main.isTray && main.masterBase.memberNo.isEmpty();
        if (isTyped && !main.masterGuest.idNo.isEmpty()) {
            if (this->ways.asksAuthorities)
                identity->askValidity(main);
            identity->ask(main, false);
        }
        if (const auto who = nameOf(main); std::exchange(profilesOf, who) != who) {
            profiles.clear();
            // Who arrives is gone on with after a telephone call.
            waiting.removeIf(std::mem_fn(&Waiting::isInHouse));
        }
        for (int i = isTyped ? 1 : 0; i < count(); ++i)
            askWishes(i);
    };
    for (int i = 0; i < count(); ++i)
        begin(i, {});
    connect(&stay, &ShownStay::replaced, this, noteNumbers);
    connect(&stay, &ShownStay::replaced, this, withdrawDocument);
    // Not before the form shows who is left: it would write whoever has gone into the next one.
    connect(this, &RoomGuests::countChanged, this, &RoomGuests::checkOffer, Qt::QueuedConnection);
    // The next fields are being typed already, or the next guest.
    const auto offerCards = [this](const FMasterDto &asked) {
        const auto idNo = asked.masterGuest.idNo;
        NoticeBar::say("members" + idNo,
                       asked.masterGuest.name + ' ' + idNo + '\n' + Language::text("members_with_id_no"),
                       {{"dax_use_thistime", {this, [=, this] { findCard(asked, idNo); }}}, {"close_label"}});
    };
    connect(
        identity, &IdentityCheck::memberFound, this, [=, this](const FMasterDto &asked, const VipGuestInfoDto &member) {
            if (findWithNumber(asked) >= 0)
                this->ways.offersCards ? offerCards(asked) : takeMember(asked, member, true, asked.masterGuest.idNo);
        });
    connect(identity, &IdentityCheck::severalMembersFound, this, [=, this](const FMasterDto &asked) {
        if (findWithNumber(asked) >= 0)
            offerCards(asked);
    });
    connect(identity, &IdentityCheck::found, this, &RoomGuests::take);
    listen();
}

int RoomGuests::holderOf(const QString &idNo)
{
    for (int i = 0; i < count() && !idNo.isEmpty(); ++i)
        if (at(i).masterGuest.idNo == idNo)
            return i;
    return -1;
}

void RoomGuests::lookAfter(QLineEdit *idNo, CardNumberInput *card, const std::function<int()> &shown)
{
    connect(idNo, &QLineEdit::editingFinished, this, [=, this] {
        const OnBehalf change({}, whatFollows(idNo));
        idNoLeft(shown());
    });
    connect(card, &CardNumberInput::entered, this, [=, this](bool isTyped) {
        const OnBehalf change({}, whatFollows(card));
        cardLeft(shown(), card->text().trimmed(), isTyped);
    });
    const auto isShown = [=, this](const FMasterDto &asked) {
        const int guest = findWithNumber(asked);
        return guest >= 0 && guest == shown();
    };
    // Who is found may have another kind of document, whose number is a good one.
    const auto isOther = [=, this](const FMasterDto &asked) {
        const auto &now = at(shown());
        return now.masterGuest.idCode != asked.masterGuest.idCode && !identity->isRefused(now);
    };
    // A message would take the keys of the next field.
    connect(identity, &IdentityCheck::refused, idNo, [=](const FMasterDto &asked, const QString &why) {
        if (isShown(asked) && !isOther(asked))
            remark(idNo, why);
    });
    connect(identity, &IdentityCheck::freed, idNo, [=, this](const QString &number) {
        if (has(shown()) && at(shown()).masterGuest.idNo == number)
            remark(idNo, {});
    });
    connect(identity, &IdentityCheck::found, idNo, [=](const FMasterDto &asked) {
        if (isShown(asked) && isOther(asked))
            remark(idNo, {});
    });
    if (ways.welcomesBack)
        connect(identity, &IdentityCheck::found, idNo, [=, this](const FMasterDto &asked) {
            if (isShown(asked) && !identity->isRefused(at(shown())) && visits.value(asked.masterGuest.idNo).toInt() > 0)
                remark(idNo, LanguageUtil::getMessage(Language::text("guest_was_here"), asked.masterGuest.idNo));
        });
}

int RoomGuests::find(const FMasterDto &asked)
{
    ways.take();
    for (int i = 0; i < count(); ++i)
        if (at(i).serialVersionUID == asked.serialVersionUID &&
            (asked.isNew() || at(i).masterBase.id == asked.masterBase.id))
            return i;
    return -1;
}

int RoomGuests::findWithNumber(const FMasterDto &asked)
{
    const int guest = find(asked);
    return guest >= 0 && at(guest).masterGuest.idNo == asked.masterGuest.idNo ? guest : -1;
}

void RoomGuests::begin(int guest, const ToldFacts &earlier)
{
    const auto &now = at(guest);
    const auto &person = now.masterGuest;
    // A new record that comes back with a guest is no empty form. A number that was only typed is looked at next.
    const bool isBack = guest > 0 || !now.masterBase.memberNo.isEmpty();
    const bool isForm =
        now.isNew() && !stay->isTray && !(person.profileId.orZero() > 0) && (person.idNo.isEmpty() || !isBack);
    const auto known = isForm ? now : stored(guest);
    auto &facts = tracesOf(now).facts = ToldFacts(known);
    const auto before = earlier.meant();
    if (!now.isNew() && person.name == known.masterGuest.name && person.idNo == known.masterGuest.idNo)
        return; // as saved
    if (earlier.hasBegun() && before.value("name") == person.name && before.value("idNo") == person.idNo)
        facts = earlier; // with what the user has said of the name
    else if (!isForm) {
        facts.typeNumber(person);
        facts.typeName(person.name);
        facts.hear(now, known, Teller::Document); // whatever came with them goes with them
    }
}

void RoomGuests::lay(int guest, const std::function<void(ToldFacts &)> &event)
{
    auto &facts = tracesOf(at(guest)).facts;
    const auto country = facts.meant().value("nation").toString();
    facts.hear(at(guest), guest == 0 && at(0).isNew() ? stay.loaded() : stored(guest));
    const auto before = facts.meant();
    event(facts);
    const auto booked = stored(0);
    if (guest > 0 && at(guest).isNew() && booked.masterBase.sta == StaySta::RESERVED &&
        !MasterUtil::isPart(booked.masterGuest, at(0).masterGuest))
        facts.comesToo(booked.masterGuest);
    followCountry(guest, country);
    const auto now = facts.meant();
    ToldFacts::write(at(guest), before, now);
    auto &base = at(guest).masterBase;
    const auto own = now.value("masterBase.memberNo").toString();
    if (own != before.value("masterBase.memberNo") && own != base.memberNo)
        followCard(guest, own);
    if (base.isSend == u'T' && !now.wasHere()) // the police's machine knows the former one
        base.isSend = 'F';
    checkOffer();
}

// Whoever comes has the language of their country until another one is chosen.
void RoomGuests::followCountry(int guest, const QString &former)
{
    auto &facts = tracesOf(at(guest)).facts;
    const auto now = facts.meant();
    const bool isNamed = !now.value("name").toString().isEmpty() || !now.value("idNo").toString().isEmpty();
    const bool isNewcomer = at(guest).isNew() || isUnnamed(stored(guest).masterGuest) || !now.wasHere();
    const auto language = now.value("language").toString();
    const bool isChosen = !language.isEmpty() && now.by("language") != Teller::Form &&
                          language != LocalDBUtil::getLanguageByCountry(former);
    const bool isTold = now.by("nation") == Teller::Document || now.value("nation").toString() != former;
    const bool isUnknown = language.isEmpty() && isTold;
    if (!isNamed || !(isUnknown || (isNewcomer && !isChosen)))
        return;
    if (const auto own = LocalDBUtil::getLanguageByCountry(now.value("nation").toString()); own != language)
        facts.tell({Teller::Form, {{"language", own}}});
}

void RoomGuests::countryLeft(int guest)
{
    if (!has(guest))
        return;
    ways.take();
    const auto before = at(guest).masterGuest.language;
    lay(guest, [](ToldFacts &) {});
    if (at(guest).masterGuest.language != before)
        Q_EMIT changed(guest);
}

void RoomGuests::tell(int guest, const Telling &telling, Num innerCardNo)
{
    const auto before = at(guest).masterGuest;
    lay(guest, [&](ToldFacts &facts) {
        if (const auto cardNo = telling.facts.value("masterBase.memberNo").toString(); !cardNo.isEmpty()) {
            if (telling.by == Teller::Form) // somebody may have said before that it is the holder who stays
                facts.takeBack(cardNo);
            at(guest).masterBase.setCard(cardNo, innerCardNo);
        }
        facts.tell(telling);
    });
    const auto now = at(guest);
    const auto &person = now.masterGuest;
    if (telling.by == Teller::Number)
        sayHolder(person, before.name);
    Q_EMIT changed(guest);
    stay.edited();
    // A number that came with a member is looked at like one that was typed. A passport's may be in the house twice.
    if (person.idNo != before.idNo || person.idCode != before.idCode)
        identity->askOtherStays(now);
    if (person.idNo != before.idNo)
        askWishes(guest);
    if (person.name2.isEmpty())
        spell(guest);
}

void RoomGuests::sayHolder(const MasterGuest &person, const QString &before)
{
    const bool isAnother = !MasterUtil::isSlip(person.name, before) && !MasterUtil::isPart(before, person.name);
    if (isAnother && (!ways.hasBooked || !ways.hasBooked(before)))
        NoticeBar::say("holder" + person.idNo,
                       LanguageUtil::getMessage(Language::text("number_of_another"), person.idNo, person.name, before),
                       {}, NoticeBar::WaitingGuest);
}

bool RoomGuests::append()
{
    if (StayLocks(*stay).all)
        return false;
    if (stay->isCoGuest()) {
        TheAlert::show(MivoUtil::roomIsOf(*stay));
        return false;
    }
    if (count() > ways.mostSharers) {
        TheAlert::show(LanguageUtil::getMessage(Language::text("one_house_beyong_man_num"), ways.mostSharers));
        return false;
    }
    ways.take();
    auto sharer = StayDesk::newSharer(at(ways.inTurn ? ways.shown() : 0));
    sharer.masterBase.linkId = stay->masterBase.id;
    tracesOf(sharer).facts = ToldFacts(sharer);
    stay->masterLiveList.append(sharer);
    stay.edited();
    return true;
}

void RoomGuests::remove(int guest, const char *question)
{
    ways.take();
    const auto remove = [this, asked = at(guest)] { takeOut(asked); };
    if (!question)
        return remove();
    const auto name = at(guest).masterGuest.name;
    TheAlert::ask(
        LanguageUtil::getMessage(Language::text(question), name.isEmpty() ? Language::text("guest_unnamed") : name),
        {this, remove});
}

void RoomGuests::takeOut(const FMasterDto &asked)
{
    const int guest = find(asked);
    if (guest < 0)
        return;
    auto gone = at(guest), loaded = stay.loaded();
    const auto *known = gone.isNew() ? nullptr : StayDesk::guestOf(loaded, gone.masterBase.id);
    // The room waited for its guest, and has only read the wrong document.
    const bool waited = guest == 0 && count() > 1 && known && known->masterGuest.idNo.isEmpty() &&
                        std::all_of(stay->masterLiveList.begin(), stay->masterLiveList.end(),
                                    [](const FMasterDto &sharer) { return sharer.isNew(); });
    if (!gone.isNew() && !waited) {
        // As the police know the guest, whatever was typed since.
        if (known)
            gone = *known;
        CheckIns::takeOut(gone, {this, [this, gone](const FMasterDto &left) { tookOut(gone, left); }});
        return;
    }
    scanner->forget(gone.masterGuest.idNo);
    isNobodys(gone.masterGuest.idNo);
    bool isLent = false;
    if (guest == 0) {
        // The next one takes the main guest's place.
        const auto next = stay->masterLiveList.first();
        const auto id = stay->masterGuest.id;
        stay->masterGuest = next.masterGuest;
        stay->masterGuest.id = id;
        stay->masterBase.takeGuest(next.masterBase);
        tracesOf(*stay) = tracesOf(next);
        isLent = tracesOf(next).facts.meant().by("masterBase.memberNo") == Teller::Form;
    }
    stay->masterLiveList.removeAt(qMax(0, guest - 1));
    Q_EMIT countChanged(qMax(0, guest - 1));
    stay.edited();
    // The rate follows the card of whose room it is now.
    if (const auto cardNo = stay->masterBase.memberNo; guest > 0 || cardNo == gone.masterBase.memberNo)
        return;
    else if (cardNo.isEmpty())
        takeCard(0);
    else
        useCard(*stay, isLent ? "notSelf" : "self", cardNo);
}

void RoomGuests::tookOut(const FMasterDto &gone, const FMasterDto &left)
{
    scanner->forget(gone.masterGuest.idNo);
    isNobodys(gone.masterGuest.idNo);
    if (!StayDesk::guestOf(*stay, gone.masterBase.id))
        return;
    ways.take();
    if (!stay.isChanged() || stay->masterBase.id == gone.masterBase.id)
        stay.replace(left);
    else // What else was typed stays.
        stay.learn([id = gone.masterBase.id](FMasterDto &stay) {
            stay.masterLiveList.removeIf([id](const FMasterDto &sharer) { return sharer.masterBase.id == id; });
        });
    Q_EMIT countChanged(0);
    stay.edited();
}

void RoomGuests::become(int guest, const QVariant &chosen)
{
    if (StayLocks(*stay).all)
        return;
    withdrawDocument(); // its question may name who goes now
    ways.take();
    const auto idNo = value(chosen, "idNo").toString();
    // What is being typed is nobody's any more.
    auto &person = at(guest).masterGuest;
    const auto known = tracesOf(at(guest)).facts.meant();
    person.name = known.value("name").toString();
    if (const auto before = std::exchange(person.idNo, known.value("idNo").toString()); before != idNo)
        isNobodys(before);
    auto telling = Telling::of(GuestSource::Chosen, chosen);
    if (isExchanged(guest, value(chosen, "name").toString(), idNo))
        telling.said = Meant::Same;
    lay(guest, [&](ToldFacts &facts) { facts.tell(telling); });
    UnreadGuests::takeBack(idNo);
    Q_EMIT changed(guest);
    stay.edited();
    spell(guest);
    scanner->askPhoto(idNo, identity->asking());
    if (ways.asksAuthorities)
        identity->askValidity(at(guest));
    identity->ask(at(guest), true);
}

// Who was added began with what the main guest had, who may be another by now.
void RoomGuests::guessUnseen()
{
    for (int i = 1; i < count(); ++i) {
        const auto known = tracesOf(at(i)).facts.meant();
        if (known.wasHere())
            continue;
        Telling guess;
        for (const auto *field : {"sex", "nation", "race"})
            if (known.by(field) == Teller::Form && known.value(field) == MasterUtil::guestField(at(i), field))
                guess.facts[field] = MasterUtil::guestField(at(0), field);
        if (const auto &nation = stay->masterGuest.nation;
            guess.facts.contains("nation") && hasOtherDocument(at(i).masterGuest))
            guess.facts["nation"] = nation == u"CN" ? QString() : nation;
        else if (guess.facts.contains("nation") && nation.isEmpty())
            guess.facts["nation"] = "CN";
        lay(i, [&](ToldFacts &facts) { facts.tell(guess); });
    }
}

void RoomGuests::idNoLeft(int guest)
{
    if (!has(guest))
        return;
    ways.take();
    auto &person = at(guest).masterGuest;
    const auto before = tracesOf(at(guest)).facts.meant().value("idNo").toString();
    const bool isNew = person.idNo != before;
    if (isNew) {
        isNobodys(before);
        const auto name = person.name;
        lay(guest, [&](ToldFacts &facts) { facts.typeNumber(person, !ways.inLines); });
        if (!person.idNo.isEmpty() &&
            tracesOf(at(guest)).facts.meant().by("idNo") != Teller::Hand) // who was there before is back
            sayHolder(person, name);
        person.division = QString(); // follows from the number
        Q_EMIT changed(guest);
        stay.edited();
    }
    if (ways.asksAuthorities) // by the kind of document that the number has told
        identity->askValidity(at(guest));
    if (isNew)
        identity->ask(at(guest), false);
}

void RoomGuests::take(const FMasterDto &asked, GuestSource source, const QVariant &known)
{
    const int guest = findWithNumber(asked);
    if (guest < 0)
        return;
    if (source == GuestSource::Profile)
        visits.insert(asked.masterGuest.idNo, value(known, "guestProduction.timesIn").toString());
    const auto telling = Telling::of(source, known, asked.masterGuest.idNo);
    const auto name = telling.facts["name"].toString(), former = formerHolder(guest, asked.masterGuest.idNo);
    // Where two only exchange their numbers, the hotel names the other one.
    if (former.isEmpty() || !MasterUtil::isSameName(former, name) ||
        MasterUtil::isSameName(at(guest).masterGuest.name, name))
        tell(guest, telling);
}

QString RoomGuests::formerHolder(int guest, const QString &idNo)
{
    const auto before = stay.loaded();
    for (const auto &other : QList<FMasterDto>{before} + before.masterLiveList)
        if (other.masterBase.id != at(guest).masterBase.id && !idNo.isEmpty() && other.masterGuest.idNo == idNo)
            return other.masterGuest.name;
    return {};
}

bool RoomGuests::isExchanged(int guest, const QString &name, const QString &idNo)
{
    const auto former = formerHolder(guest, idNo);
    return !former.isEmpty() && !MasterUtil::isSameName(former, name) &&
           MasterUtil::isSameName(at(guest).masterGuest.name, name);
}

QString RoomGuests::timesIn(int guest)
{
    const auto &person = at(guest).masterGuest;
    auto before = stay.loaded();
    const auto *known = StayDesk::guestOf(before, at(guest).masterBase.id);
    return visits.value(person.idNo,
                        known && known->masterGuest.idNo == person.idNo ? known->masterGuest.timesIn : "0");
}

MasterUtil::GuestFault RoomGuests::faultOf(int guest)
{
    const auto &asked = at(guest);
    if (const auto fault = MasterUtil::faultOf(asked, ways.needs); fault.field)
        return fault;
    // The form was being saved with the number of who was there before.
    if (asked.masterGuest.idNo.isEmpty() && std::exchange(tracesOf(asked).isNewcomer, false))
        return {"idNo", "dax_ID_No_not_null"};
    // What went with who was there before is asked for, and what wasn't known until the document was there. Where it
    // can't be seen, the hotel's usual one stands in.
    auto before = stay.loaded();
    const auto *known = StayDesk::guestOf(before, asked.masterBase.id);
    // Who is only named on the telephone tells neither.
    const bool isOnlyNamed =
        asked.masterBase.sta == StaySta::RESERVED && !ways.comeIn && asked.masterGuest.idNo.isEmpty();
    const auto isMissing = [&](QString MasterGuest::*field) {
        return (asked.masterGuest.*field).isEmpty() && !isOnlyNamed &&
               (!known || !(known->masterGuest.*field).isEmpty() || known->masterGuest.idNo != asked.masterGuest.idNo);
    };
    if (!ways.inLines && isMissing(&MasterGuest::sex) && !LocalDBUtil::getCodeBaseByParentCode("sex").isEmpty())
        return {"sex", "sex_missing"};
    // A national number tells it.
    if ((!ways.inLines || hasOtherDocument(asked.masterGuest)) && isMissing(&MasterGuest::nation) &&
        !MasterUtil::birthOf(asked.masterGuest).isValid())
        return {"nation", "choise_true_nation"};
    if (identity->isRefused(asked)) {
        identity->askOtherStays(asked); // it may be free by now
        return {"idNo", identity->whyRefused(asked)};
    }
    if (identity->isImpossible(asked))
        return {"idNo", "card_no_exception"};
    return {};
}

void RoomGuests::whenRead(const Reply<> &goOn) { identity->whenKnown(goOn); }

std::shared_ptr<void> RoomGuests::asking() { return identity->asking(); }

// What was told of the number isn't of interest any more.
void RoomGuests::forget(const QString &idNo)
{
    identity->forget(idNo);
    NoticeBar::takeBack("members" + idNo);
}

// Nor is whose it is: the guest has another one.
void RoomGuests::isNobodys(const QString &idNo)
{
    forget(idNo);
    for (const auto *notice : {"holder", "blacklist"})
        NoticeBar::takeBack(notice + idNo);
}

void RoomGuests::saved(const FMasterDto &answer)
{
    for (const auto &guest : QList<FMasterDto>{answer} + answer.masterLiveList) {
        scanner->forget(guest.masterGuest.idNo);
        forget(guest.masterGuest.idNo);
        isAnswered(guest.masterGuest.idNo);
        seen.remove(guest.masterGuest.idNo);
        NoticeBar::takeBack("holder" + guest.masterGuest.idNo);
    }
    NoticeBar::takeBack("nameless " + answer.masterBase.rmno);
    // Who was read during the save waits on.
    if (at(0).isNew() && at(0).masterGuest.name == answer.masterGuest.name)
        for (const auto &each : std::as_const(waiting))
            if (each->stay == nameOf(at(0)))
                each->stay = nameOf(answer);
    QTimer::singleShot(0, this, ways.inTurn ? &RoomGuests::goOn : &RoomGuests::askLeft); // once the answer is shown
}
