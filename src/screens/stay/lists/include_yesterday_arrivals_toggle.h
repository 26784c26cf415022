#pragma once

#include <QPushButton>
#include <QVariant>

// Hides or shows the guests who were expected yesterday but didn't come. After midnight, the hotel's business date is
// still the previous day until the day is closed, so today's arrivals also contain these guests.
class IncludeYesterdayArrivalsToggle : public QPushButton
{
    Q_OBJECT

public:
    explicit IncludeYesterdayArrivalsToggle(QWidget *parent = nullptr);
    bool includesYesterday() const { return isYesterdayIncluded; }
    // Shows the button if `arrivals`, the complete list of today's arrivals, contains guests who were expected
    // yesterday.
    void updateVisibilityFromArrivals(const QVariantList &arrivals);

Q_SIGNALS:
    void includesYesterdayChanged();

private:
    bool isYesterdayIncluded = true;
};
