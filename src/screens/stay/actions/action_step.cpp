#include "screens/stay/actions/action_step.h"

#include "app/records/action_views.h"
#include "screens/stay/actions/stay_actions.h"
#include "ui/forms/layout.h"
#include "ui/tiles/tile.h"

#include <QScrollArea>

MasterStepContainer5::MasterStepContainer5(ShownStay &stay)
    : StayStep(stay)
    , actions(new Actions<StayContext>(this, stayActions(stay), [&stay] { return StayContext::fromStay(*stay); }))
{
    connect(actions, &ActionList::outcomeUnknown, &stay, [&stay] { stay.reload(); });
}

void MasterStepContainer5::opened()
{
    stay->selectedStepName = stepName;
    if (!board) {
        board = new ActionBoard(actions, 6);
        auto *area = makeScrollArea(board, this);
        Column{{area, 1}}.attachTo(this);
        area->show();
        layout()->activate();
    }
    actions->refresh();
    if (auto *first = board->tile("account"); first && !stay->isHistory())
        first->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer5::closed()
{
    if (board)
        board->closeTiles();
    StayStep::closed();
}

void MasterStepContainer5::setPageValues()
{
    // Closes the open forms, because their input was meant for the previous stay.
    if (board && shownStayId != stay->masterBase.id)
        board->closeTiles();
    shownStayId = stay->masterBase.id;
    actions->refresh();
}
