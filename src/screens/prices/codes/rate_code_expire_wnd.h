#pragma once

#include "ui/panels/callout_panel.h"

class Grid;

// Lists prices that expire soon. If there are any after the login, a notice lets the user open this list. A double
// click opens the price screen.
class RateCodeExpireWnd : public CalloutPanel
{
    Q_OBJECT

public:
    // Fetches the prices that expire soon, and shows or removes the notice.
    static void checkRateCodeExpireDate();

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    static void showOrRemoveNotice(const QVariantList &expiringPrices);
    RateCodeExpireWnd();
    void openPriceScreen();

    Grid *const dg; // the expiring prices
};
