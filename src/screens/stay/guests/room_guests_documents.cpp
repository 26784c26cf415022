#include "base/text/language.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "local/language_util.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "screens/stay/saving/unread_guests.h"
#include "ui/hands/typed_ahead.h"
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
static bool mayBeTheirs(const MasterGuest &guest, DocumentOwner::Answer answer)
{
    return answer == DocumentOwner::Asked && guest.idNo.isEmpty();
}

void RoomGuests::listen()
{
    stay.isAwaited = [this] { return !reading.expired() || firstUnanswered(); };
    // Who comes back to the stay is asked all the same.
    connect(&stay, &ShownStay::left, this, [this] {
        for (auto each = waiting.crbegin(); each != waiting.crend(); ++each) {
            if ((*each)->stay.isEmpty())
                (*each)->stay = nameOf(at(0));
            if (isUnanswered(*each)) {
                (*each)->isOffered = true; // the notice takes its turn
                UnreadGuests::tell((*each)->document);
            }
        }
    });
    connect(scanner, &QPushButton::clicked, this, [this] {
        ways.take();
        scans << std::make_shared<Scan>(TypedAhead::isPaused() ? Scan() : Scan{at(ways.shown()), identity->asking()});
        reading = scans.last()->due;
        QTimer::singleShot(DocumentScanner::patience, this, [late = std::weak_ptr(scans.last())] {
            if (const auto scan = late.lock())
                scan->due.reset();
        });
    });
    connect(scanner, &DocumentScanner::offered, this, [this](const QList<ScannedGuest> &documents) {
        if (documents.isEmpty()) // none of those that were asked for may come
            scans.clear();
    });
    connect(scanner, &DocumentScanner::scanned, this, [this](const ScannedGuest &document) {
        const auto scan = scans.isEmpty() ? nullptr : scans.takeFirst();
        if (!document.idNo.isEmpty()) {
            seen << document.idNo;
            isAnswered(document.idNo); // the earlier one
        }
        if (scan && scan->asked && !Popup::covers(form()))
            return spell(document, [=, this](const ScannedGuest &document) { read(document, scan, Seen); });
        waiting << std::make_shared<Waiting>(Waiting{document, scan});
        if (Popup::covers(form())) // for the room that the question is about
            waiting.last()->stay = nameOf(at(0));
        wait(waiting.last());
    });
    Popup::onChange(this, [this] {
        for (const auto &each : std::as_const(waiting))
            if (each->stay.isEmpty() && Popup::covers(form())) {
                each->stay = nameOf(at(0));
                each->isNext = ways.isSaving && ways.isSaving();
            }
        QTimer::singleShot(0, this, &RoomGuests::goOn); // after the answer
    });
}

void RoomGuests::goOn()
{
    for (const auto &each : QList(waiting))
        if (!each->isOffered)
            wait(each);
}

void RoomGuests::wait(const std::shared_ptr<Waiting> &each)
{
    if (Popup::covers(form()))
        return;
    TypedAhead::inTurn(
        [=, self = QPointer(this)] {
            if (self && self->waiting.contains(each) && !each->isOffered)
                self->takeTurn(each);
        },
        [=, self = QPointer(this)] {
            if (self)
                self->wait(each);
        });
}

void RoomGuests::takeTurn(const std::shared_ptr<Waiting> &each)
{
    const bool isHere = each->stay.isEmpty() || each->stay == nameOf(at(0));
    const bool isInRoom = isHere != each->isNext;
    // It waits until the other stay is shown.
    if (!isInRoom && (isHere ? form()->isVisible() : !ways.elsewhere))
        return;
    const bool isSavedLater = at(0).isNew() || (StayDesk::isExpected(at(0)) && !isLeftOnceSaved());
    if (!form()->isVisible() && !isSavedLater) { // what is added there is in no book
        waitForAnswer(each->document);
        return askLeft();
    }
    waiting.removeOne(each);
    const auto room = isInRoom ? nameOf(at(0)) : each->stay;
    const QPointer field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    const bool isTyped = TypedAhead::isTyping(field); // not any more once the name is spelled
    const auto sight = !form()->isVisible() ? Unseen : isTyped ? Typed : Seen;
    spell(each->document, [=, this](const ScannedGuest &document) {
        const auto turn = room == nameOf(at(0)) || !ways.elsewhere ? nullptr : ways.elsewhere(document, room);
        turn ? turn() : read(document, each->scan, sight);
        // The rest of a name that was replaced is nobody's.
        if (isTyped && !(field && field->isModified()))
            TypedAhead::refuse({}, TypedAhead::rest);
    });
}

void RoomGuests::spell(const ScannedGuest &document, const std::function<void(const ScannedGuest &)> &then)
{
    ways.take();
    bool isAsked = bool(ways.elsewhere); // who is expected in the other rooms isn't known here
    for (int i = 0; i < count(); ++i)
        isAsked |= at(i).masterGuest.idNo.isEmpty() && MasterUtil::isLatin(at(i).masterGuest.name);
    if (!isAsked || MasterUtil::isLatin(document.name + document.name2))
        return then(document);
    const auto take = [=, keysWait = TypedAhead::pause(form()), open = identity->asking()](const QString &name2) {
        auto spelled = document;
        spelled.name2 = name2;
        then(spelled);
    };
    NameSplitUtil::findLatin(document.name, {this, take});
}

void RoomGuests::open(QObject *owner)
{
    scans.clear();
    // Whoever waits for a document gets it, too, when the user has gone on to another step.
    auto *reading = new QObject(this);
    connect(owner, &QObject::destroyed, reading, [this, reading] {
        const auto end = [this, reading] {
            if (scans.isEmpty())
                reading->deleteLater();
        };
        end();
        connect(scanner, &DocumentScanner::scanned, reading, end);
        QTimer::singleShot(DocumentScanner::patience, reading, &QObject::deleteLater);
    });
    scanner->open(reading);
    connect(owner, &QObject::destroyed, this, [this] {
        withdrawDocument();
        if (isLeftOnceSaved())
            QTimer::singleShot(0, this, &RoomGuests::askLeft);
    });
}

void RoomGuests::read(const ScannedGuest &document, const std::shared_ptr<Scan> &scan, Sight sight)
{
    ways.take();
    if (const auto turn = ways.elsewhere ? ways.elsewhere(document, {}) : nullptr)
        return turn();
    const auto row = MasterUtil::asRow(document);
    const auto [answer, guest] = ownerOf(row, sight, scan);
    if (guest < 0 || StayLocks(*stay).all)
        return;
    const auto show = [this, scan, idNo = document.idNo] {
        const bool isAwaited = ways.inTurn || (scan && scan->asked && scan->pressed.isLast());
        if (const int guest = holderOf(idNo); guest >= 0 && isAwaited)
            Q_EMIT came(guest);
    };
    const auto &person = at(guest).masterGuest;
    if (answer == DocumentOwner::Theirs) {
        become(guest, row);
        show();
    } else if (answer == DocumentOwner::Newcomers && ways.inTurn) {
        share(row);
        show();
    } else if (!scan && !ways.inTurn) {
        offerPlace(at(guest), document);
    } else { // the user waits for an answer, too: a save would leave out whoever has come
        const auto answered = [=, this, asked = at(guest)](TheAlert::Button pressed) {
            isAnswered(document.idNo); // also where the scanner has told of it twice
            if (pressed == TheAlert::YES)
                replace(asked, row);
            else if (pressed == TheAlert::NO)
                share(row);
            show();
        };
        withdrawDocument();
        TheAlert::show(
            LanguageUtil::getMessage(Language::text("document_in_place"), document.name, called(person, document.name)),
            Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr, {this, answered},
            {.defaultButtonFlag = mayBeTheirs(person, answer) ? TheAlert::YES : TheAlert::NO,
             .noLabel = Language::text("add_one_house")});
    }
}

void RoomGuests::replace(const FMasterDto &asked, const QVariantMap &document)
{
    if (const int guest = find(asked); guest >= 0)
        become(guest, document);
}

bool RoomGuests::share(const QVariantMap &document)
{
    const auto idNo = document["idNo"].toString();
    if (holderOf(idNo) < 0) {
        // They may have been named since, or have a place.
        auto [answer, guest] = ownerOf(document, Asked);
        if (answer != DocumentOwner::Theirs)
            for (guest = 0; guest < count() && !isUnnamed(at(guest).masterGuest);)
                ++guest;
        if (guest == count()) {
            nameLeft(ways.shown()); // who is being typed stays
            if (!append())
                return false;
            Q_EMIT countChanged(guest);
        }
        become(guest, document);
    }
    isAnswered(idNo);
    return true;
}

bool RoomGuests::add()
{
    // Whom the notice names, which is the last one.
    const auto last =
        std::find_if(waiting.crbegin(), waiting.crend(), [this](const auto &each) { return isUnanswered(each); });
    return last == waiting.crend() ? append() : share(MasterUtil::asRow((*last)->document));
}

bool RoomGuests::isUnanswered(const std::shared_ptr<Waiting> &each)
{
    return each->stay == nameOf(at(0)) && !each->isNext && holderOf(each->document.idNo) < 0;
}

std::shared_ptr<RoomGuests::Waiting> RoomGuests::firstUnanswered()
{
    const auto first = std::ranges::find_if(waiting, [this](const auto &each) { return isUnanswered(each); });
    return first == waiting.end() ? nullptr : *first;
}

void RoomGuests::waitForAnswer(const ScannedGuest &sharer)
{
    isAnswered(sharer.idNo);
    waiting << std::make_shared<Waiting>(
        Waiting{.document = sharer,
                .stay = nameOf(at(0)),
                .isOffered = true,
                .isAsked = true,
                .isInHouse = !at(0).isNew() && at(0).masterBase.sta == StaySta::IN_HOUSE});
}

void RoomGuests::isAnswered(const QString &idNo)
{
    waiting.removeIf([&](const std::shared_ptr<Waiting> &each) { return each->document.idNo == idNo; });
    UnreadGuests::takeBack(idNo);
}

// Nobody shares the room with themselves.
void RoomGuests::offerPlace(const FMasterDto &asked, const ScannedGuest &document)
{
    const auto take = [this, row = MasterUtil::asRow(document)](const FMasterDto &asked) { replace(asked, row); };
    if (const int guest = find(asked); guest >= 0)
        offer(guest, document.name, document.idNo, "document_in_place", take,
              MasterUtil::isSameGuest(at(guest).masterGuest, document) ? std::nullopt : std::optional(document));
}

void RoomGuests::offer(int guest, const QString &name, const QString &idNo, const char *question,
                       const std::function<void(const FMasterDto &)> &take, const std::optional<ScannedGuest> &sharer)
{
    isOffered = [=, this, asked = at(guest)] {
        const int guest = find(asked);
        return guest >= 0 && at(guest).masterGuest.name == asked.masterGuest.name && holderOf(idNo) < 0;
    };
    const auto answer = [=, this](const std::function<void()> &then) {
        return Reply<>{this, [=, this] {
                           isAnswered(idNo);
                           then();
                       }};
    };
    const auto replace = [=, this, asked = at(guest)] {
        if (isOffered())
            take(asked);
    };
    Reply<> isSharer;
    if (sharer) {
        waitForAnswer(*sharer);
        isSharer = answer([=, this] { share(MasterUtil::asRow(*sharer)); });
    }
    offerDocument(name, called(at(guest).masterGuest, name), answer(replace), question, isSharer, answer([] {}));
}

// Who was to go has gone, or who was to come is here.
void RoomGuests::checkOffer()
{
    if (isOffered && !isOffered()) {
        isOffered = {};
        withdrawDocument();
    }
}

GuestThere RoomGuests::there(int guest)
{
    const auto &person = at(guest).masterGuest;
    const auto known = tracesOf(at(guest)).facts.meant();
    const auto saved = stored(guest);
    const bool isRenamed = known.value("name") != person.name;
    const bool livesHere = saved.masterBase.sta == StaySta::IN_HOUSE && !isUnnamed(saved.masterGuest);
    GuestThere there{.person = person,
                     .booked = saved.masterGuest,
                     .nameBy = isRenamed ? Teller::Hand : known.by("name"),
                     .numberBy = known.value("idNo") == person.idNo ? known.by("idNo") : Teller::Hand,
                     .isRead = seen.contains(person.idNo),
                     .needsNumber = !livesHere && ways.needs.testFlag(MasterUtil::GuestNeed::IdNo),
                     .lacksNumber =
                         MasterUtil::faultOf(at(guest), ways.needs & MasterUtil::GuestNeed::IdNo).field != nullptr,
                     .hasMobile = !person.mobile.isEmpty() &&
                                  (known.by("mobile") == Teller::Hand || known.value("mobile") != person.mobile),
                     .hasOtherRooms = ways.hasBooked && ways.hasBooked(person.name),
                     .isRefused = identity->livesElsewhere(at(guest))};
    if (isRenamed || known.isAsked())
        there.person.birth = {}; // that of who was there before
    return there;
}

bool RoomGuests::givesWay(int guest) { return ::givesWay(there(guest)); }

void RoomGuests::keepNamed()
{
    for (const auto &each : std::as_const(waiting))
        each->isAsked = true;
}

DocumentOwner RoomGuests::ownerOf(const QVariantMap &document, Sight sight, const std::shared_ptr<Scan> &scan)
{
    const int shown = scan && scan->asked ? find(*scan->asked) : ways.shown();
    if (shown < 0)
        return {};
    ways.take();
    const auto read = MasterUtil::guestOf(GuestSource::Chosen, document);
    QList<GuestThere> guests;
    for (int i = 0; i < count(); ++i) {
        guests << there(i);
        guests[i].needsNumber &= sight == Seen || sight == Typed; // who was typed makes way before the user's eyes only
        guests[i].isKept = sight == Asked;
        guests[i].isExchanged = isExchanged(i, read.name, read.idNo);
    }
    auto &guest = guests[shown];
    guest.isAskedFor = scan && !ways.inTurn;
    guest.isTyped = sight == Typed && tracesOf(at(shown)).facts.meant().value("name") != guest.person.name;
    return DocumentOwner::of(read, guests, shown);
}

void RoomGuests::confirm(const Reply<> &allowed)
{
    const auto ask = [=, this](const ScannedGuest &document, Sight sight) {
        const auto row = MasterUtil::asRow(document);
        const auto [answer, guest] = ownerOf(row, sight);
        const auto answered = [=, this, asked = at(guest), offered = std::exchange(isOffered, {}),
                               bringBack = setDocumentAside()](TheAlert::Button pressed) {
            if (pressed == TheAlert::CANCEL || (pressed == TheAlert::YES && !share(row))) {
                if (!bringBack || (offered && !offered()))
                    return offerPlace(asked, document);
                isOffered = offered;
                return bringBack();
            }
            if (pressed == TheAlert::OK)
                replace(asked, row);
            isAnswered(document.idNo);
            confirm(allowed);
        };
        if (answer == DocumentOwner::Theirs)
            return answered(TheAlert::OK);
        const auto &person = at(guest).masterGuest;
        // The same as beside the form: Bill Gray has shown none yet, and may be GRAY WILLIAM.
        const bool isAsked = answer == DocumentOwner::Asked || person.idNo.isEmpty();
        auto answers = TheAlert::YES | TheAlert::NO | TheAlert::CANCEL;
        TheAlert::show(LanguageUtil::getMessage(Language::text(isAsked ? "document_in_place" : "document_left"),
                                                document.name, called(person, document.name)),
                       Language::infoAlert(), answers.setFlag(TheAlert::OK, isAsked), nullptr, {this, answered},
                       {.defaultButtonFlag = mayBeTheirs(person, answer) ? TheAlert::OK : TheAlert::YES,
                        .okLabel = Language::text("yesLabel"),
                        .yesLabel = Language::text("add_one_house")});
    };
    const auto isMeant = [this](const std::shared_ptr<Waiting> &each) { // and not for another room
        return isUnanswered(each) && !(ways.elsewhere && ways.elsewhere(each->document, {}));
    };
    const auto goOn = [=, this] {
        const auto first = std::ranges::find_if(waiting, isMeant);
        if (first == waiting.end())
            return askWhoIsMeant(0, allowed);
        spell((*first)->document, [=, this, each = *first](const ScannedGuest &document) {
            each->document = document; // whose Latin name may tell the room
            const bool isStillMeant = waiting.contains(each) && isMeant(each);
            isStillMeant ? ask(document, each->isAsked ? Asked : Unseen) : confirm(allowed);
        });
    };
    if (!StayDesk::mayHaveComeIn(*stay)) // else it may be themselves who are found
        for (int i = 0; i < count(); ++i)
            identity->lookAgain(at(i));
    identity->whenKnown({this, goOn});
}

// Who was read during the save isn't in the books yet.
void RoomGuests::askLeft()
{
    const auto each = firstUnanswered();
    if (!each || at(0).isNew())
        return;
    if (isLeftOnceSaved()) {
        isAnswered(each->document.idNo);
        UnreadGuests::tell(each->document);
        return askLeft();
    }
    spell(each->document, [=, this](const ScannedGuest &document) {
        if (each != firstUnanswered())
            return askLeft();
        const auto take = [=, this] {
            if (share(MasterUtil::asRow(document)))
                stay.whenSaved({});
        };
        // Nobody shares the room with themselves. What else was changed is saved when the user says so.
        if (ownerOf(MasterUtil::asRow(document), Asked).answer == DocumentOwner::Theirs && !stay.isChanged())
            return take();
        isOffered = [=, this] { return holderOf(document.idNo) < 0; };
        offerDocument(document.name, {}, {this, take}, "document_left", {},
                      {this, [=, this] { isAnswered(document.idNo); }});
    });
}
