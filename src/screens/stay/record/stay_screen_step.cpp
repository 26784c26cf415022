#include "screens/stay/record/stay_screen_step.h"

bool StayScreenStep::validateBeforeLeaving()
{
    getPageValues();
    if (!validate())
        return false;
    auto *form = StepContainer::findContaining(this);
    const auto &steps = form->stepContent();
    if (auto *next = steps.value(steps.indexOf(this) + 1))
        form->setEnabled(next->stepName, true);
    return true;
}
