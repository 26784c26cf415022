#pragma once

#include "base/timer.h"
#include "base/value.h"
#include "ui/panels/callout_panel.h"

class Grid;
class NumericTextinput;
class QLabel;
class QPushButton;

// What a shift hands to the next one: the float that it began with, which counts as cash until the logout, and the
// reports.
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

// The other hotels that this workstation knows. Choosing one logs out and goes to its login form.
class SwitchHotelPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SwitchHotelPanel(QWidget *button);
    void opened() override;

private:
    Grid *list;
};

// Whose shift it is in money: what the user took, once the hotel tells, and whether he may post to accounts.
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
