#pragma once

#include "app/records/record_form.h"
#include "hotel/sales/sales_man.h"

struct SalesManClient : ListWithFormScreen<SalesManDto>
{
    SalesManClient();
};

struct SalesGroupClient : ListWithFormScreen<SalesGroup>
{
    SalesGroupClient();
};
