#include "base/text/language.h"
#include "hotel/stay/stay_locks.h"
#include "local/language_util.h"
#include "screens/stay/guests/document_scanner.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"

#include <QApplication>
#include <QLineEdit>
#include <QTimer>

// Whose the documents are that are read, and who comes in with them.

void RoomGuests::listen(QWidget *form)
{
    connect(scanner, &QPushButton::clicked, this, [this] {
        ways.take();
        scans << std::make_shared<Scan>(TypedAhead::isPaused() ? Scan() : Scan{at(ways.shown()), identity->asking()});
        stay.awaited = scans.last()->due;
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
        if (scan->asked) {
            read(document, scan->asked, true);
            if (const int guest = holderOf(document.idNo); guest >= 0 && scan->pressed.isLast())
                Q_EMIT came(guest);
        } else if (Popup::covers(form)) { // who stands behind a question may be somebody else after it
            if (!ways.scanned && !at(0).masterGuest.idNo.isEmpty() &&
                !MasterUtil::isSameGuest(at(ways.shown()).masterGuest, document))
                wait(MasterUtil::asRow(document));
        } else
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
    connect(owner, &QObject::destroyed, this, withdrawDocument);
}

void RoomGuests::read(const ScannedGuest &document, const std::optional<FMasterDto> &asked, bool isWanted)
{
    const int guest = ownerOf(document, asked);
    if (guest < 0)
        return;
    if (ways.scanned)
        return ways.scanned(guest, document);
    const auto &person = at(guest).masterGuest;
    const auto row = MasterUtil::asRow(document);
    // Whoever is read beside a guest with a number may share the room, and takes nobody's place unasked.
    if ((isWanted && !isOfAnother(guest, document)) || isBeingReplaced(guest) || person.idNo.isEmpty() ||
        person.idNo == document.idNo || isExchanged(guest, document.name, document.idNo))
        return become(guest, row);
    if (StayLocks(*stay).all)
        return;
    const auto replace = [this, row](const FMasterDto &asked) {
        if (const int guest = find(asked); guest >= 0)
            become(guest, row);
    };
    // Nobody shares the room with themselves.
    if (!isWanted)
        return offer(guest, document.name, document.idNo, "document_in_place", replace,
                     MasterUtil::isSameGuest(person, document) ? QVariantMap() : row);
    // The user waits for an answer, too: a save would leave out whoever has come.
    const auto answer = [=, asked = at(guest)](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            replace(asked);
        else if (pressed == TheAlert::NO)
            share(row);
    };
    TheAlert::show(LanguageUtil::getMessage(Language::text("document_in_place"), document.name, person.name),
                   Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr, {this, answer},
                   {.defaultButtonFlag = TheAlert::NO, .noLabel = Language::text("add_one_house")});
}

bool RoomGuests::share(const QVariantMap &document)
{
    if (holderOf(document["idNo"].toString()) >= 0)
        return true;
    if (!add())
        return false;
    become(count() - 1, document);
    Q_EMIT countChanged(count() - 1);
    return true;
}

void RoomGuests::wait(const QVariantMap &sharer)
{
    isAnswered(sharer["idNo"].toString());
    unanswered.append({nameOf(at(0)), sharer, !at(0).isNew() && at(0).masterBase.sta == StaySta::IN_HOUSE});
}

void RoomGuests::isAnswered(const QString &idNo)
{
    unanswered.removeIf([&](const Unanswered &each) { return each.document["idNo"] == idNo; });
}

void RoomGuests::offer(int guest, const QString &name, const QString &idNo, const char *question,
                       const std::function<void(const FMasterDto &)> &take, const QVariantMap &sharer)
{
    isOffered = [=, this, asked = at(guest)] {
        const int guest = find(asked);
        return guest >= 0 && at(guest).masterGuest.name == asked.masterGuest.name &&
               (idNo.isEmpty() || holderOf(idNo) < 0);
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
    if (!sharer.isEmpty()) {
        wait(sharer);
        isSharer = answer([=, this] { share(sharer); });
    }
    offerDocument(name, at(guest).masterGuest.name, answer(replace), question, isSharer, answer([] {}));
}

// Who was to go has gone, or who was to come is here.
void RoomGuests::checkOffer()
{
    if (isOffered && !isOffered()) {
        isOffered = {};
        withdrawDocument();
    }
}

int RoomGuests::ownerOf(const ScannedGuest &document, const std::optional<FMasterDto> &asked)
{
    ways.take();
    for (int i = 0; i < count(); ++i)
        if (isExchanged(i, document.name, document.idNo))
            return i;
    if (const int known = document.idNo.isEmpty() ? -1 : holderOf(document.idNo); known >= 0)
        return known;
    const int guest = asked ? find(*asked) : ways.shown();
    if (guest < 0)
        return guest;
    const auto isNamed = [&](int guest) {
        const auto &person = at(guest).masterGuest; // whose number may be an older one's
        return !scanner->hasRead(person.idNo) && MasterUtil::isSameGuest(person, document);
    };
    if (isNamed(guest))
        return guest;
    for (int i = 0; i < count(); ++i)
        if (isNamed(i))
            return i;
    // Who was booked by a part of the name gets theirs, too, whoever is shown.
    const auto isPartlyNamed = [&](int guest) {
        const auto &person = at(guest).masterGuest;
        return person.idNo.isEmpty() && MasterUtil::isPart(person, document);
    };
    const bool isUnknown = at(guest).masterGuest.name.isEmpty() && at(guest).masterGuest.idNo.isEmpty();
    for (int i = 0; i < count() && !isUnknown && !isPartlyNamed(guest); ++i)
        if (isPartlyNamed(i))
            return i;
    // A second document of their own, or the right one after a stranger's.
    if (MasterUtil::isSameGuest(at(guest).masterGuest, document) ||
        MasterUtil::isSameGuest(stored(guest).masterGuest, document))
        return guest;
    // Whoever has theirs keeps it while another waits, whose name may be typed already once they were read.
    const bool areRead = ways.inLines || isRead(guest);
    if (at(guest).masterGuest.idNo.isEmpty() || !(areRead || isOfAnother(guest, document)))
        return guest;
    for (const bool isNamed : {false, true})
        for (int i = 0; i < count() && (areRead || !isNamed); ++i)
            if (const auto &person = at(i).masterGuest; person.idNo.isEmpty() && person.name.isEmpty() != isNamed)
                return i;
    return guest;
}

bool RoomGuests::isRead(int guest) { return tracesOf(at(guest)).facts.meant().by("idNo") == Teller::Document; }

bool RoomGuests::isOfAnother(int guest, const ScannedGuest &document)
{
    const auto &person = at(guest).masterGuest;
    const auto known = tracesOf(at(guest)).facts.meant();
    if (person.name.isEmpty() || known.isAsked() || MasterUtil::isSameGuest(person, document))
        return false;
    return isRead(guest) ||
           known.whoIsMeant(Telling::of(GuestSource::Chosen, MasterUtil::asRow(document))) == Meant::Another;
}

void RoomGuests::confirm(const Reply<> &allowed)
{
    const auto ask = [=, this] {
        const auto waiting = std::ranges::find_if(unanswered, [this](const Unanswered &each) {
            return each.stay == nameOf(at(0)) && holderOf(each.document["idNo"].toString()) < 0;
        });
        if (waiting == unanswered.end())
            return askWhoIsMeant(0, allowed);
        const auto answered = [=, this, document = waiting->document](TheAlert::Button pressed) {
            if (pressed == TheAlert::CANCEL || (pressed == TheAlert::YES && !share(document)))
                return;
            withdrawDocument();
            isAnswered(document["idNo"].toString());
            confirm(allowed);
        };
        TheAlert::show(LanguageUtil::getMessage(Language::text("document_left"), waiting->document["name"].toString()),
                       Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
                       {this, answered},
                       {.defaultButtonFlag = TheAlert::YES, .yesLabel = Language::text("add_one_house")});
    };
    identity->whenKnown({this, ask});
}
