#pragma once

#include "hotel/rate/rate.h"
#include "ui/panels/dialog.h"

class FieldTable;
class Grid;

// How many rooms of each type may be sold beyond those there are, on days without a limit of their own.
class EditRoomOverQuanWnd : public AbstractWnd
{
    Q_OBJECT

public:
    EditRoomOverQuanWnd();
    QString entityId; // whose changes the log tells

    // "12.50%"
    static QString percent(double over, double rooms);

protected:
    void opened() override;

private:
    void save();
    bool isModified(const QString &type) const;
    void mergeAndSave(const RmtypeControlNumDto &now);

    RmtypeControlNumDto loadedLimits;
    Grid *roomTypeGrid;
    FieldTable *hotelLimitFields;
};
