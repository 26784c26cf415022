#pragma once

#include "hotel/stay.h"
#include "ui/callout_panel.h"

class DateField;
class Grid;
class NumericTextinput;
class QLabel;

// What each night costs that a stay has before it. The caller hears when prices were changed.
class ResrvEditRsvRateCalloutPanel : public CalloutPanel
{
    Q_OBJECT

public:
    // Without the right to change them, the nights are only shown.
    ResrvEditRsvRateCalloutPanel(const FMasterDto &stay, const QList<RsvRate> &rsvRateList, bool mayChange);

protected:
    QList<RsvRate> nights() const;
    void setNights(const QList<RsvRate> &nights);
    // Above the nights.
    void addTools(QLayout *tools);

private:
    void save();
    // Asks for each new price whether this user may give it.
    void ask(QList<RsvRate> firsts, const QList<RsvRate> &changed);

    const QString rmtype, ratecode;
    const QList<RsvRate> before;
    Grid *grid;
    QLabel *sumLabel;
};

// A long stay has many nights: a price is set for some days at once.
class EditRsvRateForLBF : public ResrvEditRsvRateCalloutPanel
{
    Q_OBJECT

public:
    EditRsvRateForLBF(const FMasterDto &stay, const QList<RsvRate> &rsvRateList, bool mayChange);

private:
    DateField *beginDate, *endDate;
    NumericTextinput *price;
};
