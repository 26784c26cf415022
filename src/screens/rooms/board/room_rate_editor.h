#pragma once

#include "hotel/rate/pricing.h"

#include <QWidget>

class NumericTextinput;
class QLabel;

// Displays the rate of a room type in a quick check-in. The rate comes from the server, and the user can edit it.
class RoomRateEditor : public QWidget
{
    Q_OBJECT

public:
    RoomRateEditor();

    // Fetches the rate, unless it is displayed already.
    void queryRate(const FMasterDto &stayTemplate, const QString &rmtype, int rooms);
    void clearValues();
    void setReadOnly(bool readOnly);

    QString rmtype() const { return stay.masterBase.rmtype; }
    Money rackRate() const { return stay.masterBase.rackRate; }
    Money value() const { return stay.masterBase.realRate; }
    bool isModified() const { return stay.masterBase.realRate != stay.masterBase.negoRate; }
    // Returns an error text if rooms of this type can't be booked for these hours.
    QString hoursError(const StayTime &hours) const;
    // Calls `allowed` if the rate is known and the user may offer it.
    void validateRate(const Callback<> &allowed);

Q_SIGNALS:
    // Emitted if the rate requires a minimum number of hours.
    void minimumHoursApplied(double hours);

private:
    FMasterDto stay;
    Pricing pricing;
    QStringList lastQuery;
    QLabel *label;
    NumericTextinput *rate;
};
