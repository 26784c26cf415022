#include "screens/reservation/sales_step.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/reservation/blocks.h"
#include "hotel/sales/market_activity_service.h"
#include "screens/stay/fields/rate_fields.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"

SalesStep::SalesStep(ShownStay &stay, RateFields *fields)
    : StayScreenStep(stay)
    , fields(fields)
{
    auto form = fields->salesFields->form(2);
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);
}

void SalesStep::opened()
{
    stay->selectedStepName = stepName;
    fields->showRecord();
    fields->codeInput("market")->setFocus(Qt::TabFocusReason);
}

void SalesStep::getPageValues() { fields->getPageValues(); }

bool SalesStep::validate()
{
    const auto &base = stay->masterBase;
    const auto markets = MivoUtil::filterMarketCode(base.ratecodeCategory);
    // Reservations from the booking centre may have market codes that the hotel doesn't offer for this rate.
    const bool isMarketValid =
        base.market.isEmpty() || !base.crsNo.isEmpty() ||
        std::any_of(markets.begin(), markets.end(), [&](const CodeBase &market) { return market.code == base.market; });
    return validateForms({fields->salesFields}) &&
           validateFields({{fields->codeInput("market"), isMarketValid, "market_input_illeg"}});
}

bool SalesStep::validateBeforeLeaving()
{
    if (!stay->isNew())
        return StayScreenStep::validateBeforeLeaving();
    getPageValues();
    if (!validate())
        return false;
    Q_EMIT completed();
    return true;
}

void SalesStep::runSaveChecks(const Callback<> &allowed)
{
    if (stay->masterBase.mktactCode.isEmpty())
        return allowed();
    checkPromotionFromBlockOnwards(0, allowed);
}

void SalesStep::checkPromotionFromBlockOnwards(int index, const Callback<> &allowed)
{
    while (index < stay->rsvSrcList.size() && !isBlockEditable(*stay, stay->rsvSrcList[index]))
        ++index;
    if (index >= stay->rsvSrcList.size())
        return allowed();
    const auto &base = stay->masterBase;
    const auto &block = stay->rsvSrcList[index];
    const auto idText = [](Num id) { return id.orZero() > 0 ? id.toString() : QString("0"); };
    MarketActivityFacadeService::checkMarketActivityEffect(
        "RSV", base.mktactCode, block.rsvArrDate, block.rsvDepDate,
        stay->isNew() ? DateUtils::serverTime() : stay->masterStalog.rsvDatetime, block.ratecode, block.rmtype, "",
        QString::number(block.rmnum), base.memberNo, idText(base.companyId), idText(base.agentId),
        idText(base.sourceId), "",
        {this,
         [=, this](bool isEligible) {
             if (isEligible)
                 return checkPromotionFromBlockOnwards(index + 1, allowed);
             Q_EMIT stay.stepRequested(stepName);
             rejectField(fields->codeInput("mktactCode"), Language::text("resrv_activity_refused", index + 1));
         }},
        {this, [=, this](const Fault &) {
             TheAlert::confirm(Language::text("resrv_activity_unknown"),
                               {this, [=, this] { checkPromotionFromBlockOnwards(index + 1, allowed); }});
         }});
}
