#pragma once

#include "hotel/rate/rate.h"
#include "ui/panels/dialog.h"

class FieldTable;
class Grid;
struct FormEdits;

// Edits the default overbooking limit of each room type. It applies to all days for which no other limit is set.
class EditRoomOverQuanWnd : public AbstractWnd
{
    Q_OBJECT

public:
    EditRoomOverQuanWnd();
    QString entityId; // id of this record in the change log

    // Returns the overbooking limit as a percentage of the existing rooms, such as "12.50%".
    static QString percent(double overbookedRooms, double existingRooms);

protected:
    void opened() override;

private:
    void saveOverbookingLimits();
    bool isLimitModified(const QString &type) const;
    void fetchLimitsAndMergeEdits(const FormEdits &formEdits);
    void mergeWithServerLimitsAndSave(const RmtypeControlNumDto &current, const FormEdits &formEdits);

    RmtypeControlNumDto loadedOverbookingLimits;
    Grid *roomTypeGrid;
    FieldTable *hotelLimitFields;
};
