#pragma once

#include "hotel/rate/rate_adjustment.h"
#include "screens/rates/rate_view.h"

class DateField;
class QLineEdit;
class QPushButton;
class SuggestDataInput;
class WeekdayRows;

// Asks for other prices in a period, such as a fair. They hold once somebody has passed them.
class EditRatecodeAdjustWnd : public RateView
{
    Q_OBJECT

public:
    EditRatecodeAdjustWnd();
    void opened() override;
    void prepare(const QString &rmtype);

    // Whoever wants to change one puts it here, once the view is open.
    CodeRatecodeDetailAdjust codeRatecodeAdjust;

Q_SIGNALS:
    void sent();

private:
    void clearStep();
    void saveData();
    void showPeriods();

    QList<CodeRatecodeDetailAdjustSub> subList; // further periods
    QLineEdit *nameTI;
    SuggestDataInput *rateCodeInput, *rt;
    DateField *startDate, *endDate;
    QPushButton *dataAdd;
    WeekdayRows *weekdays;
};
