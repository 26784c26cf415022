#include "screens/checkin/steps/rate_step.h"

#include "hotel/rate/pricing.h"
#include "hotel/shared/event_types.h"
#include "screens/stay/fields/rate_fields.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/field_table.h"

MasterStepContainer3::MasterStepContainer3(ShownStay &stay, Pricing &pricing)
    : StayScreenStep(stay)
    , pricing(pricing)
    , rateFields(new RateFields(this, stay, pricing, "recept!chgrate")) // the permission to change prices
{
    auto form = rateFields->rateFieldTable->form(TwoFieldsPerLine);
    rateFields->salesFields->addFieldsToLayout(form.get(), TwoFieldsPerLine);
    form->measures.maxHeaderWidth = longCaptionWidth;
    Column{form, stretch}.attachTo(this);
    connect(rateFields, &RateFields::nightPricesSaved, this,
            [this] { EventLocator::dispatchEvent(EventTypes::MASTER_REFRESH, stepName); }); // reloads the stay
}

void MasterStepContainer3::setPageValues() { rateFields->setPageValues(); }

void MasterStepContainer3::getPageValues() { rateFields->getPageValues(); }

void MasterStepContainer3::opened()
{
    openRecordOnThisStepNextTime();
    rateFields->opened();
    const char *firstField = pricing.isSoldByHour() ? "ratecode" : "ratecodeCategory";
    rateFields->codeInput(firstField)->setFocus(Qt::TabFocusReason);
}

// While the rates for a member's card are being fetched, the user may leave the step, although the rate code is still
// missing. A save waits for the rates, and then validates this step again.
bool MasterStepContainer3::validate()
{
    return isAwaitingReply() || validateForms({rateFields->rateFieldTable, rateFields->salesFields});
}

bool MasterStepContainer3::isAwaitingReply() const { return pricing.isWaitingForRatecode(); }

bool MasterStepContainer3::validateBeforeLeaving()
{
    getPageValues(); // writes the fields into the stay
    if (!validate())
        return false;
    Q_EMIT stepCompleted(); // the last required step: the screen may now save a new stay
    return true;
}

void MasterStepContainer3::runSaveChecks(const Callback<> &allowed) { pricing.checkPricePermission(allowed); }
