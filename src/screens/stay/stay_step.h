#pragma once

#include "screens/stay/shown_stay.h"
#include "ui/forms/step_form.h"

// A step of a stay's form. It edits the record that the screen shows: it fills its fields from it and writes them back
// when it is left and before anything is saved.
class StayStep : public Step
{
    Q_OBJECT

public:
    StayStep(ShownStay &stay, const QString &stepName, const QString &titleKey)
        : Step(stepName, titleKey)
        , stay(stay)
    {}

    // Fills the fields from the record, without any reaction to it.
    virtual void setPageValues() {}
    // Writes what the user changed into the record.
    virtual void getPageValues() {}

    // What was begun and isn't part of the record, as a question for who closes the screen; mostly nothing.
    virtual QString unfinished() const { return {}; }

    // Asked before a save, for what only the server can allow.
    virtual void confirm(const Reply<> &allowed) { allowed(); }

    // The next step of a new stay opens with this one done.
    bool closing() override;

    void closed() override
    {
        getPageValues();
        stay.edited();
    }

protected:
    ShownStay &stay;
};

// What a step holds, in a few lines beside the form.
class StaySummary : public StepPanel
{
    Q_OBJECT

public:
    StaySummary(ShownStay &stay, const QString &stepName, const QString &titleKey)
        : StepPanel(stepName, titleKey)
        , stay(stay)
    {}

    virtual void setPageValues() {}

protected:
    ShownStay &stay;
};
