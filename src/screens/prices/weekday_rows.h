#pragma once

#include <QDate>
#include <QWidget>
#include <array>

class NumericTextinput;
class QCheckBox;
class QComboBox;
class QLabel;

// A line for each weekday, from Sunday on: whether it gets another price, its next date, and the price. A price can be
// copied to the days below it.
class WeekdayRows : public QWidget
{
    Q_OBJECT

public:
    // With operations the amount changes the price that is there: "+", "-", "x" or "set".
    explicit WeekdayRows(bool hasOperations = false);

    // All of them ticked, and zero.
    void clear();
    void setStart(const QDateTime &day);
    void setOperable(bool on);

    struct Price
    {
        QString operation, amount; // null for a weekday that keeps its price
    };
    std::array<Price, 7> prices() const;
    // Goes to the first ticked line that lacks something.
    bool check();

private:
    struct Line
    {
        QCheckBox *cb;
        QLabel *lblDate;
        QComboBox *operation;
        NumericTextinput *price;
    };
    std::array<Line, 7> lines;
};
