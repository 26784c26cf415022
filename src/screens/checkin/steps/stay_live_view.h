#pragma once

#include "hotel/rate/rate.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"
#include "ui/panels/callout_panel.h"

class SingleChoiceButtonBar;
class CDateInput;
class NumericTextinput;
class QLabel;

// A later departure, as confirmed by the user.
struct StayExtension
{
    QDateTime newDeparture;
    QList<RsvRate> addedNightRates; // one for each added night, with its price
};

// Asks for a later departure and the price of the added nights.
class StayLiveView : public DialogWithResult<StayExtension>
{
    Q_OBJECT

public:
    // `stored` is the server's version, `edited` the user's. The room is already reserved for its guests until
    // `occupiedUntil`, so only later nights are added.
    StayLiveView(const FMasterDto &stored, const FMasterDto &edited, const QDateTime &occupiedUntil);

protected:
    void setInitialFocus() override;
    void keyPressEvent(QKeyEvent *event) override;
    void handleCloseRequest() override;

private:
    void createLayout();
    bool usesRateCodeForAddedNights() const;
    QList<RsvRate> addedNightsWithPrices() const;
    // Calls `proceed` when the rate code's prices have arrived.
    void runWhenPricesLoaded(const std::function<void()> &proceed);
    void updateExtensionPrice();
    void showAddedNightPrices();
    // The steps of accepting the extension, in this order. `departure` is the one that the user has confirmed. If the
    // rate code has a price for each night, the rate that the user has entered isn't needed, and isn't checked.
    void acceptExtensionIfValid();
    void checkRateCodePrices(QDate departure);
    void checkEnteredRate(QDate departure);
    void checkPricePermission(QDate departure);
    void finishExtension(QDate departure);

    const FMasterDto storedStay, editedStay;
    // The first added night; this is the new arrival if a reserved stay was moved to later dates.
    const QDateTime firstAddedNight;
    NumericTextinput *pricePerNightInput;
    CDateInput *newDep;
    SingleChoiceButtonBar *priceSourceButtons; // the entered price, or the prices of the rate code
    QLabel *extensionPriceLabel;
    std::optional<QList<CodeRatecodeDetail>> rateCodePricesOfAddedNights; // for the nights up to the selected departure
    StaleReplyFilter latestPriceRequest;
};
