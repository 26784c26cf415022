#pragma once

#include "hotel/rate/pricing.h"

#include <QWidget>

class NumericTextinput;
class QLabel;

// What a room type costs in a quick check-in: as the hotel has it, or as typed.
class RoomRateEditor : public QWidget
{
    Q_OBJECT

public:
    RoomRateEditor();

    // Asks for the rate, unless it stands there already.
    void queryRate(const FMasterDto &sale, const QString &rmtype, int rooms);
    void clearValues();
    void setReadOnly(bool readOnly);

    QString rmtype() const { return stay.masterBase.rmtype; }
    Money rackRate() const { return stay.masterBase.rackRate; }
    Money value() const { return stay.masterBase.realRate; }
    // Somebody has changed what the hotel asks for.
    bool isModified() const { return stay.masterBase.realRate != stay.masterBase.negoRate; }
    // Why rooms of this type can't be sold for these hours, as a text.
    QString hoursError(const StayTime &hours) const;
    // Goes on with a rate that is known and that the user may give.
    void validateRate(const Callback<> &allowed);

Q_SIGNALS:
    // The rate is for so many hours at least.
    void minimumHoursApplied(double least);

private:
    FMasterDto stay;
    Pricing pricing;
    QStringList lastQuery;
    QLabel *label;
    NumericTextinput *rate;
};
