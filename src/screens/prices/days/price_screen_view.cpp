#include "screens/prices/days/price_screen_view.h"

#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/panels/fault_message.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QScrollArea>

Callback<Fault> PriceScreenView::createSaveErrorHandler()
{
    return {this, [this](const Fault &fault) {
                Q_EMIT saveFailedOrReplyLost();
                // If a call to the hotel group's server fails, the details contain its URL, and so this path.
                constexpr QLatin1String pathOfGroupServer{"rurudeder/messagebroker/amf"};
                const bool isGroupServerUnreachable = fault.faultDetail.indexOf(pathOfGroupServer) > 0;
                if (isGroupServerUnreachable)
                    TheAlert::show(Language::text("group_not_access"), Language::text("alert_error"));
                else
                    MivoUtil::showFaultMessage(fault);
            }};
}

void PriceScreenView::startTrackingChanges()
{
    initialFieldValues = enteredFieldValues();
    if (unsavedChanges) // was created earlier; from now on, it compares with the new initial values
        return;
    const auto isModified = [this] { return initialFieldValues && enteredFieldValues() != *initialFieldValues; };
    unsavedChanges = new UnsavedChanges(this, {.isModified = isModified, .discard = [this] { stopTrackingChanges(); }});
}

QStringList PriceScreenView::enteredFieldValues() const
{
    QStringList values;
    for (const auto *line : findChildren<QLineEdit *>())
        values += line->text();
    for (const auto *choice : findChildren<QComboBox *>())
        values += QString::number(choice->currentIndex());
    for (const auto *box : findChildren<QCheckBox *>())
        values += QString::number(box->isChecked());
    return values;
}

QWidget *PriceScreenView::createListPositionField()
{
    auto *field = new NumericTextinput({.intFigure = 6, .floatFigure = 0, .isMoney = false});
    field->setText("0");
    return field;
}

void PriceScreenView::layOutWithButtons(const Column &fields, const LayoutItem &buttons)
{
    auto *form = new QWidget;
    fields.attachTo(form);
    Column{noMargin, {makeScrollArea(form), 1}, buttons}.attachTo(this);
}

LayoutItem PriceScreenView::createOkCancelButtons(const QString &okKey, std::function<void()> ok)
{
    auto *okButton = createPushButton(okKey, this, [this, ok = std::move(ok)] {
        if (!focusFirstInvalidField(this))
            ok();
    });
    setDefaultButton(okButton);
    return Row{noMargin, stretch, okButton, createPushButton("cancelLabel", this, [this] { Q_EMIT leaveRequested(); })};
}
