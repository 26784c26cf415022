#pragma once

#include "base/user_action.h"
#include "hotel/guest/document_owner.h"
#include "hotel/guest/guest_registration.h"
#include "screens/stay/record/shown_stay.h"

class MemberCardNumberInput;
class DocumentScanner;
class IdentityCheck;
class QLineEdit;
struct MemberWithCardDto;
struct VipGuestInfoDto;

// The screen that saves the guests uses this interface to access the form in which they are edited.
class GuestEditorInterface
{
public:
    virtual ~GuestEditorInterface() = default;
    virtual const FMasterDto &selectedGuest() = 0;
    // Runs `allowed` once all open questions about the guests are answered.
    virtual void runSaveChecks(const Callback<> &allowed) = 0;
    // Returns the scanned documents by ID number, with their photos.
    virtual QHash<QString, ScannedGuest> scannedGuestsByIdNo() const = 0;
    // Call after a save, with the stay as the server has returned it.
    virtual void handleSaved(const FMasterDto &savedStay) = 0;
    // Assigns the documents that were scanned during the save. Call before an action that checks in the guests.
    virtual void assignScannedDocuments() = 0;
};

// Manages the guests in the room of the shown stay, for all forms that edit them. The main guest has index 0, the
// co-guests (sharers) follow. The form reports what the user enters, and updates its fields when guestChanged() is
// emitted. A late reply from the server is applied to the guest that it was requested for, even if the form shows
// another one by then. The main guest's card may change the rate.
//
//     guests = new RoomGuests(this, stay, scanner,
//                             {.writeInputToGuestsCallback = [this] { fields->writeEditsTo(guests->at(shown)); },
//                              .getEditedGuestIndex = [this] { return shown; }});
//     guests->connectIdNoAndCardFields(idNoField, cardField, [this] { return shown; });
//     connect(nameField, &QLineEdit::editingFinished, this, [this] { guests->handleNameEdited(shown); });
//     connect(guests, &RoomGuests::guestChanged, this, [this](int index) { fields->show(guests->at(index)); });
//
// Around a save:
//
//     guests->runSaveChecks({this, [this] { save(); }}); // when all checks and questions are done
//     const auto error = guests->validateBeforeSave(guestIndex);
//     save->followUp.scannedGuestsByIdNo = scanner->scannedGuestsOfStay(*stay);
//     guests->handleSaved(answer);
class RoomGuests : public QObject
{
    Q_OBJECT

public:
    struct Options
    {
        std::function<void()> writeInputToGuestsCallback{}; // writes the user's input into the guests
        std::function<int()> getEditedGuestIndex{};         // index of the guest that the user is editing
        // For forms with several rooms: finds the room that a scanned document's guest belongs to. Returns a
        // function that switches to this room, or null if it is already shown. `stayKey` identifies the stay that
        // was shown when the document was scanned. It is empty if this stay is still shown.
        std::function<std::function<void()>(const ScannedGuest &document, const QString &stayKey)>
            createSwitchToRoomOfScannedGuest{};
        // Whether a save is running. A document that is scanned meanwhile belongs to the next room.
        std::function<bool()> isSaveRunning{};
        int maxSharersBesidesMainGuest = MasterUtil::maxSharersBesidesMainGuest;
        MasterUtil::RequiredGuestFields requiredFields = MasterUtil::RequiredGuestField::Everything;
        bool validatesWithAuthorities = true;       // checks ID numbers with the authorities, if the hotel wants that
        bool allowsDuplicateNonNationalIds = false; // numbers of other documents may occur twice in the house
        // If a member has the guest's ID number, asks before using the member's card.
        bool asksBeforeUsingMemberCard = false;
        bool showsReturningGuestHint = false; // shows a hint for guests who were here before
        bool checksInOnSave = false;          // the next save also checks in reserved guests
        // Guests put their documents on the scanner one after the other, and each document adds a guest. The
        // default values are copied from the current guest instead of the main guest.
        bool addsGuestPerScan = false;
        // The form shows each guest in a single line. Data that has no field there, such as address and birth
        // date, is cleared when the ID number changes.
        bool showsOneLinePerGuest = false;
        // Whether a person with this name has booked several rooms. This person stays in at most one of them.
        std::function<bool(const QString &name)> isBookerOfSeveralRooms{};
    };
    RoomGuests(QWidget *form, ShownStay &stay, DocumentScanner *scanner, const Options &options);

    static constexpr int mainGuestIndex = 0;
    // The record of the main guest is the stay itself, which contains the records of the co-guests.
    FMasterDto &at(int guestIndex)
    {
        return guestIndex == mainGuestIndex ? *stay : stay->masterLiveList[guestIndex - 1];
    }
    int count() const { return int(stay.editedRecord()->masterLiveList.size()) + 1; }
    // Returns the current index of a guest, or -1 if the guest was removed. `snapshot` is an earlier copy, for
    // example from the time of a request. Also writes the user's input into the guests, because the caller may change
    // this guest next.
    int indexOf(const FMasterDto &snapshot);
    // Returns the index that a guest has in another version of the stay, such as the server's reply to a save, or -1.
    static int indexInOtherVersion(const FMasterDto &guest, const FMasterDto &version);
    // Returns the index of the guest with this ID number, or -1.
    int indexOfIdNo(const QString &idNo);
    // Whether a scanned document of another person may replace this guest without a question.
    bool canReplaceWithoutAsking(int guestIndex);
    // From now on, the holder of a scanned document that isn't assigned yet replaces a guest only if the user agrees.
    // Call when the user confirms that the guests in the form are to be checked in.
    void requireConfirmationToReplaceGuests();

    // Connects the scanner until `owner` is destroyed. A document that the user has requested is processed at once. Any
    // other document is processed after the keys that the user has pressed before it was scanned.
    void connectScannerDevice(QObject *owner);
    void assignDocument(const ScannedGuest &document) { assignDocument(document, {}, FormVisible); }

    // Adds a co-guest. If the user hasn't decided about a scanned document yet, its holder is added. Otherwise,
    // the new guest gets the data that people who travel together usually share. If the room is full, shows a
    // message and returns false.
    bool addGuest();
    // Removes a guest from the room, also on the server. `question` is the text key of the confirmation, or null
    // to remove the guest without one.
    void remove(int guestIndex, const char *question = "ok_delete_one_house_msg");

    // Replaces the guest by the person in `row`, which contains a scanned document or is selected in a list.
    void replaceGuest(int guestIndex, const QVariant &row);
    void handleNameEdited(int guestIndex);
    void handleCountryEdited(int guestIndex);
    // Handles input in the fields for the ID number and the card, and shows their errors. `shownIndex` returns the
    // index of the guest in these fields. A card number is only stored once the server has found its member.
    void connectIdNoAndCardFields(QLineEdit *idNo, MemberCardNumberInput *card, const std::function<int()> &shownIndex);
    // Assigns a card that the user has searched for. `action` is ListMemberQueryWnd::guestIsHolder or guestIsNotHolder.
    void assignMemberCard(const FMasterDto &guest, const QString &action, const QString &cardNo);
    void assignMemberCard(const FMasterDto &guest, const MemberWithCardDto &scannedCard);

    // Returns how often the guest has stayed here before.
    QString timesIn(int guestIndex);
    // Returns the first field that is missing or invalid, with its error text. The missing number of a guest who has
    // just replaced another one is reported only once.
    MasterUtil::GuestFieldError validateBeforeSave(int guestIndex);
    void runSaveChecks(const Callback<> &allowed);
    // Runs `proceed` once all documents that are being scanned are assigned.
    void runWhenScansDone(const Callback<> &proceed);
    // Returns a token that delays a save until all copies of it are destroyed.
    std::shared_ptr<void> createSaveDelayToken();
    void handleSaved(const FMasterDto &savedStay);
    // Assigns the scanned documents at once, without waiting for the keys that the user has pressed before.
    void assignScannedDocuments();

Q_SIGNALS:
    void guestChanged(int guestIndex);
    // The document that the user was waiting for was assigned to this guest.
    void requestedDocumentAssigned(int guestIndex);
    // A guest was added or removed. The form should now show the guest with the index `next`.
    void countChanged(int next);

private:
    QWidget *form() const { return static_cast<QWidget *>(parent()); }
    // Returns a key that identifies the guest. It changes when a new guest is saved.
    static QString guestKey(const FMasterDto &guest);
    QString shownStayKey() { return guestKey(*stay); }
    // Like indexOf(), but -1 if the guest's ID number has changed.
    int indexIfIdNoUnchanged(const FMasterDto &snapshot);
    // A field may still report input after its guest was removed, so check the index first.
    bool isValidIndex(int guestIndex) const { return guestIndex >= 0 && guestIndex < count(); }
    // Returns the guest as loaded from the server; empty for a new guest.
    FMasterDto guestAsLoaded(int guestIndex);
    bool isBookerOfSeveralRooms(const QString &name) const
    {
        return options.isBookerOfSeveralRooms && options.isBookerOfSeveralRooms(name);
    }
    // Whether the user continues elsewhere after a save. The form with one line per guest is followed by the
    // step-by-step screen. In the quick check-in, where each scan adds a guest, the next room follows.
    bool leavesFormAfterSave() const { return options.showsOneLinePerGuest || options.addsGuestPerScan; }

    // Prepares the data about the guests after another version of the stay, or another stay, was loaded.
    void handleRecordReplaced();
    void setLanguageOfNewGuest();
    void initializeGuestStates();
    void initializeFactLog(int guestIndex, const GuestFactLog &previousFacts);
    // All new information about a guest passes through this function. `addToLog` adds it to the guest's log, which also
    // contains the source of each value. The record is then updated with the data that follows from the whole log.
    void logFactsAndUpdateGuest(int guestIndex, const std::function<void(GuestFactLog &)> &addToLog);
    // Applies the parts of a changed identity that logFactsAndUpdateGuest() doesn't copy: the member card, and whether
    // the guest was reported to the police.
    void updateCardAndPoliceFlag(int guestIndex, const GuestIdentity &previousIdentity,
                                 const GuestIdentity &newIdentity);
    // Like logFactsAndUpdateGuest(), for information from the server or a card instead of the user. `innerCardNo` is
    // the card's internal number, if the facts contain a member card.
    void applyServerOrMemberCardFacts(int guestIndex, const GuestFacts &newFacts, Num innerCardNo = {});
    void restoreContactDataIfBookerArrivesAsSharer(int guestIndex);
    void setLanguageFromCountry(int guestIndex, const QString &formerCountry);
    void copyHiddenFieldsFromMainGuest();

    // Returns false if no co-guest can be added.
    bool appendSharer();
    void removeGuestImmediately(const FMasterDto &snapshot);
    // Removes a guest whom the server doesn't know yet, or only the document of the main guest.
    void removeGuestFromForm(int guestIndex);
    void replaceMainGuestByFirstSharer();
    void handleGuestRemoved(const FMasterDto &removedGuest, const FMasterDto &remainingStay);

    // ID numbers

    void connectIdentityCheck();
    // Shows the results of the checks as hints at the field for the ID number.
    void connectIdNoHints(QLineEdit *idNo, const std::function<int()> &shownIndex);
    void handleIdNoEdited(int guestIndex);
    void applyFetchedGuestData(const FMasterDto &snapshot, GuestDataSource source, const QVariant &data);
    // Shows a notice if the ID number that the user has entered belongs to a different person than the name.
    void showNameAndIdNoMismatchNotice(const MasterGuest &person, const QString &enteredName);
    // Returns the name of another guest who had this ID number when the stay was loaded. Two guests may have been saved
    // with each other's numbers by mistake: hasSwappedIdNo() detects that.
    QString findFormerIdNoHolderName(int guestIndex, const QString &idNo);
    bool hasSwappedIdNo(int guestIndex, const QString &name, const QString &idNo);
    MasterUtil::GuestFieldError findMissingSexOrCountryError(const FMasterDto &guest);
    // Whether the guest has a document other than the national ID, which would imply the country.
    static bool hasNonNationalDocument(const MasterGuest &person);
    void discardIdNoCheckResults(const QString &idNo);
    void discardIdNoNotices(const QString &idNo);

    // Names: see room_guests_names.cpp.

    // Asks in a notice whether the name that the user has typed over another one belongs to another guest.
    void askIfNameMeansOtherGuest(const FMasterDto &snapshot, const QString &formerName);
    // The last questions of runSaveChecks(). Checks this guest and the following ones. If a name was changed and it
    // isn't clear whether that means a different person, asks the user. Also removes a default country that is probably
    // wrong.
    void checkNamesAndCountries(int guestIndex, const Callback<> &allowed);
    void fetchLatinNameOfGuest(int guestIndex);
    void clearDefaultCountryUnlessIdCard(int guestIndex);
    // Whether a renamed guest must be another person, so that the user isn't asked.
    bool isClearlyAnotherPerson(int renamedGuest, const QString &formerName);
    void applyRenamedGuestDecision(int guestIndex, const FMasterDto &renamedGuest, IdentityMatch decision);
    // The last step of runSaveChecks(), after all questions are answered.
    void finishSaveChecks(const Callback<> &allowed);

    // Preferences: see room_guests_preferences.cpp.

    void fetchProfileAndApplyPreferences(int guestIndex);
    void applyPreferences(const QString &idNo);
    void applyServerChangeToGuest(const QString &key, const std::function<void(FMasterDto &guest)> &change);
    // Call before a save. Preferences from a guest's profile are also written to the loaded stay, so that they don't
    // count as edits.
    void removeEditedPreferencesFromLoadedStay();

    // Member cards: see room_guests_cards.cpp.

    // The source of a card number if the guest uses another person's card. Like the default of a form, this number
    // tells nothing about the guest.
    static constexpr auto cardOfOtherPerson = FactSource::FormDefault;
    void handleMemberCardEdited(int guestIndex, const QString &cardNo, bool isTyped);
    void openMemberSearch(const FMasterDto &snapshot, const QString &input);
    // Offers to use a card of the member with the guest's ID number.
    void offerMemberCards(const FMasterDto &snapshot);
    void applyMemberWithIdNo(const FMasterDto &snapshot, const VipGuestInfoDto &member);
    // `searchedIdNo` is the ID number by which the member was found, if any. `userDecision` is the answer to the
    // question whether the member replaces the guest. It is unset before the user was asked.
    void applyMemberDataToGuest(const FMasterDto &snapshot, const VipGuestInfoDto &member, bool isGuestCardHolder,
                                const QString &searchedIdNo = {}, std::optional<IdentityMatch> userDecision = {});
    void assignMemberCard(const FMasterDto &guest, const MemberWithCardDto &scannedCard,
                          std::optional<IdentityMatch> userDecision);
    // If it isn't clear whether the guest is the holder of a card, asks the user and returns true. `replace` is
    // called if the user agrees to replace the guest.
    bool askIfGuestIsMemberCardHolder(int guestIndex, const GuestFacts &holder,
                                      const std::function<void(IdentityMatch)> &replace);
    void updateCardAfterGuestReplacement(int guestIndex, const QString &cardNo);
    void removeMemberCard(int guestIndex);

    // Scanned documents: see room_guests_documents.cpp.

    struct ScanRequest
    {
        // The guest whose document was requested. Unset if key presses from before the click were still queued.
        std::optional<FMasterDto> guest;
        std::shared_ptr<void> saveDelayToken;              // delays a save until the document is scanned
        UserActionId userAction = UserActionId::current(); // shows whether the user has done something else since
    };
    // A scanned document that isn't assigned to a guest yet.
    struct PendingDocument
    {
        ScannedGuest document;
        std::shared_ptr<ScanRequest> request{};
        QString stayKey{};                         // the stay that the document belongs to; if empty, the shown one
        bool isForNextRoom = false;                // the document belongs to the next room instead
        bool isAwaitingUserAnswer = false;         // the document was processed, and waits for the user's answer
        bool needsReplacementConfirmation = false; // the document replaces a guest only if the user agrees
        bool areGuestsInHouse = false;             // the guests of the stay were already checked in
    };
    // The situation in which a document is assigned. UserTyping: the form is visible, and the user is typing,
    // perhaps a guest's name. ReplacementConfirmationRequired: the user has to agree before a guest is replaced.
    enum ScanSituation { FormHidden, FormVisible, UserTyping, ReplacementConfirmationRequired };

    void connectScannerSignals();
    void deleteWhenScansDone(QObject *scannerOwner);
    void handleFormLeft();
    void handleScanRequested();
    void handleDocumentScanned(const ScannedGuest &document);
    void handlePopupsChanged();
    // Processes the document after the key presses that came before it. If a dialog is open, the document waits
    // until it is closed.
    void queueDocument(const std::shared_ptr<PendingDocument> &pending);
    void queuePendingDocuments();
    void processDocument(const std::shared_ptr<PendingDocument> &pending);
    // Whether a guest who is added now would be saved: the user sees the form, or still has to save the stay anyway.
    bool wouldAddedGuestBeSaved();
    ScanSituation currentScanSituation() const;
    // Calls `then` with a copy of the document that also contains the name in Latin letters, because the guest
    // may have been entered or booked under that name.
    void fetchLatinNameForDocument(const ScannedGuest &document,
                                   const std::function<void(const ScannedGuest &document)> &then);
    // Like fetchLatinNameForDocument(). If `assign` replaces the name that the user is typing, discards the rest of
    // that name.
    void assignWithLatinName(const ScannedGuest &document,
                             const std::function<void(const ScannedGuest &document)> &assign);
    void assignDocument(const ScannedGuest &document, const std::shared_ptr<ScanRequest> &scan,
                        ScanSituation situation);
    // Like the option with this name. Returns null if the form has only one room.
    std::function<void()> createSwitchToRoomOfScannedGuest(const ScannedGuest &document,
                                                           const QString &stayKey = {}) const
    {
        return options.createSwitchToRoomOfScannedGuest ? options.createSwitchToRoomOfScannedGuest(document, stayKey)
                                                        : nullptr;
    }
    // Finds the guest to whom a scanned document belongs. `documentRow` is the document as returned by
    // GuestMatching::scannedGuestToRow().
    DocumentOwner findDocumentOwner(const QVariantMap &documentRow, ScanSituation situation = FormHidden,
                                    const std::shared_ptr<ScanRequest> &scan = {});
    DocumentOwnerCandidate collectDataForDocumentMatch(int guestIndex);
    int indexOfFirstUnnamedGuest(); // count() if all guests have names
    void replaceGuestByDocumentHolder(const FMasterDto &snapshot, const QVariantMap &documentRow);
    // Returns false if no co-guest can be added.
    bool addScannedSharer(const QVariantMap &documentRow);

    // Questions about scanned documents: does the holder replace a guest, or is the holder added as a co-guest? While
    // the user is typing, a notice asks. Before a save, or if the user has requested the scan, a dialog asks.

    void showReplaceOrAddNotice(int guestIndex, const QString &name, const QString &idNo, const char *question,
                                const std::function<void(const FMasterDto &snapshot)> &replace,
                                const std::optional<ScannedGuest> &sharer = {});
    void showNoticeAboutDocumentHolder(const FMasterDto &snapshot, const ScannedGuest &document);
    // `reportScannedGuest` is called after the user's answer.
    void openReplaceOrAddDialog(int guestIndex, const ScannedGuest &document, DocumentOwner::Action proposal,
                                const std::function<void()> &reportScannedGuest);
    void removeStaleGuestReplacementQuestion();
    // The steps of runSaveChecks(): asks about one document after the other, and then about renamed guests.
    void askAboutNextDocumentBeforeSave(const Callback<> &allowed);
    void askAboutDocumentBeforeSave(const ScannedGuest &document, ScanSituation situation, const Callback<> &allowed);
    // Remembers that the user hasn't decided about this scanned person yet. If there is still no answer, the next
    // save asks.
    void keepDocumentUntilUserDecides(const ScannedGuest &sharer);
    // Forgets the scanned document with this ID number, for example because the user has decided about its holder.
    void forgetPendingDocument(const QString &idNo);
    // Whether the document was scanned for the shown stay, but its holder isn't one of the guests yet.
    bool isHolderMissingInShownStay(const std::shared_ptr<PendingDocument> &pending);
    std::shared_ptr<PendingDocument> firstUndecidedDocument();
    void askAboutUndecidedDocument();
    // Keeps the questions about scanned documents as notices after the user has left the stay.
    void showNoticesAboutUndecidedDocuments();

    ShownStay &stay;
    DocumentScanner *const scanner;
    const Options options;
    IdentityCheck *const identityCheck;
    QList<std::shared_ptr<ScanRequest>> scanRequests;
    std::weak_ptr<void> saveDelayTokenOfLatestScan; // from the latest scan that the user has requested
    QList<std::shared_ptr<PendingDocument>> pendingDocuments;
    QSet<QString> scannedIdNos; // numbers of the documents scanned since the last save
    // Data about a guest that the record doesn't contain.
    struct GuestState
    {
        GuestFactLog factLog;
        QByteArrayList fieldsFilledFromProfile; // fields that were filled from the guest's profile
        // The user has replaced the guest by another person. If this person has no ID number, the next save is refused
        // once, even if the form doesn't require a number.
        bool isIdNoWarningPending = false;
    };
    GuestState &stateOf(const FMasterDto &guest) { return guestStates[guestKey(guest)]; }
    std::map<QString, GuestState> guestStates;             // by guestKey()
    std::function<bool()> isGuestReplacementQuestionValid; // whether the notice about replacing a guest still applies
    QHash<QString, QVariant> profilesByIdNo;               // guests' profiles by ID number; null while being fetched
    QString stayKeyOfProfiles;                             // the stay that the profiles belong to
    QHash<QString, QString> visitCountsByIdNo;             // number of earlier stays by ID number
};
