#include "screens/checkin/steps/stay_live_view.h"

#include "app/rights.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/price_queries.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/rights_service.h"
#include "local/options.h"
#include "screens/stay/fields/daily_rates.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>
#include <QLabel>

namespace {

enum PriceSource { EnteredRate, RateCodePrices }; // the buttons for the price of the added nights

QString guestNamesText(const FMasterDto &stay)
{
    QStringList names{stay.masterGuest.name};
    for (const auto &sharer : stay.masterLiveList)
        names.append(sharer.masterGuest.name);
    return names.join(u'，'); // a Chinese comma
}

} // namespace

StayLiveView::StayLiveView(const FMasterDto &stored, const FMasterDto &edited, const QDateTime &occupiedUntil)
    : DialogWithResult("stay_longer_title")
    , storedStay(stored)
    , editedStay(edited)
    , firstAddedNight(std::max(occupiedUntil, edited.masterBase.arr)) // a reserved stay may have been moved
    , pricePerNightInput(new NumericTextinput({.isNonNegative = true}))
    , newDep(new CDateInput)
    , priceSourceButtons(new SingleChoiceButtonBar({"stay_longer_one_rate", "stay_longer_code_rates"}))
    , extensionPriceLabel(new QLabel)
{
    pricePerNightInput->setValue(edited.masterBase.realRate.toDouble()); // the current rate, unless the user changes it
    setLocked(pricePerNightInput, "noPermission", !UserManager::hasRights("recept!chgrate"));
    newDep->setSelectedDate(edited.masterBase.dep);
    newDep->setSelectableRangeOfDateField({firstAddedNight.date(), {}});
    const bool usesRateCodeByDefault = optionValue("walkin", "stay_rate_rule") == u"1";
    priceSourceButtons->setSelectedIndex(usesRateCodeByDefault ? RateCodePrices : EnteredRate);
    createLayout();
    connect(newDep, &CDateInput::changedByUser, this, [this] {
        rateCodePricesOfAddedNights.reset();
        updateExtensionPrice();
    });
    connect(pricePerNightInput, &NumericTextinput::valueChanged, this, &StayLiveView::updateExtensionPrice);
    connect(priceSourceButtons, &SingleChoiceButtonBar::changedByUser, this, &StayLiveView::updateExtensionPrice);
    updateExtensionPrice();
}

void StayLiveView::createLayout()
{
    setStyleClass(extensionPriceLabel, "title");
    const auto &base = storedStay.masterBase;
    const auto createDateLabel = [](const QDateTime &date) {
        return new QLabel(DateUtils::format(date, DateUtils::dateformat + ' ' + DateUtils::hmformat));
    };
    Form form{"rmno_colon",
              new QLabel(base.rmno),
              "house_price_colon",
              new QLabel(base.realRate.toString()),
              lineBreak,
              "arriving_colon",
              createDateLabel(base.arr),
              "leaving_colon",
              createDateLabel(base.dep),
              lineBreak,
              "name_colon",
              new QLabel(guestNamesText(editedStay)),
              lineBreak,
              "stay_longer_until",
              newDep,
              "stay_longer_rate",
              pricePerNightInput};
    auto *showPricesButton = createPushButton("daily_roomrate", this, [this] { showAddedNightPrices(); });
    Column{form, Row{priceSourceButtons, showPricesButton, stretch}, extensionPriceLabel,
           createOkCancelButtons([this] { acceptExtensionIfValid(); })}
        .attachTo(content());
}

void StayLiveView::setInitialFocus()
{
    QWidget *widget = pricePerNightInput;
    if (isLocked(pricePerNightInput))
        widget = defaultButton();
    widget->setFocus(Qt::TabFocusReason);
}

// A user without permission may try to type a price, and then press Enter. That must not accept the old price, so the
// keys are ignored until the user has finished typing.
void StayLiveView::keyPressEvent(QKeyEvent *event)
{
    const bool isDigit = !event->text().isEmpty() && event->text()[0].isDigit();
    if (isDigit && isLocked(pricePerNightInput))
        TypeAhead::ignoreKeysUntilPause(Language::text("no_authority_access")); // "You don't have permission ..."
    else
        DialogWithResult::keyPressEvent(event);
}

// Tells the user that nothing was saved, because the form still shows the new dates.
void StayLiveView::handleCloseRequest()
{
    DialogWithResult::handleCloseRequest();
    showNotSavedToast();
}

// If the stay was booked by the hour, its rate code has no prices for nights.
bool StayLiveView::usesRateCodeForAddedNights() const
{
    return priceSourceButtons->selectedIndex() == RateCodePrices && !storedStay.isDayuse();
}

QList<RsvRate> StayLiveView::addedNightsWithPrices() const
{
    QList<CodeRatecodeDetail> rateCodePrices;
    if (usesRateCodeForAddedNights() && rateCodePricesOfAddedNights)
        rateCodePrices = *rateCodePricesOfAddedNights;
    return createRatesForAddedNights(firstAddedNight, newDep->selectedDate(), pricePerNightInput->value(),
                                     rateCodePrices);
}

void StayLiveView::runWhenPricesLoaded(const std::function<void()> &proceed)
{
    if (rateCodePricesOfAddedNights)
        return proceed();
    const auto storePrices = latestPriceRequest([this, proceed](const QList<CodeRatecodeDetail> &prices) {
        rateCodePricesOfAddedNights = prices;
        proceed();
    });
    fetchPricesOfAddedNights(editedStay, firstAddedNight.date(), newDep->selectedDate().date(), {this, storePrices});
}

void StayLiveView::updateExtensionPrice()
{
    const auto showTotal = [this] {
        Money total = 0;
        const auto nights = addedNightsWithPrices();
        for (const auto &night : nights)
            total += Money(night.realRate.toDouble());
        extensionPriceLabel->setText(Language::text("stay_longer_sum", nights.size(), total));
    };
    latestPriceRequest.discardPending();
    if (!usesRateCodeForAddedNights() || !newDep->selectedDate().isValid())
        return showTotal();
    const LookupScope background(this); // the user can go on before the prices have arrived
    runWhenPricesLoaded(showTotal);
}

void StayLiveView::showAddedNightPrices()
{
    if (!newDep->selectedDate().isValid())
        return;
    runWhenPricesLoaded([this] {
        QList<RsvRate> nights; // stays empty if the rate code has no prices for these nights
        const bool hasRateCodePrices = !rateCodePricesOfAddedNights->isEmpty();
        if (hasRateCodePrices)
            nights = createRatesForAddedNights(firstAddedNight, newDep->selectedDate(), pricePerNightInput->value(),
                                               *rateCodePricesOfAddedNights);
        for (auto &night : nights)
            night.type = MarketActivityConstant::DIS_RMFEE; // the kind of discount: none
        constexpr bool isEditable = false;
        (new ResrvEditRsvRateCalloutPanel(storedStay, nights, isEditable))->openModal();
    });
}

void StayLiveView::acceptExtensionIfValid()
{
    const auto departure = newDep->selectedDate().date();
    if (!departure.isValid() || departure <= firstAddedNight.date())
        newDep->setFocus(); // the user has to enter a later date
    else if (usesRateCodeForAddedNights())
        runWhenPricesLoaded([this, departure] { checkRateCodePrices(departure); });
    else
        checkEnteredRate(departure);
}

// If the rate code has no price for a night, that night costs what the user has entered. Only then, the entered price
// is checked.
void StayLiveView::checkRateCodePrices(QDate departure)
{
    const auto hasPrice = [this](QDate night) {
        return std::ranges::any_of(*rateCodePricesOfAddedNights,
                                   [night](const CodeRatecodeDetail &price) { return price.date.date() == night; });
    };
    for (auto night = firstAddedNight.date(); night < departure; night = night.addDays(1))
        if (!hasPrice(night))
            return checkEnteredRate(departure);
    finishExtension(departure);
}

void StayLiveView::checkEnteredRate(QDate departure)
{
    const bool hasRateCodeForNights = !storedStay.isDayuse() && !editedStay.masterBase.ratecode.isEmpty();
    if (pricePerNightInput->text().trimmed().isEmpty())
        rejectField(pricePerNightInput, "houseprice_input_illeg");
    else if (!hasRateCodeForNights)
        finishExtension(departure); // there is no price to compare with
    else
        runWhenPricesLoaded([this, departure] { checkPricePermission(departure); });
}

void StayLiveView::checkPricePermission(QDate departure)
{
    // The price needs an approval if it is lower than the guest's current rate, and than the price of one of the
    // nights.
    const auto nightToApprove = mostExpensiveNightToApprove(pricePerNightInput->value(), editedStay.masterBase.realRate,
                                                            *rateCodePricesOfAddedNights);
    if (!nightToApprove)
        return finishExtension(departure);
    const auto handleReply = [this, departure](bool isAllowed) {
        if (isAllowed)
            finishExtension(departure);
        else
            rejectField(pricePerNightInput, "price_not_allow_beyond");
    };
    // Asks whether the user may sell this night at the entered price.
    UserRatePrivilegeFacadeService::discounted(paidRmtype(editedStay), editedStay.masterBase.ratecode,
                                               nightToApprove->date, pricePerNightInput->value(), {this, handleReply});
}

void StayLiveView::finishExtension(QDate departure)
{
    closeWithResult({dateTimeAt(departure, editedStay.masterBase.dep.time()), addedNightsWithPrices()});
}
