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

static constexpr auto changePriceRight = "recept!chgrate";

// This form has no guest type. But only in the mode SelectGuestType, Pricing changes the class of a saved stay.
DayUseToNormalTile::DayUseToNormalTile(ShownStay &stay)
    : stay(stay)
    , pricing([this]() -> FMasterDto & { return *changedStay; }, Pricing::SelectGuestType)
    , priceFields(changedStay, pricing, changePriceRight)
    , headingLabel(new QLabel)
{
    const auto isDepartureAfterArrival = [this] { return changedStay->masterBase.dep > changedStay->masterBase.arr; };
    auto *departureInput = new DateTimeField;
    const auto *departureDayField = departureInput->ddf;
    connect(departureDayField, &DateField::enteredByUser, this, [this] { isDepartureDayEntered = true; });
    const FormField departureField{"dep",
                                   "leaving_colon",
                                   departureInput,
                                   {.check = errorUnless("outhotel_no_lg_inlivetime", isDepartureAfterArrival)}};
    fields = new FieldTable(this, QList<FormField>{departureField} + priceFields.fields());
    setStyleClass(headingLabel, "title");
    Column{headingLabel, fields->form(), stretch}.attachTo(content());
    const auto canSaveUnedited = [] { return true; }; // with the departure that the form proposes
    enableUnsavedInputQuestion([this] { return isEdited; }, canSaveUnedited);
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
        if (enteredDeparture.isValid()) // isn't replaced by a proposal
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
    // The reply with the price may change the proposed departure. Keys wait until then, so that they always apply to
    // the final one.
    waitForPrice();
}

void DayUseToNormalTile::writeEditToStay(const QByteArray &name)
{
    auto &base = changedStay->masterBase;
    fields->writeFieldTo(base, name);
    if (name != "dep")
        return;
    const bool isOnlyTimeEntered = !isDepartureDayEntered;
    if (changedStay->isDayuse() && isOnlyTimeEntered) {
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
    pricing.checkPricePermission({this, releaseAfter(busy, done)}); // waits for the price before the check
}

void DayUseToNormalTile::doOk()
{
    pricing.retryPriceQuery(); // only if the last query has failed
    FieldTable::submit({fields}, {this, &DayUseToNormalTile::waitForPriceAndValidateAgain});
}

// The server's price may arrive only after the first validation.
void DayUseToNormalTile::waitForPriceAndValidateAgain()
{
    waitForPrice([this] { FieldTable::submit({fields}, {this, &DayUseToNormalTile::confirmAndSendConversion}); });
}

// Returns the names of the co-guests ("sharers") who want to stay longer than the main guest, but would have to leave
// earlier.
static QStringList sharersLeavingEarlier(const FMasterDto &changedStay, const FMasterDto &loadedStay)
{
    auto stayWithSharers = changedStay;
    StayDesk::applyChangesToSharers(stayWithSharers, loadedStay);
    QStringList names;
    for (const auto &sharer : loadedStay.masterLiveList) {
        const auto *changedSharer = StayDesk::findGuestInStay(stayWithSharers, sharer.masterBase.id);
        if (!changedSharer)
            continue;
        const auto plannedDeparture = sharer.masterBase.dep.date();
        const bool leavesEarlier = plannedDeparture > changedSharer->masterBase.dep.date();
        const bool wouldStayLongerThanMainGuest = plannedDeparture > loadedStay.masterBase.dep.date();
        if (leavesEarlier && wouldStayLongerThanMainGuest)
            names << sharer.masterGuest.name;
    }
    return names;
}

void DayUseToNormalTile::confirmAndSendConversion()
{
    const auto &base = changedStay->masterBase, &loadedBase = changedStay.loadedRecord().masterBase;
    const bool losesNights = changedStay->isDayuse() && StayPeriod{base.arr, loadedBase.dep}.nights() > 0;
    // If the user enters a departure within half a day, they clearly mean hours, and want to give up the nights.
    const auto twelveHoursLater = std::max(base.arr, DateUtils::serverTime()).addSecs(12 * 3600);
    const bool hasUserGivenUpNights = isEdited && base.dep < twelveHoursLater;
    // Co-guests only have to leave earlier if the stay becomes a day use. The question below is about that.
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
    // The request has failed, or the user has kept a colleague's change. In the second case, the fault has no text, and
    // showFaultOfChange() only reloads the stay.
    const auto handleFault = [this](const Fault &fault) {
        const auto reloadStay = [this] {
            stay.fetchAndMerge();
            closeApp();
        };
        showFaultOfChange(fault, {&stay, reloadStay});
    };
    // The user has declined a question, for example about overbooking. The form stays open for a correction.
    const auto handleDeclined = createFaultMessageCallback(this);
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
    // If the user is saving the whole screen, `continueSave` continues this save once the stay is reloaded.
    const auto reloadAndClose = [this](const Callback<> &continueSave) {
        stay.fetchAndMerge({this, [continueSave](const FMasterDto &) { continueSave(); }});
        closeApp(); // at once, while the stay is being reloaded
    };
    closeFormAndContinueScreenSave(reloadAndClose);
}
