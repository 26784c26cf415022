#include "screens/reports/param_dialog.h"

#include "base/text/string_utils.h"
#include "ui/codes/suggest_data_input.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>

// The server expects empty texts instead of null, but null for empty dates.
static QVariant toReportParameter(const QVariant &value)
{
    if (value.typeId() == QMetaType::QString && value.toString().isEmpty())
        return QStringLiteral("");
    if (value.typeId() == QMetaType::QDateTime && !value.toDateTime().isValid())
        return {};
    return value;
}

// The parameter must have a field with codes.
static QString selectedCodeDescription(const ParamField &param, const FieldTable &fields, const QVariant &code)
{
    const auto description = qobject_cast<const SuggestDataInput *>(fields.control(param.key))->translate();
    if (!description.isEmpty() || !param.initialCodeDescription)
        return description;
    // The codes haven't loaded yet, so only the description of the initial code is known.
    const bool isInitialCode = !code.toString().isEmpty() && code == param.initialValue();
    return isInitialCode ? param.initialCodeDescription() : description;
}

static QVariantMap collectReportValues(const ParamDialogSpec &spec, const FieldTable &fields)
{
    QVariantMap values;
    for (const auto &param : spec.params) {
        const auto key = QString::fromLatin1(param.key);
        const bool isConstant = !param.createControl;
        if (isConstant) {
            values[key] = param.initialValue();
            continue;
        }
        const auto value = toReportParameter(fields.value(param.key));
        if (param.descriptionParamKey)
            values[QLatin1String(param.descriptionParamKey)] =
                toReportParameter(selectedCodeDescription(param, fields, value));
        const auto reportValue = param.toReportValue ? param.toReportValue(value) : value;
        const bool isHelperField = key.startsWith(u'_'); // other parameters are computed from its value
        const bool hasText = StringUtils::isNotEmpty(reportValue.toString());
        if (!isHelperField && (hasText || !param.omitsIfEmpty))
            values[key] = reportValue;
    }
    return values;
}

class ParamDialog : public FormDialog
{
public:
    ParamDialog(const ParamDialogSpec &dialogSpec, const QVariantMap &initialValues, const QList<FormField> &controls)
        : FormDialog(
              dialogSpec.title, initialValues, controls,
              // submitParams() reads the fields, because a report also needs the descriptions of the selected codes.
              [this](const QVariantMap & /*edits*/, const CompletionHandler &done) { submitParams(done); },
              dialogSpec.fieldsPerLine)
        , dialogSpec(dialogSpec)
    {
        // Fields that are hidden at first haven't got their initial values yet. Sets them now, because the fields may
        // appear when the user edits another one.
        for (const auto &param : dialogSpec.params)
            if (param.createControl && param.initialValue && !fields->value(param.key).isValid())
                fields->set(param.key, param.initialValue());
    }

    void prompt(const Callback<QVariantMap> &answer)
    {
        open({this, [this, answer] { answer(enteredParams); }}); // after submitParams() has succeeded
        if (dialogSpec.onOpened)
            dialogSpec.onOpened(this);
    }

protected:
    // If all values are valid, the OK button gets the focus, so that Enter runs the report at once.
    void setInitialFocus() override
    {
        auto *okButton = defaultButton();
        if (okButton && fields->isValid())
            okButton->setFocus(Qt::PopupFocusReason);
        else if (dialogSpec.initialFocusField)
            fields->control(dialogSpec.initialFocusField)->setFocus(Qt::PopupFocusReason);
        else
            FormDialog::setInitialFocus();
    }
    // If the user types while the OK button has the focus, the text goes to the first field.
    void keyPressEvent(QKeyEvent *event) override
    {
        auto *okButton = defaultButton();
        const bool isText = !event->text().isEmpty() && event->text()[0].isPrint();
        if (!isText || QApplication::focusWidget() != okButton)
            return FormDialog::keyPressEvent(event);
        fields->focusFirstField();
        auto *firstField = QApplication::focusWidget();
        const bool hasEditableField = firstField != okButton;
        if (hasEditableField)
            QCoreApplication::sendEvent(firstField, event);
    }

private:
    void submitParams(const CompletionHandler &done)
    {
        const auto values = collectReportValues(dialogSpec, *fields);
        const auto keepParamsAndClose = [this, done](const QVariantMap &reportParams) {
            enteredParams = reportParams;
            done();
        };
        const Callback<QVariantMap> returnParams{this, keepParamsAndClose};
        if (dialogSpec.completeValues)
            dialogSpec.completeValues(*fields, values, returnParams);
        else
            returnParams(values);
    }

    const ParamDialogSpec dialogSpec;
    QVariantMap enteredParams;
};

void promptForParams(const ParamDialogSpec &spec, const Callback<QVariantMap> &answer)
{
    QVariantMap initialValues;
    QList<FormField> fields;
    for (const auto &param : spec.params) {
        if (!param.createControl)
            continue;
        if (param.initialValue)
            initialValues[QString::fromLatin1(param.key)] = param.initialValue();
        fields << FormField{param.key, param.caption, param.createControl(), param.rules};
    }
    auto *dialog = new ParamDialog(spec, initialValues, fields);
    dialog->prompt(answer);
}
