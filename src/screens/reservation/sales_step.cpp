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

SalesStep::SalesStep(ShownStay &stay, RateFields *rateFields)
    : StayScreenStep(stay)
    , rateFields(rateFields)
{
    auto form = rateFields->salesFields->form(TwoFieldsPerLine);
    form->measures.maxHeaderWidth = longCaptionWidth;
    Column{form, stretch}.attachTo(this);
}

void SalesStep::opened()
{
    openRecordOnThisStepNextTime();
    rateFields->showRecord();
    rateFields->codeInput("market")->setFocus(Qt::TabFocusReason);
}

void SalesStep::getPageValues() { rateFields->getPageValues(); }

bool SalesStep::validate()
{
    const auto &base = stay->masterBase;
    const auto offeredMarkets = MivoUtil::filterMarketCode(base.ratecodeCategory);
    const bool isMarketOfferedForRate =
        std::ranges::any_of(offeredMarkets, [&](const CodeBase &market) { return market.code == base.market; });
    // Reservations from the booking centre may have market codes that the hotel doesn't offer for this rate.
    const bool isFromBookingCentre = !base.crsNo.isEmpty();
    const bool isMarketValid = base.market.isEmpty() || isFromBookingCentre || isMarketOfferedForRate;
    return validateForms({rateFields->salesFields}) &&
           validateFields({{rateFields->codeInput("market"), isMarketValid, "market_input_illeg"}});
}

bool SalesStep::validateBeforeLeaving()
{
    if (!stay->isNew())
        return StayScreenStep::validateBeforeLeaving(); // doesn't save the reservation
    getPageValues();                                    // writes the fields into the record
    if (!validate())
        return false;
    Q_EMIT completed(); // the screen then saves the new reservation, because the next steps need a saved one
    return true;
}

void SalesStep::runSaveChecks(const Callback<> &allowed)
{
    const bool hasPromotion = !stay->masterBase.mktactCode.isEmpty();
    if (hasPromotion)
        checkPromotionFromBlockOnwards(0, allowed);
    else
        allowed();
}

void SalesStep::checkPromotionFromBlockOnwards(int index, const Callback<> &allowed)
{
    const auto &blocks = stay->rsvSrcList;
    while (index < blocks.size() && !isBlockEditable(*stay, blocks[index]))
        ++index; // the block keeps its rate, because some of its rooms have a guest or a number
    if (index >= blocks.size())
        return allowed();

    const auto checkNextBlock = [this, index, allowed] { checkPromotionFromBlockOnwards(index + 1, allowed); };
    const auto handleReply = [this, index, checkNextBlock](bool isEligible) {
        if (isEligible)
            return checkNextBlock();
        showThisStep();
        rejectField(rateFields->codeInput("mktactCode"), Language::text("resrv_activity_refused", index + 1));
    };
    const auto askWhetherToIgnoreFailure = [this, checkNextBlock](const Fault &) {
        TheAlert::confirm(Language::text("resrv_activity_unknown"), {this, checkNextBlock});
    };
    const auto &base = stay->masterBase;
    const auto &block = blocks[index];
    const auto bookingTime = stay->isNew() ? DateUtils::serverTime() : stay->masterStalog.rsvDatetime;
    const auto idText = [](Num id) { return id.orZero() > 0 ? id.toString() : QString("0"); }; // "0" for no company
    const QString reservationChannel("RSV"), noRoomNumber(""), noIdNumber("");
    MarketActivityFacadeService::checkMarketActivityEffect(
        reservationChannel, base.mktactCode, block.rsvArrDate, block.rsvDepDate, bookingTime, block.ratecode,
        block.rmtype, noRoomNumber, QString::number(block.rmnum), base.memberNo, idText(base.companyId),
        idText(base.agentId), idText(base.sourceId), noIdNumber, {this, handleReply},
        {this, askWhetherToIgnoreFailure});
}

void SalesStep::showThisStep() { Q_EMIT stay.stepRequested(stepName); }
