#pragma once

#include "base/timer.h"
#include "base/value.h"
#include "ui/panels/callout_panel.h"

class Grid;
class NumericTextinput;
class QLabel;
class QPushButton;

// For the end of a shift. The user enters the cash float, the change money in the till, which is included in the
// shown cash takings until the logout. A list offers the reports for the next shift.
class SwapShiftPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SwapShiftPanel(QWidget *button);
    void closed() override;
    void setReports(const QVariantList &rows);
    Money cashFloat() const { return confirmedFloat; }

private:
    void closeRequested() override;

    Money confirmedFloat = 0;
    NumericTextinput *reserveMoneyTI;
    Grid *reports;
};

// The other hotels on this workstation. Choosing one logs out and opens its login form.
class SwitchHotelPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SwitchHotelPanel(QWidget *button);
    void opened() override;

private:
    Grid *list;
};

// Shows the takings of the user's shift, and whether the user may post to accounts at the moment.
class CashInfo : public OCContainer
{
    Q_OBJECT

public:
    CashInfo();

    void opened() override;
    void closed() override;
    void init();

private:
    void refresh();
    void showHotel();
    void showTakings(const QString &answer);
    void showCashierStatus(bool areOpen);
    void toggleCashierStatus();

    QWidget *takingsPanel;
    QPushButton *hotel_logo, *cashierBtn, *imgBtn, *btnSwitch;
    QLabel *label_infoHotelName, *label_credit, *label_cash, *label_other;
    SwapShiftPanel *callout;
    SwitchHotelPanel *shPanel;
    bool isCashierOpen = false;
    bool hasLoadedReports = false;
    PeriodicTask reload;
};
