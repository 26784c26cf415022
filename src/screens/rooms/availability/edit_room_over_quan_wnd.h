#pragma once

#include "hotel/rate/rate.h"
#include "ui/panels/dialog.h"

class FieldTable;
class Grid;
struct FormEdits;

// Edits the default overbooking limit ("over quantity") of each room type: how many more rooms may be reserved than
// exist. It applies to all days for which no other limit is set.
class EditRoomOverQuanWnd : public AbstractWnd
{
    Q_OBJECT

public:
    EditRoomOverQuanWnd();
    QString entityId; // id for the change log; this program leaves it empty

    // Returns the overbooking limit as a percentage of the existing rooms, such as "12.50%".
    static QString percent(double overbookedRooms, double existingRooms);

protected:
    void opened() override;
    void handleCloseRequest() override;

private:
    void showLoadedLimits(const std::optional<RmtypeControlNumDto> &found);
    void saveOverbookingLimits();
    int enteredLimit(const QString &roomType) const; // the limit in the grid, which the user may have edited
    int loadedLimit(const QString &roomType) const;
    bool isLimitModified(const QString &roomType) const;
    // `hotelLimitEdits` are the user's changes in hotelLimitFields.
    void fetchLimitsAndMergeEdits(const FormEdits &hotelLimitEdits);
    void mergeHotelLimitEdits(const RmtypeControlNumDto &serverLimits, const FormEdits &hotelLimitEdits);
    void mergeRoomTypeLimitsAndSave(const RmtypeControlNumDto &serverLimits, const FormEdits &hotelLimitEdits);
    void saveLimits(const RmtypeControlNumDto &limits);
    void updateAvailability();

    RmtypeControlNumDto loadedOverbookingLimits;
    Grid *roomTypeGrid;
    FieldTable *hotelLimitFields; // the overbooking limit of the whole hotel, and whether it is applied
};
