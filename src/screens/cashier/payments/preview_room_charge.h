#pragma once

#include "hotel/folio/folio.h"
#include "ui/panels/callout_panel.h"

// Before rooms are charged, shows what a half day and a whole day cost, and lets the user choose.
class PreviewRoomCharge : public DialogWithResult<AccountDto>
{
public:
    // Passes the request to `post`, with the user's choice as its amount: 1 for a whole day, or 0 for half a day.
    static void open(const AccountDto &request, const Callback<AccountDto> &post);

private:
    PreviewRoomCharge(const AccountDto &request, const QVariantList &rooms);
};
