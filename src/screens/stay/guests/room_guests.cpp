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
#include "screens/stay/record/check_ins.h"
#include "ui/fields/inputs.h"
#include "ui/forms/control.h"
#include "ui/forms/refusal.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/the_alert.h"

#include <QApplication>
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
    , identity(new IdentityCheck(stay, ways.comeIn))
{
    identity->setParent(form);
    const auto noteNumbers = [this] {
        lent.clear();
        typed.clear();
        std::erase_if(traces, [](const auto &each) { return !each.second.renamed && !each.second.isNewcomer; });
        for (auto &[who, known] : traces)
            known = {.renamed = known.renamed, .isNewcomer = known.isNewcomer};
        for (int i = 0; i < count(); ++i) {
            tracesOf(at(i)).lookedAt = at(i);
            told << at(i).masterGuest.mobile << at(i).masterGuest.email;
        }
        // A number that came with a new guest is looked at like one that was typed.
        const auto &main = at(0);
        const bool isTyped = main.isNew() && !main.isTray && main.masterBase.memberNo.isEmpty();
        if (isTyped && !main.masterGuest.idNo.isEmpty()) {
            if (this->ways.asksAuthorities)
                identity->askValidity(main);
            identity->ask(main, false);
        }
        if (const auto who = nameOf(main); std::exchange(profilesOf, who) != who)
            profiles.clear();
        for (int i = 0; i < count(); ++i) {
            const auto former = at(i).isNew() ? at(i) : stored(i);
            if (!at(i).isNew() && at(i).masterGuest.name == former.masterGuest.name)
                tracesOf(at(i)).renamed.reset(); // the name that was corrected is saved
            noteName(i, former);
            if (i > 0 || !isTyped)
                askWishes(i);
        }
    };
    connect(&stay, &ShownStay::replaced, this, noteNumbers);
    connect(&stay, &ShownStay::replaced, this, withdrawDocument);
    // The next fields are being typed already, or the next guest.
    const auto offerCards = [this](const FMasterDto &asked) {
        const auto idNo = asked.masterGuest.idNo;
        NoticeBar::say("members" + idNo,
                       asked.masterGuest.name + ' ' + idNo + '\n' + Language::text("members_with_id_no"),
                       {{"dax_use_thistime", {this, [=, this] { findCard(asked, idNo); }}}, {"close_label"}});
    };
    connect(identity, &IdentityCheck::memberFound, this,
            [=, this](const FMasterDto &asked, const VipGuestInfoDto &member, bool hasDocument) {
                if (findWithNumber(asked) >= 0)
                    this->ways.offersCards ? offerCards(asked) : takeMember(asked, member, true, hasDocument);
            });
    connect(identity, &IdentityCheck::severalMembersFound, this, [=, this](const FMasterDto &asked) {
        if (findWithNumber(asked) >= 0)
            offerCards(asked);
    });
    connect(identity, &IdentityCheck::found, this, &RoomGuests::take);
    connect(scanner, &QPushButton::clicked, this, [this] {
        this->ways.take();
        scans << std::make_shared<Scan>(TypedAhead::isPaused() ? Scan()
                                                               : Scan{at(this->ways.shown()), identity->asking()});
        QTimer::singleShot(DocumentScanner::patience, this, [late = std::weak_ptr(scans.last())] {
            if (const auto scan = late.lock())
                scan->due.reset();
        });
    });
    connect(scanner, &DocumentScanner::offered, this, [this](const QList<ScannedGuest> &documents) {
        if (documents.isEmpty()) // none of those that were asked for may come
            scans.clear();
    });
    connect(scanner, &DocumentScanner::scanned, this, [this, form](const ScannedGuest &document) {
        const bool isWanted = !scans.isEmpty();
        const auto scan = isWanted ? scans.takeFirst() : std::make_shared<Scan>();
        if (scan->asked)
            read(document, scan->asked, true);
        else if (!Popup::covers(form)) // who stands behind a question may be somebody else after it
            TypedAhead::inTurn([self = QPointer(this), document, isWanted] {
                if (!self)
                    return;
                const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
                const bool isTyped = TypedAhead::isTyping(field);
                self->read(document, {}, isWanted);
                // The rest of a name that was replaced is nobody's.
                if (isTyped && !(field && field->isModified()))
                    TypedAhead::refuse({}, TypedAhead::rest);
            });
    });
}

void RoomGuests::read(const ScannedGuest &document, const std::optional<FMasterDto> &asked, bool isWanted)
{
    const int guest = ownerOf(document, asked);
    if (guest < 0)
        return;
    if (ways.scanned)
        return ways.scanned(guest, document);
    const auto &person = at(guest).masterGuest;
    if (isWanted || isBeingReplaced(guest) || person.idNo.isEmpty() || person.idNo == document.idNo)
        return become(guest, MasterUtil::asRow(document));
    if (StayLocks(*stay).all)
        return;
    offerDocument(document.name, person.name,
                  {this, [this, document, asked = at(guest)] { read(document, asked, true); }});
}

bool RoomGuests::isBeingReplaced(int guest)
{
    const auto booked = stored(guest);
    const auto former = tracesOf(at(guest)).lookedAt.masterGuest.name;
    return booked.masterBase.sta == StaySta::RESERVED && former == booked.masterGuest.name &&
           at(guest).masterGuest.name != former;
}

void RoomGuests::open(QObject *owner)
{
    scans.clear();
    scanner->open(owner);
    connect(owner, &QObject::destroyed, this, withdrawDocument);
}

int RoomGuests::holderOf(const QString &idNo)
{
    for (int i = 0; i < count(); ++i)
        if (at(i).masterGuest.idNo == idNo)
            return i;
    return -1;
}

int RoomGuests::ownerOf(const ScannedGuest &document, const std::optional<FMasterDto> &asked)
{
    ways.take();
    if (const int known = document.idNo.isEmpty() ? -1 : holderOf(document.idNo); known >= 0)
        return known;
    const int guest = asked ? find(*asked) : ways.shown();
    if (!ways.inLines || guest < 0)
        return guest;
    // Whoever has theirs keeps it while another waits, whose name may be typed already.
    int next = -1;
    for (int i = 0; i < count(); ++i) {
        const auto &[name, idNo] = std::tie(at(i).masterGuest.name, at(i).masterGuest.idNo);
        if (!scanner->hasRead(idNo) && MasterUtil::isSameGuest(at(i).masterGuest, document))
            return i; // whose number may be an older one's
        if (!idNo.isEmpty())
            continue;
        if (next < 0 || (name.isEmpty() && !at(next).masterGuest.name.isEmpty()))
            next = i;
    }
    return next < 0 || at(guest).masterGuest.idNo.isEmpty() ? guest : next;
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
    connect(identity, &IdentityCheck::found, idNo, [=](const FMasterDto &asked) {
        if (isShown(asked) && isOther(asked))
            remark(idNo, {});
    });
    if (ways.welcomesBack)
        connect(identity, &IdentityCheck::found, idNo, [=, this](const FMasterDto &asked) {
            if (isShown(asked) && visits.value(asked.masterGuest.idNo).toInt() > 0)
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

// What is being typed stays.
int RoomGuests::change(const FMasterDto &asked, const std::function<void(FMasterDto &)> &change)
{
    const int guest = find(asked);
    if (guest < 0)
        return guest;
    const auto before = at(guest).masterGuest;
    const auto base = at(guest).masterBase;
    change(at(guest));
    // How to reach the guest is newer as it was typed.
    for (const auto field : {&MasterGuest::mobile, &MasterGuest::email}) {
        auto &now = at(guest).masterGuest.*field;
        if (const auto &was = before.*field; was.isEmpty() || told.contains(was))
            told.insert(now);
        else
            now = was;
    }
    // What was found for this guest goes with them.
    for (const auto field : {&MasterGuest::mobile, &MasterGuest::email})
        if (at(guest).masterGuest.*field != before.*field)
            tracesOf(at(guest)).lookedAt.masterGuest.*field = at(guest).masterGuest.*field;
    if (auto &was = tracesOf(at(guest)).renamed) {
        auto &former = was->former.masterGuest;
        const auto latin = former.name2;
        merge(former, before, at(guest).masterGuest);
        former.name2 = latin;
        merge(was->former.masterBase, base, at(guest).masterBase);
    }
    const auto &person = at(guest).masterGuest;
    if (MasterUtil::isRenamed(person, before) && !MasterUtil::isSameGuest(person, before)) {
        if (auto &gaveWay = tracesOf(at(guest)).gaveWay; !gaveWay)
            gaveWay = before;
        if (!ways.hasBooked || !ways.hasBooked(before.name))
            NoticeBar::say(
                "holder" + person.idNo,
                LanguageUtil::getMessage(Language::text("number_of_another"), person.idNo, person.name, before.name),
                {}, NoticeBar::WaitingGuest);
    }
    Q_EMIT changed(guest);
    stay.edited();
    // A number that came with a member is looked at like one that was typed.
    if (const auto now = at(guest); now.masterGuest.idNo != before.idNo) {
        tracesOf(now).lookedAt = now;
        identity->askOtherStays(now);
        askWishes(guest);
    }
    return guest;
}

bool RoomGuests::add()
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
    auto sharer = StayDesk::newSharer(at(ways.likeShown ? ways.shown() : 0));
    sharer.masterBase.linkId = stay->masterBase.id;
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
    if (guest == 0) {
        // The next one takes the main guest's place.
        const auto next = stay->masterLiveList.first();
        const auto id = stay->masterGuest.id;
        stay->masterGuest = next.masterGuest;
        stay->masterGuest.id = id;
        for (const auto *name : {"masterBase.memberNo", "masterBase.innerCardId", "masterBase.amenities"})
            MasterUtil::setGuestField(*stay, name, MasterUtil::guestField(next, name));
        isMeant(0);
    }
    stay->masterLiveList.removeAt(qMax(0, guest - 1));
    Q_EMIT removed(qMax(0, guest - 1));
    stay.edited();
    // The rate follows the card of whose room it is now.
    if (const auto cardNo = stay->masterBase.memberNo; guest > 0 || cardNo == gone.masterBase.memberNo)
        return;
    else if (cardNo.isEmpty())
        takeCard(0);
    else
        useCard(*stay, lent.contains(cardNo) ? "notSelf" : "self", cardNo);
}

void RoomGuests::tookOut(const FMasterDto &gone, const FMasterDto &left)
{
    scanner->forget(gone.masterGuest.idNo);
    if (!StayDesk::guestOf(*stay, gone.masterBase.id))
        return;
    ways.take();
    if (!stay.isChanged() || stay->masterBase.id == gone.masterBase.id)
        stay.replace(left);
    else // What else was typed stays.
        stay.learn([id = gone.masterBase.id](FMasterDto &stay) {
            stay.masterLiveList.removeIf([id](const FMasterDto &sharer) { return sharer.masterBase.id == id; });
        });
    Q_EMIT removed(0);
    stay.edited();
}

void RoomGuests::become(int guest, const QVariant &chosen)
{
    if (StayLocks(*stay).all)
        return;
    withdrawDocument(); // its question may name who goes now
    ways.take();
    const auto name = value(chosen, "name").toString(), idNo = value(chosen, "idNo").toString();
    auto &person = at(guest);
    const auto last = tracesOf(person).lookedAt;
    // What was typed for another number goes with it.
    const auto former = person.masterGuest.idNo == last.masterGuest.idNo ? last : person;
    if (std::exchange(person.masterGuest.name, name) != name)
        person.masterGuest.name2 = "";
    person.masterGuest.idNo = idNo;
    // A document may be a new one of the same guest; a row of the hotel's guests is somebody else.
    const bool isDocument = !(value(chosen, "id").toDouble() > 0);
    if (isDocument && MasterUtil::isSameGuest(former.masterGuest, MasterUtil::guestOf(GuestSource::Chosen, chosen)))
        MasterUtil::renewDocument(person, former);
    else if (MasterUtil::forgetFormer(person, former, true))
        forgetCard(guest);
    const auto profile = person.masterGuest.profileId;
    MasterUtil::takeKnown(person, person, GuestSource::Chosen, chosen, false);
    if (isDocument && !person.isNew()) // which doesn't know it; for a new guest the hotel finds it by the number
        person.masterGuest.profileId = profile;
    typed.remove(idNo);
    isMeant(guest);
    Q_EMIT changed(guest);
    stay.edited();
    nameLeft(guest);
    scanner->askPhoto(idNo, identity->asking());
    if (ways.asksAuthorities)
        identity->askValidity(at(guest));
    identity->ask(at(guest), true);
}

// Who was added began with what the main guest had, who may be another by now.
void RoomGuests::guessUnseen()
{
    for (auto &sharer : stay->masterLiveList) {
        auto &person = sharer.masterGuest;
        const bool isUnknown = person.idNo.isEmpty() || typed.contains(person.idNo);
        if (!sharer.isNew() || !isUnknown || MasterUtil::birthOf(person).isValid())
            continue;
        for (const auto field : {&MasterGuest::sex, &MasterGuest::nation, &MasterGuest::race})
            person.*field = stay->masterGuest.*field;
        if (person.nation.isEmpty())
            person.nation = "CN";
    }
}

void RoomGuests::readNumber(MasterGuest &person)
{
    const auto born = MasterUtil::birthOf(person);
    if (!born.isValid())
        return;
    person.birth = born.startOfDay();
    // A co-guest begins with the main guest's, which can't be seen on one page.
    person.sex = person.idNo[16].digitValue() % 2 ? "1" : "2";
    person.nation = "CN";
}

void RoomGuests::idNoLeft(int guest)
{
    if (!has(guest))
        return;
    ways.take();
    if (ways.asksAuthorities)
        identity->askValidity(at(guest));
    auto &person = at(guest).masterGuest;
    auto &known = tracesOf(at(guest));
    auto &last = known.lookedAt;
    if (person.idNo == last.masterGuest.idNo)
        return;
    isNobodys(last.masterGuest.idNo);
    // Where the number was a slip, its holder isn't meant.
    auto meant = std::exchange(known.gaveWay, {}).value_or(MasterGuest());
    if (MasterUtil::birthOf(last.masterGuest).isValid())
        meant.sex = ""; // which it told
    const bool isBack = !meant.name.isEmpty() && person.name == last.masterGuest.name;
    if (isBack)
        std::tie(person.name, person.name2) = std::tie(meant.name, meant.name2);
    // Of several numbers typed for another guest the first one tells who was there, if anybody.
    if (!forgetFormer(guest, last) && (!known.beforeNumber || known.beforeNumber->masterGuest.name.isEmpty()))
        known.beforeNumber = last;
    for (const auto field :
         {&MasterGuest::sex, &MasterGuest::nation, &MasterGuest::race, &MasterGuest::mobile, &MasterGuest::email})
        if (isBack && (person.*field).isEmpty())
            person.*field = meant.*field;
    // These followed from the number.
    person.division = QString();
    if (const auto born = MasterUtil::birthOf(last.masterGuest); born.isValid() && person.birth.date() == born)
        person.birth = QDateTime();
    if (ways.inLines) {
        person.street = "";
        person.birth = QDateTime();
    }
    if (person.idNo.isEmpty())
        person.profileId = 0;
    else
        readNumber(person);
    typed.insert(person.idNo);
    last = at(guest);
    Q_EMIT changed(guest);
    identity->ask(at(guest), false);
}

void RoomGuests::take(const FMasterDto &asked, GuestSource source, QVariant known, bool hasDocument)
{
    if (findWithNumber(asked) < 0)
        return;
    if (source == GuestSource::Profile)
        visits.insert(asked.masterGuest.idNo, value(known, "guestProduction.timesIn").toString());
    bool isAnother = false;
    const int guest = change(asked, [&](FMasterDto &guest) {
        if (source == GuestSource::IdNumber) {
            // An address that was typed says more than the region.
            auto holder = known.toMap();
            if (const auto &street = guest.masterGuest.street; street.isEmpty() || regions.contains(street))
                regions.insert(holder.value("divisionDescript").toString());
            else
                holder.remove("divisionDescript");
            known = holder;
        }
        auto whenAsked = asked;
        if (auto &before = tracesOf(guest).beforeNumber; source != GuestSource::IdNumber && before) {
            const auto former = *std::exchange(before, {});
            auto found = guest;
            MasterUtil::takeKnown(found, asked, source, known, hasDocument);
            for (auto *each : {&guest, &whenAsked}) {
                const auto name = std::exchange(each->masterGuest.name, found.masterGuest.name);
                isAnother |= MasterUtil::forgetFormer(*each, former);
                each->masterGuest.name = name;
            }
        }
        MasterUtil::takeKnown(guest, whenAsked, source, known, hasDocument);
    });
    // The guest's own card may be there already.
    if (guest >= 0 && isAnother && at(guest).masterBase.memberNo == asked.masterBase.memberNo) {
        forgetCard(guest);
        Q_EMIT changed(guest);
    }
    complete(guest, hasDocument ? MasterGuest() : MasterUtil::guestOf(source, known));
}

// After an answer that filled the guest.
void RoomGuests::complete(int guest, const MasterGuest &holder)
{
    if (guest < 0)
        return;
    auto &known = tracesOf(at(guest));
    if (auto &last = known.lookedAt; last.masterGuest.idNo == at(guest).masterGuest.idNo) {
        if (!holder.name.isEmpty())
            typed.remove(last.masterGuest.idNo);
        // Another name may be typed by now, or half of it.
        const auto whose = holder.name.isEmpty() ? last.masterGuest : holder;
        const auto name = [&whose](MasterGuest &guest) {
            if (std::exchange(guest.name, whose.name) != whose.name)
                guest.name2 = whose.name2;
        };
        last = at(guest);
        name(last.masterGuest);
        if (known.renamed && !holder.name.isEmpty())
            name(known.renamed->former.masterGuest);
        noteName(guest, last);
    }
    if (at(guest).masterGuest.name2.isEmpty())
        nameLeft(guest);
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
    const auto isMissing = [&](QString MasterGuest::*field) {
        return (asked.masterGuest.*field).isEmpty() && !ways.inLines &&
               (!known || !(known->masterGuest.*field).isEmpty() || known->masterGuest.idNo != asked.masterGuest.idNo);
    };
    if (isMissing(&MasterGuest::sex) && !LocalDBUtil::getCodeBaseByParentCode("sex").isEmpty())
        return {"sex", "sex_missing"};
    // A national number tells it.
    if (isMissing(&MasterGuest::nation) && !MasterUtil::birthOf(asked.masterGuest).isValid())
        return {"nation", "choise_true_nation"};
    if (identity->isRefused(asked) && (!ways.onlyNational || MasterUtil::hasNationalId(asked.masterGuest))) {
        identity->askOtherStays(asked); // it may be free by now
        return {"idNo", "no_one_ucard_to_more_house"};
    }
    if (identity->isImpossible(asked))
        return {"idNo", "card_no_exception"};
    return {};
}

void RoomGuests::confirm(const Reply<> &allowed)
{
    identity->whenKnown({this, [=, this] { askWhoIsMeant(0, allowed); }});
}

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
    }
}
