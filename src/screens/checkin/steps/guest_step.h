#pragma once

#include "screens/stay/guests/room_guests.h"
#include "screens/stay/record/stay_screen_step.h"

class SingleChoiceButtonBar;
class DocumentScanner;
class GuestForm;
class MemberCardReaderButton;
class SuggestedRecordsCallback;
class SuggestDataInput;
struct ScannedGuest;

// Edits the guests of a room one at a time: the main guest and up to four others. The user enters them, or scans
// their documents.
class MasterStepContainer2 : public StayScreenStep, public GuestEditorInterface
{
    Q_OBJECT

public:
    explicit MasterStepContainer2(ShownStay &stay);

    // Also reads documents while another step is shown, from the day of arrival until the check-in. Stops when `owner`
    // is destroyed.
    void scanDocumentsOnAllSteps(QObject *owner);
    void opened() override;
    void closed() override;
    void setPageValues() override; // fills the fields from the stay
    void getPageValues() override; // writes the fields into the stay
    // In this step, both functions are about guests. In a reservation's steps, they are about its blocks.
    int shownGuestOrBlockIndex(const FMasterDto &otherVersion) const override;
    void showGuestOrBlockAtIndex(int index) override;
    // "use": if the user searches a member while this step is open, the guest gets the member's card.
    QString memberSearchPurpose() const override { return QStringLiteral("use"); }
    bool validate() override;
    void runSaveChecks(const Callback<> &allowed) override;

    void addGuest();
    // Like addGuest(), but only if the shown guest is valid.
    void validateAndAddAnotherGuest();
    const FMasterDto &selectedGuest() override { return shownGuest(); } // the form shows the selected guest
    QHash<QString, ScannedGuest> scannedGuestsByIdNo() const override;
    void handleSaved(const FMasterDto &answer) override;
    void assignScannedDocuments() override;

protected:
    // For subclasses, which can change the options.
    MasterStepContainer2(ShownStay &stay, RoomGuests::Options options, DocumentScanner *scanner);

    // Offers the scanned documents in the drop-down list of the name field.
    virtual void offerScannedGuests(const QList<ScannedGuest> &documents);
    virtual void searchGuestProfiles(const QString &input, const SuggestedRecordsCallback &answer);
    virtual void removeShownGuest();
    void showGuestAfterAddOrRemove(int index);

    // Returns the shown guest, or the last one if the shown one was just removed.
    FMasterDto &shownGuest() const { return guests->at(std::min(shownGuestIndex, guests->count() - 1)); }

    SuggestDataInput *nameinput;
    GuestForm *guestForm;
    DocumentScanner *warnBtn; // the button that starts a scan
    MemberCardReaderButton *memReadCard;
    QPushButton *btn_addvip;       // shows the guest's member card, or registers the guest as a member
    SingleChoiceButtonBar *btnbar; // a number for each guest, if there are several
    RoomGuests *guests;
    int shownGuestIndex = 0;

private:
    void createLayout();
    void connectButtons();
    void connectGuestForm();
    void connectMemberCardReader();
    void connectGuests();
    void selectGuestIfCurrentIsValid(int index);
    // Shows this guest, even if the form already shows the guest with this index.
    void showGuestAt(int index);
    void refreshGuestForm();
    void rebuildGuestSelectionButtons();
    void updateFieldLocks();
    void suggestNames(const QString &input, const SuggestedRecordsCallback &answer);
    void handleNameEdited();
    // Shows the membership card, or registers the guest as a member.
    void showOrCreateMemberCard();
    void applyForNewMemberCard(); // for hotel groups that manage their members in another system
    void openProfile();
    void updateScanningOnAllSteps();

    QPushButton *addBtn, *subBtn; // add a guest, and remove the shown one
    QPushButton *btn_guest_file;  // opens the guest's profile, which the hotel keeps after the stay

    QPointer<QObject> contextWhileScreenOpen;    // set by scanDocumentsOnAllSteps(); null after the screen was closed
    QPointer<QObject> allStepsScannerConnection; // exists while documents are read on all steps
    Num shownStayId;
    FMasterDto guestDuringMemberCardRead; // the guest whose card is being read
    QVariantList scannedGuestRows;        // scanned documents, offered while the name field is empty
};
