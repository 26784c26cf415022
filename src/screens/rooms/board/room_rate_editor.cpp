#include "screens/rooms/board/room_rate_editor.h"

#include "base/text/language.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"

#include <QLabel>

RoomRateEditor::RoomRateEditor()
    : pricing([this]() -> FMasterDto & { return stay; }, Pricing::ForPrice)
    , label(new QLabel)
    , rate(new NumericTextinput({.fromZero = true}))
{
    rate->setLeastWidth(70);
    Row{noMargin, label, rate}.attachTo(this);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    hide();
    connect(rate, &QLineEdit::textEdited, this,
            [this] { pricing.typePrice(rate->text().isEmpty() ? Money() : rate->value()); });
    connect(&pricing, &Pricing::changed, this, [this] {
        const auto price = stay.masterBase.realRate;
        price.isSet() ? rate->setValue(price.toDouble()) : rate->clear(); // which isn't for nothing
    });
    connect(&pricing, &Pricing::hoursRaised, this, &RoomRateEditor::hoursRaised);
    connect(&pricing, &Pricing::refused, this, [this](const QString &text) { remark(rate, Language::text(text)); });
    connect(&pricing, &Pricing::failed, this, [this](const Fault &fault) {
        rate->clear();
        MivoUtil::showFaultMessage(fault);
    });
}

void RoomRateEditor::queryRate(const FMasterDto &sale, const QString &rmtype, int rooms)
{
    label->setText(rmtype + u'*' + QString::number(rooms));
    show();
    const QStringList question{rmtype, sale.masterBase.ratecode, sale.masterBase.rsvClass};
    if (std::exchange(asked, question) == question)
        return;
    stay = sale;
    stay.masterBase.rmtype = rmtype;
    stay.masterBase.rackRate = stay.masterBase.negoRate = stay.masterBase.realRate = 0;
    if (stay.isDayuse())
        stay.masterBase.dep = stay.masterBase.arr.addSecs(3600);
    rate->clear();
    acceptField(rate);
    pricing.load(stay);
}

void RoomRateEditor::clearValues()
{
    asked.clear();
    stay = {};
    rate->clear();
    hide();
}

void RoomRateEditor::setReadOnly(bool readOnly) { setLocked(rate, "right", readOnly); }

QString RoomRateEditor::hoursSlip(const StayTime &hours) const
{
    const auto closed = pricing.openingSlip(hours);
    return closed.isEmpty() ? pricing.lengthSlip(hours) : closed;
}

void RoomRateEditor::confirm(const Reply<> &allowed)
{
    pricing.askAgain();
    pricing.confirm({this, [this, allowed] {
                         if (rate->text().isEmpty() || !(rate->value() >= 0))
                             refuseField(rate, "houseprice_input_illeg");
                         else
                             allowed();
                     }});
}
