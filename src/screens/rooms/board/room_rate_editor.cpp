#include "screens/rooms/board/room_rate_editor.h"

#include "base/text/language.h"
#include "remote/service.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"

#include <QLabel>

RoomRateEditor::RoomRateEditor()
    : pricing([this]() -> FMasterDto & { return stayForRate; }, Pricing::FetchPriceOnly)
    , roomTypeLabel(new QLabel)
    , rateInput(new NumericTextinput({.isNonNegative = true}))
{
    rateInput->setAutoWidth(70);
    Row{noMargin, roomTypeLabel, rateInput}.attachTo(this);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    hide();
    connect(rateInput, &QLineEdit::textEdited, this, [this] {
        const Money noPrice; // differs from 0
        pricing.setUserPrice(rateInput->text().isEmpty() ? noPrice : rateInput->value());
    });
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, [this] {
        const auto price = stayForRate.masterBase.realRate;
        if (price.hasValue())
            rateInput->setValue(price.toDouble());
        else
            rateInput->clear();
    });
    connect(&pricing, &Pricing::stayHoursIncreasedToMinimum, this, &RoomRateEditor::minimumHoursChanged);
    connect(&pricing, &Pricing::rateSelectionRejected, this,
            [this](const QString &textKey) { showFieldHint(rateInput, Language::text(textKey)); });
    connect(&pricing, &Pricing::queryFailed, this, [this](const Fault &fault) {
        rateInput->clear();
        MivoUtil::showFaultMessage(fault);
    });
}

void RoomRateEditor::queryRate(const FMasterDto &stayTemplate, const QString &rmtype, int roomCount)
{
    roomTypeLabel->setText(rmtype + u'*' + QString::number(roomCount));
    show();
    // The dates don't matter: each of these stays begins today, and the price is that of the first night.
    const QStringList rateQueryKey{rmtype, stayTemplate.masterBase.ratecode, stayTemplate.masterBase.rsvClass};
    if (rateQueryKey == lastRateQueryKey)
        return;
    lastRateQueryKey = rateQueryKey;
    stayForRate = stayTemplate;
    stayForRate.masterBase.rmtype = rmtype;
    stayForRate.masterBase.rackRate = stayForRate.masterBase.negoRate = stayForRate.masterBase.realRate = 0;
    // Asks for the price of a single hour. If the rate requires more hours, minimumHoursChanged() is emitted.
    if (stayForRate.isDayuse())
        stayForRate.masterBase.dep = stayForRate.masterBase.arr.addSecs(3600);
    rateInput->clear();
    clearFieldError(rateInput);
    pricing.resetForLoadedStay(stayForRate); // fetches the price
}

void RoomRateEditor::clearValues()
{
    lastRateQueryKey.clear();
    stayForRate = {};
    rateInput->clear();
    hide();
}

void RoomRateEditor::setReadOnly(bool readOnly) { setLocked(rateInput, "noPermission", readOnly); }

QString RoomRateEditor::hourlyBookingError(const StayPeriod &hours) const
{
    const auto error = pricing.dayUseOpeningHoursError(hours);
    return error.isEmpty() ? pricing.dayUseDurationError(hours) : error;
}

void RoomRateEditor::validateRate(const Callback<> &allowed)
{
    pricing.retryPriceQuery(); // only has an effect if the previous query has failed
    // If the server is slow, the user can cancel the check, which also waits for the price.
    const auto cancelCheck = [this] { pricing.cancelPendingPermissionCheck(); };
    const auto windowBlockedUntilChecked = Service::createWindowBlockingToken({this, cancelCheck});
    pricing.checkPricePermission(
        {this, releaseAfter(windowBlockedUntilChecked, [this, allowed] { validateEnteredRate(allowed); })});
}

void RoomRateEditor::validateEnteredRate(const Callback<> &valid)
{
    // The comparison is false if the text isn't a number.
    const bool isRateValid = !rateInput->text().isEmpty() && rateInput->value() >= 0;
    if (isRateValid)
        valid();
    else
        rejectField(rateInput, "houseprice_input_illeg");
}
