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

// Whose the documents are that are read, and who comes in with them.

// Only the number tells a namesake from the document's holder.
static QString called(const MasterGuest &guest, const QString &holder)
{
    const bool isNamesake = guest.name.isEmpty() || MasterUtil::isSameName(guest.name, holder);
    return isNamesake ? (guest.name + u' ' + guest.idNo).trimmed() : guest.name;
}

// Under another name; who has a number has a document, too.
static bool mayBelongTo(const MasterGuest &guest, DocumentOwner::Action answer)
{
    return answer == DocumentOwner::AskUser && guest.idNo.isEmpty();
}

void RoomGuests::connectScanner()
{
    stay.isDocumentPending = [this] { return !lastScanHold.expired() || firstUnanswered(); };
    // Who comes back to the stay is asked all the same.
    connect(&stay, &ShownStay::screenClosed, this, [this] {
        for (auto each = pendingDocuments.crbegin(); each != pendingDocuments.crend(); ++each) {
            if ((*each)->stayKey.isEmpty())
                (*each)->stayKey = guestKey(at(0));
            if (isUnanswered(*each)) {
                (*each)->isOffered = true; // the notice takes its turn
                UnregisteredGuests::showNotice((*each)->document);
            }
        }
    });
    connect(scanner, &QPushButton::clicked, this, [this] {
        options.applyInput();
        scanRequests << std::make_shared<ScanRequest>(
            TypeAhead::isPaused() ? ScanRequest() : ScanRequest{at(options.currentGuest()), identity->holdSave()});
        lastScanHold = scanRequests.last()->saveHold;
        QTimer::singleShot(DocumentScanner::timeout, this, [late = std::weak_ptr(scanRequests.last())] {
            if (const auto scan = late.lock())
                scan->saveHold.reset();
        });
    });
    connect(scanner, &DocumentScanner::documentsFound, this, [this](const QList<ScannedGuest> &documents) {
        if (documents.isEmpty()) // none of those that were asked for may come
            scanRequests.clear();
    });
    connect(scanner, &DocumentScanner::documentScanned, this, [this](const ScannedGuest &document) {
        const auto scan = scanRequests.isEmpty() ? nullptr : scanRequests.takeFirst();
        if (!document.idNo.isEmpty()) {
            scannedIdNos << document.idNo;
            markAnswered(document.idNo); // the earlier one
        }
        if (scan && scan->guest && !Popup::covers(form()))
            return fetchLatinName(document,
                                  [=, this](const ScannedGuest &document) { readDocument(document, scan, Visible); });
        pendingDocuments << std::make_shared<PendingDocument>(PendingDocument{document, scan});
        if (Popup::covers(form())) // for the room that the question is about
            pendingDocuments.last()->stayKey = guestKey(at(0));
        queueDocument(pendingDocuments.last());
    });
    Popup::onPanelsChanged(this, [this] {
        for (const auto &each : std::as_const(pendingDocuments))
            if (each->stayKey.isEmpty() && Popup::covers(form())) {
                each->stayKey = guestKey(at(0));
                each->isForNextRoom = options.isSaving && options.isSaving();
            }
        QTimer::singleShot(0, this, &RoomGuests::processPendingDocuments); // after the answer
    });
}

void RoomGuests::processPendingDocuments()
{
    for (const auto &each : QList(pendingDocuments))
        if (!each->isOffered)
            queueDocument(each);
}

void RoomGuests::queueDocument(const std::shared_ptr<PendingDocument> &each)
{
    if (Popup::covers(form()))
        return;
    TypeAhead::runInOrder(
        [=, self = QPointer(this)] {
            if (self && self->pendingDocuments.contains(each) && !each->isOffered)
                self->processDocument(each);
        },
        [=, self = QPointer(this)] {
            if (self)
                self->queueDocument(each);
        });
}

void RoomGuests::processDocument(const std::shared_ptr<PendingDocument> &each)
{
    const bool isHere = each->stayKey.isEmpty() || each->stayKey == guestKey(at(0));
    const bool isInRoom = isHere != each->isForNextRoom;
    // It waits until the other stay is shown.
    if (!isInRoom && (isHere ? form()->isVisible() : !options.findRoomSwitch))
        return;
    const bool isSavedLater = at(0).isNew() || (StayDesk::isAwaitingCheckIn(at(0)) && !isFormLeftAfterSave());
    if (!form()->isVisible() && !isSavedLater) { // what is added there is in no book
        requireAnswer(each->document);
        return offerUnansweredDocument();
    }
    pendingDocuments.removeOne(each);
    const auto room = isInRoom ? guestKey(at(0)) : each->stayKey;
    const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    const bool isTyped = TypeAhead::isTyping(field); // not any more once the name is spelled
    const auto sight = !form()->isVisible() ? Hidden : isTyped ? NameBeingTyped : Visible;
    fetchLatinName(each->document, [=, this](const ScannedGuest &document) {
        const auto turn =
            room == guestKey(at(0)) || !options.findRoomSwitch ? nullptr : options.findRoomSwitch(document, room);
        turn ? turn() : readDocument(document, each->request, sight);
        // The rest of a name that was replaced is nobody's.
        if (isTyped && !(field && field->isModified()))
            TypeAhead::rejectTyping({}, TypeAhead::shortTypingPause);
    });
}

void RoomGuests::fetchLatinName(const ScannedGuest &document, const std::function<void(const ScannedGuest &)> &then)
{
    options.applyInput();
    bool isAsked = bool(options.findRoomSwitch); // who is expected in the other rooms isn't known here
    for (int i = 0; i < count(); ++i)
        isAsked |= at(i).masterGuest.idNo.isEmpty() && MasterUtil::isLatin(at(i).masterGuest.name);
    if (!isAsked || MasterUtil::isLatin(document.name + document.name2))
        return then(document);
    const auto take = [=, keysWait = TypeAhead::pause(form()), open = identity->holdSave()](const QString &name2) {
        auto spelled = document;
        spelled.name2 = name2;
        then(spelled);
    };
    NameSplitUtil::fetchLatinName(document.name, {this, take});
}

void RoomGuests::openScanner(QObject *owner)
{
    scanRequests.clear();
    // Whoever waits for a document gets it, too, when the user has gone on to another step.
    auto *reading = new QObject(this);
    connect(owner, &QObject::destroyed, reading, [this, reading] {
        const auto end = [this, reading] {
            if (scanRequests.isEmpty())
                reading->deleteLater();
        };
        end();
        connect(scanner, &DocumentScanner::documentScanned, reading, end);
        QTimer::singleShot(DocumentScanner::timeout, reading, &QObject::deleteLater);
    });
    scanner->open(reading);
    connect(owner, &QObject::destroyed, this, [this] {
        removeScanNotice();
        if (isFormLeftAfterSave())
            QTimer::singleShot(0, this, &RoomGuests::offerUnansweredDocument);
    });
}

void RoomGuests::readDocument(const ScannedGuest &document, const std::shared_ptr<ScanRequest> &scan, FormState sight)
{
    options.applyInput();
    if (const auto turn = options.findRoomSwitch ? options.findRoomSwitch(document, {}) : nullptr)
        return turn();
    const auto row = MasterUtil::documentToRow(document);
    const auto [answer, guest] = findOwner(row, sight, scan);
    if (guest < 0 || StayFieldLocks(*stay).all)
        return;
    const auto show = [this, scan, idNo = document.idNo] {
        const bool isAwaited = options.isSequentialScan || (scan && scan->guest && scan->userAction.isLast());
        if (const int guest = indexOfIdNo(idNo); guest >= 0 && isAwaited)
            Q_EMIT guestScanned(guest);
    };
    const auto &person = at(guest).masterGuest;
    if (answer == DocumentOwner::AssignToGuest) {
        setIdentity(guest, row);
        show();
    } else if (answer == DocumentOwner::AddGuest && options.isSequentialScan) {
        addSharer(row);
        show();
    } else if (!scan && !options.isSequentialScan) {
        offerScannedGuest(at(guest), document);
    } else { // the user waits for an answer, too: a save would leave out whoever has come
        const auto answered = [=, this, asked = at(guest)](TheAlert::Button pressed) {
            markAnswered(document.idNo); // also where the scanner has told of it twice
            if (pressed == TheAlert::YES)
                replaceGuest(asked, row);
            else if (pressed == TheAlert::NO)
                addSharer(row);
            show();
        };
        removeScanNotice();
        TheAlert::show(
            LanguageUtil::getMessage(Language::text("document_in_place"), document.name, called(person, document.name)),
            Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr, {this, answered},
            {.defaultButtonFlag = mayBelongTo(person, answer) ? TheAlert::YES : TheAlert::NO,
             .noLabel = Language::text("add_one_house")});
    }
}

void RoomGuests::replaceGuest(const FMasterDto &asked, const QVariantMap &document)
{
    if (const int guest = indexOf(asked); guest >= 0)
        setIdentity(guest, document);
}

bool RoomGuests::addSharer(const QVariantMap &document)
{
    const auto idNo = document["idNo"].toString();
    if (indexOfIdNo(idNo) < 0) {
        // They may have been named since, or have a place.
        auto [answer, guest] = findOwner(document, Confirming);
        if (answer != DocumentOwner::AssignToGuest)
            for (guest = 0; guest < count() && !isUnnamed(at(guest).masterGuest);)
                ++guest;
        if (guest == count()) {
            handleNameEdited(options.currentGuest()); // who is being typed stays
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
    // Whom the notice names, which is the last one.
    const auto last = std::find_if(pendingDocuments.crbegin(), pendingDocuments.crend(),
                                   [this](const auto &each) { return isUnanswered(each); });
    return last == pendingDocuments.crend() ? appendSharer() : addSharer(MasterUtil::documentToRow((*last)->document));
}

bool RoomGuests::isUnanswered(const std::shared_ptr<PendingDocument> &each)
{
    return each->stayKey == guestKey(at(0)) && !each->isForNextRoom && indexOfIdNo(each->document.idNo) < 0;
}

std::shared_ptr<RoomGuests::PendingDocument> RoomGuests::firstUnanswered()
{
    const auto first = std::ranges::find_if(pendingDocuments, [this](const auto &each) { return isUnanswered(each); });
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
        [&](const std::shared_ptr<PendingDocument> &each) { return each->document.idNo == idNo; });
    UnregisteredGuests::removeNotice(idNo);
}

// Nobody shares the room with themselves.
void RoomGuests::offerScannedGuest(const FMasterDto &asked, const ScannedGuest &document)
{
    const auto take = [this, row = MasterUtil::documentToRow(document)](const FMasterDto &asked) {
        replaceGuest(asked, row);
    };
    if (const int guest = indexOf(asked); guest >= 0)
        offerReplacement(guest, document.name, document.idNo, "document_in_place", take,
                         MasterUtil::isSameGuest(at(guest).masterGuest, document) ? std::nullopt
                                                                                  : std::optional(document));
}

void RoomGuests::offerReplacement(int guest, const QString &name, const QString &idNo, const char *question,
                                  const std::function<void(const FMasterDto &)> &take,
                                  const std::optional<ScannedGuest> &sharer)
{
    isOfferValid = [=, this, asked = at(guest)] {
        const int guest = indexOf(asked);
        return guest >= 0 && at(guest).masterGuest.name == asked.masterGuest.name && indexOfIdNo(idNo) < 0;
    };
    const auto answer = [=, this](const std::function<void()> &then) {
        return Callback<>{this, [=, this] {
                              markAnswered(idNo);
                              then();
                          }};
    };
    const auto replace = [=, this, asked = at(guest)] {
        if (isOfferValid())
            take(asked);
    };
    Callback<> isSharer;
    if (sharer) {
        requireAnswer(*sharer);
        isSharer = answer([=, this] { addSharer(MasterUtil::documentToRow(*sharer)); });
    }
    showScanNotice(name, called(at(guest).masterGuest, name), answer(replace), question, isSharer, answer([] {}));
}

// Who was to go has gone, or who was to come is here.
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
    const auto known = stateOf(at(guest)).facts.currentIdentity();
    const auto saved = serverGuest(guest);
    const bool isRenamed = known.value("name") != person.name;
    const bool livesHere = saved.masterBase.sta == StaySta::IN_HOUSE && !isUnnamed(saved.masterGuest);
    PresentGuest there{
        .person = person,
        .bookedGuest = saved.masterGuest,
        .nameSource = isRenamed ? FactSource::UserInput : known.sourceOf("name"),
        .idNoSource = known.value("idNo") == person.idNo ? known.sourceOf("idNo") : FactSource::UserInput,
        .isDocumentScanned = scannedIdNos.contains(person.idNo),
        .requiresIdNo = !livesHere && options.requiredFields.testFlag(MasterUtil::RequiredGuestField::IdNo),
        .isIdNoMissing =
            MasterUtil::validateGuest(at(guest), options.requiredFields & MasterUtil::RequiredGuestField::IdNo).field !=
            nullptr,
        .hasMobile = !person.mobile.isEmpty() &&
                     (known.sourceOf("mobile") == FactSource::UserInput || known.value("mobile") != person.mobile),
        .hasOtherRooms = options.isMultiRoomBooker && options.isMultiRoomBooker(person.name),
        .isInOtherRoom = identity->isInOtherRoom(at(guest))};
    if (isRenamed || known.needsUserDecision())
        there.person.birth = {}; // that of who was there before
    return there;
}

bool RoomGuests::isReplaceable(int guest) { return ::isReplaceable(presentGuest(guest)); }

void RoomGuests::keepNamedGuests()
{
    for (const auto &each : std::as_const(pendingDocuments))
        each->needsConfirmation = true;
}

DocumentOwner RoomGuests::findOwner(const QVariantMap &document, FormState sight,
                                    const std::shared_ptr<ScanRequest> &scan)
{
    const int shown = scan && scan->guest ? indexOf(*scan->guest) : options.currentGuest();
    if (shown < 0)
        return {};
    options.applyInput();
    const auto read = MasterUtil::guestFromSource(GuestSource::SelectedRow, document);
    QList<PresentGuest> guests;
    for (int i = 0; i < count(); ++i) {
        guests << presentGuest(i);
        guests[i].requiresIdNo &=
            sight == Visible || sight == NameBeingTyped; // who was typed makes way before the user's eyes only
        guests[i].isKeptByUser = sight == Confirming;
        guests[i].hasSwappedIdNo = hasSwappedIdNo(i, read.name, read.idNo);
    }
    auto &guest = guests[shown];
    guest.isDocumentRequested = scan && !options.isSequentialScan;
    guest.isNameBeingTyped =
        sight == NameBeingTyped && stateOf(at(shown)).facts.currentIdentity().value("name") != guest.person.name;
    return DocumentOwner::find(read, guests, shown);
}

void RoomGuests::confirm(const Callback<> &allowed)
{
    const auto ask = [=, this](const ScannedGuest &document, FormState sight) {
        const auto row = MasterUtil::documentToRow(document);
        const auto [answer, guest] = findOwner(row, sight);
        const auto answered = [=, this, asked = at(guest), offered = std::exchange(isOfferValid, {}),
                               bringBack = suspendScanNotice()](TheAlert::Button pressed) {
            if (pressed == TheAlert::CANCEL || (pressed == TheAlert::YES && !addSharer(row))) {
                if (!bringBack || (offered && !offered()))
                    return offerScannedGuest(asked, document);
                isOfferValid = offered;
                return bringBack();
            }
            if (pressed == TheAlert::OK)
                replaceGuest(asked, row);
            markAnswered(document.idNo);
            confirm(allowed);
        };
        if (answer == DocumentOwner::AssignToGuest)
            return answered(TheAlert::OK);
        const auto &person = at(guest).masterGuest;
        // The same as beside the form: Bill Gray has shown none yet, and may be GRAY WILLIAM.
        const bool isAsked = answer == DocumentOwner::AskUser || person.idNo.isEmpty();
        auto answers = TheAlert::YES | TheAlert::NO | TheAlert::CANCEL;
        TheAlert::show(LanguageUtil::getMessage(Language::text(isAsked ? "document_in_place" : "document_left"),
                                                document.name, called(person, document.name)),
                       Language::infoAlert(), answers.setFlag(TheAlert::OK, isAsked), nullptr, {this, answered},
                       {.defaultButtonFlag = mayBelongTo(person, answer) ? TheAlert::OK : TheAlert::YES,
                        .okLabel = Language::text("yesLabel"),
                        .yesLabel = Language::text("add_one_house")});
    };
    const auto isMeant = [this](const std::shared_ptr<PendingDocument> &each) { // and not for another room
        return isUnanswered(each) && !(options.findRoomSwitch && options.findRoomSwitch(each->document, {}));
    };
    const auto goOn = [=, this] {
        const auto first = std::ranges::find_if(pendingDocuments, isMeant);
        if (first == pendingDocuments.end())
            return confirmIdentities(0, allowed);
        fetchLatinName((*first)->document, [=, this, each = *first](const ScannedGuest &document) {
            each->document = document; // whose Latin name may tell the room
            const bool isStillMeant = pendingDocuments.contains(each) && isMeant(each);
            isStillMeant ? ask(document, each->needsConfirmation ? Confirming : Hidden) : confirm(allowed);
        });
    };
    if (!StayDesk::mayBeCheckedInAlready(*stay)) // else it may be themselves who are found
        for (int i = 0; i < count(); ++i)
            identity->recheckOtherStays(at(i));
    identity->runWhenChecked({this, goOn});
}

// Who was read during the save isn't in the books yet.
void RoomGuests::offerUnansweredDocument()
{
    const auto each = firstUnanswered();
    if (!each || at(0).isNew())
        return;
    if (isFormLeftAfterSave()) {
        markAnswered(each->document.idNo);
        UnregisteredGuests::showNotice(each->document);
        return offerUnansweredDocument();
    }
    fetchLatinName(each->document, [=, this](const ScannedGuest &document) {
        if (each != firstUnanswered())
            return offerUnansweredDocument();
        const auto take = [=, this] {
            if (addSharer(MasterUtil::documentToRow(document)))
                stay.runWhenSaved({});
        };
        // Nobody shares the room with themselves. What else was changed is saved when the user says so.
        if (findOwner(MasterUtil::documentToRow(document), Confirming).action == DocumentOwner::AssignToGuest &&
            !stay.isChanged())
            return take();
        isOfferValid = [=, this] { return indexOfIdNo(document.idNo) < 0; };
        showScanNotice(document.name, {}, {this, take}, "document_left", {},
                       {this, [=, this] { markAnswered(document.idNo); }});
    });
}
