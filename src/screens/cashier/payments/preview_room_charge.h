#pragma once

#include "hotel/folio/folio.h"
#include "ui/panels/callout_panel.h"

// What a whole or half a day would cost each room, before it is charged.
class PreviewRoomCharge : public ResultPanel<AccountDto>
{
public:
    // Hears of the request with 1 or 0 days; nothing when the user only looked.
    static void open(const AccountDto &request, const Callback<AccountDto> &chosen);

private:
    PreviewRoomCharge(const AccountDto &request, const QVariantList &rooms);
};
