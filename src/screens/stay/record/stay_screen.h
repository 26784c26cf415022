#pragma once

#include "app/window/module_area.h"
#include "app/window/tray.h"
#include "screens/stay/record/stay_screen_step.h"
#include "ui/panels/popup.h"
#include "ui/panels/selection.h"

class QLabel;
class QPushButton;
class QScrollArea;
struct Fault;

// The base class of the screens that edit a stay or a reservation. It shows the steps of the form with their
// summaries, and loads, saves and closes the record. Unsaved edits aren't lost: if the user opens another screen, the
// record is put into the tray, the list of unfinished records. If the user closes the record, the screen asks whether
// to save it.
class StayScreen : public HistroyClient
{
    Q_OBJECT

public:
    // Opens a record. `data` is a stay, alone or with the step to show, or a tray item. Without data, a new stay is
    // created.
    void dealWithData(const QVariant &data) override;
    // Returns the data with which the user can come back to the record.
    QVariant returnHistroyData() override;
    void opened() override;
    void closed() override;
    void refresh() override;
    void updateTrayItem() override;
    Num unsavedRecordTrayId() const override;
    void confirmLeave(const Callback<> &proceed) override;
    bool checksInvalidInputOnLeave() const override { return true; }
    // The keyboard shortcut of this screen opens a new record. Unsaved edits of the current one are kept in the
    // tray.
    bool restartsIfAlreadyOpen() const override { return true; }
    // Returns what the shown step does with a member card that the user searches for, for example pays with it.
    QString memberSearchPurpose() const override;

protected:
    // A step of the form with its summary, or only one of them.
    struct StepPageDefinition
    {
        QLatin1String name; // stored in the record, to reopen it on this step
        const char *title;
        char key;             // the shortcut, together with Alt
        StayScreenStep *step; // null if the page only has a summary
        StepSummaryPanel *summaryPanel = nullptr;
    };
    struct ScreenConfiguration
    {
        QLatin1String key; // name of the screen
        bool isResrv;      // whether the screen edits reservations
        // Refers to a global variable. The screen writes the open stay to it, and the rest of the program reads it
        // there.
        std::shared_ptr<const FMasterDto> &globalOpenStayRecord;
        int requiredStepCount = 3; // steps that a new stay must pass before it is saved
    };

    explicit StayScreen(const ScreenConfiguration &configuration);
    // Call once, in the constructor of the screen.
    void setPages(const QList<StepPageDefinition> &pages, const QList<QPushButton *> &buttons);

    // Why a record is saved; for the save functions of the derived screens. These can also save a new record
    // automatically when the user has completed the last required step.
    enum SaveTrigger { SaveRequestedByUser, RequiredStepsCompleted };

    virtual FMasterDto createDefaultRecord() = 0;
    virtual void save() = 0; // sends the record to the server
    // Returns the step on which a record opens if no other one is requested.
    virtual QString initialStepName() const = 0;
    // Called when the user closes the record. By default, returns to the previous screen.
    virtual void leaveScreenWithoutAsking();
    // Opens the room board. If the user has no permission to see it, returns to the previous screen.
    void leaveToRoomBoard();
    // Updates buttons and steps after another record was loaded.
    virtual void setPageStatus();

    // Replaces the shown record by a new one, or by another version of it, such as the server's reply to a save. The
    // same guest or block stays selected. If `record` has unsaved edits, `baseVersion` is the server's version that the
    // user has edited.
    void showRecord(const FMasterDto &record, const std::optional<FMasterDto> &baseVersion = {});
    // Writes the fields of all steps into the record.
    void getStepValues();
    // Returns the data with which another screen can continue to edit this stay, including unsaved edits. If
    // there are none, the other screen opens on `step`.
    QVariant dataForOtherScreen(const QString &step = {});
    // Shows a message beside the title until another step is selected.
    void showStatusMessage(const QString &text);
    // Shows `text` after a save. Adds a warning if the user has entered a deposit that isn't taken yet.
    void showSaveResult(const QString &text);
    // Whether a dialog is open, for example about the holder of a member card. Nothing may be saved until the
    // user has answered it.
    bool isQuestionOpen() const { return Popup::isCoveredByModalPopup(this); }
    // Disables the save button until the server has replied.
    void setSaveButtonDisabled(bool isDisabled);
    // Updates the form after a failed save:
    // - An earlier save of the same form has reached the server: shows the saved record, without later edits.
    // - The server may have saved the stay although its reply was lost: reloads the stay, and keeps the user's edits.
    // - The server has refused the save because the stay has ended meanwhile: shows that.
    // - The user has cancelled the save in favour of a colleague's values: shows those.
    void reloadAfterFailedSave(const Fault &fault);

    ShownStay stay;
    StepContainer *stepContainer;
    QPushButton *saveBtn, *closeBtn;

private:
    // Creates the column with the summaries, beside the steps.
    QScrollArea *createSummaryArea();
    void keepSummaryOfShownStepVisible(QScrollArea *summaryArea);
    void connectToStay();
    void showTitle();
    void fetchMainGuestName();

    // Opening a record

    void openTrayItem(TrayData item);
    // Asks whether to continue with the unsaved edits of this stay that are in the tray.
    void askToRestoreUnsavedEdits(const TrayData &trayItem);
    // Like showRecord(), but selects the given guest or block.
    void replaceRecord(const FMasterDto &record, const std::optional<FMasterDto> &baseVersion = {},
                       int guestOrBlockIndex = 0);
    void showTitleAndRequestedStep();
    // Returns the index that the shown guest or block has in `record`, if there are several.
    int shownGuestOrBlockIndex(const FMasterDto &record) const;
    void showGuestOrBlockAtIndex(int guestOrBlockIndex);
    // The field that had the focus when the user left the record, with the position of the cursor.
    struct FocusPosition
    {
        QPointer<QWidget> field;
        SavedTextSelection textSelection;
    };
    void restoreFocus(const FocusPosition &position);

    // Steps

    // Returns the index of the step on which the loaded record should open, or -1 if it contains none.
    qsizetype findRequestedStepIndex() const;
    // Enables all steps of a stored stay. In a new stay, enables the steps up to the one that it opens on. Each later
    // step is enabled when the step before it is valid.
    void enableSteps();
    // Opens a step after a keyboard shortcut. For a new stay, first checks the required steps before it, and
    // stops at the first invalid one.
    void goToStepIfEarlierStepsValid(const QString &requestedStep);
    // Validates the required steps before the requested one. Returns false if one of them is invalid. Otherwise,
    // enables the requested step if it is a required one itself.
    bool enableStepIfEarlierStepsValid(const QString &requestedStep);

    // Saving and reloading

    // Saves the record. If a step contains an open form with its own unsaved input, first asks whether to save
    // that, too.
    void saveRecordAndForms();
    // Shows what an earlier save of the same form has saved.
    void fetchAndShowSavedVersion();
    // Shows the server's current version with the user's unsaved edits. Then tells the user which edits were lost to a
    // colleague's change, unless the message about `failedSave` has already said so.
    void mergeWithServerVersion(FMasterDto current, const Fault &failedSave);
    void reportLostEdits(FMasterDto edited, FMasterDto loaded, const FMasterDto &current, const FMasterDto &merged);
    // Reloads the record from the server, without the user's edits.
    void discardEditsAndReload();

    // Leaving the record

    void requestClose();       // called by the close button
    void offerSaveThenLeave(); // leaves at once if there are no changes
    // Asks whether to save the changes. `discardTextKey` is the text key of the button that runs `discard` instead.
    void askSaveOrDiscard(const char *discardTextKey, const std::function<void()> &discard);
    // Asks whether to leave although the user has entered a deposit that isn't taken yet.
    void askToLeaveWithoutDeposit(StayScreenStep *depositStep, const QString &warning, const Callback<> &proceed);
    // If a server reply changes the record after the user has left the screen, updates the copy in the tray.
    void updateTrayItemIfScreenClosed();
    // Returns the tray item that this screen has stored, or null if it was changed or discarded elsewhere since.
    const TrayData *findOwnTrayItemIfUnchanged() const;
    // Creates an item with the record and with what the form shows of it.
    TrayData createTrayItem();

    ScreenConfiguration screenConfiguration;
    QLabel *title;              // the guest, the room and the balance
    QLabel *statusMessageLabel; // the result of the last action
    // The latest balance from the server; the one in the record may be older.
    std::optional<Money> latestBalance;
    bool needsReload = false; // a copy from the tray is shown, which opened() reloads
    QHash<QString, FocusPosition> lastFocusPositionByTrayItemId; // keyed by trayItemId()
    FocusPosition focusPositionToRestore;
    // The record as last saved to the tray. Empty if it wasn't saved there since it was opened.
    FMasterDto lastTrayRecord;
    // The user has closed the record without changes, so it isn't kept in the tray.
    bool wasFormClosedWithoutEdits = false;
    QList<StepPageDefinition> pages;
    StaleReplyFilter latestStayRequest;
};
