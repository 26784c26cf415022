#pragma once

#include "app/records/actions.h"
#include "screens/stay/record/shown_stay.h"

struct StayActionContext
{
    FMasterDto stay;
    bool isArchived = false;

    static StayActionContext fromStay(const FMasterDto &stay);
    QStringList names() const { return {stay.roomAndGuestName()}; } // added to the question before an action
    // `states` consists of one or more codes in StaySta, for example "RI" for reserved or in the house.
    bool hasOneOfStatuses(QStringView states) const
    {
        return states.contains(stay.masterBase.sta) && !stay.masterBase.sta.isEmpty();
    }
};

QList<Action<StayActionContext>> stayActions(ShownStay &shownStay);
