#pragma once

#include <QPushButton>
#include <QVariant>

// After midnight, today's arrivals still hold those who were expected on the business date and didn't come. A press
// leaves them out, another brings them back.
class LastDayTips : public QPushButton
{
    Q_OBJECT

public:
    explicit LastDayTips(QWidget *parent = nullptr);
    bool included() const { return isIncluded; }
    // The whole list of arrivals.
    void showFor(const QVariantList &arrivals);

Q_SIGNALS:
    void changed();

private:
    bool isIncluded = true;
};
