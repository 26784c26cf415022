#include "screens/stay/guests/room_guests.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_text.h"
#include "local/codes/code_lists.h"
#include "remote/call_context.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/saving/check_ins.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/fields/inputs.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/panels/the_alert.h"

#include <QTimer>

QString RoomGuests::guestKey(const FMasterDto &guest)
{
    return guest.isNew() ? 'n' + guest.serialVersionUID.toString() : guest.masterBase.id.toString();
}

RoomGuests::RoomGuests(QWidget *form, ShownStay &stay, DocumentScanner *scanner, const Options &ways)
    : QObject(form)
    , stay(stay)
    , scanner(scanner)
    , options(ways)
    , identity(new IdentityCheck(stay, ways.checksInOnSave, ways.checksOnlyNationalIds))
{
    identity->setParent(form);
    const auto noteNumbers = [this] {
        if (at(0).isNew() && at(0).masterGuest.language.isEmpty())
            this->stay.applyServerChange([](FMasterDto &stay) {
                stay.masterGuest.language = LocalDBUtil::getLanguageByCountry(stay.masterGuest.nation);
            });
        auto earlier = std::exchange(guestStates, {});
        for (int i = 0; i < count(); ++i) {
            const auto &known = earlier[guestKey(at(i))];
            stateOf(at(i)).isNewcomer = known.isNewcomer;
            initializeFacts(i, known.facts);
        }
        // A number that came with a new guest is looked at like one that was typed.
        const auto &main = at(0);
        const bool isTyped = main.isNew() && !main.isTray && main.masterBase.memberNo.isEmpty();
        if (isTyped && !main.masterGuest.idNo.isEmpty()) {
            if (this->options.validatesWithAuthorities)
                identity->validateIdNo(main);
            identity->fetchGuestInfo(main, false);
        }
        if (const auto who = guestKey(main); std::exchange(profilesStayKey, who) != who) {
            profiles.clear();
            // Who arrives is gone on with after a telephone call.
            pendingDocuments.removeIf(std::mem_fn(&PendingDocument::isInHouse));
        }
        for (int i = isTyped ? 1 : 0; i < count(); ++i)
            fetchPreferences(i);
    };
    for (int i = 0; i < count(); ++i)
        initializeFacts(i, {});
    connect(&stay, &ShownStay::replaced, this, noteNumbers);
    connect(&stay, &ShownStay::replaced, this, removeScanNotice);
    // Not before the form shows who is left: it would write whoever has gone into the next one.
    connect(this, &RoomGuests::countChanged, this, &RoomGuests::removeStaleOffer, Qt::QueuedConnection);
    // The next fields are being typed already, or the next guest.
    const auto offerCards = [this](const FMasterDto &asked) {
        const auto idNo = asked.masterGuest.idNo;
        NoticeBar::showNotice(
            "members" + idNo, asked.masterGuest.name + ' ' + idNo + '\n' + Language::text("members_with_id_no"),
            {{"dax_use_thistime", {this, [=, this] { searchMember(asked, idNo); }}}, {"close_label"}});
    };
    connect(identity, &IdentityCheck::memberFound, this,
            [=, this](const FMasterDto &asked, const VipGuestInfoDto &member) {
                if (indexOfUnchangedIdNo(asked) >= 0)
                    this->options.offersMemberCards ? offerCards(asked)
                                                    : applyMember(asked, member, true, asked.masterGuest.idNo);
            });
    connect(identity, &IdentityCheck::severalMembersFound, this, [=, this](const FMasterDto &asked) {
        if (indexOfUnchangedIdNo(asked) >= 0)
            offerCards(asked);
    });
    connect(identity, &IdentityCheck::guestFound, this, &RoomGuests::applyFoundGuest);
    connectScanner();
}

int RoomGuests::indexOfIdNo(const QString &idNo)
{
    for (int i = 0; i < count() && !idNo.isEmpty(); ++i)
        if (at(i).masterGuest.idNo == idNo)
            return i;
    return -1;
}

void RoomGuests::attachFields(QLineEdit *idNo, CardNumberInput *card, const std::function<int()> &shown)
{
    connect(idNo, &QLineEdit::editingFinished, this, [=, this] {
        const ActionScope change({}, fieldChangeToken(idNo));
        handleIdNoEdited(shown());
    });
    connect(card, &CardNumberInput::entered, this, [=, this](bool isTyped) {
        const ActionScope change({}, fieldChangeToken(card));
        handleCardEdited(shown(), card->text().trimmed(), isTyped);
    });
    const auto isShown = [=, this](const FMasterDto &asked) {
        const int guest = indexOfUnchangedIdNo(asked);
        return guest >= 0 && guest == shown();
    };
    // Who is found may have another kind of document, whose number is a good one.
    const auto isOther = [=, this](const FMasterDto &asked) {
        const auto &now = at(shown());
        return now.masterGuest.idCode != asked.masterGuest.idCode && !identity->isIdNoRejected(now);
    };
    // A message would take the keys of the next field.
    connect(identity, &IdentityCheck::idNoRejected, idNo, [=](const FMasterDto &asked, const QString &why) {
        if (isShown(asked) && !isOther(asked))
            showFieldHint(idNo, why);
    });
    connect(identity, &IdentityCheck::idNoReleased, idNo, [=, this](const QString &number) {
        if (isValidIndex(shown()) && at(shown()).masterGuest.idNo == number)
            showFieldHint(idNo, {});
    });
    connect(identity, &IdentityCheck::guestFound, idNo, [=](const FMasterDto &asked) {
        if (isShown(asked) && isOther(asked))
            showFieldHint(idNo, {});
    });
    if (options.showsReturningGuests)
        connect(identity, &IdentityCheck::guestFound, idNo, [=, this](const FMasterDto &asked) {
            if (isShown(asked) && !identity->isIdNoRejected(at(shown())) &&
                visitCounts.value(asked.masterGuest.idNo).toInt() > 0)
                showFieldHint(idNo, LanguageUtil::getMessage(Language::text("guest_was_here"), asked.masterGuest.idNo));
        });
}

int RoomGuests::indexOf(const FMasterDto &asked)
{
    options.applyInput();
    for (int i = 0; i < count(); ++i)
        if (at(i).serialVersionUID == asked.serialVersionUID &&
            (asked.isNew() || at(i).masterBase.id == asked.masterBase.id))
            return i;
    return -1;
}

int RoomGuests::indexOfUnchangedIdNo(const FMasterDto &asked)
{
    const int guest = indexOf(asked);
    return guest >= 0 && at(guest).masterGuest.idNo == asked.masterGuest.idNo ? guest : -1;
}

void RoomGuests::initializeFacts(int guest, const GuestFactLog &earlier)
{
    const auto &now = at(guest);
    const auto &person = now.masterGuest;
    // A new record that comes back with a guest is no empty form. A number that was only typed is looked at next.
    const bool isBack = guest > 0 || !now.masterBase.memberNo.isEmpty();
    const bool isForm =
        now.isNew() && !stay->isTray && !(person.profileId.orZero() > 0) && (person.idNo.isEmpty() || !isBack);
    const auto known = isForm ? now : serverGuest(guest);
    auto &facts = stateOf(now).facts = GuestFactLog(known);
    const auto before = earlier.currentIdentity();
    if (!now.isNew() && person.name == known.masterGuest.name && person.idNo == known.masterGuest.idNo)
        return; // as saved
    if (earlier.isInitialized() && before.value("name") == person.name && before.value("idNo") == person.idNo)
        facts = earlier; // with what the user has said of the name
    else if (!isForm) {
        facts.setTypedIdNo(person);
        facts.setTypedName(person.name);
        facts.addEditedFields(now, known, FactSource::ReportDocument); // whatever came with them goes with them
    }
}

void RoomGuests::updateFacts(int guest, const std::function<void(GuestFactLog &)> &event)
{
    auto &facts = stateOf(at(guest)).facts;
    const auto country = facts.currentIdentity().value("nation").toString();
    facts.addEditedFields(at(guest), guest == 0 && at(0).isNew() ? stay.loaded() : serverGuest(guest));
    const auto before = facts.currentIdentity();
    event(facts);
    const auto booked = serverGuest(0);
    if (guest > 0 && at(guest).isNew() && booked.masterBase.sta == StaySta::RESERVED &&
        !MasterUtil::isPartialName(booked.masterGuest, at(0).masterGuest))
        facts.addBookingGuest(booked.masterGuest);
    updateLanguage(guest, country);
    const auto now = facts.currentIdentity();
    GuestFactLog::applyChanges(at(guest), before, now);
    auto &base = at(guest).masterBase;
    const auto own = now.value("masterBase.memberNo").toString();
    if (own != before.value("masterBase.memberNo") && own != base.memberNo)
        updateCard(guest, own);
    if (base.isSend == u'T' && !now.isFromStayOrBooking()) // the police's machine knows the former one
        base.isSend = 'F';
    removeStaleOffer();
}

// Whoever comes has the language of their country until another one is chosen.
void RoomGuests::updateLanguage(int guest, const QString &former)
{
    auto &facts = stateOf(at(guest)).facts;
    const auto now = facts.currentIdentity();
    const bool isNamed = !now.value("name").toString().isEmpty() || !now.value("idNo").toString().isEmpty();
    const bool isNewcomer =
        at(guest).isNew() || isUnnamed(serverGuest(guest).masterGuest) || !now.isFromStayOrBooking();
    const auto language = now.value("language").toString();
    const bool isChosen = !language.isEmpty() && now.sourceOf("language") != FactSource::FormDefault &&
                          language != LocalDBUtil::getLanguageByCountry(former);
    const bool isTold =
        now.sourceOf("nation") == FactSource::ReportDocument || now.value("nation").toString() != former;
    const bool isUnknown = language.isEmpty() && isTold;
    if (!isNamed || !(isUnknown || (isNewcomer && !isChosen)))
        return;
    if (const auto own = LocalDBUtil::getLanguageByCountry(now.value("nation").toString()); own != language)
        facts.add({FactSource::FormDefault, {{"language", own}}});
}

void RoomGuests::handleCountryEdited(int guest)
{
    if (!isValidIndex(guest))
        return;
    options.applyInput();
    const auto before = at(guest).masterGuest.language;
    updateFacts(guest, [](GuestFactLog &) {});
    if (at(guest).masterGuest.language != before)
        Q_EMIT changed(guest);
}

void RoomGuests::applyFacts(int guest, const GuestFacts &telling, Num innerCardNo)
{
    const auto before = at(guest).masterGuest;
    updateFacts(guest, [&](GuestFactLog &facts) {
        if (const auto cardNo = telling.values.value("masterBase.memberNo").toString(); !cardNo.isEmpty()) {
            if (telling.source ==
                FactSource::FormDefault) // somebody may have said before that it is the holder who stays
                facts.removeCardFacts(cardNo);
            at(guest).masterBase.setCard(cardNo, innerCardNo);
        }
        facts.add(telling);
    });
    const auto now = at(guest);
    const auto &person = now.masterGuest;
    if (telling.source == FactSource::IdNumber)
        showIdNoHolder(person, before.name);
    Q_EMIT changed(guest);
    stay.notifyEdited();
    // A number that came with a member is looked at like one that was typed. A passport's may be in the house twice.
    if (person.idNo != before.idNo || person.idCode != before.idCode)
        identity->fetchOtherStays(now);
    if (person.idNo != before.idNo)
        fetchPreferences(guest);
    if (person.name2.isEmpty())
        fetchLatinName(guest);
}

void RoomGuests::showIdNoHolder(const MasterGuest &person, const QString &before)
{
    const bool isAnother = !MasterUtil::isTypo(person.name, before) && !MasterUtil::isPartialName(before, person.name);
    if (isAnother && (!options.isMultiRoomBooker || !options.isMultiRoomBooker(before)))
        NoticeBar::showNotice(
            "holder" + person.idNo,
            LanguageUtil::getMessage(Language::text("number_of_another"), person.idNo, person.name, before), {},
            NoticeBar::WaitingGuest);
}

bool RoomGuests::appendSharer()
{
    if (StayFieldLocks(*stay).all)
        return false;
    if (stay->isCoGuest()) {
        TheAlert::show(MivoUtil::mainGuestNotice(*stay));
        return false;
    }
    if (count() > options.maxSharers) {
        TheAlert::show(LanguageUtil::getMessage(Language::text("one_house_beyong_man_num"), options.maxSharers));
        return false;
    }
    options.applyInput();
    auto sharer = StayDesk::newSharer(at(options.isSequentialScan ? options.currentGuest() : 0));
    sharer.masterBase.linkId = stay->masterBase.id;
    stateOf(sharer).facts = GuestFactLog(sharer);
    stay->masterLiveList.append(sharer);
    stay.notifyEdited();
    return true;
}

void RoomGuests::remove(int guest, const char *question)
{
    options.applyInput();
    const auto remove = [this, asked = at(guest)] { removeFromRoom(asked); };
    if (!question)
        return remove();
    const auto name = at(guest).masterGuest.name;
    TheAlert::confirm(
        LanguageUtil::getMessage(Language::text(question), name.isEmpty() ? Language::text("guest_unnamed") : name),
        {this, remove});
}

void RoomGuests::removeFromRoom(const FMasterDto &asked)
{
    const int guest = indexOf(asked);
    if (guest < 0)
        return;
    auto gone = at(guest), loaded = stay.loaded();
    const auto *known = gone.isNew() ? nullptr : StayDesk::findGuest(loaded, gone.masterBase.id);
    // The room waited for its guest, and has only read the wrong document.
    const bool waited = guest == 0 && count() > 1 && known && known->masterGuest.idNo.isEmpty() &&
                        std::all_of(stay->masterLiveList.begin(), stay->masterLiveList.end(),
                                    [](const FMasterDto &sharer) { return sharer.isNew(); });
    if (!gone.isNew() && !waited) {
        // As the police know the guest, whatever was typed since.
        if (known)
            gone = *known;
        CheckIns::removeFromRoom(gone, {this, [this, gone](const FMasterDto &left) { handleRemoved(gone, left); }});
        return;
    }
    scanner->removeDocument(gone.masterGuest.idNo);
    discardIdNoNotices(gone.masterGuest.idNo);
    bool isLent = false;
    if (guest == 0) {
        // The next one takes the main guest's place.
        const auto next = stay->masterLiveList.first();
        const auto id = stay->masterGuest.id;
        stay->masterGuest = next.masterGuest;
        stay->masterGuest.id = id;
        stay->masterBase.copyGuestFields(next.masterBase);
        stateOf(*stay) = stateOf(next);
        isLent = stateOf(next).facts.currentIdentity().sourceOf("masterBase.memberNo") == FactSource::FormDefault;
    }
    stay->masterLiveList.removeAt(qMax(0, guest - 1));
    Q_EMIT countChanged(qMax(0, guest - 1));
    stay.notifyEdited();
    // The rate follows the card of whose room it is now.
    if (const auto cardNo = stay->masterBase.memberNo; guest > 0 || cardNo == gone.masterBase.memberNo)
        return;
    else if (cardNo.isEmpty())
        removeCard(0);
    else
        applyCard(*stay, isLent ? "notSelf" : "self", cardNo);
}

void RoomGuests::handleRemoved(const FMasterDto &gone, const FMasterDto &left)
{
    scanner->removeDocument(gone.masterGuest.idNo);
    discardIdNoNotices(gone.masterGuest.idNo);
    if (!StayDesk::findGuest(*stay, gone.masterBase.id))
        return;
    options.applyInput();
    if (!stay.isChanged() || stay->masterBase.id == gone.masterBase.id)
        stay.replace(left);
    else // What else was typed stays.
        stay.applyServerChange([id = gone.masterBase.id](FMasterDto &stay) {
            stay.masterLiveList.removeIf([id](const FMasterDto &sharer) { return sharer.masterBase.id == id; });
        });
    Q_EMIT countChanged(0);
    stay.notifyEdited();
}

void RoomGuests::setIdentity(int guest, const QVariant &chosen)
{
    if (StayFieldLocks(*stay).all)
        return;
    removeScanNotice(); // its question may name who goes now
    options.applyInput();
    const auto idNo = value(chosen, "idNo").toString();
    // What is being typed is nobody's any more.
    auto &person = at(guest).masterGuest;
    const auto known = stateOf(at(guest)).facts.currentIdentity();
    person.name = known.value("name").toString();
    if (const auto before = std::exchange(person.idNo, known.value("idNo").toString()); before != idNo)
        discardIdNoNotices(before);
    auto telling = GuestFacts::fromSource(GuestSource::SelectedRow, chosen);
    if (hasSwappedIdNo(guest, value(chosen, "name").toString(), idNo))
        telling.userDecision = IdentityMatch::Same;
    updateFacts(guest, [&](GuestFactLog &facts) { facts.add(telling); });
    UnregisteredGuests::removeNotice(idNo);
    Q_EMIT changed(guest);
    stay.notifyEdited();
    fetchLatinName(guest);
    scanner->queuePhoto(idNo, identity->holdSave());
    if (options.validatesWithAuthorities)
        identity->validateIdNo(at(guest));
    identity->fetchGuestInfo(at(guest), true);
}

// Who was added began with what the main guest had, who may be another by now.
void RoomGuests::fillHiddenFields()
{
    for (int i = 1; i < count(); ++i) {
        const auto known = stateOf(at(i)).facts.currentIdentity();
        if (known.isFromStayOrBooking())
            continue;
        GuestFacts guess;
        for (const auto *field : {"sex", "nation", "race"})
            if (known.sourceOf(field) == FactSource::FormDefault &&
                known.value(field) == MasterUtil::guestField(at(i), field))
                guess.values[field] = MasterUtil::guestField(at(0), field);
        if (const auto &nation = stay->masterGuest.nation;
            guess.values.contains("nation") && hasNonNationalDocument(at(i).masterGuest))
            guess.values["nation"] = nation == u"CN" ? QString() : nation;
        else if (guess.values.contains("nation") && nation.isEmpty())
            guess.values["nation"] = "CN";
        updateFacts(i, [&](GuestFactLog &facts) { facts.add(guess); });
    }
}

void RoomGuests::handleIdNoEdited(int guest)
{
    if (!isValidIndex(guest))
        return;
    options.applyInput();
    auto &person = at(guest).masterGuest;
    const auto before = stateOf(at(guest)).facts.currentIdentity().value("idNo").toString();
    const bool isNew = person.idNo != before;
    if (isNew) {
        discardIdNoNotices(before);
        const auto name = person.name;
        updateFacts(guest, [&](GuestFactLog &facts) { facts.setTypedIdNo(person, !options.isOneLinePerGuest); });
        if (!person.idNo.isEmpty() && stateOf(at(guest)).facts.currentIdentity().sourceOf("idNo") !=
                                          FactSource::UserInput) // who was there before is back
            showIdNoHolder(person, name);
        person.division = QString(); // follows from the number
        Q_EMIT changed(guest);
        stay.notifyEdited();
    }
    if (options.validatesWithAuthorities) // by the kind of document that the number has told
        identity->validateIdNo(at(guest));
    if (isNew)
        identity->fetchGuestInfo(at(guest), false);
}

void RoomGuests::applyFoundGuest(const FMasterDto &asked, GuestSource source, const QVariant &known)
{
    const int guest = indexOfUnchangedIdNo(asked);
    if (guest < 0)
        return;
    if (source == GuestSource::Profile)
        visitCounts.insert(asked.masterGuest.idNo, value(known, "guestProduction.timesIn").toString());
    const auto telling = GuestFacts::fromSource(source, known, asked.masterGuest.idNo);
    const auto name = telling.values["name"].toString(), former = formerHolder(guest, asked.masterGuest.idNo);
    // Where two only exchange their numbers, the hotel names the other one.
    if (former.isEmpty() || !MasterUtil::isSameName(former, name) ||
        MasterUtil::isSameName(at(guest).masterGuest.name, name))
        applyFacts(guest, telling);
}

QString RoomGuests::formerHolder(int guest, const QString &idNo)
{
    const auto before = stay.loaded();
    for (const auto &other : QList<FMasterDto>{before} + before.masterLiveList)
        if (other.masterBase.id != at(guest).masterBase.id && !idNo.isEmpty() && other.masterGuest.idNo == idNo)
            return other.masterGuest.name;
    return {};
}

bool RoomGuests::hasSwappedIdNo(int guest, const QString &name, const QString &idNo)
{
    const auto former = formerHolder(guest, idNo);
    return !former.isEmpty() && !MasterUtil::isSameName(former, name) &&
           MasterUtil::isSameName(at(guest).masterGuest.name, name);
}

QString RoomGuests::timesIn(int guest)
{
    const auto &person = at(guest).masterGuest;
    auto before = stay.loaded();
    const auto *known = StayDesk::findGuest(before, at(guest).masterBase.id);
    return visitCounts.value(person.idNo,
                             known && known->masterGuest.idNo == person.idNo ? known->masterGuest.timesIn : "0");
}

MasterUtil::GuestFieldError RoomGuests::validateGuest(int guest)
{
    const auto &asked = at(guest);
    if (const auto fault = MasterUtil::validateGuest(asked, options.requiredFields); fault.field)
        return fault;
    // The form was being saved with the number of who was there before.
    if (asked.masterGuest.idNo.isEmpty() && std::exchange(stateOf(asked).isNewcomer, false))
        return {"idNo", "dax_ID_No_not_null"};
    // What went with who was there before is asked for, and what wasn't known until the document was there. Where it
    // can't be seen, the hotel's usual one stands in.
    auto before = stay.loaded();
    const auto *known = StayDesk::findGuest(before, asked.masterBase.id);
    // Who is only named on the telephone tells neither.
    const bool isOnlyNamed =
        asked.masterBase.sta == StaySta::RESERVED && !options.checksInOnSave && asked.masterGuest.idNo.isEmpty();
    const auto isMissing = [&](QString MasterGuest::*field) {
        return (asked.masterGuest.*field).isEmpty() && !isOnlyNamed &&
               (!known || !(known->masterGuest.*field).isEmpty() || known->masterGuest.idNo != asked.masterGuest.idNo);
    };
    if (!options.isOneLinePerGuest && isMissing(&MasterGuest::sex) &&
        !LocalDBUtil::getCodeBaseByParentCode("sex").isEmpty())
        return {"sex", "sex_missing"};
    // A national number tells it.
    if ((!options.isOneLinePerGuest || hasNonNationalDocument(asked.masterGuest)) && isMissing(&MasterGuest::nation) &&
        !MasterUtil::birthDateFromIdNo(asked.masterGuest).isValid())
        return {"nation", "choise_true_nation"};
    if (identity->isIdNoRejected(asked)) {
        identity->fetchOtherStays(asked); // it may be free by now
        return {"idNo", identity->rejectionText(asked)};
    }
    if (identity->isIdNoInvalid(asked))
        return {"idNo", "card_no_exception"};
    return {};
}

void RoomGuests::runWhenScansDone(const Callback<> &goOn) { identity->runWhenChecked(goOn); }

std::shared_ptr<void> RoomGuests::holdSave() { return identity->holdSave(); }

// What was told of the number isn't of interest any more.
void RoomGuests::discardIdNoChecks(const QString &idNo)
{
    identity->discardResults(idNo);
    NoticeBar::removeNotice("members" + idNo);
}

// Nor is whose it is: the guest has another one.
void RoomGuests::discardIdNoNotices(const QString &idNo)
{
    discardIdNoChecks(idNo);
    for (const auto *notice : {"holder", "blacklist"})
        NoticeBar::removeNotice(notice + idNo);
}

void RoomGuests::handleSaved(const FMasterDto &answer)
{
    for (const auto &guest : QList<FMasterDto>{answer} + answer.masterLiveList) {
        scanner->removeDocument(guest.masterGuest.idNo);
        discardIdNoChecks(guest.masterGuest.idNo);
        markAnswered(guest.masterGuest.idNo);
        scannedIdNos.remove(guest.masterGuest.idNo);
        NoticeBar::removeNotice("holder" + guest.masterGuest.idNo);
    }
    NoticeBar::removeNotice("nameless " + answer.masterBase.rmno);
    // Who was read during the save waits on.
    if (at(0).isNew() && at(0).masterGuest.name == answer.masterGuest.name)
        for (const auto &each : std::as_const(pendingDocuments))
            if (each->stayKey == guestKey(at(0)))
                each->stayKey = guestKey(answer);
    QTimer::singleShot(0, this,
                       options.isSequentialScan ? &RoomGuests::processPendingDocuments
                                                : &RoomGuests::offerUnansweredDocument); // once the answer is shown
}
