#pragma once

#include "base/timer.h"
#include "base/value.h"
#include "ui/panels/callout_panel.h"

class Grid;
class NumericTextinput;
class QLabel;
class QPushButton;

// At the end of a shift, the user enters the cash float, which is the change money in the till. The program adds it to
// the displayed cash takings until the logout. A list below offers the reports for the next shift.
class SwapShiftPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SwapShiftPanel(QWidget *button);
    void closed() override;
    void setReports(const QVariantList &rows);
    Money cashFloat() const { return confirmedFloat; }

private:
    void handleCloseRequest() override;

    Money confirmedFloat = 0;
    NumericTextinput *reserveMoneyTI;
    Grid *availableReportsGrid;
};

// Lists the other hotels that are registered on this workstation. If the user selects one, the program logs out and
// opens the login form for that hotel.
class SwitchHotelPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit SwitchHotelPanel(QWidget *button);
    void opened() override;

private:
    Grid *hotelGrid;
};

// Shows the takings of the user's shift. The user can also open or close the "cashier's books" here. While they are
// closed, the user may not post to accounts.
class CashInfo : public OCContainer
{
    Q_OBJECT

public:
    CashInfo();

    void opened() override;
    void closed() override;
    void init(); // updates everything; called by the home screen

private:
    void refresh(); // updates only the takings and whether the cashier's books are open
    void showHotelNameAndLogo();
    void showTakings(const QString &amounts);
    void showCashierBooksStatus(bool isOpen);
    void openOrCloseCashierBooks();
    void sendNewCashierStatus();

    QWidget *takingsPanel;
    QPushButton *hotel_logo;                      // opens the hotel's booking page
    QPushButton *cashierBtn, *imgBtn, *btnSwitch; // for the cashier's books, the cash float and another hotel
    QLabel *label_infoHotelName, *label_credit, *label_cash, *label_other;
    SwapShiftPanel *callout;
    SwitchHotelPanel *shPanel;
    bool areCashierBooksOpen = false;
    bool hasLoadedShiftReports = false;
    PeriodicTask periodicRefresh;
};
