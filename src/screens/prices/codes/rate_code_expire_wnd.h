#pragma once

#include "ui/panels/callout_panel.h"

class Grid;

// Lists prices that expire soon. If there are any after the login, a notice lets the user open this list. A double
// click opens the price screen.
class RateCodeExpireWnd : public CalloutPanel
{
    Q_OBJECT

public:
    static void checkRateCodeExpireDate();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    RateCodeExpireWnd();
    void openPriceScreen();

    Grid *const dg;
};
