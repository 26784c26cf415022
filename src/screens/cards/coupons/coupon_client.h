#pragma once

#include "app/records/list_screen.h"

// Coupons, one by one and in packages, are sold here and used.
class CouponClient : public TabScreen
{
    Q_OBJECT

public:
    CouponClient();
    void opened() override;
};
