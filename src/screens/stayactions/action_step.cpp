#include "screens/stayactions/action_step.h"

#include "app/records/action_views.h"
#include "screens/stayactions/stay_actions.h"
#include "ui/forms/layout.h"
#include "ui/tiles/tile.h"

#include <QScrollArea>

MasterStepContainer5::MasterStepContainer5(ShownStay &stay)
    : StayStep(stay)
    , actions(new Actions<StayAtHand>(this, stayActions(stay), [&stay] { return StayAtHand::of(*stay); }))
    , board(new ActionBoard(actions, 6))
{
    connect(actions, &ActionList::doubted, &stay, [&stay] { stay.reload(); });
    Column{{scrolling(board, this), 1}}.attachTo(this);
}

void MasterStepContainer5::opened()
{
    stay->selectedStepName = stepName;
    actions->refresh();
    if (auto *first = board->tile("account"); first && !stay->isHistory())
        first->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer5::closed()
{
    board->closeTiles();
    StayStep::closed();
}

void MasterStepContainer5::setPageValues()
{
    // What is typed in a form was meant for the stay before.
    if (shownFor != stay->masterBase.id)
        board->closeTiles();
    shownFor = stay->masterBase.id;
    actions->refresh();
}
