#pragma once

#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"
#include "ui/panels/dialog.h"

// What changes a folio without a payment: a charge, an adjustment, a reversal, a part split off, a transfer. They are
// one form, whose table says which rows each has and what is sent.
class FolioForm : public AbstractWnd
{
    Q_OBJECT

public:
    enum Kind { Post, Article, Adjust, Reverse, Split, Transfer };

    FolioForm(Kind kind, const FMasterDto &stay, const QList<AccountTransRmDto> &lines,
              const Callback<QList<Num>> &done);
};
