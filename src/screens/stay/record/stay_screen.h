#pragma once

#include "app/window/module_area.h"
#include "app/window/tray.h"
#include "screens/stay/record/stay_step.h"
#include "ui/panels/popup.h"
#include "ui/panels/selection.h"

class QLabel;
class QPushButton;
struct Fault;

// The frame of the screens in which a stay or a reservation is made and kept: the steps of its form, a summary of each
// beside it, and what happens to the record on the way in and out.
//
// Nothing typed is lost: whoever leaves the screen finds the record in the tray, and closing asks about changes.
class StayScreen : public HistroyClient
{
    Q_OBJECT

public:
    // A stay, alone or with the step to show; a parked one; or nothing for a new one.
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override;
    void opened() override;
    void closed() override;
    void refresh() override;
    void saveToTray() override;
    Num openTrayItemId() const override;
    void confirmLeave(const Callback<> &go) override;
    bool isRecordEditor() const override { return true; }
    // The screen's short key goes on to the next one; what isn't saved yet waits in the tray.
    bool opensNewRecord() const override { return true; }
    // The shown step says so.
    QString memberSearchPurpose() const override;

protected:
    struct Page
    {
        QLatin1String name; // the record remembers it
        const char *title;
        char key;       // together with Alt
        StayStep *step; // none where there is only something to know
        StaySummary *summary = nullptr;
    };
    struct ScreenType
    {
        QLatin1String key; // of the screen
        bool isResrv;
        std::shared_ptr<const FMasterDto> &currentStay; // where the rest of the program finds the stay
        int requiredSteps = 3;                          // that a new one takes until it is saved
    };

    explicit StayScreen(const ScreenType &kind);
    // Called once, by the constructor of the screen.
    void setPages(const QList<Page> &pages, const QList<QPushButton *> &buttons);

    virtual FMasterDto newRecord() = 0;
    virtual void save() = 0;
    // The step that a record opens on when none is wanted.
    virtual QString firstStep() const = 0;
    // Where its close button leads to: back.
    virtual void leave();
    // To the room board, for who may see it.
    void leaveToRoomBoard();
    // After another record came: which buttons and steps there are.
    virtual void setPageStatus();

    // Takes the place of the shown record: a fresh one, or the server's answer to a save.
    void showRecord(const FMasterDto &record);
    // Has all steps write into the record.
    void getStepValues();
    // For another screen that goes on with the stay, with what was typed here or on a step of its own.
    QVariant handoverData(const QString &step = {});
    // Beside the title, where one looks; gone with the next step.
    void showStatus(const QString &text);
    // After a save, which takes no amount that is only typed.
    void showSaveResult(const QString &text);
    // What was typed last has opened a question, such as whose member card it is: nothing is saved before its answer.
    bool isQuestionOpen() const { return Popup::covers(this); }
    // Whoever saves once more waits for the answer.
    void setSaving(bool isOn);
    // Where nobody knows whether it was saved, what the hotel has is shown under what was typed. Who gives way to a
    // colleague sees what that one typed.
    void reloadAfterFailure(const Fault &fault);
    // A stored stay has one place in the tray, however often it was fetched.
    static Num trayId(const FMasterDto &stay);

    ShownStay stay;
    StepContainer *steps;
    QPushButton *saveBtn, *closeBtn;

private:
    void showTitle();
    void fetchMainGuest();
    // With the form that is open on a step, once the user has said so.
    void submitAndSave();
    // On a new stay through the steps that come first, up to one that lacks something.
    void goToStep(const QString &step);
    void closeScreen();
    void confirmAndLeave();
    // About what was changed; who doesn't save it gives it up.
    void confirmSave(const char *otherwise, const std::function<void()> &giveUp);
    // Once more from the server, without what was typed.
    void load();
    // Offers what was typed earlier and never saved.
    void offerUnsaved(const TrayData &parked);
    // What the hotel answers when the form was left already goes with the work.
    void updateTrayItem();
    // As it was left, unless somebody has gone on with it elsewhere, or given it up.
    const TrayData *unchangedTrayItem() const;
    // Shows the record that came.
    void resetView();
    // A new stay opens its steps one after the other, a stored one has them all.
    void enableSteps();
    // Of several guests or blocks, one of which a step shows at a time.
    int shownPart() const;
    void showPart(int part);
    // The field that somebody typed in when the work was left, for who comes back to it.
    struct FocusPosition
    {
        QPointer<QWidget> field;
        Selection selection;
    };
    void restoreFocus(const FocusPosition &place);
    // The place of the step that the record was left at or shall be shown with; -1 for none.
    qsizetype requestedStepIndex() const;

    ScreenType screenType;
    QLabel *title;                                // who, which room, what is owed
    QLabel *notice;                               // what has just been done
    std::optional<Money> latestBalance;           // more recent than the record
    bool isOutdated = false;                      // shown as it was left; opened() reads it again
    QHash<QString, FocusPosition> focusPositions; // by the work's id
    FocusPosition requestedFocus;
    FMasterDto lastTrayRecord;      // as it went into the tray last
    bool isClosedUnchanged = false; // closed without a change: nothing to come back to
    QList<Page> pages;
    StaleReplyFilter latestLoad;
};
