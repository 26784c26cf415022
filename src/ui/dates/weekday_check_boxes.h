#pragma once

#include <QDate>
#include <QWidget>
#include <array>

class QCheckBox;

// A checkbox for each weekday. The value has the format of the server, in which 1 is Sunday: "1,7" means Sunday and
// Saturday.
class WeekdayCheckBoxes : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue USER true)

public:
    inline static const QString everyDayValue = QStringLiteral("1,2,3,4,5,6,7");
    static QString serverWeekdayNumberOfDate(const QDate &day) { return QString::number(day.dayOfWeek() % 7 + 1); }

    explicit WeekdayCheckBoxes(QWidget *parent = nullptr);
    QString value() const;
    void setValue(const QString &days);

Q_SIGNALS:
    void changedByUser(); // emitted only if the user has changed the value

private:
    std::array<QCheckBox *, 7> checkBoxes;
};
