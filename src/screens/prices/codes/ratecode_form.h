#pragma once

#include "screens/prices/days/rate_view.h"

template <class T>
class RecordForm;

// What a rate code is: its name, when it is valid, and what a stay takes over from it. It is read until somebody adds
// or changes one.
class RatecodeForm : public RateView
{
    Q_OBJECT

public:
    explicit RatecodeForm(RateSelection &chosen);

    // The chosen rate code, or nothing until its answer is there.
    void showChosenRatecode();
    // Begins a new one; Cancel leaves the view, which was opened for this.
    void startNewRatecode();

private:
    CodeRatecode createDefault() const;
    void updateNotes();
    void fetchGroupRatecode();

    RateSelection &rateSelection;
    const int rateCodeMaxDay; // so many days from today a rate code may be valid
    bool closesOnCancel = false;
    bool existsInGroup = false; // the group has a rate code of this name
    StaleReplyFilter latestGroup;

    RecordForm<CodeRatecode> *form;
    QLabel *isX, *groupNote;
};
