#pragma once

#include "app/records/record_form.h"
#include "hotel/sales/sales_man.h"

// Who sells for the hotel.
struct SalesManClient : RecordScreen<SalesManDto>
{
    SalesManClient();
};

// The groups that they work in.
struct SalesGroupClient : RecordScreen<SalesGroup>
{
    SalesGroupClient();
};
