#include "screens/checkin/steps/room_step.h"

#include "screens/stay/fields/room_fields.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"

#include <QKeyEvent>

MasterStepContainer1::MasterStepContainer1(ShownStay &stay, Pricing &pricing)
    : StayScreenStep(stay)
    , roomFields(new RoomFields(this, stay, pricing))
{
    auto form = roomFields->dateFields->form();
    roomFields->roomFieldTable->addFieldsToLayout(form.get(), TwoFieldsPerLine);
    roomFields->upgradeAndChangeReasonFields->addFieldsToLayout(form.get(), TwoFieldsPerLine);
    auto *stayClassButtons = roomFields->rbgRsvClass;
    Column{stayClassButtons, form, stretch}.attachTo(this);
}

void MasterStepContainer1::setPageValues() { roomFields->setPageValues(); }

void MasterStepContainer1::getPageValues() { roomFields->getPageValues(); }

void MasterStepContainer1::opened()
{
    openRecordOnThisStepNextTime();
    roomFields->opened();
    auto *firstFieldToFill = roomFields->stayLengthField();
    firstFieldToFill->setFocus(Qt::TabFocusReason);
    selectWholeText(firstFieldToFill);
}

bool MasterStepContainer1::validate()
{
    return roomFields->validateDates() && validateForms(roomFields->fieldTables());
}

// If a room is already selected, Enter in the field for the nights opens the next step.
void MasterStepContainer1::keyPressEvent(QKeyEvent *event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    auto *nightsField = roomFields->livedayNum;
    const bool isEnterInNightsField = isEnter && nightsField->hasFocus();
    const bool areNightsValid = errorAfterLeavingField(nightsField).isEmpty(); // only reads the error, if there is one
    if (isEnterInNightsField && areNightsValid && roomFields->areFieldsValid())
        StepContainer::findContaining(this)->goToNextStep();
    else
        StayScreenStep::keyPressEvent(event);
}
