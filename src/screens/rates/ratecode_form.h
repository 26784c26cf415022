#pragma once

#include "screens/prices/rate_view.h"

class ElidedLabel;
template <class T>
class RecordForm;

// What a rate code is: its name, when it is valid, and what a stay takes over from it. It is read until somebody adds
// or changes one.
class RatecodeForm : public RateView
{
    Q_OBJECT

public:
    explicit RatecodeForm(ChosenRate &chosen);

    // The chosen rate code, or nothing until its answer is there.
    void read();
    // Cancel leaves the view, when it was opened for this.
    void add(bool leavesAfter);
    bool holdsWork() const override { return isTyped; }

private:
    void filled();
    void askGroup();
    void save(CodeRatecode typed, const Reply<CodeRatecode> &saved);

    ChosenRate &chosen;
    const int rateCodeMaxDay; // so many days from today a rate code may be valid
    bool isNewAdd = false;
    bool isTyped = false;
    bool isGroups = false; // the group has a rate code of this name
    Latest latestGroup;

    RecordForm<CodeRatecode> *form;
    ElidedLabel *createDate, *updateDate;
    QLabel *isX, *groupNote;
};
