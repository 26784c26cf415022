#include "screens/checkin/steps/room_step.h"

#include "screens/stay/fields/room_fields.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"

#include <QKeyEvent>

MasterStepContainer1::MasterStepContainer1(ShownStay &stay, Pricing &pricing)
    : StayScreenStep(stay)
    , fields(new RoomFields(this, stay, pricing))
{
    auto form = fields->dateFields->form();
    FormLayout *formLayout = form.get();
    fields->roomFields->addFieldsToLayout(formLayout, TwoFieldsPerLine);
    fields->upgradeAndChangeReasonFields->addFieldsToLayout(formLayout, TwoFieldsPerLine);
    Column{fields->rbgRsvClass, form, stretch}.attachTo(this);
}

void MasterStepContainer1::setPageValues() { fields->setPageValues(); }

void MasterStepContainer1::getPageValues() { fields->getPageValues(); }

void MasterStepContainer1::opened()
{
    stay->selectedStepName = stepName;
    fields->opened();
    auto *first = fields->stayLengthField();
    first->setFocus(Qt::TabFocusReason);
    selectWholeText(first);
}

bool MasterStepContainer1::validate() { return fields->validateDates() && validateForms(fields->fieldTables()); }

// If a room is already selected, Enter in the field for the nights opens the next step.
void MasterStepContainer1::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const bool areNightsValid = errorAfterLeavingField(fields->livedayNum).isEmpty();
    if (isEnter && fields->livedayNum->hasFocus() && areNightsValid && fields->areFieldsValid())
        StepContainer::findContaining(this)->goToNextStep();
    else
        StayScreenStep::keyPressEvent(event);
}
