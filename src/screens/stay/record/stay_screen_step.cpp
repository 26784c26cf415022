#include "screens/stay/record/stay_screen_step.h"

bool StayScreenStep::validateBeforeLeaving()
{
    getPageValues();
    if (!validate())
        return false;
    auto *form = StepContainer::findContaining(this);
    const auto &steps = form->stepContent();
    const auto nextIndex = steps.indexOf(this) + 1;
    if (nextIndex < steps.size())
        form->setEnabled(steps[nextIndex]->stepName, true);
    return true;
}
