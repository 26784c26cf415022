#include "screens/stay/guests/room_guests.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "hotel/stay/stay_text.h"
#include "local/codes/code_lists.h"
#include "remote/call_context.h"
#include "screens/cards/list_member_query_wnd.h"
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
    // A new guest has no id yet. The letter distinguishes the serial number from an id.
    return guest.isNew() ? 'n' + guest.localId().toString() : guest.masterBase.id.toString();
}

RoomGuests::RoomGuests(QWidget *form, ShownStay &stay, DocumentScanner *scanner, const Options &options)
    : QObject(form)
    , stay(stay)
    , scanner(scanner)
    , options(options)
    , identityCheck(new IdentityCheck(stay, options.checksInOnSave, options.allowsDuplicateNonNationalIds))
{
    identityCheck->setParent(form);
    const GuestFactLog noPreviousFacts;
    for (int i = 0; i < count(); ++i)
        initializeFactLog(i, noPreviousFacts);
    connect(&stay, &ShownStay::recordReplaced, this, &RoomGuests::handleRecordReplaced);
    connect(&stay, &ShownStay::recordReplaced, this, removeGuestReplacementQuestion);
    // Queued, because the form would otherwise write the removed guest's values into the next one.
    connect(this, &RoomGuests::countChanged, this, &RoomGuests::removeStaleGuestReplacementQuestion,
            Qt::QueuedConnection);
    connectIdentityCheck();
    connectScannerSignals();
}

void RoomGuests::handleRecordReplaced()
{
    setLanguageOfNewGuest();
    initializeGuestStates();
    // A new stay may already contain an ID number. It is checked as if the user had entered it, unless the stay already
    // describes the guest: the user returns to an unfinished stay (isTray), or has started with a member's card.
    const auto &main = *stay;
    const bool needsIdNoCheck = main.isNew() && !main.isTray && main.masterBase.memberNo.isEmpty();
    if (needsIdNoCheck && !main.masterGuest.idNo.isEmpty()) {
        if (options.validatesWithAuthorities)
            identityCheck->validateNationalIdOnServer(main);
        identityCheck->lookUpGuestByIdNo(main, IdentityCheck::KnownHolderData::OnlyIdNo);
    }
    const auto key = shownStayKey();
    const bool isOtherStay = key != stayKeyOfProfiles;
    if (isOtherStay) {
        stayKeyOfProfiles = key;
        profilesByIdNo.clear();
        // Keeps documents that were scanned for an expected guest, because the user may return to this stay, e.g. after
        // a phone call.
        pendingDocuments.removeIf(std::mem_fn(&PendingDocument::areGuestsInHouse));
    }
    const int firstGuestWithoutLookUp = needsIdNoCheck ? 1 : 0; // lookUpGuestByIdNo() also fetches the profile
    for (int i = firstGuestWithoutLookUp; i < count(); ++i)
        fetchProfileAndApplyPreferences(i);
}

void RoomGuests::setLanguageOfNewGuest()
{
    if (!stay->isNew() || !stay->masterGuest.language.isEmpty())
        return;
    const auto setLanguage = [](FMasterDto &stay) {
        stay.masterGuest.language = LocalDBUtil::getLanguageByCountry(stay.masterGuest.nation);
    };
    stay.applyServerChange(setLanguage); // so that the default language doesn't count as an edit
}

void RoomGuests::initializeGuestStates()
{
    auto previousStates = std::exchange(guestStates, {});
    for (int i = 0; i < count(); ++i) {
        const auto &previousState = previousStates[guestKey(at(i))];
        stateOf(at(i)).isIdNoWarningPending = previousState.isIdNoWarningPending;
        initializeFactLog(i, previousState.factLog);
    }
}

void RoomGuests::connectIdentityCheck()
{
    connect(identityCheck, &IdentityCheck::memberFound, this, &RoomGuests::applyMemberWithIdNo);
    connect(identityCheck, &IdentityCheck::severalMembersFound, this, [this](const FMasterDto &snapshot) {
        if (indexIfIdNoUnchanged(snapshot) >= 0)
            offerMemberCards(snapshot);
    });
    connect(identityCheck, &IdentityCheck::guestDataFetched, this, &RoomGuests::applyFetchedGuestData);
}

void RoomGuests::applyMemberWithIdNo(const FMasterDto &snapshot, const VipGuestInfoDto &member)
{
    if (indexIfIdNoUnchanged(snapshot) < 0)
        return;
    if (options.asksBeforeUsingMemberCard)
        return offerMemberCards(snapshot);
    constexpr bool isGuestCardHolder = true; // the member has the guest's ID number
    applyMemberDataToGuest(snapshot, member, isGuestCardHolder, snapshot.masterGuest.idNo);
}

// Uses a notice, because a dialog would interrupt the user's typing.
void RoomGuests::offerMemberCards(const FMasterDto &snapshot)
{
    const auto idNo = snapshot.masterGuest.idNo;
    const auto text = snapshot.masterGuest.name + ' ' + idNo + '\n' + Language::text("members_with_id_no");
    const auto openSearch = [=, this] { openMemberSearch(snapshot, idNo); };
    NoticeBar::showNotice("members" + idNo, text, {{"dax_use_thistime", {this, openSearch}}, {"close_label"}});
}

int RoomGuests::indexOfIdNo(const QString &idNo)
{
    if (idNo.isEmpty())
        return -1;
    for (int i = 0; i < count(); ++i)
        if (at(i).masterGuest.idNo == idNo)
            return i;
    return -1;
}

void RoomGuests::connectIdNoAndCardFields(QLineEdit *idNo, MemberCardNumberInput *card,
                                          const std::function<int()> &shownIndex)
{
    const Callback<Fault> noFailureCallback;
    // The form waits for these requests before it is submitted.
    connect(idNo, &QLineEdit::editingFinished, this, [=, this] {
        const ActionCallScope scope(noFailureCallback, createSubmitDelayToken(idNo));
        handleIdNoEdited(shownIndex());
    });
    connect(card, &MemberCardNumberInput::entered, this, [=, this](bool isTyped) {
        const ActionCallScope scope(noFailureCallback, createSubmitDelayToken(card));
        handleMemberCardEdited(shownIndex(), card->text().trimmed(), isTyped);
    });
    connectIdNoHints(idNo, shownIndex);
}

void RoomGuests::connectIdNoHints(QLineEdit *idNo, const std::function<int()> &shownIndex)
{
    const auto isShown = [=, this](const FMasterDto &snapshot) {
        const int guestIndex = indexIfIdNoUnchanged(snapshot);
        return guestIndex >= 0 && guestIndex == shownIndex();
    };
    // The type of document may have changed since the check started, and the number may be valid for the new
    // type.
    const auto isAllowedForNewDocumentType = [=, this](const FMasterDto &snapshot) {
        const auto &currentGuest = at(shownIndex());
        return currentGuest.masterGuest.idCode != snapshot.masterGuest.idCode &&
               !identityCheck->violatesUniqueIdNoRule(currentGuest);
    };
    const QString noHint;
    // Shows a hint, because a dialog would receive the keys that are meant for the next field.
    connect(identityCheck, &IdentityCheck::idNoRejected, idNo, [=](const FMasterDto &snapshot, const QString &reason) {
        if (isShown(snapshot) && !isAllowedForNewDocumentType(snapshot))
            showFieldHint(idNo, reason);
    });
    connect(identityCheck, &IdentityCheck::idNoBecameUnique, idNo, [=, this](const QString &number) {
        if (isValidIndex(shownIndex()) && at(shownIndex()).masterGuest.idNo == number)
            showFieldHint(idNo, noHint);
    });
    connect(identityCheck, &IdentityCheck::guestDataFetched, idNo, [=](const FMasterDto &snapshot) {
        if (isShown(snapshot) && isAllowedForNewDocumentType(snapshot))
            showFieldHint(idNo, noHint); // removes the error that applied to the previous type
    });
    if (options.showsReturningGuestHint)
        connect(identityCheck, &IdentityCheck::guestDataFetched, idNo, [=, this](const FMasterDto &snapshot) {
            if (!isShown(snapshot) || identityCheck->violatesUniqueIdNoRule(at(shownIndex())))
                return;
            const bool wasGuestHereBefore = visitCountsByIdNo.value(snapshot.masterGuest.idNo).toInt() > 0;
            if (wasGuestHereBefore)
                showFieldHint(idNo, Language::text("guest_was_here", snapshot.masterGuest.idNo));
        });
}

int RoomGuests::indexOf(const FMasterDto &snapshot)
{
    options.writeInputToGuestsCallback();
    for (int i = 0; i < count(); ++i) {
        const bool canHaveNewId = snapshot.isNew(); // the guest may have been saved since
        const bool isIdPossible = canHaveNewId || at(i).masterBase.id == snapshot.masterBase.id;
        if (isIdPossible && at(i).localId() == snapshot.localId())
            return i;
    }
    return -1;
}

int RoomGuests::indexInOtherVersion(const FMasterDto &guest, const FMasterDto &version)
{
    const auto candidates = QList<FMasterDto>{version} + version.masterLiveList;
    // The key isn't enough: if two users have replaced the same guest, the id belongs to the colleague's guest now.
    const auto isSameRecordAndPerson = [&](const FMasterDto &other) {
        return guestKey(other) == guestKey(guest) && !GuestMatching::isDifferentGuest(other, guest);
    };
    const auto hasSameNameAndIdNo = [&](const FMasterDto &other) {
        return other.masterGuest.name == guest.masterGuest.name && other.masterGuest.idNo == guest.masterGuest.idNo;
    };
    auto found = std::ranges::find_if(candidates, isSameRecordAndPerson);
    if (found == candidates.end()) // a new guest gets an id when the stay is saved
        found = std::ranges::find_if(candidates, hasSameNameAndIdNo);
    if (found == candidates.end()) // the other version still contains the guest whom the user has replaced
        found = std::ranges::find(candidates, guestKey(guest), &RoomGuests::guestKey);
    return found == candidates.end() ? -1 : int(found - candidates.begin());
}

int RoomGuests::indexIfIdNoUnchanged(const FMasterDto &snapshot)
{
    const int guestIndex = indexOf(snapshot);
    const bool isUnchanged = guestIndex >= 0 && at(guestIndex).masterGuest.idNo == snapshot.masterGuest.idNo;
    return isUnchanged ? guestIndex : -1;
}

FMasterDto RoomGuests::guestAsLoaded(int guestIndex)
{
    auto loadedStay = stay.loadedRecord();
    const auto *loadedGuest =
        at(guestIndex).isNew() ? nullptr : StayDesk::findGuestInStay(loadedStay, at(guestIndex).masterBase.id);
    return loadedGuest ? *loadedGuest : FMasterDto();
}

// The log contains all that is known about the guest, and where each value comes from.
void RoomGuests::initializeFactLog(int guestIndex, const GuestFactLog &previousFacts)
{
    const auto &current = at(guestIndex);
    const auto &person = current.masterGuest;
    // A new record may already describe a guest, for example a member. An ID number that is looked up next doesn't
    // count as a description.
    const bool isIdNoLookedUpNext = guestIndex == mainGuestIndex && current.masterBase.memberNo.isEmpty();
    const bool isIdentifiedByIdNo = !person.idNo.isEmpty() && !isIdNoLookedUpNext;
    const bool hasProfile = person.profileId.orZero() > 0;
    const bool isUnfinishedStay = stay->isTray; // the user returns to it, so it may contain edits
    const bool describesGuest = isIdentifiedByIdNo || hasProfile || isUnfinishedStay;
    const bool isEmptyForm = current.isNew() && !describesGuest;
    const auto loadedGuest = isEmptyForm ? current : guestAsLoaded(guestIndex); // an empty form contains no edits
    auto &facts = stateOf(current).factLog;
    facts = GuestFactLog(loadedGuest);
    const bool isUnchangedSinceSave =
        !current.isNew() && person.name == loadedGuest.masterGuest.name && person.idNo == loadedGuest.masterGuest.idNo;
    if (isUnchangedSinceSave)
        return;
    const auto previousIdentity = previousFacts.currentIdentity();
    const bool isSamePersonAsBefore = previousFacts.isInitialized() && previousIdentity.value("name") == person.name &&
                                      previousIdentity.value("idNo") == person.idNo;
    if (isSamePersonAsBefore) {
        facts = previousFacts; // also keeps the user's answers about the name
    } else if (!isEmptyForm) {
        facts.setTypedIdNo(person);
        facts.setTypedName(person.name);
        // The edited values belong to this person, so they are removed if the guest is replaced.
        constexpr auto sourceOfPersonalData = FactSource::ScannedOrSelected;
        facts.addEditedFields(current, loadedGuest, sourceOfPersonalData);
    }
}

void RoomGuests::logFactsAndUpdateGuest(int guestIndex, const std::function<void(GuestFactLog &)> &addToLog)
{
    auto &facts = stateOf(at(guestIndex)).factLog;
    const auto formerCountry = facts.currentIdentity().value("nation").toString();
    const bool isNewMainGuest = guestIndex == mainGuestIndex && stay->isNew();
    // A new stay already contains default values, which aren't edits.
    const auto guestBeforeEdits = isNewMainGuest ? stay.loadedRecord() : guestAsLoaded(guestIndex);
    facts.addEditedFields(at(guestIndex), guestBeforeEdits);
    const auto previousIdentity = facts.currentIdentity();
    addToLog(facts);
    // These functions add facts that follow from the new ones. Then the record is updated.
    restoreContactDataIfBookerArrivesAsSharer(guestIndex);
    setLanguageFromCountry(guestIndex, formerCountry);
    const auto newIdentity = facts.currentIdentity();
    // Only changes what the new facts have changed, so the user's input stays.
    GuestFactLog::copyIdentityChangesToStay(at(guestIndex), previousIdentity, newIdentity);
    updateCardAndPoliceFlag(guestIndex, previousIdentity, newIdentity);
    removeStaleGuestReplacementQuestion();
}

void RoomGuests::updateCardAndPoliceFlag(int guestIndex, const GuestIdentity &previousIdentity,
                                         const GuestIdentity &newIdentity)
{
    auto &base = at(guestIndex).masterBase;
    const auto cardNo = newIdentity.value("masterBase.memberNo").toString();
    const bool isOtherCard = cardNo != previousIdentity.value("masterBase.memberNo") && cardNo != base.memberNo;
    if (isOtherCard)
        updateCardAfterGuestReplacement(guestIndex, cardNo);
    const bool isOtherPerson = !newIdentity.hasFactsFromStayOrBooking(); // a replacement removes these facts
    const bool wasReportedToPolice = base.isSend == u'T';
    if (wasReportedToPolice && isOtherPerson) // only the previous guest was reported
        base.isSend = 'F';
}

// The booker may arrive as a co-guest, because another person has become the main guest.
void RoomGuests::restoreContactDataIfBookerArrivesAsSharer(int guestIndex)
{
    const auto bookingGuest = guestAsLoaded(mainGuestIndex);
    const bool isBookerReplaced = bookingGuest.masterBase.sta == StaySta::RESERVED &&
                                  !GuestMatching::isPartialNameOf(bookingGuest.masterGuest, stay->masterGuest);
    const bool isNewSharer = guestIndex != mainGuestIndex && at(guestIndex).isNew();
    if (isNewSharer && isBookerReplaced)
        stateOf(at(guestIndex)).factLog.restoreBookerContactData(bookingGuest.masterGuest);
}

// A new guest gets the language of their country, unless the user has chosen another one. A known guest only gets it if
// they have no language, and the country was scanned or has changed.
void RoomGuests::setLanguageFromCountry(int guestIndex, const QString &formerCountry)
{
    auto &facts = stateOf(at(guestIndex)).factLog;
    const auto current = facts.currentIdentity();
    const bool isNamed = !current.value("name").toString().isEmpty() || !current.value("idNo").toString().isEmpty();
    if (!isNamed)
        return;
    const bool wasUnnamed = hasNeitherNameNorIdNo(guestAsLoaded(guestIndex).masterGuest);
    const bool isOtherPerson = !current.hasFactsFromStayOrBooking();
    const bool isNewGuest = at(guestIndex).isNew() || wasUnnamed || isOtherPerson;
    const auto language = current.value("language").toString();
    const bool isSelectedByUser = !language.isEmpty() && current.sourceOf("language") != FactSource::FormDefault &&
                                  language != LocalDBUtil::getLanguageByCountry(formerCountry);
    const bool isCountryScannedOrChanged = current.sourceOf("nation") == FactSource::ScannedOrSelected ||
                                           current.value("nation").toString() != formerCountry;
    const bool isLanguageMissing = language.isEmpty() && isCountryScannedOrChanged;
    const bool followsCountry = isLanguageMissing || (isNewGuest && !isSelectedByUser);
    if (!followsCountry)
        return;
    const auto countryLanguage = LocalDBUtil::getLanguageByCountry(current.value("nation").toString());
    if (countryLanguage != language)
        facts.addFacts({FactSource::FormDefault, {{"language", countryLanguage}}});
}

void RoomGuests::handleCountryEdited(int guestIndex)
{
    if (!isValidIndex(guestIndex))
        return;
    options.writeInputToGuestsCallback();
    const auto previousLanguage = at(guestIndex).masterGuest.language;
    const auto addNothing = [](GuestFactLog &) {}; // the edited fields are always added
    logFactsAndUpdateGuest(guestIndex, addNothing);
    if (at(guestIndex).masterGuest.language != previousLanguage)
        Q_EMIT guestChanged(guestIndex);
}

void RoomGuests::applyServerOrMemberCardFacts(int guestIndex, const GuestFacts &newFacts, Num innerCardNo)
{
    const auto previousPerson = at(guestIndex).masterGuest;
    logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) {
        const auto cardNo = newFacts.values.value("masterBase.memberNo").toString();
        if (!cardNo.isEmpty()) {
            // If the card was first assigned to the guest as its holder, removes the holder's data again.
            const bool isCardOfOtherPerson = newFacts.source == cardOfOtherPerson;
            if (isCardOfOtherPerson)
                facts.removeMemberCardFacts(cardNo);
            at(guestIndex).masterBase.setMemberCard(cardNo, innerCardNo);
        }
        facts.addFacts(newFacts);
    });
    const auto updatedGuest = at(guestIndex);
    const auto &updatedPerson = updatedGuest.masterGuest;
    if (newFacts.source == FactSource::IdNumber)
        showNameAndIdNoMismatchNotice(updatedPerson, previousPerson.name);
    Q_EMIT guestChanged(guestIndex);
    stay.notifyRecordChanged();
    // An ID number from a member's card is checked like one that the user has entered. It is also checked if only
    // the type of document has changed, because some types allow duplicate numbers.
    if (updatedPerson.idNo != previousPerson.idNo || updatedPerson.idCode != previousPerson.idCode)
        identityCheck->checkDuplicateIdNo(updatedGuest);
    if (updatedPerson.idNo != previousPerson.idNo)
        fetchProfileAndApplyPreferences(guestIndex);
    if (updatedPerson.name2.isEmpty())
        fetchLatinNameOfGuest(guestIndex);
}

void RoomGuests::showNameAndIdNoMismatchNotice(const MasterGuest &person, const QString &enteredName)
{
    const bool isOtherPerson = !GuestMatching::differsByOneTypo(person.name, enteredName) &&
                               !GuestMatching::isPartialNameOf(enteredName, person.name);
    const QList<NoticeBar::Answer> noAnswers;
    if (isOtherPerson && !isBookerOfSeveralRooms(enteredName))
        NoticeBar::showNotice("holder" + person.idNo,
                              Language::text("number_of_another", person.idNo, person.name, enteredName), noAnswers,
                              NoticeBar::WaitingGuest);
}

bool RoomGuests::appendSharer()
{
    if (StayFieldLocks(*stay).areAllFieldsLocked)
        return false;
    if (stay->isSharer()) {
        TheAlert::show(MivoUtil::sharerNoticeNamingMainGuest(*stay));
        return false;
    }
    const int sharerCount = count() - 1;
    if (sharerCount >= options.maxSharersBesidesMainGuest) {
        TheAlert::show(Language::text("one_house_beyong_man_num", options.maxSharersBesidesMainGuest));
        return false;
    }
    options.writeInputToGuestsCallback();
    const int guestToCopy = options.addsGuestPerScan ? options.getEditedGuestIndex() : mainGuestIndex;
    auto sharer = StayDesk::createSharer(at(guestToCopy));
    sharer.masterBase.linkId = stay->masterBase.id;
    stateOf(sharer).factLog = GuestFactLog(sharer);
    stay->masterLiveList.append(sharer);
    stay.notifyRecordChanged();
    return true;
}

void RoomGuests::remove(int guestIndex, const char *question)
{
    options.writeInputToGuestsCallback();
    const auto removeNow = [this, snapshot = at(guestIndex)] { removeGuestImmediately(snapshot); };
    if (!question)
        return removeNow();
    const auto name = at(guestIndex).masterGuest.name;
    TheAlert::confirm(Language::text(question, name.isEmpty() ? Language::text("guest_unnamed") : name),
                      {this, removeNow});
}

void RoomGuests::removeGuestImmediately(const FMasterDto &snapshot)
{
    const int guestIndex = indexOf(snapshot);
    if (guestIndex < 0)
        return;
    auto removedGuest = at(guestIndex);
    auto loadedStay = stay.loadedRecord();
    const auto *loadedGuest =
        removedGuest.isNew() ? nullptr : StayDesk::findGuestInStay(loadedStay, removedGuest.masterBase.id);
    // If the main guest was saved without an ID number and all co-guests are new, the user only wants to remove a wrong
    // document from the main guest. The stay on the server isn't deleted then.
    const auto &sharers = stay->masterLiveList;
    const bool hasOnlyNewSharers = !sharers.isEmpty() && std::ranges::all_of(sharers, &FMasterDto::isNew);
    const bool removesOnlyDocument =
        guestIndex == mainGuestIndex && hasOnlyNewSharers && loadedGuest && loadedGuest->masterGuest.idNo.isEmpty();
    if (removedGuest.isNew() || removesOnlyDocument)
        return removeGuestFromForm(guestIndex);
    // Removes the guest with the data as last saved, not as edited since, because the police know the saved data.
    if (loadedGuest)
        removedGuest = *loadedGuest;
    const auto updateForm = [this, removedGuest](const FMasterDto &remainingStay) {
        handleGuestRemoved(removedGuest, remainingStay);
    };
    CheckIns::deleteGuestStay(removedGuest, {this, updateForm});
}

void RoomGuests::removeGuestFromForm(int guestIndex)
{
    const auto removedGuest = at(guestIndex);
    scanner->removeDocument(removedGuest.masterGuest.idNo);
    discardIdNoNotices(removedGuest.masterGuest.idNo);
    const bool isMainGuest = guestIndex == mainGuestIndex;
    if (isMainGuest)
        replaceMainGuestByFirstSharer();
    const auto cardSource = stateOf(*stay).factLog.currentIdentity().sourceOf("masterBase.memberNo");
    const int removedSharer = isMainGuest ? 0 : guestIndex - 1; // the new main guest is no longer a co-guest
    stay->masterLiveList.removeAt(removedSharer);
    const int previousGuest = qMax(0, guestIndex - 1);
    Q_EMIT countChanged(previousGuest);
    stay.notifyRecordChanged();
    // Updates the rate if the new main guest has another member card.
    const auto cardNo = stay->masterBase.memberNo;
    const bool isMainGuestCardChanged = isMainGuest && cardNo != removedGuest.masterBase.memberNo;
    if (!isMainGuestCardChanged)
        return;
    if (cardNo.isEmpty())
        return removeMemberCard(mainGuestIndex);
    const bool isCardOfOtherPerson = cardSource == cardOfOtherPerson;
    const auto action = isCardOfOtherPerson ? ListMemberQueryWnd::guestIsNotHolder : ListMemberQueryWnd::guestIsHolder;
    assignMemberCard(*stay, action, cardNo);
}

// The main guest's record gets the data of the first co-guest, but keeps its ids.
void RoomGuests::replaceMainGuestByFirstSharer()
{
    const auto newMainGuest = stay->masterLiveList.first();
    const auto id = stay->masterGuest.id;
    stay->masterGuest = newMainGuest.masterGuest;
    stay->masterGuest.id = id;
    stay->masterBase.copyGuestFieldsFrom(newMainGuest.masterBase);
    stateOf(*stay) = stateOf(newMainGuest);
}

void RoomGuests::handleGuestRemoved(const FMasterDto &removedGuest, const FMasterDto &remainingStay)
{
    scanner->removeDocument(removedGuest.masterGuest.idNo);
    discardIdNoNotices(removedGuest.masterGuest.idNo);
    const bool isStillInForm = StayDesk::findGuestInStay(*stay, removedGuest.masterBase.id);
    if (!isStillInForm) // for example, the form shows another stay by now
        return;
    options.writeInputToGuestsCallback();
    const auto removedId = removedGuest.masterBase.id;
    const bool wasMainGuest = stay->masterBase.id == removedId;
    if (wasMainGuest || !stay.hasUnsavedEdits()) {
        stay.replaceRecord(remainingStay);
    } else { // keeps the user's other edits
        stay.applyServerChange([removedId](FMasterDto &stay) {
            stay.masterLiveList.removeIf(
                [removedId](const FMasterDto &sharer) { return sharer.masterBase.id == removedId; });
        });
    }
    Q_EMIT countChanged(mainGuestIndex);
    stay.notifyRecordChanged();
}

void RoomGuests::replaceGuest(int guestIndex, const QVariant &row)
{
    if (StayFieldLocks(*stay).areAllFieldsLocked)
        return;
    removeGuestReplacementQuestion(); // the notice may be about the guest who is being replaced
    options.writeInputToGuestsCallback();
    const auto idNo = value(row, "idNo").toString();
    // Discards a name or number that the user has only entered in part.
    auto &person = at(guestIndex).masterGuest;
    const auto knownIdentity = stateOf(at(guestIndex)).factLog.currentIdentity();
    const auto enteredIdNo = person.idNo;
    person.name = knownIdentity.value("name").toString();
    person.idNo = knownIdentity.value("idNo").toString();
    if (enteredIdNo != idNo)
        discardIdNoNotices(enteredIdNo);
    auto newFacts = GuestFacts::fromSourceData(GuestDataSource::ScannedOrSelectedRow, row);
    if (hasSwappedIdNo(guestIndex, value(row, "name").toString(), idNo))
        newFacts.userIdentityDecision = IdentityMatch::Same; // the document only corrects the guest's number
    logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) { facts.addFacts(newFacts); });
    UnregisteredGuests::removeNoticeOfGuestWithoutStay(idNo);
    Q_EMIT guestChanged(guestIndex);
    stay.notifyRecordChanged();
    fetchLatinNameOfGuest(guestIndex);
    scanner->queuePhotoRequest(idNo, identityCheck->createSaveDelayToken());
    if (options.validatesWithAuthorities)
        identityCheck->validateNationalIdOnServer(at(guestIndex));
    identityCheck->lookUpGuestByIdNo(at(guestIndex), IdentityCheck::KnownHolderData::WholeDocument);
}

// Copies the fields that aren't shown in the form with one line per guest from the main guest to the co-guests. They
// were copied before, but the main guest's data may have changed since.
void RoomGuests::copyHiddenFieldsFromMainGuest()
{
    for (int i = 1; i < count(); ++i) {
        const auto knownIdentity = stateOf(at(i)).factLog.currentIdentity();
        if (knownIdentity.hasFactsFromStayOrBooking())
            continue;
        GuestFacts defaults;
        for (const auto *field : {"sex", "nation", "race"})
            if (knownIdentity.sourceOf(field) == FactSource::FormDefault &&
                knownIdentity.value(field) == GuestMatching::guestFieldValue(at(i), field))
                defaults.values[field] = GuestMatching::guestFieldValue(*stay, field);
        if (defaults.values.contains("nation")) {
            const auto &mainGuestNation = stay->masterGuest.nation;
            // Chinese guests have a national ID card. So a guest with another document doesn't get "CN" from the main
            // guest, and other guests get it if the main guest's country is empty.
            if (hasNonNationalDocument(at(i).masterGuest))
                defaults.values["nation"] = mainGuestNation == u"CN" ? QString() : mainGuestNation;
            else if (mainGuestNation.isEmpty())
                defaults.values["nation"] = "CN";
        }
        logFactsAndUpdateGuest(i, [&](GuestFactLog &facts) { facts.addFacts(defaults); });
    }
}

void RoomGuests::handleIdNoEdited(int guestIndex)
{
    if (!isValidIndex(guestIndex))
        return;
    options.writeInputToGuestsCallback();
    auto &person = at(guestIndex).masterGuest;
    const auto previousIdNo = stateOf(at(guestIndex)).factLog.currentIdentity().value("idNo").toString();
    const bool isIdNoChanged = person.idNo != previousIdNo;
    if (isIdNoChanged) {
        discardIdNoNotices(previousIdNo);
        const auto name = person.name;
        const bool isFullForm = !options.showsOneLinePerGuest; // also shows the birthday and the address
        logFactsAndUpdateGuest(guestIndex, [&](GuestFactLog &facts) { facts.setTypedIdNo(person, isFullForm); });
        // If the user enters the ID number of a former guest, the program restores the data of this guest. A notice
        // tells the user if the restored name differs from the entered one.
        const bool isFormerGuestRestored =
            !person.idNo.isEmpty() &&
            stateOf(at(guestIndex)).factLog.currentIdentity().sourceOf("idNo") != FactSource::UserInput;
        if (isFormerGuestRestored)
            showNameAndIdNoMismatchNotice(person, name);
        person.division = QString(); // the region, which was read from the document with the previous number
        Q_EMIT guestChanged(guestIndex);
        stay.notifyRecordChanged();
    }
    if (options.validatesWithAuthorities) // last, because the number may have changed the type of document
        identityCheck->validateNationalIdOnServer(at(guestIndex));
    if (isIdNoChanged)
        identityCheck->lookUpGuestByIdNo(at(guestIndex), IdentityCheck::KnownHolderData::OnlyIdNo);
}

void RoomGuests::applyFetchedGuestData(const FMasterDto &snapshot, GuestDataSource source, const QVariant &data)
{
    const int guestIndex = indexIfIdNoUnchanged(snapshot);
    if (guestIndex < 0)
        return;
    if (source == GuestDataSource::Profile)
        visitCountsByIdNo.insert(snapshot.masterGuest.idNo, value(data, "guestProduction.timesIn").toString());
    const auto newFacts = GuestFacts::fromSourceData(source, data, snapshot.masterGuest.idNo);
    const auto name = newFacts.values["name"].toString();
    const auto formerHolderName = findFormerIdNoHolderName(guestIndex, snapshot.masterGuest.idNo);
    // If two guests of the room have swapped their ID numbers, the server still returns the name of the previous
    // holder. This name is ignored.
    const bool isNameOfFormerHolder = !formerHolderName.isEmpty() &&
                                      GuestMatching::isSameName(formerHolderName, name) &&
                                      !GuestMatching::isSameName(at(guestIndex).masterGuest.name, name);
    if (!isNameOfFormerHolder)
        applyServerOrMemberCardFacts(guestIndex, newFacts);
}

QString RoomGuests::findFormerIdNoHolderName(int guestIndex, const QString &idNo)
{
    if (idNo.isEmpty())
        return {};
    const auto loadedStay = stay.loadedRecord();
    for (const auto &other : QList<FMasterDto>{loadedStay} + loadedStay.masterLiveList) {
        const bool isOtherGuest = other.masterBase.id != at(guestIndex).masterBase.id;
        if (isOtherGuest && other.masterGuest.idNo == idNo)
            return other.masterGuest.name;
    }
    return {};
}

bool RoomGuests::hasSwappedIdNo(int guestIndex, const QString &name, const QString &idNo)
{
    const auto formerHolderName = findFormerIdNoHolderName(guestIndex, idNo);
    return !formerHolderName.isEmpty() && !GuestMatching::isSameName(formerHolderName, name) &&
           GuestMatching::isSameName(at(guestIndex).masterGuest.name, name);
}

QString RoomGuests::timesIn(int guestIndex)
{
    const auto &person = at(guestIndex).masterGuest;
    auto loadedStay = stay.loadedRecord();
    const auto *loadedGuest = StayDesk::findGuestInStay(loadedStay, at(guestIndex).masterBase.id);
    const bool isLoadedPerson = loadedGuest && loadedGuest->masterGuest.idNo == person.idNo;
    return visitCountsByIdNo.value(person.idNo, isLoadedPerson ? loadedGuest->masterGuest.timesIn : "0");
}

MasterUtil::GuestFieldError RoomGuests::validateBeforeSave(int guestIndex)
{
    const auto &snapshot = at(guestIndex);
    const auto requiredFieldError = MasterUtil::validateGuest(snapshot, options.requiredFields);
    if (requiredFieldError.field) // null if there is no error
        return requiredFieldError;
    // The user has just confirmed that this is a different guest, so the ID number of the former guest was removed.
    if (snapshot.masterGuest.idNo.isEmpty() && stateOf(snapshot).isIdNoWarningPending) {
        stateOf(snapshot).isIdNoWarningPending = false; // the next save is allowed without the number
        return {"idNo", "dax_ID_No_not_null"};
    }
    const auto missingFieldError = findMissingSexOrCountryError(snapshot);
    if (missingFieldError.field)
        return missingFieldError;
    if (identityCheck->violatesUniqueIdNoRule(snapshot)) {
        // Checks again for the next attempt, because the other guest may have left.
        identityCheck->checkDuplicateIdNo(snapshot);
        return {"idNo", identityCheck->idNoRejectionTextKey(snapshot)};
    }
    if (identityCheck->isIdNoInvalid(snapshot))
        return {"idNo", "card_no_exception"};
    return {};
}

// The sex and the country are required, unless the same guest was already saved without them. If the form has no fields
// for them, the server's defaults apply.
MasterUtil::GuestFieldError RoomGuests::findMissingSexOrCountryError(const FMasterDto &guest)
{
    const auto &person = guest.masterGuest;
    auto loadedStay = stay.loadedRecord();
    const auto *loadedGuest = StayDesk::findGuestInStay(loadedStay, guest.masterBase.id);
    const bool isLoadedPerson = loadedGuest && loadedGuest->masterGuest.idNo == person.idNo;
    // A guest who has booked by phone may only have given a name.
    const bool requiresOnlyName =
        guest.masterBase.sta == StaySta::RESERVED && !options.checksInOnSave && person.idNo.isEmpty();
    const auto isMissing = [&](QString MasterGuest::*field) {
        const bool wasSavedWithoutIt = isLoadedPerson && (loadedGuest->masterGuest.*field).isEmpty();
        return (person.*field).isEmpty() && !requiresOnlyName && !wasSavedWithoutIt;
    };
    const bool canSelectSex = !options.showsOneLinePerGuest && !LocalDBUtil::getCodeBaseByParentCode("sex").isEmpty();
    if (canSelectSex && isMissing(&MasterGuest::sex))
        return {"sex", "sex_missing"};
    const bool canSelectCountry = !options.showsOneLinePerGuest || hasNonNationalDocument(person);
    // Only a national ID number contains the birthday. It also implies the country.
    const bool isCountryKnownFromIdNo = MasterUtil::birthDateFromIdNo(person).isValid();
    if (canSelectCountry && !isCountryKnownFromIdNo && isMissing(&MasterGuest::nation))
        return {"nation", "choise_true_nation"};
    return {};
}

void RoomGuests::runWhenScansDone(const Callback<> &proceed) { identityCheck->runWhenChecked(proceed); }

std::shared_ptr<void> RoomGuests::createSaveDelayToken() { return identityCheck->createSaveDelayToken(); }

// Removes the results of the checks for a number that is no longer used.
void RoomGuests::discardIdNoCheckResults(const QString &idNo)
{
    identityCheck->forgetDuplicateIdNo(idNo);
    NoticeBar::removeNotice("members" + idNo);
}

// Also removes the notices about the number's holder.
void RoomGuests::discardIdNoNotices(const QString &idNo)
{
    discardIdNoCheckResults(idNo);
    for (const auto *notice : {"holder", "blacklist"})
        NoticeBar::removeNotice(notice + idNo);
}

void RoomGuests::handleSaved(const FMasterDto &savedStay)
{
    for (const auto &guest : QList<FMasterDto>{savedStay} + savedStay.masterLiveList) {
        scanner->removeDocument(guest.masterGuest.idNo);
        discardIdNoCheckResults(guest.masterGuest.idNo);
        forgetPendingDocument(guest.masterGuest.idNo);
        scannedIdNos.remove(guest.masterGuest.idNo);
        NoticeBar::removeNotice("holder" + guest.masterGuest.idNo);
    }
    NoticeBar::removeNotice("nameless " + savedStay.masterBase.rmno); // the guest may have had no name before
    // The key of a new stay changes when it is saved, so documents that were scanned during the save get the new key.
    // The shown stay has no id yet, so only the names of the guests can be compared.
    const bool isNewStaySaved = stay->isNew() && stay->masterGuest.name == savedStay.masterGuest.name;
    if (isNewStaySaved)
        for (const auto &pending : std::as_const(pendingDocuments))
            if (pending->stayKey == shownStayKey())
                pending->stayKey = guestKey(savedStay);
    // If each scan adds a guest, documents that were scanned during the save belong to the next room.
    const auto nextStep =
        options.addsGuestPerScan ? &RoomGuests::queuePendingDocuments : &RoomGuests::askAboutUndecidedDocument;
    QTimer::singleShot(0, this, nextStep); // waits until the saved stay is shown
}
