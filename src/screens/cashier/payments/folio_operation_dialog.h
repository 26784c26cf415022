#pragma once

#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"
#include "ui/panels/dialog.h"

// The form for all changes of a folio except payments: charges, adjustments, reversals, splits and transfers. A table
// in the source file defines the fields and the request for each kind of change.
class FolioOperationDialog : public AbstractWnd
{
    Q_OBJECT

public:
    enum Kind { PostCharge, PostArticle, PostAdjustment, Reverse, Split, Transfer };

    FolioOperationDialog(Kind kind, const FMasterDto &stay, const QList<AccountTransRmDto> &lines,
                         const Callback<QList<Num>> &done);
};
