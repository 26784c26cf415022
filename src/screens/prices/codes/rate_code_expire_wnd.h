#pragma once

#include "ui/panels/callout_panel.h"

class Grid;

// The prices that end soon, which a notice offers after each login. A double click goes where new ones are set.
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
