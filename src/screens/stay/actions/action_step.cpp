#include "screens/stay/actions/action_step.h"

#include "app/records/action_views.h"
#include "screens/stay/actions/stay_actions.h"
#include "ui/forms/layout.h"
#include "ui/tiles/tile.h"

#include <QScrollArea>

// The fifth step of the form for a stay. It contains a tile for each action.
MasterStepContainer5::MasterStepContainer5(ShownStay &stay)
    : StayScreenStep(stay)
    , stayActionList(new ContextActionList<StayActionContext>(this, stayActions(stay),
                                                              [&stay] { return StayActionContext::fromStay(*stay); }))
{
    // If a reply was lost, the action may still have changed the stay.
    connect(stayActionList, &ActionList::finishedWithUnknownOutcome, &stay, [&stay] { stay.fetchAndMerge(); });
}

void MasterStepContainer5::opened()
{
    openRecordOnThisStepNextTime();
    if (!actionBoard) {
        constexpr int tilesPerRow = 6;
        actionBoard = new ActionBoard(stayActionList, tilesPerRow);
        auto *area = makeScrollArea(actionBoard, this);
        Column{{area, 1}}.attachTo(this);
        // Makes the tiles visible at once, because one of them gets the focus below.
        area->show();
        layout()->activate();
    }
    stayActionList->refresh();
    auto *folioTile = actionBoard->findTile("account");
    if (folioTile && !stay->isHistory())
        folioTile->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer5::closed()
{
    if (actionBoard)
        actionBoard->closeTiles();
    StayScreenStep::closed();
}

void MasterStepContainer5::setPageValues()
{
    // Closes the open forms, because their input was meant for the previous stay.
    if (actionBoard && shownStayId != stay->masterBase.id)
        actionBoard->closeTiles();
    shownStayId = stay->masterBase.id;
    stayActionList->refresh();
}
