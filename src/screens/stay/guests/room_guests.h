#pragma once

#include "base/user_action.h"
#include "hotel/guest/document_owner.h"
#include "hotel/guest/guest_registration.h"
#include "screens/stay/record/shown_stay.h"

class CardNumberInput;
class DocumentScanner;
class IdentityCheck;
class QLineEdit;
struct MemberWithCardDto;
struct VipGuestInfoDto;

// The part of a form that has the guests, for the screen that saves them.
class GuestEditor
{
public:
    virtual ~GuestEditor() = default;
    virtual const FMasterDto &shownGuest() = 0;
    // Goes on when all is known of them that was asked.
    virtual void confirm(const Callback<> &allowed) = 0;
    // What they were read from, by number, with the photos that have come.
    virtual QHash<QString, ScannedGuest> documents() const = 0;
    // The documents are where they belong.
    virtual void handleSaved(const FMasterDto &answer) = 0;
};

// Who stays in the room of the stay that is shown: its main guest, who is number 0, and those who share the room. What
// follows when one of them is entered is the same in every form. The form tells what the user did, and shows a guest
// again when the hotel knew more. An answer goes to the guest whom it was asked for, wherever the user is by then. Of
// the main guest's card, which may bring another rate, the screen hears from the stay (ShownStay::memberCame).
//
//     guests = new RoomGuests(this, stay, scanner, {.take = [this] { fields->take(guests->at(shown)); },
//                                                   .shown = [this] { return shown; }});
//     guests->lookAfter(idNoField, cardField, [this] { return shown; });
//     connect(nameField, &QLineEdit::editingFinished, this, [this] { guests->nameLeft(shown); });
//     connect(guests, &RoomGuests::changed, this, [this](int guest) { ... fields->show(guests->at(guest)); });
//
// and around a save:
//
//     guests->confirm({...});            // goes on when it is known whether the numbers can be
//     const auto fault = guests->faultOf(guest);
//     save->documents = scanner->documentsOf(*stay);
//     guests->saved(answer);
class RoomGuests : public QObject
{
    Q_OBJECT

public:
    // Where the forms differ.
    struct Options
    {
        std::function<void()> applyInput{};  // writes into the guests what was typed
        std::function<int()> currentGuest{}; // whom the user is with
        // What turns to the room that the document's guest belongs to; nothing where it is this one. It may have been
        // laid down for the guests of another one, which is named by its stay.
        std::function<std::function<void()>(const ScannedGuest &document, const QString &stay)> findRoomSwitch{};
        // Whoever lays down a document while the room is being saved comes for the next one.
        std::function<bool()> isSaving{};
        int maxSharers = MasterUtil::maxSharers;
        MasterUtil::RequiredGuestFields requiredFields = MasterUtil::RequiredGuestField::Everything;
        bool validatesWithAuthorities = true; // whether a number can be, where the hotel wants that
        bool checksOnlyNationalIds = false;   // the number of another document may be in the house twice
        bool offersMemberCards = false;    // who has a member's number may use the card, and isn't taken for its holder
        bool showsReturningGuests = false; // says who was here before
        bool checksInOnSave = false;       // with the next save, who is still reserved
        // The guests lay down their documents one after the other: each comes beside those who were seen here, and
        // takes after whom the user is with, not after the main guest.
        bool isSequentialScan = false;
        // They stand in a line each. What isn't seen, address and birth, goes with another number.
        bool isOneLinePerGuest = false;
        // Whether somebody booked several of the rooms, and lives in one of them at most.
        std::function<bool(const QString &name)> isMultiRoomBooker{};
    };
    RoomGuests(QWidget *form, ShownStay &stay, DocumentScanner *scanner, const Options &ways);

    FMasterDto &at(int guest) { return guest == 0 ? *stay : stay->masterLiveList[guest - 1]; }
    int count() const { return int(stay.sharedRecord()->masterLiveList.size()) + 1; }
    // The guest that something was asked about, as they stand now; -1 when they are gone.
    int indexOf(const FMasterDto &asked);
    // The same by the number of a document.
    int indexOfIdNo(const QString &idNo);
    // Whoever comes next takes their place.
    bool isReplaceable(int guest);
    // The user lets them in as they are named. Whoever was read meanwhile takes nobody's place unasked.
    void keepNamedGuests();

    // The scanner reads as long as the owner lives. A document that was asked for is read at once; one that is only
    // laid down has its turn among the keys that wait.
    void openScanner(QObject *owner);
    void readDocument(const ScannedGuest &document) { readDocument(document, {}, Visible); }

    // Somebody else in the room: whose document waits for an answer, or a guest with what most who travel together
    // share. Says so when it is full.
    bool add();
    // At once in the house's books, too. With a question, that is the key of its text.
    void remove(int guest, const char *question = "ok_delete_one_house_msg");

    // The guest is who was read from a document or chosen from a list.
    void setIdentity(int guest, const QVariant &chosen);
    void handleNameEdited(int guest);
    void handleCountryEdited(int guest);
    // Looks after the fields for the numbers of document and card, and says there what is wrong. `shown` tells whose
    // they are. A typed card stands in the record once its member was found.
    void attachFields(QLineEdit *idNo, CardNumberInput *card, const std::function<int()> &shown);
    // A card that was found elsewhere: "self" is its holder, "notSelf" somebody else.
    void applyCard(const FMasterDto &guest, const QString &action, const QString &cardNo);
    void applyCard(const FMasterDto &guest, const MemberWithCardDto &read);

    // How often the guest was here before.
    QString timesIn(int guest);
    // What the guest lacks first: the field and the text for it.
    MasterUtil::GuestFieldError validateGuest(int guest);
    void confirm(const Callback<> &allowed);
    // Goes on once the documents that are being read are somebody's.
    void runWhenScansDone(const Callback<> &goOn);
    // Held by what else a save waits for.
    std::shared_ptr<void> holdSave();
    // The stay is saved: the documents of its guests are where they belong.
    void handleSaved(const FMasterDto &answer);

Q_SIGNALS:
    void changed(int guest);
    // Whose document was read, while the user waited for that.
    void guestScanned(int guest);
    // Somebody left the room or joined the others; `next` is to be shown.
    void countChanged(int next);

private:
    // A guest keeps it until they are saved.
    static QString guestKey(const FMasterDto &guest);
    // The same, unless they have another number.
    int indexOfUnchangedIdNo(const FMasterDto &asked);
    QWidget *form() const { return static_cast<QWidget *>(parent()); }
    // To the scanner.
    void connectScanner();
    struct ScanRequest
    {
        std::optional<FMasterDto> guest; // who waits for their document
        std::shared_ptr<void> saveHold;  // a save waits for it, too
        UserAction userAction = UserAction::current();
    };
    // A document that is nobody's yet.
    struct PendingDocument
    {
        ScannedGuest document;
        std::shared_ptr<ScanRequest> request{};
        QString stayKey{};              // a question about its room came up before this one had its turn
        bool isForNextRoom = false;     // for the room after that one
        bool isOffered = false;         // has had its turn, and waits for an answer
        bool needsConfirmation = false; // takes the place only of whom the user lets go
        bool isInHouse = false;
    };
    // They have their turns in the order in which they were laid down, among the keys that wait, and none below a
    // question.
    void queueDocument(const std::shared_ptr<PendingDocument> &each);
    void processPendingDocuments();
    void processDocument(const std::shared_ptr<PendingDocument> &each);
    // Goes on with the Latin name, too, by which the guest may have been typed or booked.
    void fetchLatinName(const ScannedGuest &document, const std::function<void(const ScannedGuest &document)> &then);
    // Whether the user sees whose place a document takes, is in the middle of typing the name there, or is asked.
    enum FormState { Hidden, Visible, NameBeingTyped, Confirming };
    void readDocument(const ScannedGuest &document, const std::shared_ptr<ScanRequest> &scan, FormState sight);
    DocumentOwner findOwner(const QVariantMap &document, FormState sight = Hidden,
                            const std::shared_ptr<ScanRequest> &scan = {});
    PresentGuest presentGuest(int guest);
    // Whatever is typed, read or answered of a guest goes this way: it is told, and the record follows from who is
    // meant.
    void updateFacts(int guest, const std::function<void(GuestFactLog &)> &event);
    // The same for what somebody else than the user knows.
    void applyFacts(int guest, const GuestFacts &telling, Num innerCardNo = {});
    // Whose number was typed over somebody else.
    void showIdNoHolder(const MasterGuest &person, const QString &before);
    void initializeFacts(int guest, const GuestFactLog &earlier);
    void updateLanguage(int guest, const QString &former);
    void fetchLatinName(int guest);
    // Goes on once it is known of everybody from this one on whether another name is another guest.
    void confirmIdentities(int guest, const Callback<> &allowed);
    void clearDefaultCountry(int guest);
    // Than the national one, which tells the country.
    static bool hasNonNationalDocument(const MasterGuest &person);
    void fetchPreferences(int guest);
    void applyPreferences(const QString &idNo);
    void applyServerChange(const QString &who, const std::function<void(FMasterDto &guest)> &change);
    // The hotel's stay hasn't the wishes, so whoever changes one for a save changes nothing that was there.
    void removeUnsavedPreferences();
    void fillHiddenFields();
    // As the hotel has them; nobody when they are new.
    FMasterDto serverGuest(int guest);
    void offerScannedGuest(const FMasterDto &asked, const ScannedGuest &document);
    void replaceGuest(const FMasterDto &asked, const QVariantMap &document);
    // Asks beside the form whether somebody else comes in a guest's place or beside them, for as long as that can be.
    void offerReplacement(int guest, const QString &name, const QString &idNo, const char *question,
                          const std::function<void(const FMasterDto &asked)> &take,
                          const std::optional<ScannedGuest> &sharer = {});
    // Answers false when nobody else may come into the room.
    bool appendSharer();
    bool addSharer(const QVariantMap &document);
    // Whoever was read beside the guests is asked about before the save, unless somebody has answered by then.
    void requireAnswer(const ScannedGuest &sharer);
    void markAnswered(const QString &idNo);
    bool isUnanswered(const std::shared_ptr<PendingDocument> &each);
    std::shared_ptr<PendingDocument> firstUnanswered();
    void offerUnansweredDocument();
    // The user is with another form then, or with another room.
    bool isFormLeftAfterSave() const { return options.isOneLinePerGuest || options.isSequentialScan; }
    void removeStaleOffer();
    // Whoever a card doesn't belong to makes way for its holder only when the user says so.
    bool offerCardHolder(int guest, const GuestFacts &holder, const std::function<void(IdentityMatch)> &take);
    void removeCard(int guest);
    void updateCard(int guest, const QString &own);
    // A field is left, too, when its guest goes.
    bool isValidIndex(int guest) const { return guest >= 0 && guest < count(); }
    void handleIdNoEdited(int guest);
    void discardIdNoChecks(const QString &idNo);
    void discardIdNoNotices(const QString &idNo);
    void handleCardEdited(int guest, const QString &typed, bool isTyped);
    void applyFoundGuest(const FMasterDto &asked, GuestSource source, const QVariant &known);
    // Two may have been saved with each other's numbers, by which the hotel knows them since. Who else of the room had
    // this one, and whether it is the guest's by that name.
    QString formerHolder(int guest, const QString &idNo);
    bool hasSwappedIdNo(int guest, const QString &name, const QString &idNo);
    void searchMember(const FMasterDto &asked, const QString &typed);
    void applyMember(const FMasterDto &asked, const VipGuestInfoDto &member, bool isSelf, const QString &number = {},
                     std::optional<IdentityMatch> said = {});
    void applyCard(const FMasterDto &guest, const MemberWithCardDto &read, std::optional<IdentityMatch> said);
    void removeFromRoom(const FMasterDto &asked);
    void handleRemoved(const FMasterDto &gone, const FMasterDto &left);

    ShownStay &stay;
    DocumentScanner *const scanner;
    const Options options;
    IdentityCheck *const identity;
    QList<std::shared_ptr<ScanRequest>> scanRequests;
    std::weak_ptr<void> lastScanHold; // the last one that was asked for
    QList<std::shared_ptr<PendingDocument>> pendingDocuments;
    QSet<QString> scannedIdNos; // numbers of the documents that were read since the last save
    // What their record doesn't tell of a guest who isn't saved yet.
    struct GuestState
    {
        GuestFactLog facts;
        QByteArrayList serverPreferences; // the fields that they have from their profile
        bool isNewcomer = false;          // is asked once for their number, wherever they may come without
    };
    GuestState &stateOf(const FMasterDto &guest) { return guestStates[guestKey(guest)]; }
    std::map<QString, GuestState> guestStates;
    std::function<bool()> isOfferValid;  // whether the question for another guest still stands
    QHash<QString, QVariant> profiles;   // that were asked for wishes, by number
    QString profilesStayKey;             // the stay of these guests
    QHash<QString, QString> visitCounts; // by number
};
