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
                                   {.check = errorUnless("outhotel_no_lg_inlivetime", isDepartureAfterArrival)}};
    fields = new FieldTable(this, QList<FormField>{departureField} + priceFields.fields());
    setStyleClass(headingLabel, "title");
    Column{headingLabel, fields->form(), stretch}.attachTo(content());
    const auto canSaveProposedDeparture = [] { return true; };
    enableUnsavedInputQuestion([this] { return isEdited; }, canSaveProposedDeparture);
    connectFieldsAndPrice();
}

void DayUseToNormalTile::connectFieldsAndPrice()
{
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
    waitForPrice();
}

void DayUseToNormalTile::writeEditToStay(const QByteArray &name)
{
    auto &base = changedStay->masterBase;
    fields->writeFieldTo(base, name);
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
    FieldTable::submit({fields}, {this, &DayUseToNormalTile::waitForPriceAndValidateAgain});
}

// The server's price may arrive only after the first validation.
void DayUseToNormalTile::waitForPriceAndValidateAgain()
{
    waitForPrice([this] { FieldTable::submit({fields}, {this, &DayUseToNormalTile::confirmAndSendConversion}); });
}

// Returns the names of the co-guests who would have to leave earlier than planned.
static QStringList sharersLeavingEarlier(const FMasterDto &changedStay, const FMasterDto &loadedStay)
{
    auto stayWithSharers = changedStay;
    StayDesk::applyChangesToSharers(stayWithSharers, loadedStay);
    QStringList names;
    for (const auto &sharer : loadedStay.masterLiveList) {
        const auto *changedSharer = StayDesk::findGuestInStay(stayWithSharers, sharer.masterBase.id);
        if (!changedSharer)
            continue;
        // A co-guest who leaves with the main guest isn't affected.
        const auto latestExpectedDeparture = std::max(loadedStay.masterBase.dep, changedSharer->masterBase.dep);
        if (sharer.masterBase.dep.date() > latestExpectedDeparture.date())
            names << sharer.masterGuest.name;
    }
    return names;
}

void DayUseToNormalTile::confirmAndSendConversion()
{
    const auto &base = changedStay->masterBase, &loadedBase = changedStay.loadedRecord().masterBase;
    const bool losesNights = changedStay->isDayuse() && StayPeriod{base.arr, loadedBase.dep}.nights() > 0;
    const auto twelveHoursLater = std::max(base.arr, DateUtils::serverTime()).addSecs(12 * 3600);
    const bool hasUserGivenUpNights = isEdited && base.dep < twelveHoursLater;
    const auto earlyLeavers = sharersLeavingEarlier(*changedStay, changedStay.loadedRecord());
    const bool needsConfirmation = !earlyLeavers.isEmpty() || (losesNights && !hasUserGivenUpNights);
    if (!needsConfirmation)
        return sendConversion();
    const auto dateFormat = DateUtils::dateformat + ' ' + DateUtils::hmformat;
    const auto question = Language::text("stay_to_hours_ask", DateUtils::format(base.dep, dateFormat));
    TheAlert::confirmDefaultNo(TheAlert::formatQuestionWithNames(question, earlyLeavers),
                               {this, &DayUseToNormalTile::sendConversion});
}

void DayUseToNormalTile::sendConversion()
{
    const auto handleFault = [this](const Fault &fault) {
        const auto reloadStay = [this] {
            stay.fetchAndMerge();
            closeApp();
        };
        showFault(fault, {&stay, reloadStay});
    };
    const auto handleDeclined = createFaultMessageCallback(this); // the tile stays open for a correction
    mergeAndSendEdits(*changedStay, changedStay.loadedRecord(), {this, &DayUseToNormalTile::sendMergedConversion},
                      {this, handleFault}, handleDeclined);
}

void DayUseToNormalTile::sendMergedConversion(const FMasterDto &merged, const FMasterDto &serverStay,
                                              const Callback<Fault> &failed)
{
    const auto handleReply = [=, this] {
        OutdatedCards::updateNoticesAfterStayChange(serverStay, merged);
        closeAndReloadStay();
    };
    StayDesk::convertBetweenNightsAndHours(merged, {this, handleReply}, failed);
}

void DayUseToNormalTile::closeAndReloadStay()
{
    const auto reloadAndClose = [this](const Callback<> &continueSave) {
        stay.fetchAndMerge({this, [continueSave](const FMasterDto &) { continueSave(); }});
        closeApp(); // at once, while the stay is being reloaded
    };
    closeFormAndContinueScreenSave(reloadAndClose);
}
