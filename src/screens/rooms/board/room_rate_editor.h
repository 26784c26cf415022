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
    void queryRate(const FMasterDto &stayTemplate, const QString &rmtype, int roomCount);
    void clearValues();
    void setReadOnly(bool readOnly);

    QString rmtype() const { return stayForRate.masterBase.rmtype; }
    Money rackRate() const { return stayForRate.masterBase.rackRate; } // the normal price
    Money currentRate() const { return stayForRate.masterBase.realRate; }
    bool isRateEdited() const
    {
        const auto priceFromServer = stayForRate.masterBase.negoRate;
        return currentRate() != priceFromServer;
    }
    // Returns an error text if rooms of this type can't be booked for these hours.
    QString hourlyBookingError(const StayPeriod &hours) const;
    // Calls `allowed` if the rate is known and the user may offer it.
    void validateRate(const Callback<> &allowed);

Q_SIGNALS:
    // Emitted if the rate requires a minimum number of hours.
    void minimumHoursChanged(double hours);

private:
    void validateEnteredRate(const Callback<> &valid);

    FMasterDto stayForRate; // a copy of the template with this room type; it contains the rate
    Pricing pricing;
    QStringList lastRateQueryKey; // identifies the rate that is displayed
    QLabel *roomTypeLabel;
    NumericTextinput *rateInput;
};
