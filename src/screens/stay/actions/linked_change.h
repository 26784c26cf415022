#pragma once

#include "hotel/stay/linked_stays.h"
#include "ui/panels/dialog.h"

class FieldTable;
class Grid;

// Changes several stays of a party at once: only what is filled in, and only the ticked ones.
class BatchModifyMasterView : public AbstractWnd
{
    Q_OBJECT

public:
    static void open(const QList<BatchModifyDto> &stays, const Reply<> &closed);

private:
    explicit BatchModifyMasterView(const QList<BatchModifyDto> &stays);
    void change();

    Grid *list;
    FieldTable *fields;
};
