#pragma once

#include "hotel/folio/folio.h"
#include "ui/panels/callout_panel.h"

// Before rooms are charged, shows what a half day and a whole day cost, and lets the user choose.
class PreviewRoomCharge : public DialogWithResult<AccountDto>
{
public:
    enum Days { SelectedInPreview = -1, HalfDay = 0, WholeDay = 1 }; // values of the request's `fixedCharge->amount`
    // Passes the request to `post`, with the user's choice as its amount: HalfDay or WholeDay.
    static void open(const AccountDto &request, const Callback<AccountDto> &post);

private:
    PreviewRoomCharge(const AccountDto &request, const QVariantList &rooms);
};
