#pragma once

#include "screens/stay/record/shown_stay.h"
#include "ui/forms/step_form.h"

// The width for captions in forms with long ones: `form->measures.maxHeaderWidth = longCaptionWidth`.
inline constexpr double longCaptionWidth = 140;

// A step of the form in which the user edits a stay. The step fills its fields from the displayed record. It writes
// them back before a save, and when the user goes to another step. The screen sets the name and title of the step.
class StayScreenStep : public Step
{
    Q_OBJECT

public:
    explicit StayScreenStep(ShownStay &stay)
        : stay(stay)
    {}

    // Fills the fields from the record. This must not trigger the actions that follow an edit by the user, such as a
    // request for a new price.
    virtual void setPageValues() {}
    // Gets the user's changes from the fields, and writes them into the record.
    virtual void getPageValues() {}

    // Returns the index that the shown guest has in `record`, which may be another version of the shown record. For a
    // reservation, this is the index of the shown block, which consists of rooms with the same type, dates and price.
    virtual int shownGuestOrBlockIndex(const FMasterDto &) const { return 0; }
    virtual void showGuestOrBlockAtIndex(int) {}

    // Returns a warning about input that isn't part of the record, such as a deposit that was entered but not
    // taken.
    virtual QString enteredDepositNotTakenWarning() const { return {}; }

    // Returns how this step uses a membership card that the user finds with the keyboard shortcut for the member
    // search: "use" assigns the card to the guest, "account" pays with it, and "list" only displays it.
    virtual QString memberSearchPurpose() const { return QStringLiteral("list"); }

    // Called before a save, for checks that need the server. Runs `allowed` if they pass.
    virtual void runSaveChecks(const Callback<> &allowed) { allowed(); }

    // Writes the fields into the record, and returns whether they are valid. If so, also enables the next step, which
    // is still disabled in a new stay.
    bool validateBeforeLeaving() override;

    void closed() override
    {
        getPageValues();
        stay.notifyRecordChanged();
    }

protected:
    // Call when the step is opened. The next time, the record opens on this step.
    void openRecordOnThisStepNextTime() { stay->selectedStepName = stepName; }

    ShownStay &stay;
};

// A few lines beside the form that summarise a step.
class StepSummaryPanel : public StepPanel
{
    Q_OBJECT

public:
    explicit StepSummaryPanel(ShownStay &stay)
        : stay(stay)
    {}

    // Updates the lines from the record.
    virtual void setPageValues() {}

protected:
    ShownStay &stay;
};
