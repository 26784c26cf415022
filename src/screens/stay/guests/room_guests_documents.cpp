#include "base/text/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/language_util.h"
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

// Assigns scanned documents to guests, and adds guests for them.

// Returns the guest's name for a question. If the document's holder has the same name, adds the guest's ID number.
static QString nameForQuestion(const MasterGuest &guest, const QString &holder)
{
    const bool isNamesake = guest.name.isEmpty() || MasterUtil::isSameName(guest.name, holder);
    return isNamesake ? (guest.name + u' ' + guest.idNo).trimmed() : guest.name;
}

// Whether the document may belong to this guest although the names differ. If the guest already has an ID number, the
// document belongs to another person.
static bool canBelongTo(const MasterGuest &guest, DocumentOwner::Action answer)
{
    return answer == DocumentOwner::AskUser && guest.idNo.isEmpty();
}

void RoomGuests::connectScanner()
{
    stay.isDocumentPending = [this] { return !lastScanHold.expired() || firstUnanswered(); };
    // The user has left the stay while questions about documents were open. They are asked again when the user
    // comes back.
    connect(&stay, &ShownStay::screenClosed, this, [this] {
        for (auto pending = pendingDocuments.crbegin(); pending != pendingDocuments.crend(); ++pending) {
            if ((*pending)->stayKey.isEmpty())
                (*pending)->stayKey = guestKey(at(0));
            if (isUnanswered(*pending)) {
                (*pending)->isOffered = true; // the notice asks the question instead
                UnregisteredGuests::showNotice((*pending)->document);
            }
        }
    });
    connect(scanner, &QPushButton::clicked, this, [this] {
        options.applyInput();
        scanRequests << std::make_shared<ScanRequest>(
            TypeAhead::isInputPaused() ? ScanRequest() : ScanRequest{at(options.currentGuest()), identity->holdSave()});
        lastScanHold = scanRequests.last()->saveHold;
        QTimer::singleShot(DocumentScanner::timeout, this, [weakScan = std::weak_ptr(scanRequests.last())] {
            if (const auto scan = weakScan.lock())
                scan->saveHold.reset();
        });
    });
    connect(scanner, &DocumentScanner::documentsFound, this, [this](const QList<ScannedGuest> &documents) {
        if (documents.isEmpty()) // the requests may never be answered
            scanRequests.clear();
    });
    connect(scanner, &DocumentScanner::documentScanned, this, [this](const ScannedGuest &document) {
        const auto scan = scanRequests.isEmpty() ? nullptr : scanRequests.takeFirst();
        if (!document.idNo.isEmpty()) {
            scannedIdNos << document.idNo;
            markAnswered(document.idNo); // removes an earlier scan of the same document
        }
        if (scan && scan->guest && !Popup::covers(form()))
            return fetchLatinName(document,
                                  [=, this](const ScannedGuest &document) { readDocument(document, scan, Visible); });
        pendingDocuments << std::make_shared<PendingDocument>(PendingDocument{document, scan});
        if (Popup::covers(form())) // belongs to the room that the dialog is about
            pendingDocuments.last()->stayKey = guestKey(at(0));
        queueDocument(pendingDocuments.last());
    });
    Popup::onPanelsChanged(this, [this] {
        for (const auto &pending : std::as_const(pendingDocuments))
            if (pending->stayKey.isEmpty() && Popup::covers(form())) {
                pending->stayKey = guestKey(at(0));
                pending->isForNextRoom = options.isSaving && options.isSaving();
            }
        QTimer::singleShot(0, this, &RoomGuests::processPendingDocuments); // after the dialog's answer was handled
    });
}

void RoomGuests::processPendingDocuments()
{
    for (const auto &pending : QList(pendingDocuments))
        if (!pending->isOffered)
            queueDocument(pending);
}

void RoomGuests::queueDocument(const std::shared_ptr<PendingDocument> &pending)
{
    if (Popup::covers(form()))
        return;
    TypeAhead::runAfterQueuedInput(
        [=, self = QPointer(this)] {
            if (self && self->pendingDocuments.contains(pending) && !pending->isOffered)
                self->processDocument(pending);
        },
        [=, self = QPointer(this)] {
            if (self)
                self->queueDocument(pending);
        });
}

void RoomGuests::processDocument(const std::shared_ptr<PendingDocument> &pending)
{
    const bool isStayShown = pending->stayKey.isEmpty() || pending->stayKey == guestKey(at(0));
    const bool belongsToShownRoom = isStayShown != pending->isForNextRoom;
    // The document waits until its stay is shown.
    if (!belongsToShownRoom && (isStayShown ? form()->isVisible() : !options.findRoomSwitch))
        return;
    const bool isSavedLater = at(0).isNew() || (StayDesk::isAwaitingCheckIn(at(0)) && !isFormLeftAfterSave());
    if (!form()->isVisible() && !isSavedLater) { // a guest who is added to the hidden form wouldn't be saved
        requireAnswer(pending->document);
        return offerUnansweredDocument();
    }
    pendingDocuments.removeOne(pending);
    const auto room = belongsToShownRoom ? guestKey(at(0)) : pending->stayKey;
    const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    const bool isTyped = TypeAhead::isTyping(field); // checked first, because fetching the Latin name takes time
    const auto formState = !form()->isVisible() ? Hidden : isTyped ? NameBeingTyped : Visible;
    fetchLatinName(pending->document, [=, this](const ScannedGuest &document) {
        const auto switchRoom =
            room == guestKey(at(0)) || !options.findRoomSwitch ? nullptr : options.findRoomSwitch(document, room);
        switchRoom ? switchRoom() : readDocument(document, pending->request, formState);
        // The document has replaced the name that the user was typing. Discards the rest of that name.
        if (isTyped && !(field && field->isModified()))
            TypeAhead::ignoreKeysUntilPause({}, TypeAhead::shortTypingPause);
    });
}

void RoomGuests::fetchLatinName(const ScannedGuest &document, const std::function<void(const ScannedGuest &)> &then)
{
    options.applyInput();
    // If there are other rooms, the Latin name is always fetched, because the names of their guests aren't known
    // here.
    bool needsLatinName = bool(options.findRoomSwitch);
    for (int i = 0; i < count(); ++i)
        needsLatinName |= at(i).masterGuest.idNo.isEmpty() && MasterUtil::hasLatinLetters(at(i).masterGuest.name);
    if (!needsLatinName || MasterUtil::hasLatinLetters(document.name + document.name2))
        return then(document);
    const auto handleLatinName = [=, keysWait = TypeAhead::pauseInput(form()),
                                  saveHold = identity->holdSave()](const QString &name2) {
        auto documentWithLatinName = document;
        documentWithLatinName.name2 = name2;
        then(documentWithLatinName);
    };
    NameSplitUtil::fetchLatinName(document.name, {this, handleLatinName});
}

void RoomGuests::openScanner(QObject *owner)
{
    scanRequests.clear();
    // If the user goes on to another step, `owner` is destroyed. The scanner then stays connected until the requested
    // document has arrived.
    auto *scannerOwner = new QObject(this);
    connect(owner, &QObject::destroyed, scannerOwner, [this, scannerOwner] {
        const auto disconnectIfIdle = [this, scannerOwner] {
            if (scanRequests.isEmpty())
                scannerOwner->deleteLater();
        };
        disconnectIfIdle();
        connect(scanner, &DocumentScanner::documentScanned, scannerOwner, disconnectIfIdle);
        QTimer::singleShot(DocumentScanner::timeout, scannerOwner, &QObject::deleteLater);
    });
    scanner->open(scannerOwner);
    connect(owner, &QObject::destroyed, this, [this] {
        removeScanNotice();
        if (isFormLeftAfterSave())
            QTimer::singleShot(0, this, &RoomGuests::offerUnansweredDocument);
    });
}

void RoomGuests::readDocument(const ScannedGuest &document, const std::shared_ptr<ScanRequest> &scan,
                              FormState formState)
{
    options.applyInput();
    if (const auto switchRoom = options.findRoomSwitch ? options.findRoomSwitch(document, {}) : nullptr)
        return switchRoom();
    const auto row = MasterUtil::documentToRow(document);
    const auto [answer, guest] = findOwner(row, formState, scan);
    if (guest < 0 || StayFieldLocks(*stay).all)
        return;
    const auto reportScannedGuest = [this, scan, idNo = document.idNo] {
        const bool isAwaited = options.isSequentialScan || (scan && scan->guest && scan->userAction.isLast());
        if (const int guest = indexOfIdNo(idNo); guest >= 0 && isAwaited)
            Q_EMIT guestScanned(guest);
    };
    const auto &person = at(guest).masterGuest;
    if (answer == DocumentOwner::AssignToGuest) {
        setIdentity(guest, row);
        reportScannedGuest();
    } else if (answer == DocumentOwner::AddGuest && options.isSequentialScan) {
        addSharer(row);
        reportScannedGuest();
    } else if (!scan && !options.isSequentialScan) {
        offerScannedGuest(at(guest), document);
    } else { // a dialog, because a save would leave out the scanned person otherwise
        const auto handleAnswer = [=, this, snapshot = at(guest)](TheAlert::Button pressed) {
            markAnswered(document.idNo); // even if the scanner has reported the document twice
            if (pressed == TheAlert::YES)
                replaceGuest(snapshot, row);
            else if (pressed == TheAlert::NO)
                addSharer(row);
            reportScannedGuest();
        };
        removeScanNotice();
        TheAlert::show(LanguageUtil::getMessage(Language::text("document_in_place"), document.name,
                                                nameForQuestion(person, document.name)),
                       Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
                       {this, handleAnswer},
                       {.defaultButtonFlag = canBelongTo(person, answer) ? TheAlert::YES : TheAlert::NO,
                        .noLabel = Language::text("add_one_house")});
    }
}

void RoomGuests::replaceGuest(const FMasterDto &snapshot, const QVariantMap &document)
{
    if (const int guest = indexOf(snapshot); guest >= 0)
        setIdentity(guest, document);
}

bool RoomGuests::addSharer(const QVariantMap &document)
{
    const auto idNo = document["idNo"].toString();
    if (indexOfIdNo(idNo) < 0) {
        // The user may have entered the person's name meanwhile. Otherwise, the document is used for a guest
        // without a name.
        auto [answer, guest] = findOwner(document, Confirming);
        if (answer != DocumentOwner::AssignToGuest)
            for (guest = 0; guest < count() && !isUnnamed(at(guest).masterGuest);)
                ++guest;
        if (guest == count()) {
            handleNameEdited(options.currentGuest()); // processes the name that the user is typing
            if (!appendSharer())
                return false;
            Q_EMIT countChanged(guest);
        }
        setIdentity(guest, document);
    }
    markAnswered(idNo);
    return true;
}

bool RoomGuests::add()
{
    // Adds the person that the latest notice is about.
    const auto last = std::find_if(pendingDocuments.crbegin(), pendingDocuments.crend(),
                                   [this](const auto &pending) { return isUnanswered(pending); });
    return last == pendingDocuments.crend() ? appendSharer() : addSharer(MasterUtil::documentToRow((*last)->document));
}

bool RoomGuests::isUnanswered(const std::shared_ptr<PendingDocument> &pending)
{
    return pending->stayKey == guestKey(at(0)) && !pending->isForNextRoom && indexOfIdNo(pending->document.idNo) < 0;
}

std::shared_ptr<RoomGuests::PendingDocument> RoomGuests::firstUnanswered()
{
    const auto first =
        std::ranges::find_if(pendingDocuments, [this](const auto &pending) { return isUnanswered(pending); });
    return first == pendingDocuments.end() ? nullptr : *first;
}

void RoomGuests::requireAnswer(const ScannedGuest &sharer)
{
    markAnswered(sharer.idNo);
    pendingDocuments << std::make_shared<PendingDocument>(
        PendingDocument{.document = sharer,
                        .stayKey = guestKey(at(0)),
                        .isOffered = true,
                        .needsConfirmation = true,
                        .isInHouse = !at(0).isNew() && at(0).masterBase.sta == StaySta::IN_HOUSE});
}

void RoomGuests::markAnswered(const QString &idNo)
{
    pendingDocuments.removeIf(
        [&](const std::shared_ptr<PendingDocument> &pending) { return pending->document.idNo == idNo; });
    UnregisteredGuests::removeNotice(idNo);
}

// If the document belongs to this guest, doesn't offer to add its holder as a co-guest.
void RoomGuests::offerScannedGuest(const FMasterDto &snapshot, const ScannedGuest &document)
{
    const auto replace = [this, row = MasterUtil::documentToRow(document)](const FMasterDto &snapshot) {
        replaceGuest(snapshot, row);
    };
    if (const int guest = indexOf(snapshot); guest >= 0)
        offerReplacement(guest, document.name, document.idNo, "document_in_place", replace,
                         MasterUtil::isSameGuest(at(guest).masterGuest, document) ? std::nullopt
                                                                                  : std::optional(document));
}

void RoomGuests::offerReplacement(int guest, const QString &name, const QString &idNo, const char *question,
                                  const std::function<void(const FMasterDto &)> &replacePerson,
                                  const std::optional<ScannedGuest> &sharer)
{
    isOfferValid = [=, this, snapshot = at(guest)] {
        const int guest = indexOf(snapshot);
        return guest >= 0 && at(guest).masterGuest.name == snapshot.masterGuest.name && indexOfIdNo(idNo) < 0;
    };
    const auto makeAnswerHandler = [=, this](const std::function<void()> &then) {
        return Callback<>{this, [=, this] {
                              markAnswered(idNo);
                              then();
                          }};
    };
    const auto replace = [=, this, snapshot = at(guest)] {
        if (isOfferValid())
            replacePerson(snapshot);
    };
    Callback<> addAsSharer;
    if (sharer) {
        requireAnswer(*sharer);
        addAsSharer = makeAnswerHandler([=, this] { addSharer(MasterUtil::documentToRow(*sharer)); });
    }
    showScanNotice(name, nameForQuestion(at(guest).masterGuest, name), makeAnswerHandler(replace), question,
                   addAsSharer, makeAnswerHandler([] {}));
}

// Removes the notice when the guest to be replaced is gone, or the other person is already here.
void RoomGuests::removeStaleOffer()
{
    if (isOfferValid && !isOfferValid()) {
        isOfferValid = {};
        removeScanNotice();
    }
}

PresentGuest RoomGuests::presentGuest(int guest)
{
    const auto &person = at(guest).masterGuest;
    const auto knownIdentity = stateOf(at(guest)).facts.currentIdentity();
    const auto loadedGuest = serverGuest(guest);
    const bool isRenamed = knownIdentity.value("name") != person.name;
    const bool isAlreadyInHouse =
        loadedGuest.masterBase.sta == StaySta::IN_HOUSE && !isUnnamed(loadedGuest.masterGuest);
    PresentGuest result{
        .person = person,
        .bookedGuest = loadedGuest.masterGuest,
        .nameSource = isRenamed ? FactSource::UserInput : knownIdentity.sourceOf("name"),
        .idNoSource =
            knownIdentity.value("idNo") == person.idNo ? knownIdentity.sourceOf("idNo") : FactSource::UserInput,
        .isDocumentScanned = scannedIdNos.contains(person.idNo),
        .requiresIdNo = !isAlreadyInHouse && options.requiredFields.testFlag(MasterUtil::RequiredGuestField::IdNo),
        .isIdNoMissing =
            MasterUtil::validateGuest(at(guest), options.requiredFields & MasterUtil::RequiredGuestField::IdNo).field !=
            nullptr,
        .hasMobile = !person.mobile.isEmpty() && (knownIdentity.sourceOf("mobile") == FactSource::UserInput ||
                                                  knownIdentity.value("mobile") != person.mobile),
        .hasOtherRooms = options.isMultiRoomBooker && options.isMultiRoomBooker(person.name),
        .isInOtherRoom = identity->isInOtherRoom(at(guest))};
    if (isRenamed || knownIdentity.needsUserDecision())
        result.person.birth = {}; // the previous guest's birth date
    return result;
}

bool RoomGuests::isReplaceable(int guest) { return ::isReplaceable(presentGuest(guest)); }

void RoomGuests::keepNamedGuests()
{
    for (const auto &pending : std::as_const(pendingDocuments))
        pending->needsConfirmation = true;
}

DocumentOwner RoomGuests::findOwner(const QVariantMap &document, FormState formState,
                                    const std::shared_ptr<ScanRequest> &scan)
{
    const int shownIndex = scan && scan->guest ? indexOf(*scan->guest) : options.currentGuest();
    if (shownIndex < 0)
        return {};
    options.applyInput();
    const auto scannedPerson = MasterUtil::guestFromSource(GuestSource::SelectedRow, document);
    QList<PresentGuest> guests;
    for (int i = 0; i < count(); ++i) {
        guests << presentGuest(i);
        // A guest whom the user has entered is only replaced if the form is visible.
        guests[i].requiresIdNo &= formState == Visible || formState == NameBeingTyped;
        guests[i].isReplacementRefused = formState == Confirming;
        guests[i].hasSwappedIdNo = hasSwappedIdNo(i, scannedPerson.name, scannedPerson.idNo);
    }
    auto &guest = guests[shownIndex];
    guest.isScanTarget = scan && !options.isSequentialScan;
    guest.isNameBeingTyped = formState == NameBeingTyped &&
                             stateOf(at(shownIndex)).facts.currentIdentity().value("name") != guest.person.name;
    return DocumentOwner::find(scannedPerson, guests, shownIndex);
}

void RoomGuests::confirm(const Callback<> &allowed)
{
    const auto askUser = [=, this](const ScannedGuest &document, FormState formState) {
        const auto row = MasterUtil::documentToRow(document);
        const auto [answer, guest] = findOwner(row, formState);
        const auto handleAnswer = [=, this, snapshot = at(guest), isStillValid = std::exchange(isOfferValid, {}),
                                   restoreNotice = suspendScanNotice()](TheAlert::Button pressed) {
            if (pressed == TheAlert::CANCEL || (pressed == TheAlert::YES && !addSharer(row))) {
                if (!restoreNotice || (isStillValid && !isStillValid()))
                    return offerScannedGuest(snapshot, document);
                isOfferValid = isStillValid;
                return restoreNotice();
            }
            if (pressed == TheAlert::OK)
                replaceGuest(snapshot, row);
            markAnswered(document.idNo);
            confirm(allowed);
        };
        if (answer == DocumentOwner::AssignToGuest)
            return handleAnswer(TheAlert::OK);
        const auto &person = at(guest).masterGuest;
        // Offers the same answers as the notice. The user has to decide, because different names may mean the same
        // person: Bill Gray may be GRAY WILLIAM.
        const bool offersReplacement = answer == DocumentOwner::AskUser || person.idNo.isEmpty();
        auto answers = TheAlert::YES | TheAlert::NO | TheAlert::CANCEL;
        TheAlert::show(
            LanguageUtil::getMessage(Language::text(offersReplacement ? "document_in_place" : "document_left"),
                                     document.name, nameForQuestion(person, document.name)),
            Language::infoAlert(), answers.setFlag(TheAlert::OK, offersReplacement), nullptr, {this, handleAnswer},
            {.defaultButtonFlag = canBelongTo(person, answer) ? TheAlert::OK : TheAlert::YES,
             .okLabel = Language::text("yesLabel"),
             .yesLabel = Language::text("add_one_house")});
    };
    // Excludes documents for other rooms.
    const auto isForThisRoom = [this](const std::shared_ptr<PendingDocument> &pending) {
        return isUnanswered(pending) && !(options.findRoomSwitch && options.findRoomSwitch(pending->document, {}));
    };
    const auto processNext = [=, this] {
        const auto first = std::ranges::find_if(pendingDocuments, isForThisRoom);
        if (first == pendingDocuments.end())
            return confirmIdentities(0, allowed);
        fetchLatinName((*first)->document, [=, this, pending = *first](const ScannedGuest &document) {
            pending->document = document; // the Latin name may show that the person belongs to another room
            const bool isStillForThisRoom = pendingDocuments.contains(pending) && isForThisRoom(pending);
            isStillForThisRoom ? askUser(document, pending->needsConfirmation ? Confirming : Hidden) : confirm(allowed);
        });
    };
    // Otherwise, the lookup might find the stays of these guests themselves.
    if (!StayDesk::mayBeCheckedInAlready(*stay))
        for (int i = 0; i < count(); ++i)
            identity->recheckOtherStays(at(i));
    identity->runWhenChecked({this, processNext});
}

// A document may have been scanned during the save. Its holder isn't part of the saved stay, so asks whether to add
// this person.
void RoomGuests::offerUnansweredDocument()
{
    const auto pending = firstUnanswered();
    if (!pending || at(0).isNew())
        return;
    if (isFormLeftAfterSave()) {
        markAnswered(pending->document.idNo);
        UnregisteredGuests::showNotice(pending->document);
        return offerUnansweredDocument();
    }
    fetchLatinName(pending->document, [=, this](const ScannedGuest &document) {
        if (pending != firstUnanswered())
            return offerUnansweredDocument();
        const auto addAndSave = [=, this] {
            if (addSharer(MasterUtil::documentToRow(document)))
                stay.runWhenSaved({});
        };
        // If the document clearly belongs to a guest of this room, it is saved without a question. But the
        // user's other edits must not be saved without one.
        if (findOwner(MasterUtil::documentToRow(document), Confirming).action == DocumentOwner::AssignToGuest &&
            !stay.isChanged())
            return addAndSave();
        isOfferValid = [=, this] { return indexOfIdNo(document.idNo) < 0; };
        showScanNotice(document.name, {}, {this, addAndSave}, "document_left", {},
                       {this, [=, this] { markAnswered(document.idNo); }});
    });
}
