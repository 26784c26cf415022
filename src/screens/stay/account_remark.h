#pragma once

#include "hotel/folio/folio.h"
#include "ui/panels/dialog.h"

// The remark of a folio line, and the way to the account that a transferred line came from or went to.
class AccountRemarkWnd : public AbstractWnd
{
    Q_OBJECT

public:
    AccountRemarkWnd(const AccountTransRmDto &line, bool history);

private:
    void save();

    const AccountTransRmDto line;
    const bool history;
    TextAreaCanEnter *remark;
};
