#pragma once

#include "hotel/rate/rate.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"
#include "ui/panels/callout_panel.h"

class ButtonBar;
class CDateInput;
class NumericTextinput;
class QLabel;

// What the user confirmed of a later departure.
struct StayExtension
{
    QDateTime dep;
    QList<RsvRate> nights; // that are added
};

// A guest stays longer: until when, and what each added night costs.
class StayLiveView : public ResultPanel<StayExtension>
{
    Q_OBJECT

public:
    // As the stay was, and as it was typed; and how long somebody has the room already.
    StayLiveView(const FMasterDto &before, const FMasterDto &now, const QDateTime &until);

protected:
    void setInitialFocus() override;
    void keyPressEvent(QKeyEvent *event) override;
    void closeRequested() override;

private:
    bool usesRateCode() const;
    QList<RsvRate> nights() const;
    // Goes on with the prices of the rate code.
    void runWithPrices(const std::function<void()> &goOn, const Callback<Fault> &failed = {});
    void showSum();
    void showNights();
    void confirm();
    void checkPriceAllowed(const std::function<void()> &allowed);

    const FMasterDto storedStay, editedStay;
    const QDateTime firstNight; // the first added night: a reserved stay may only be on other days
    NumericTextinput *rate;
    CDateInput *newDep;
    ButtonBar *priceRule;
    QLabel *sum;
    std::optional<QList<CodeRatecodeDetail>> ratePrices; // up to the chosen day
    StaleReplyFilter latest;
};
