#pragma once

#include "app/records/list_screen.h"

// What guests have borrowed, and what there is to borrow.
class RentalClient : public TabScreen
{
    Q_OBJECT

public:
    RentalClient();
    void closed() override { tabs->open(0); }
};
