#pragma once

#include "app/records/list_screen.h"

class CouponClient : public TabScreen
{
    Q_OBJECT

public:
    CouponClient();
    void opened() override;
};
