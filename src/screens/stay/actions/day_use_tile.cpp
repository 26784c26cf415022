#include "screens/stay/actions/day_use_tile.h"

#include "base/date_utils.h"
#include "hotel/stay/stay_desk.h"
#include "remote/service.h"
#include "screens/rooms/doorcard/outdated_cards.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/dates/date_inputs.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>

DayUseToNormalTile::DayUseToNormalTile(ShownStay &stay)
    : stay(stay)
    , pricing([this]() -> FMasterDto & { return *changedStay; }, Pricing::SelectGuestType)
    , priceFields(changedStay, pricing, "recept!chgrate")
    , headingLabel(new QLabel)
{
    const auto isDepartureAfterArrival = [this] { return changedStay->masterBase.dep > changedStay->masterBase.arr; };
    auto *departureInput = new DateTimeField;
    connect(departureInput->ddf, &DateField::enteredByUser, this, [this] { isDepartureDayEntered = true; });
    const FormField departureField{"dep",
                                   "leaving_colon",
                                   departureInput,
                                   {.check = required("outhotel_no_lg_inlivetime", isDepartureAfterArrival)}};
    fields = new FieldTable(this, QList<FormField>{departureField} + priceFields.fields());
    setStyleClass(headingLabel, "title");
    Column{headingLabel, fields->form(), stretch}.attachTo(content());
    // The proposed departure can be saved without edits.
    enableUnsavedInputQuestion([this] { return isEdited; }, [] { return true; });

    const auto updatePriceFields = [this] { priceFields.showRecord(fields); };
    connect(fields, &FieldTable::edited, this, [=, this](const QByteArray &name) {
        isEdited = true; // FieldTable::isModified() stays false, because the record is updated at once
        writeEditToStay(name);
        pricing.handleEditedRateFields();
        updatePriceFields();
    });
    connect(&priceFields, &PriceFields::priceEdited, this, updatePriceFields);
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, updatePriceFields);
    connect(&pricing, &Pricing::stayDatesAdjustedToRate, this, [=, this] {
        if (enteredDeparture.isValid())
            changedStay->masterBase.dep = enteredDeparture;
        updatePriceFields();
    });
}

void DayUseToNormalTile::opened()
{
    isEdited = isDepartureDayEntered = false;
    enteredDeparture = {};
    changedStay.replaceRecord(stay.loadedRecord());
    pricing.resetForLoadedStay(changedStay.loadedRecord());
    const bool becomesDayUse = !changedStay->isDayuse();
    setText(headingLabel, becomesDayUse ? "stay_to_hours" : "stay_to_nights");
    pricing.applySelectedStayClass(becomesDayUse ? StayClass::DAY_USE : StayClass::ORDINARY);
    fields->show(changedStay->masterBase);
    priceFields.showRecord(fields);
    // The price includes a number of hours, which changes the proposed departure. Keys that the user types meanwhile
    // wait, because otherwise their effect would depend on the speed of the server.
    waitForPrice([] {});
}

void DayUseToNormalTile::writeEditToStay(const QByteArray &name)
{
    auto &base = changedStay->masterBase;
    fields->writeEditsTo(base, name);
    if (name != "dep")
        return;
    if (changedStay->isDayuse() && !isDepartureDayEntered) {
        StayPeriod period{base.arr, base.dep};
        period.setDepartureTimeAfterArrival(base.dep.time());
        base.dep = period.dep;
        fields->set("dep", base.dep);
    }
    enteredDeparture = base.dep;
}

void DayUseToNormalTile::waitForPrice(const std::function<void()> &done)
{
    const auto stopWaiting = [this] { pricing.cancelPendingPermissionCheck(); };
    const auto busy = Service::createWindowBlockingToken({this, stopWaiting});
    pricing.checkPricePermission({this, releaseAfter(busy, done)});
}

void DayUseToNormalTile::doOk()
{
    pricing.retryPriceQuery();
    const auto validateAgain = [this] {
        // Validates again, because the server's price may have arrived only after the first validation.
        FieldTable::submit({fields}, {this, [this] { confirmAndSendConversion(); }});
    };
    FieldTable::submit({fields}, {this, [this, validateAgain] { waitForPrice(validateAgain); }});
}

void DayUseToNormalTile::confirmAndSendConversion()
{
    const auto &base = changedStay->masterBase, &loadedBase = changedStay.loadedRecord().masterBase;
    const bool losesNights = changedStay->isDayuse() && StayPeriod{base.arr, loadedBase.dep}.nights() > 0;
    const bool leavesWithinHours = base.dep < std::max(base.arr, DateUtils::serverTime()).addSecs(12 * 3600);
    auto stayWithSharers = *changedStay;
    StayDesk::applyChangesToSharers(stayWithSharers, changedStay.loadedRecord());
    QStringList earlyLeavers; // names of co-guests who would leave earlier than planned
    for (const auto &sharer : changedStay.loadedRecord().masterLiveList) {
        const auto *changedSharer = StayDesk::findGuestInStay(stayWithSharers, sharer.masterBase.id);
        if (changedSharer &&
            sharer.masterBase.dep.date() > std::max(loadedBase.dep, changedSharer->masterBase.dep).date())
            earlyLeavers << sharer.masterGuest.name;
    }
    if (earlyLeavers.isEmpty() && (!losesNights || (isEdited && leavesWithinHours)))
        return sendConversion();
    const auto dateFormat = DateUtils::dateformat + ' ' + DateUtils::hmformat;
    const auto question = Language::text("stay_to_hours_ask", DateUtils::format(base.dep, dateFormat));
    TheAlert::confirmDefaultNo(TheAlert::formatQuestionWithNames(question, earlyLeavers),
                               {this, [this] { sendConversion(); }});
}

void DayUseToNormalTile::sendConversion()
{
    const Callback<Fault> failed{this, [this](const Fault &fault) {
                                     showFault(fault, {&stay, [this] {
                                                           stay.fetchAndMerge();
                                                           closeApp();
                                                       }});
                                 }};
    const auto showResult = [this] {
        closeFormAndContinueScreenSave([this](const Callback<> &proceed) {
            stay.fetchAndMerge({this, [proceed](const FMasterDto &) { proceed(); }});
            closeApp();
        });
    };
    const auto convert = [=, this](const FMasterDto &merged, const FMasterDto &serverStay,
                                   const Callback<Fault> &conversionFailed) {
        const auto handleReply = [=] {
            OutdatedCards::updateNoticesAfterStayChange(serverStay, merged);
            showResult();
        };
        StayDesk::convertBetweenNightsAndHours(merged, {this, handleReply}, conversionFailed);
    };
    mergeAndSendEdits(*changedStay, changedStay.loadedRecord(), {this, convert}, failed,
                      createFaultMessageCallback(this));
}
