#include "screens/checkin/rate_step.h"

#include "hotel/rate/pricing.h"
#include "hotel/system/event_types.h"
#include "screens/stay/company_input.h"
#include "screens/stay/rate_fields.h"
#include "ui/forms/layout.h"
#include "ui/theme/label.h"

MasterStepContainer3::MasterStepContainer3(ShownStay &stay, Pricing &pricing)
    : StayStep(stay)
    , pricing(pricing)
    , fields(new RateFields(stay, pricing, "recept!chgrate"))
{
    fields->setParent(this);
    WideForm form{"room_rate_type",
                  fields->rateCodeCategoryInput,
                  header(fields->partnerCaption),
                  fields->companyInput,
                  fields->vipnoInput,
                  fields->promotionInput,
                  br,
                  "vip_name_colon",
                  fields->showInfoBody,
                  br,
                  "room_rate_code_colon",
                  fields->rateCodeInput,
                  fields->coderateHour,
                  "house_price_colon",
                  fields->todayprice,
                  br,
                  "preferential_reason",
                  fields->descReasonInput,
                  "tonight_rate",
                  fields->realRateT,
                  br,
                  "daily_roomrate",
                  fields->nightsBox,
                  br,
                  "market_colon",
                  fields->market,
                  "source_colon",
                  fields->src,
                  br,
                  "ditch_colon",
                  fields->channel,
                  "res_type_colon",
                  fields->rsvTypeTi,
                  br,
                  "packrate_colon",
                  fields->packages,
                  "salesman_colon",
                  fields->salesManInput,
                  br,
                  "simple_m_active",
                  fields->marketActivityInput,
                  "card_sale_paycode",
                  fields->codeTransactionInput,
                  br,
                  "agency_order_no",
                  fields->agencyOrderNo,
                  "web_order_no",
                  fields->vyRsvNo,
                  br,
                  "commission_code_colon",
                  fields->cmscodeInput};
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);
    connect(fields, &RateFields::nightsEdited, this,
            [this] { EventLocator::dispatchEvent(EventTypes::MASTER_REFRESH, stepName); });
}

void MasterStepContainer3::setPageValues() { fields->setPageValues(); }

void MasterStepContainer3::getPageValues() { fields->getPageValues(); }

void MasterStepContainer3::opened()
{
    stay->selectedStepName = stepName;
    fields->opened();
    auto *first = pricing.isByHour() ? fields->coderateHour : fields->rateCodeCategoryInput;
    first->setFocus(Qt::TabFocusReason);
}

bool MasterStepContainer3::validate() { return checkFields(fields->rateChecks() + fields->salesChecks()); }

bool MasterStepContainer3::closing()
{
    getPageValues();
    if (!validate())
        return false;
    Q_EMIT completed();
    return true;
}

void MasterStepContainer3::confirm(const Reply<> &allowed) { pricing.confirm(allowed); }
