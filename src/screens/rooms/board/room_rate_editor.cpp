#include "screens/rooms/board/room_rate_editor.h"

#include "base/text/language.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"

#include <QLabel>

RoomRateEditor::RoomRateEditor()
    : pricing([this]() -> FMasterDto & { return stay; }, Pricing::PriceOnly)
    , label(new QLabel)
    , rate(new NumericTextinput({.isNonNegative = true}))
{
    rate->setAutoWidth(70);
    Row{noMargin, label, rate}.attachTo(this);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    hide();
    connect(rate, &QLineEdit::textEdited, this,
            [this] { pricing.setUserPrice(rate->text().isEmpty() ? Money() : rate->value()); });
    connect(&pricing, &Pricing::changed, this, [this] {
        const auto price = stay.masterBase.realRate;
        price.isSet() ? rate->setValue(price.toDouble()) : rate->clear(); // empty is different from 0
    });
    connect(&pricing, &Pricing::minimumHoursApplied, this, &RoomRateEditor::minimumHoursApplied);
    connect(&pricing, &Pricing::rejected, this,
            [this](const QString &text) { showFieldHint(rate, Language::text(text)); });
    connect(&pricing, &Pricing::failed, this, [this](const Fault &fault) {
        rate->clear();
        MivoUtil::showFaultMessage(fault);
    });
}

void RoomRateEditor::queryRate(const FMasterDto &stayTemplate, const QString &rmtype, int rooms)
{
    label->setText(rmtype + u'*' + QString::number(rooms));
    show();
    const QStringList query{rmtype, stayTemplate.masterBase.ratecode, stayTemplate.masterBase.rsvClass};
    if (std::exchange(lastQuery, query) == query)
        return;
    stay = stayTemplate;
    stay.masterBase.rmtype = rmtype;
    stay.masterBase.rackRate = stay.masterBase.negoRate = stay.masterBase.realRate = 0;
    if (stay.isDayuse())
        stay.masterBase.dep = stay.masterBase.arr.addSecs(3600);
    rate->clear();
    clearFieldError(rate);
    pricing.load(stay);
}

void RoomRateEditor::clearValues()
{
    lastQuery.clear();
    stay = {};
    rate->clear();
    hide();
}

void RoomRateEditor::setReadOnly(bool readOnly) { setLocked(rate, "right", readOnly); }

QString RoomRateEditor::hoursError(const StayTime &hours) const
{
    const auto error = pricing.openingHoursError(hours);
    return error.isEmpty() ? pricing.durationError(hours) : error;
}

void RoomRateEditor::validateRate(const Callback<> &allowed)
{
    pricing.retryPrice();
    pricing.validatePrice({this, [this, allowed] {
                               if (rate->text().isEmpty() || !(rate->value() >= 0))
                                   rejectField(rate, "houseprice_input_illeg");
                               else
                                   allowed();
                           }});
}
