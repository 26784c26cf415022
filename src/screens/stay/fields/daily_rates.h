#pragma once

#include "hotel/stay/stay.h"
#include "ui/panels/callout_panel.h"

class NumericTextinput;
class QLabel;

namespace DailyRates {
// One row for each night; what a market activity does to them stands in rows of its own.
QList<RsvRate> withoutMarketActivities(QList<RsvRate> rows);
// Shows what each night of a stored stay costs; who may changes it.
void open(const FMasterDto &stay, bool mayChange, const Callback<> &changed);
} // namespace DailyRates

// What each of these nights costs. The caller hears when prices were changed.
class ResrvEditRsvRateCalloutPanel : public CalloutPanel
{
    Q_OBJECT

public:
    // Without the right to change them, the nights are only shown.
    ResrvEditRsvRateCalloutPanel(const FMasterDto &stay, const QList<RsvRate> &nights, bool mayChange);

protected:
    void setInitialFocus() override;

    const QList<RsvRate> nights;
    QList<NumericTextinput *> prices; // of each night
    QWidget *initialFocus;            // is typed in when the panel opens

private:
    void showSum();
    void save();
    // Asks for each new price whether this user may give it.
    void checkPricesAllowed(QList<RsvRate> left, const QList<RsvRate> &changed);

    const QString rmtype, ratecode;
    QLabel *sumLabel;
};

// A long stay has many nights: a price is set for some days at once.
class EditRsvRateForLBF : public ResrvEditRsvRateCalloutPanel
{
    Q_OBJECT

public:
    EditRsvRateForLBF(const FMasterDto &stay, const QList<RsvRate> &nights, bool mayChange);
};
