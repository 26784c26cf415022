#pragma once

#include "app/records/record_form.h"
#include "hotel/sales/sales_man.h"

// Lists the hotel's salespeople, with a form for the selected one.
struct SalesManClient : ListWithFormScreen<SalesManDto>
{
    SalesManClient();
};

// Lists the teams of salespeople, with a form for the selected one.
struct SalesGroupClient : ListWithFormScreen<SalesGroup>
{
    SalesGroupClient();
};
