#pragma once

#include "screens/stay/record/shown_stay.h"
#include "ui/forms/step_form.h"

// A step of a stay's form. It edits the record that the screen shows: it fills its fields from it and writes them back
// when it is left and before anything is saved. Its name and title are those that its screen has for it.
class StayStep : public Step
{
    Q_OBJECT

public:
    explicit StayStep(ShownStay &stay)
        : stay(stay)
    {}

    // Fills the fields from the record, without any reaction to it.
    virtual void setPageValues() {}
    // Writes what the user changed into the record.
    virtual void getPageValues() {}

    // Of several guests or blocks the one that is shown.
    virtual int shownPart() const { return 0; }
    virtual void showPart(int) {}

    // What was begun and isn't part of the record, for who saves or closes the screen; mostly nothing.
    virtual QString unfinishedInputText() const { return {}; }

    // What a member found by short key is for here, as a screen says it.
    virtual QString memberSearchPurpose() const { return QStringLiteral("list"); }

    // Asked before a save, for what only the server can allow.
    virtual void confirm(const Callback<> &allowed) { allowed(); }

    // The next step of a new stay opens with this one done.
    bool canLeave() override;

    void closed() override
    {
        getPageValues();
        stay.notifyEdited();
    }

protected:
    ShownStay &stay;
};

// What a step holds, in a few lines beside the form.
class StaySummary : public StepPanel
{
    Q_OBJECT

public:
    explicit StaySummary(ShownStay &stay)
        : stay(stay)
    {}

    virtual void setPageValues() {}

protected:
    ShownStay &stay;
};
