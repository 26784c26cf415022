#include "base/text/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"

#include <QApplication>
#include <QLineEdit>
#include <QTimer>

// Assigns scanned documents to guests, and adds guests for them. A `snapshot` is an earlier copy of a guest: indexOf()
// finds this guest again, even if others were added or removed.

// Returns the guest's name for a question. If the document's holder has the same name, adds the guest's ID number.
static QString nameForQuestion(const MasterGuest &guest, const QString &holder)
{
    const bool needsIdNo = guest.name.isEmpty() || GuestMatching::isSameName(guest.name, holder);
    return needsIdNo ? (guest.name + u' ' + guest.idNo).trimmed() : guest.name;
}

// Whether the document may belong to this guest although the names differ. If the guest already has an ID number, the
// document belongs to another person. `proposal` is the result of findDocumentOwner().
static bool canDocumentBelongToGuest(const MasterGuest &guest, DocumentOwner::Action proposal)
{
    return proposal == DocumentOwner::AskUserToReplaceOrAdd && guest.idNo.isEmpty();
}

void RoomGuests::connectScannerSignals()
{
    stay.isScannedDocumentPending = [this] {
        return !saveDelayTokenOfLatestScan.expired() || firstUndecidedDocument();
    };
    // The user has left the stay while questions about documents were open. They are asked again when the user
    // comes back.
    connect(&stay, &ShownStay::screenClosed, this, &RoomGuests::showNoticesAboutUndecidedDocuments);
    connect(scanner, &QPushButton::clicked, this, &RoomGuests::handleScanRequested);
    connect(scanner, &DocumentScanner::documentsFound, this, [this](const QList<ScannedGuest> &documents) {
        if (documents.isEmpty()) // the scanner has failed, so the requested documents may never arrive
            scanRequests.clear();
    });
    connect(scanner, &DocumentScanner::documentScanned, this, &RoomGuests::handleDocumentScanned);
    Popup::connectToPopupChanges(this, [this] { handlePopupsChanged(); });
}

void RoomGuests::showNoticesAboutUndecidedDocuments()
{
    // Begins with the last document, so that the notice about the first one is on top.
    for (qsizetype i = pendingDocuments.size() - 1; i >= 0; --i) {
        const auto pending = pendingDocuments.at(i);
        if (pending->stayKey.isEmpty())
            pending->stayKey = shownStayKey();
        if (isHolderMissingInShownStay(pending)) {
            pending->isAwaitingUserAnswer = true; // not processed again, because a notice asks the user
            UnregisteredGuests::showGuestWithoutStayNotice(pending->document);
        }
    }
}

void RoomGuests::handleScanRequested()
{
    options.writeInputToGuestsCallback();
    const auto scan = std::make_shared<ScanRequest>(); // handleDocumentScanned() takes it when the document arrives
    // If keys from before the click may still be queued, the document has to wait for them. It is then treated like one
    // that the user hasn't requested.
    const bool canKeysBeQueued = TypeAhead::isInputPaused();
    if (!canKeysBeQueued) {
        scan->guest = at(options.getEditedGuestIndex());
        scan->saveDelayToken = identityCheck->createSaveDelayToken();
    }
    scanRequests << scan;
    saveDelayTokenOfLatestScan = scan->saveDelayToken;
    const auto stopDelayingSave = [weakScan = std::weak_ptr(scan)] {
        if (const auto scan = weakScan.lock())
            scan->saveDelayToken.reset();
    };
    QTimer::singleShot(DocumentScanner::maxReplyWait, this, stopDelayingSave);
}

void RoomGuests::handleDocumentScanned(const ScannedGuest &document)
{
    const auto scan = scanRequests.isEmpty() ? nullptr : scanRequests.takeFirst();
    if (!document.idNo.isEmpty()) {
        scannedIdNos << document.idNo;
        forgetPendingDocument(document.idNo); // removes an earlier scan of the same document
    }
    const bool isDialogOpen = Popup::isCoveredByModalPopup(form());
    const bool isRequestedForGuest = scan && scan->guest;
    if (isRequestedForGuest && !isDialogOpen) { // doesn't wait for queued keys
        const auto assign = [=, this](const ScannedGuest &document) { assignDocument(document, scan, FormVisible); };
        return assignWithLatinName(document, assign);
    }
    const auto pending = std::make_shared<PendingDocument>(PendingDocument{document, scan});
    pendingDocuments << pending;
    if (isDialogOpen) // belongs to the room that the dialog is about
        pending->stayKey = shownStayKey();
    queueDocument(pending);
}

void RoomGuests::handlePopupsChanged()
{
    // Documents that were scanned before a dialog belong to the room that is shown now or, during a save, to the next
    // one. After the dialog, the form may show another room.
    if (Popup::isCoveredByModalPopup(form()))
        for (const auto &pending : std::as_const(pendingDocuments))
            if (pending->stayKey.isEmpty()) {
                pending->stayKey = shownStayKey();
                pending->isForNextRoom = options.isSaveRunning && options.isSaveRunning();
            }
    QTimer::singleShot(0, this, &RoomGuests::queuePendingDocuments); // after the dialog's answer was handled
}

void RoomGuests::queuePendingDocuments()
{
    for (const auto &pending : QList(pendingDocuments)) // a copy, because processed documents are removed
        if (!pending->isAwaitingUserAnswer)
            queueDocument(pending);
}

void RoomGuests::assignScannedDocuments()
{
    for (const auto &pending : QList(pendingDocuments)) // a copy, because processDocument() removes entries
        if (!pending->isAwaitingUserAnswer)
            processDocument(pending);
}

void RoomGuests::queueDocument(const std::shared_ptr<PendingDocument> &pending)
{
    if (Popup::isCoveredByModalPopup(form())) // handlePopupsChanged() queues the document again
        return;
    const auto process = [pending, self = QPointer(this)] {
        const bool isStillPending = self && self->pendingDocuments.contains(pending) && !pending->isAwaitingUserAnswer;
        if (isStillPending && !Popup::isCoveredByModalPopup(self->form()))
            self->processDocument(pending);
    };
    const auto queueAgain = [pending, self = QPointer(this)] {
        if (self)
            self->queueDocument(pending);
    };
    TypeAhead::runAfterQueuedInput(process, queueAgain);
}

void RoomGuests::processDocument(const std::shared_ptr<PendingDocument> &pending)
{
    const bool isSameStayShown = pending->stayKey.isEmpty() || pending->stayKey == shownStayKey();
    // A document for the next room waits until the form shows another stay. A hidden form won't show one.
    const bool isWaitingForNextRoom = pending->isForNextRoom && isSameStayShown && form()->isVisible();
    // Any other document waits until its own room is shown again, unless the form can switch to this room.
    const bool canSwitchToRoom = bool(options.createSwitchToRoomOfScannedGuest);
    const bool isWaitingForOwnRoom = !pending->isForNextRoom && !isSameStayShown && !canSwitchToRoom;
    if (isWaitingForNextRoom || isWaitingForOwnRoom)
        return;
    if (!wouldAddedGuestBeSaved()) {
        keepDocumentUntilUserDecides(pending->document);
        return askAboutUndecidedDocument();
    }
    pendingDocuments.removeOne(pending);
    const bool belongsToShownRoom = pending->isForNextRoom ? !isSameStayShown : isSameStayShown;
    const auto stayKeyOfRoom = belongsToShownRoom ? shownStayKey() : pending->stayKey;
    const auto situation = currentScanSituation();
    assignWithLatinName(pending->document, [=, this](const ScannedGuest &document) {
        const bool isRoomShown = stayKeyOfRoom == shownStayKey();
        const auto switchToGuestsRoom =
            isRoomShown ? nullptr : createSwitchToRoomOfScannedGuest(document, stayKeyOfRoom);
        if (switchToGuestsRoom)
            switchToGuestsRoom();
        else
            assignDocument(document, pending->request, situation);
    });
}

bool RoomGuests::wouldAddedGuestBeSaved()
{
    if (form()->isVisible() || stay->isNew())
        return true;
    const bool isCheckInPending = stay->masterBase.sta == StaySta::RESERVED; // it saves the stay again
    return isCheckInPending && !leavesFormAfterSave();
}

RoomGuests::ScanSituation RoomGuests::currentScanSituation() const
{
    if (!form()->isVisible())
        return FormHidden;
    const bool isUserTyping = TypeAhead::isUserTypingIn(qobject_cast<QLineEdit *>(QApplication::focusWidget()));
    return isUserTyping ? UserTyping : FormVisible;
}

void RoomGuests::assignWithLatinName(const ScannedGuest &document,
                                     const std::function<void(const ScannedGuest &)> &assign)
{
    const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    const auto textBefore = field ? field->text() : QString();
    const bool wasUserTyping = TypeAhead::isUserTypingIn(field); // fetching the Latin name takes time
    fetchLatinNameForDocument(document, [=](const ScannedGuest &document) {
        assign(document);
        // setText() resets isModified(). If the field was destroyed, its text is gone, too.
        const bool isTextReplaced = !field || (!field->isModified() && field->text() != textBefore);
        if (wasUserTyping && isTextReplaced)
            TypeAhead::discardQueuedInput(field); // the rest of the replaced text
    });
}

void RoomGuests::fetchLatinNameForDocument(const ScannedGuest &document,
                                           const std::function<void(const ScannedGuest &)> &then)
{
    options.writeInputToGuestsCallback();
    // If there are other rooms, the Latin name is always fetched, because the names of their guests aren't known
    // here.
    bool needsLatinName = bool(options.createSwitchToRoomOfScannedGuest);
    for (int i = 0; i < count(); ++i) {
        const auto &person = at(i).masterGuest;
        needsLatinName |= person.idNo.isEmpty() && GuestMatching::hasLatinLetters(person.name);
    }
    const bool hasLatinName = GuestMatching::hasLatinLetters(document.name + document.name2);
    if (!needsLatinName || hasLatinName)
        return then(document);
    const auto addLatinName = [=](const QString &latinName) {
        auto documentWithLatinName = document;
        documentWithLatinName.name2 = latinName;
        then(documentWithLatinName);
    };
    // Until the reply, the input is paused and a save is delayed.
    const auto resumeInputAndAddName = releaseAfter(TypeAhead::pauseInput(form()), addLatinName);
    const auto handleReply = releaseAfter(identityCheck->createSaveDelayToken(), resumeInputAndAddName);
    NameSplitUtil::fetchLatinName(document.name, {this, handleReply});
}

void RoomGuests::connectScannerDevice(QObject *owner)
{
    scanRequests.clear();
    // If the user goes on to another step, `owner` is destroyed. The scanner then stays connected until the requested
    // document has arrived.
    auto *scannerOwner = new QObject(this);
    connect(owner, &QObject::destroyed, scannerOwner, [this, scannerOwner] { deleteWhenScansDone(scannerOwner); });
    scanner->connectScanner(scannerOwner);
    connect(owner, &QObject::destroyed, this, &RoomGuests::handleFormLeft);
}

void RoomGuests::deleteWhenScansDone(QObject *scannerOwner)
{
    const auto deleteIfDone = [this, scannerOwner] {
        if (scanRequests.isEmpty())
            scannerOwner->deleteLater();
    };
    deleteIfDone();
    connect(scanner, &DocumentScanner::documentScanned, scannerOwner, deleteIfDone);
    QTimer::singleShot(DocumentScanner::maxReplyWait, scannerOwner, &QObject::deleteLater);
}

void RoomGuests::handleFormLeft()
{
    removeGuestReplacementQuestion();
    if (leavesFormAfterSave())
        QTimer::singleShot(0, this, &RoomGuests::askAboutUndecidedDocument); // after the form is closed
}

void RoomGuests::assignDocument(const ScannedGuest &document, const std::shared_ptr<ScanRequest> &scan,
                                ScanSituation situation)
{
    options.writeInputToGuestsCallback();
    const auto switchToGuestsRoom = createSwitchToRoomOfScannedGuest(document); // null if it is already shown
    if (switchToGuestsRoom)
        return switchToGuestsRoom();
    const auto row = GuestMatching::scannedGuestToRow(document);
    const auto [action, guestIndex] = findDocumentOwner(row, situation, scan);
    const bool isRequestingGuestGone = guestIndex < 0; // the guest for whom the user has started the scan
    if (isRequestingGuestGone || StayFieldLocks(*stay).areAllFieldsLocked)
        return;
    const auto reportScannedGuest = [this, scan, idNo = document.idNo] {
        const bool isUserStillWaiting = scan && scan->guest && scan->userAction.isLatest();
        const bool isAwaited = options.addsGuestPerScan || isUserStillWaiting;
        const int guestIndex = indexOfIdNo(idNo);
        if (guestIndex >= 0 && isAwaited)
            Q_EMIT requestedDocumentAssigned(guestIndex);
    };
    const bool isScanRequested = scan || options.addsGuestPerScan; // guests place their documents without a click
    if (action == DocumentOwner::AssignToGuest) {
        replaceGuest(guestIndex, row);
        reportScannedGuest();
    } else if (action == DocumentOwner::AddGuest && options.addsGuestPerScan) {
        addScannedSharer(row);
        reportScannedGuest();
    } else if (!isScanRequested) { // the user may be typing
        showNoticeAboutDocumentHolder(at(guestIndex), document);
    } else { // a dialog, because a save would leave out the scanned person otherwise
        openReplaceOrAddDialog(guestIndex, document, action, reportScannedGuest);
    }
}

void RoomGuests::openReplaceOrAddDialog(int guestIndex, const ScannedGuest &document, DocumentOwner::Action proposal,
                                        const std::function<void()> &reportScannedGuest)
{
    static constexpr auto replaceButton = TheAlert::YES, addSharerButton = TheAlert::NO;
    const auto handleAnswer = [=, this, snapshot = at(guestIndex)](TheAlert::Button pressed) {
        const auto row = GuestMatching::scannedGuestToRow(document);
        forgetPendingDocument(document.idNo); // even if the scanner has reported the document twice
        if (pressed == replaceButton)
            replaceGuestByDocumentHolder(snapshot, row);
        else if (pressed == addSharerButton)
            addScannedSharer(row);
        reportScannedGuest();
    };
    removeGuestReplacementQuestion();
    const auto &person = at(guestIndex).masterGuest;
    TheAlert::ask(Language::text("document_in_place", document.name, nameForQuestion(person, document.name)),
                  replaceButton | addSharerButton | TheAlert::CANCEL, {this, handleAnswer},
                  {.defaultButtonFlag = canDocumentBelongToGuest(person, proposal) ? replaceButton : addSharerButton,
                   .noLabel = Language::text("add_one_house")});
}

void RoomGuests::replaceGuestByDocumentHolder(const FMasterDto &snapshot, const QVariantMap &documentRow)
{
    const int guestIndex = indexOf(snapshot);
    if (guestIndex >= 0)
        replaceGuest(guestIndex, documentRow);
}

bool RoomGuests::addScannedSharer(const QVariantMap &documentRow)
{
    const auto idNo = documentRow["idNo"].toString();
    if (indexOfIdNo(idNo) < 0) {
        // If the user has entered the person's name meanwhile, the document belongs to this guest. Otherwise, the
        // person takes the place of a guest without a name, or is added as a new guest.
        const auto owner = findDocumentOwner(documentRow, ReplacementConfirmationRequired);
        const int guestIndex =
            owner.action == DocumentOwner::AssignToGuest ? owner.guestIndex : indexOfFirstUnnamedGuest();
        const bool isNewGuest = guestIndex == count(); // all guests have names
        if (isNewGuest) {
            handleNameEdited(options.getEditedGuestIndex()); // processes the name that the user is typing
            if (!appendSharer())
                return false;
            Q_EMIT countChanged(guestIndex);
        }
        replaceGuest(guestIndex, documentRow);
    }
    forgetPendingDocument(idNo);
    return true;
}

int RoomGuests::indexOfFirstUnnamedGuest()
{
    int guestIndex = 0;
    while (guestIndex < count() && !hasNeitherNameNorIdNo(at(guestIndex).masterGuest))
        ++guestIndex;
    return guestIndex;
}

bool RoomGuests::addGuest()
{
    // If notices ask whether to add scanned persons, adds the person of the latest one instead of an unknown guest.
    const auto last = std::find_if(pendingDocuments.crbegin(), pendingDocuments.crend(),
                                   [this](const auto &pending) { return isHolderMissingInShownStay(pending); });
    if (last == pendingDocuments.crend())
        return appendSharer();
    const auto &pending = *last;
    return addScannedSharer(GuestMatching::scannedGuestToRow(pending->document));
}

bool RoomGuests::isHolderMissingInShownStay(const std::shared_ptr<PendingDocument> &pending)
{
    return pending->stayKey == shownStayKey() && !pending->isForNextRoom && indexOfIdNo(pending->document.idNo) < 0;
}

std::shared_ptr<RoomGuests::PendingDocument> RoomGuests::firstUndecidedDocument()
{
    const auto first = std::ranges::find_if(
        pendingDocuments, [this](const auto &pending) { return isHolderMissingInShownStay(pending); });
    return first == pendingDocuments.end() ? nullptr : *first;
}

void RoomGuests::keepDocumentUntilUserDecides(const ScannedGuest &sharer)
{
    forgetPendingDocument(sharer.idNo);
    pendingDocuments << std::make_shared<PendingDocument>(
        PendingDocument{.document = sharer,
                        .stayKey = shownStayKey(),
                        .isAwaitingUserAnswer = true,
                        .needsReplacementConfirmation = true,
                        .areGuestsInHouse = !stay->isNew() && stay->masterBase.sta == StaySta::IN_HOUSE});
}

void RoomGuests::forgetPendingDocument(const QString &idNo)
{
    pendingDocuments.removeIf(
        [&](const std::shared_ptr<PendingDocument> &pending) { return pending->document.idNo == idNo; });
    UnregisteredGuests::removeNoticeOfGuestWithoutStay(idNo);
}

// If the document belongs to this guest, doesn't offer to add its holder as a co-guest.
void RoomGuests::showNoticeAboutDocumentHolder(const FMasterDto &snapshot, const ScannedGuest &document)
{
    const auto replace = [this, row = GuestMatching::scannedGuestToRow(document)](const FMasterDto &snapshot) {
        replaceGuestByDocumentHolder(snapshot, row);
    };
    const int guestIndex = indexOf(snapshot);
    if (guestIndex < 0)
        return;
    std::optional<ScannedGuest> possibleSharer;
    if (!GuestMatching::isSameGuest(at(guestIndex).masterGuest, document))
        possibleSharer = document;
    showReplaceOrAddNotice(guestIndex, document.name, document.idNo, "document_in_place", replace, possibleSharer);
}

void RoomGuests::showReplaceOrAddNotice(int guestIndex, const QString &name, const QString &idNo, const char *question,
                                        const std::function<void(const FMasterDto &)> &replacePerson,
                                        const std::optional<ScannedGuest> &sharer)
{
    isGuestReplacementQuestionValid = [=, this, snapshot = at(guestIndex)] {
        const int guestIndex = indexOf(snapshot);
        return guestIndex >= 0 && at(guestIndex).masterGuest.name == snapshot.masterGuest.name && indexOfIdNo(idNo) < 0;
    };
    // Each answer settles the question, so the next save doesn't ask again.
    const auto makeAnswerHandler = [=, this](const std::function<void()> &then) {
        const auto handleAnswer = [=, this] {
            forgetPendingDocument(idNo);
            then();
        };
        return Callback<>{this, handleAnswer};
    };
    const auto replace = [=, this, snapshot = at(guestIndex)] {
        if (isGuestReplacementQuestionValid())
            replacePerson(snapshot);
    };
    Callback<> addAsSharer;
    if (sharer) {
        keepDocumentUntilUserDecides(*sharer);
        addAsSharer = makeAnswerHandler([=, this] { addScannedSharer(GuestMatching::scannedGuestToRow(*sharer)); });
    }
    const auto keepGuest = [] {};
    askToReplaceGuest(
        name, nameForQuestion(at(guestIndex).masterGuest, name),
        {.yes = makeAnswerHandler(replace), .addAsSharer = addAsSharer, .no = makeAnswerHandler(keepGuest)}, question);
}

// Removes the notice when the guest to be replaced is gone, or the other person is already here.
void RoomGuests::removeStaleGuestReplacementQuestion()
{
    const bool isQuestionStale = isGuestReplacementQuestionValid && !isGuestReplacementQuestionValid();
    if (isQuestionStale) {
        isGuestReplacementQuestionValid = {};
        removeGuestReplacementQuestion();
    }
}

DocumentOwnerCandidate RoomGuests::collectDataForDocumentMatch(int guestIndex)
{
    const auto &person = at(guestIndex).masterGuest;
    const auto knownIdentity = stateOf(at(guestIndex)).factLog.currentIdentity();
    const auto loadedGuest = guestAsLoaded(guestIndex);
    const bool isRenamed = knownIdentity.value("name") != person.name;
    const bool isAlreadyInHouse =
        loadedGuest.masterBase.sta == StaySta::IN_HOUSE && !hasNeitherNameNorIdNo(loadedGuest.masterGuest);
    const bool isIdNoEdited = knownIdentity.value("idNo") != person.idNo;
    const bool isMobileTyped =
        knownIdentity.sourceOf("mobile") == FactSource::UserInput || knownIdentity.value("mobile") != person.mobile;
    const auto idNoIfRequired = options.requiredFields & MasterUtil::RequiredGuestField::IdNo;
    DocumentOwnerCandidate result{
        .dataInForm = person,
        .savedData = loadedGuest.masterGuest,
        .nameSource = isRenamed ? FactSource::UserInput : knownIdentity.sourceOf("name"),
        .idNoSource = isIdNoEdited ? FactSource::UserInput : knownIdentity.sourceOf("idNo"),
        .isDocumentScanned = scannedIdNos.contains(person.idNo),
        .requiresIdNoForCheckIn =
            !isAlreadyInHouse && options.requiredFields.testFlag(MasterUtil::RequiredGuestField::IdNo),
        .isRequiredIdNoMissing = MasterUtil::validateGuest(at(guestIndex), idNoIfRequired).field != nullptr,
        .hasTypedMobile = isMobileTyped && !person.mobile.isEmpty(),
        .hasOtherRooms = isBookerOfSeveralRooms(person.name),
        // A guest in the house isn't replaced, because the other guest's number may be the wrong one.
        .isIdNoUsedInOtherRoom = !isAlreadyInHouse && identityCheck->isIdNoInOtherRoom(at(guestIndex))};
    if (isRenamed || knownIdentity.needsUserDecision())
        result.dataInForm.birth = {}; // the previous guest's birth date
    return result;
}

bool RoomGuests::canReplaceWithoutAsking(int guestIndex)
{
    return ::isGuestReplaceableWithoutAsking(collectDataForDocumentMatch(guestIndex));
}

void RoomGuests::requireConfirmationToReplaceGuests()
{
    for (const auto &pending : std::as_const(pendingDocuments))
        pending->needsReplacementConfirmation = true;
}

DocumentOwner RoomGuests::findDocumentOwner(const QVariantMap &documentRow, ScanSituation situation,
                                            const std::shared_ptr<ScanRequest> &scan)
{
    const int shownIndex = scan && scan->guest ? indexOf(*scan->guest) : options.getEditedGuestIndex();
    if (shownIndex < 0)
        return {};
    options.writeInputToGuestsCallback();
    const auto scannedPerson = GuestMatching::guestFromSource(GuestDataSource::ScannedOrSelectedRow, documentRow);
    const bool isFormVisible = situation == FormVisible || situation == UserTyping;
    QList<DocumentOwnerCandidate> guests;
    for (int i = 0; i < count(); ++i) {
        guests << collectDataForDocumentMatch(i);
        // A guest who still needs an ID number is replaced without a question. But if the user doesn't see the form,
        // the document must not replace a guest whom they have entered.
        if (!isFormVisible)
            guests[i].requiresIdNoForCheckIn = false;
        guests[i].mustAskBeforeReplacement = situation == ReplacementConfirmationRequired;
        guests[i].isHolderWithSwappedIdNo = hasSwappedIdNo(i, scannedPerson.name, scannedPerson.idNo);
    }
    auto &guest = guests[shownIndex];
    guest.isScanTarget = scan && !options.addsGuestPerScan;
    guest.isNameBeingTyped = situation == UserTyping &&
                             stateOf(at(shownIndex)).factLog.currentIdentity().value("name") != guest.dataInForm.name;
    return DocumentOwner::find(scannedPerson, guests, shownIndex);
}

void RoomGuests::runSaveChecks(const Callback<> &allowed)
{
    // Looks for other stays with the same ID numbers. Doesn't do this if a check-in was already sent: the server may
    // have processed it, and would then find the stays of these guests themselves.
    if (!StayDesk::wasCheckInSent(*stay))
        for (int i = 0; i < count(); ++i)
            identityCheck->recheckDuplicateIdNo(at(i));
    identityCheck->runWhenChecked({this, [=, this] { askAboutNextDocumentBeforeSave(allowed); }});
}

void RoomGuests::askAboutNextDocumentBeforeSave(const Callback<> &allowed)
{
    const auto isForThisRoom = [this](const std::shared_ptr<PendingDocument> &pending) {
        return isHolderMissingInShownStay(pending) && !createSwitchToRoomOfScannedGuest(pending->document);
    };
    const auto first = std::ranges::find_if(pendingDocuments, isForThisRoom);
    if (first == pendingDocuments.end())
        return checkNamesAndCountries(mainGuestIndex, allowed);
    const auto pending = *first;
    fetchLatinNameForDocument(pending->document, [=, this](const ScannedGuest &document) {
        pending->document = document; // the Latin name may show that the person belongs to another room
        const bool isStillForThisRoom = pendingDocuments.contains(pending) && isForThisRoom(pending);
        if (!isStillForThisRoom)
            return runSaveChecks(allowed);
        // FormHidden, even if the form is visible: the document must not replace a guest whom the user has entered.
        const auto situation = pending->needsReplacementConfirmation ? ReplacementConfirmationRequired : FormHidden;
        askAboutDocumentBeforeSave(document, situation, allowed);
    });
}

void RoomGuests::askAboutDocumentBeforeSave(const ScannedGuest &document, ScanSituation situation,
                                            const Callback<> &allowed)
{
    const auto row = GuestMatching::scannedGuestToRow(document);
    const auto [action, guestIndex] = findDocumentOwner(row, situation);
    // Hides the notice that asks the same question. If the user cancels the save, the notice is shown again.
    const auto isNoticeStillValid = std::exchange(isGuestReplacementQuestionValid, {});
    const auto restoreNotice = hideGuestReplacementQuestion();
    // Four answers need all buttons, so they have other meanings than in openReplaceOrAddDialog().
    static constexpr auto replaceButton = TheAlert::OK, addSharerButton = TheAlert::YES,
                          ignoreDocumentButton = TheAlert::NO;
    const auto handleAnswer = [=, this, snapshot = at(guestIndex)](TheAlert::Button pressed) {
        bool isStillUndecided = pressed == TheAlert::CANCEL;
        if (pressed == addSharerButton)
            isStillUndecided = !addScannedSharer(row); // not possible if the room is full
        if (isStillUndecided) {
            const bool canRestoreNotice = restoreNotice && (!isNoticeStillValid || isNoticeStillValid());
            if (!canRestoreNotice)
                return showNoticeAboutDocumentHolder(snapshot, document);
            isGuestReplacementQuestionValid = isNoticeStillValid;
            return restoreNotice();
        }
        if (pressed == replaceButton)
            replaceGuestByDocumentHolder(snapshot, row);
        forgetPendingDocument(document.idNo);
        runSaveChecks(allowed);
    };
    if (action == DocumentOwner::AssignToGuest) // needs no question
        return handleAnswer(replaceButton);
    const auto &person = at(guestIndex).masterGuest;
    // Offers the same answers as the notice. The user has to decide, because different names may mean the same person:
    // Bill Gray may be GRAY WILLIAM.
    const bool offersReplacement = action == DocumentOwner::AskUserToReplaceOrAdd || person.idNo.isEmpty();
    auto answers = addSharerButton | ignoreDocumentButton | TheAlert::CANCEL;
    answers.setFlag(replaceButton, offersReplacement);
    TheAlert::ask(Language::text(offersReplacement ? "document_in_place" : "document_left", document.name,
                                 nameForQuestion(person, document.name)),
                  answers, {this, handleAnswer},
                  {.defaultButtonFlag = canDocumentBelongToGuest(person, action) ? replaceButton : addSharerButton,
                   .okLabel = Language::text("yesLabel"),
                   .yesLabel = Language::text("add_one_house")});
}

// Asks whether to add the holder of a document that was scanned during the save, because this person isn't part of the
// saved stay.
void RoomGuests::askAboutUndecidedDocument()
{
    const auto pending = firstUndecidedDocument();
    if (!pending || stay->isNew())
        return;
    if (leavesFormAfterSave()) {
        forgetPendingDocument(pending->document.idNo);
        UnregisteredGuests::showGuestWithoutStayNotice(pending->document);
        return askAboutUndecidedDocument();
    }
    fetchLatinNameForDocument(pending->document, [=, this](const ScannedGuest &document) {
        if (pending != firstUndecidedDocument()) // for example, the user has decided about it
            return askAboutUndecidedDocument();
        const auto addAndSave = [=, this] {
            const bool isAdded = addScannedSharer(GuestMatching::scannedGuestToRow(document));
            const Callback<> nothingElse;
            if (isAdded)
                stay.saveThenRun(nothingElse);
        };
        // If the document clearly belongs to a guest of this room, it is saved without a question. But the user's other
        // edits must not be saved without one.
        const auto owner =
            findDocumentOwner(GuestMatching::scannedGuestToRow(document), ReplacementConfirmationRequired);
        const bool belongsToGuest = owner.action == DocumentOwner::AssignToGuest;
        if (belongsToGuest && !stay.hasUnsavedEdits())
            return addAndSave();
        const auto isHolderStillMissing = [=, this] { return indexOfIdNo(document.idNo) < 0; };
        isGuestReplacementQuestionValid = isHolderStillMissing;
        const auto forgetDocument = [=, this] { forgetPendingDocument(document.idNo); };
        const QString noGuestToReplace;
        askToReplaceGuest(document.name, noGuestToReplace, {.yes = {this, addAndSave}, .no = {this, forgetDocument}},
                          "document_left");
    });
}
