#pragma once

#include "app/records/record_form.h"
#include "hotel/sales/sales_man.h"

struct SalesManClient : RecordScreen<SalesManDto>
{
    SalesManClient();
};

struct SalesGroupClient : RecordScreen<SalesGroup>
{
    SalesGroupClient();
};
