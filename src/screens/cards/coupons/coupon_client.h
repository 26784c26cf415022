#pragma once

#include "app/records/list_screen.h"

// The screen on which users sell and redeem coupons.
class CouponClient : public TabbedScreen
{
    Q_OBJECT

public:
    CouponClient();
    void opened() override;
};
