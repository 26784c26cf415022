#include "screens/reports/param_dialog.h"

#include "base/occasion.h"
#include "base/text/string_utils.h"
#include "ui/codes/suggest_data_input.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>

// Texts are never missing, and dates are when they are empty.
static QVariant asSent(const QVariant &value)
{
    if (value.typeId() == QMetaType::QString && value.toString().isEmpty())
        return QStringLiteral("");
    if (value.typeId() == QMetaType::QDateTime && !value.toDateTime().isValid())
        return {};
    return value;
}

static QVariantMap valuesOf(const ParamSpec &spec, const FieldTable &fields)
{
    QVariantMap values;
    for (const auto &param : spec.params) {
        const auto key = QString::fromLatin1(param.key);
        if (!param.control) {
            values[key] = param.begin();
            continue;
        }
        const auto value = asSent(fields.value(param.key));
        if (param.nameKey) {
            auto name = qobject_cast<const SuggestDataInput *>(fields.control(param.key))->translate();
            if (name.isEmpty() && param.ownName && !value.toString().isEmpty() && value == param.begin())
                name = param.ownName();
            values[QLatin1String(param.nameKey)] = asSent(name);
        }
        const auto given = param.give ? param.give(value) : value;
        if (!key.startsWith(u'_') && !(param.onlyFilled && !StringUtils::isNotEmpty(given.toString())))
            values[key] = given;
    }
    return values;
}

class ParamDialog : public FormDialog
{
public:
    ParamDialog(const ParamSpec &spec, const QVariantMap &begin, const QList<FormField> &controls,
                const Reply<QVariantMap> &answer)
        : FormDialog(
              spec.title, begin, controls, [this](const QVariantMap &, const Done &done) { confirm(done); },
              spec.pairsALine)
        , spec(spec)
    {
        // Fields that appear after a choice begin with what is usual, too.
        for (const auto &param : spec.params)
            if (param.control && param.begin && !fields->value(param.key).isValid())
                fields->set(param.key, param.begin());
        open({this, [this, answer] { answer(values); }});
        // Who asked for the report and waits for it knows what comes.
        if (Occasion::now().isLast())
            setRead();
        if (spec.opened)
            spec.opened(this);
    }

protected:
    // The usual report takes no more than Enter; who types begins in the first field.
    void focusStart() override
    {
        if (auto *ok = defaultButton(); ok && fields->isRight())
            ok->setFocus(Qt::PopupFocusReason);
        else if (spec.first)
            fields->control(spec.first)->setFocus(Qt::PopupFocusReason);
        else
            FormDialog::focusStart();
    }
    void keyPressEvent(QKeyEvent *event) override
    {
        const auto *focus = QApplication::focusWidget();
        if (event->text().isEmpty() || !event->text()[0].isPrint() || focus != defaultButton())
            return FormDialog::keyPressEvent(event);
        fields->focusFirst();
        if (auto *first = QApplication::focusWidget(); first != focus)
            QCoreApplication::sendEvent(first, event);
    }

private:
    void confirm(const Done &done)
    {
        const Reply<QVariantMap> ready{this, [this, done](const QVariantMap &all) {
                                           values = all;
                                           done();
                                       }};
        if (spec.finish)
            spec.finish(*fields, valuesOf(spec, *fields), ready);
        else
            ready(valuesOf(spec, *fields));
    }

    const ParamSpec spec;
    QVariantMap values;
};

void askParams(const ParamSpec &spec, const Reply<QVariantMap> &answer)
{
    QVariantMap begin;
    QList<FormField> fields;
    for (const auto &param : spec.params)
        if (param.control) {
            if (param.begin)
                begin[QString::fromLatin1(param.key)] = param.begin();
            fields << FormField{param.key, param.caption, param.control(), param.rules};
        }
    new ParamDialog(spec, begin, fields, answer);
}
