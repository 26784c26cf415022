#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_query.h"
#include "screens/stay/record/shown_stay.h"

class AdvanceReceipt;
class Grid;
class MasterQuickClieckStepContainer2; // the step for the guests of a room
class QLabel;
class StaySave;
class StepContainer;
struct ScannedGuest;

// Checks in several rooms together, such as a tour group: first all guests, room by room, then the deposits.
class MasterQuickClient : public HistroyClient
{
    Q_OBJECT

public:
    MasterQuickClient();

    // `data` is the list of rooms to check in. Without a list, the screen keeps the rooms that it already shows.
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override;
    void opened() override;
    void closed() override { inputPauseToken.reset(); }
    void refresh() override;
    void confirmLeave(const Callback<> &proceed) override;
    bool checksInvalidInputOnLeave() const override { return true; } // warns of invalid numbers in the fields

private:
    void createLayout();
    void createStepSummaryPanels();
    void connectRoomList();
    void connectButtons();
    void connectSteps();
    void connectStays();
    void handleStepChanged(const QString &stepName);
    void mergeWithServerVersion(const FMasterDto &current, const Fault &failedSave);
    void handleStayReplaced();
    void reloadRoomList();
    void showRoomList(const QList<ResrvListDto> &lines);
    // Returns the index of the stay's room, or -1.
    int roomIndexOfStay(Num stayId) const;
    int shownRoomIndex() const { return roomIndexOfStay(shownRoomStay->masterBase.id); }
    // Returns the index of the first room whose guests haven't been checked in yet, starting at `firstIndex`. If there
    // is none, returns the number of rooms.
    int nextRoomIndexToCheckIn(int firstIndex) const;
    void saveOrDiscardEditsThenShowRoom(int roomIndex);
    // Guests arrive in any order, so a scanned document may belong to another room than the shown one. Finds this room
    // by the guest's name, or by the stay that was shown during the scan. Returns the id of the room's stay, or nothing
    // if the document belongs to the shown room.
    std::optional<Num> findOtherRoomOfScannedGuest(const ScannedGuest &document, const QString &stayIdAtScan) const;
    // Returns the ids of the stays with this status that have a matching guest whose ID number is still missing.
    QList<Num> findStaysMissingDocument(const QString &status,
                                        const std::function<bool(const MasterGuest &)> &matches) const;
    // Returns a function that switches to the room that findOtherRoomOfScannedGuest() has found; null if there is none.
    std::function<void()> createSwitchToRoomOfScannedGuest(const ScannedGuest &document, const QString &stayIdAtScan);
    void switchToRoomAndAssignDocument(Num stayId, const ScannedGuest &document);
    void loadRoom(int roomIndex, const Callback<> &proceed = {});
    void showStay(const FMasterDto &stay);
    // Shows this guest of the shown room in the summaries and the deposit step.
    void showGuestSummaryAndDeposit(const FMasterDto &guest);
    void showTitle();

    // Continues confirmLeave() after the warning of a deposit that isn't taken yet.
    void finishScansThenAskToSave(const Callback<> &proceed);
    // If there are unsaved edits, asks whether to save them before running `proceed`.
    void askToSaveUnsavedGuests(const Callback<> &proceed);
    // Saves the guests of the shown room, then runs `then`. If no document was scanned for the booker, asks for
    // confirmation first, unless the user has already confirmed it.
    enum MissingDocument { AskIfMissing, ConfirmedAsMissing };
    void save(const std::function<void()> &then, MissingDocument missingDocument = AskIfMissing);
    // The next steps of a save, in this order. `inputPause` delays key presses until the save has ended or was refused.
    void validateGuests(const std::function<void()> &then, MissingDocument missingDocument,
                        const std::shared_ptr<void> &inputPause);
    void confirmAndSaveGuests(const std::function<void()> &then, const std::shared_ptr<void> &inputPause);
    void saveConfirmedGuests(const std::function<void()> &then);
    void connectSave(StaySave *save, const std::function<void()> &then);
    // `previousId` is the id of the stay before the save.
    void showSavedStay(const FMasterDto &savedStay, Num previousId);
    bool isBookerWithoutDocument() const;
    void setSaving(bool isOn);
    void showNextRoom();
    // Discards unsaved edits, and continues with the deposit.
    void discardEditsAndOpenDeposit();
    void offerReservationDepositTransfer();
    void openShownStay();

    QList<ResrvListDto> resrvDetailList; // the rooms to check in
    ShownStay shownRoomStay;             // the main guest and the sharers of the shown room
    ShownStay shownGuest;                // the one of these guests whom the user has selected in the guest step
    StaleReplyFilter latestRoomRequest, latestRoomListRequest, latestSaveCheck;
    std::shared_ptr<void> inputPauseToken; // delays key presses and scanned documents until the next room is shown
    std::weak_ptr<void> activeSave;        // alive while the current room is being saved
    // The reservation whose deposit may be transferred to the rooms that were checked in.
    Num reservationIdForDepositTransfer;
    Num stayIdShownBeforeScan; // the room that was shown before a scanned document switched to another one
    // The stays that were shown before, by room number. Some documents are only scanned when the next room is shown.
    // These stays then tell to which room the document belongs.
    QHash<QString, FMasterDto> lastLoadedStayByRoom;

    Grid *dgDetail;              // the list of rooms
    QLabel *title, *noticeLabel; // the shown guest; the result of the last action
    QWidget *stepSummaryBar;
    StepContainer *steps;
    MasterQuickClieckStepContainer2 *guestStep;
    AdvanceReceipt *depositStep;
    QPushButton *preBtn, *nextBtn; // show the previous or the next room
    QPushButton *okBtn, *cxlBtn;   // save the guests, or discard the edits
    QPushButton *openMasterBtn;    // opens the stay on another screen
    QPushButton *doorCardsButton;  // makes the door cards of all rooms
    QPushButton *printBtn;         // prints the registration form
    QPushButton *closeBtn;
};
