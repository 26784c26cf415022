#pragma once

#include <QPushButton>
#include <QVariant>

// After midnight, the hotel's business date is still the previous day until the day is closed. Today's arrivals then
// also contain guests who were expected yesterday but didn't come. This button hides or shows them.
class LastDayTips : public QPushButton
{
    Q_OBJECT

public:
    explicit LastDayTips(QWidget *parent = nullptr);
    bool includesLastDay() const { return isIncluded; }
    // Shows the button if `arrivals`, the complete list of today's arrivals, contains guests who were expected
    // yesterday.
    void updateFromArrivals(const QVariantList &arrivals);

Q_SIGNALS:
    void inclusionChanged();

private:
    bool isIncluded = true;
};
