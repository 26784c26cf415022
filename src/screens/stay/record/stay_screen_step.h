#pragma once

#include "screens/stay/record/shown_stay.h"
#include "ui/forms/step_form.h"

// A step of a stay's form. It fills its fields from the shown record. It writes them back when the user goes to
// another step, and before a save. The screen sets its name and title.
class StayScreenStep : public Step
{
    Q_OBJECT

public:
    explicit StayScreenStep(ShownStay &stay)
        : stay(stay)
    {}

    // Fills the fields from the record. This must not trigger the actions that follow when the user edits a
    // field.
    virtual void setPageValues() {}
    // Writes the user's changes into the record.
    virtual void getPageValues() {}

    // Returns the index of the guest or block that the step shows, if there are several.
    virtual int shownGuestOrBlockIndex() const { return 0; }
    virtual void showGuestOrBlockAtIndex(int) {}

    // Returns a warning about input that isn't part of the record, such as a deposit that was entered but not
    // taken.
    virtual QString enteredDepositNotTakenWarning() const { return {}; }

    // Returns what a member is searched for with the keyboard shortcut: "use" assigns the card to the guest,
    // "account" pays with it, "list" only shows the card.
    virtual QString memberSearchPurpose() const { return QStringLiteral("list"); }

    // Called before a save, for checks that need the server. Runs `allowed` if they pass.
    virtual void runSaveChecks(const Callback<> &allowed) { allowed(); }

    // Whether the step is valid. If so, also enables the next step of a new stay.
    bool validateBeforeLeaving() override;

    void closed() override
    {
        getPageValues();
        stay.notifyRecordChanged();
    }

protected:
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

    virtual void setPageValues() {}

protected:
    ShownStay &stay;
};
