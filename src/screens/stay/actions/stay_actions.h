#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"

// A stay with what the hotel's settings say of it.
struct StayAtHand
{
    FMasterDto stay;
    bool history = false;

    static StayAtHand of(const FMasterDto &stay);
    QStringList names() const { return {stay.called()}; }
    bool isSta(QStringView states) const
    {
        return states.contains(stay.masterBase.sta) && !stay.masterBase.sta.isEmpty();
    }
};

// What can be done for the stay that a screen shows.
QList<Action<StayAtHand>> stayActions(ShownStay &shown);
