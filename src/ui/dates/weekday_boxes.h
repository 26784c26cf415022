#pragma once

#include <QDate>
#include <QWidget>
#include <array>

class QCheckBox;

// The weekdays that something holds for, as the hotel counts them: "1,7" are Sunday and Saturday.
class WeekdayBoxes : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue USER true)

public:
    inline static const QString everyDay = QStringLiteral("1,2,3,4,5,6,7");
    static QString valueFor(const QDate &day) { return QString::number(day.dayOfWeek() % 7 + 1); }

    explicit WeekdayBoxes(QWidget *parent = nullptr);
    QString value() const;
    void setValue(const QString &days);

Q_SIGNALS:
    void changed(); // by the user

private:
    std::array<QCheckBox *, 7> boxes;
};
