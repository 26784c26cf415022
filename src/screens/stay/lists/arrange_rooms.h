#pragma once

#include "hotel/stay/stay_query.h"
#include "ui/panels/dialog.h"

class Grid;

// Gives rooms to reserved lines of the lists, whichever reservations they belong to: typed, or found by the hotel.
class ArrangeRooms : public AbstractWnd
{
    Q_OBJECT

public:
    static void open(const QVariantList &lines, const Callback<> &arranged);

private:
    ArrangeRooms(const QVariantList &lines, const QList<ResrvListDto> &rooms);
    void save();
    void assignAutomatically();
    void reportUnassignedRooms();

    const QVariantList lines;
    Grid *list;
};
