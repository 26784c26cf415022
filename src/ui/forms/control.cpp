#include "ui/forms/control.h"

#include "base/record.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QMetaProperty>

namespace {

// Returns the property that contains the value of the control: the one that is declared with USER, or else "text".
QMetaProperty findValueProperty(const QWidget *control)
{
    const auto *meta = control->metaObject();
    const auto userProperty = meta->userProperty();
    return userProperty.isValid() ? userProperty : meta->property(meta->indexOfProperty("text"));
}

// Returns the signal that the control emits when the user has finished changing its value.
QMetaMethod editSignal(const QWidget *control)
{
    // If a control has several of these signals, the first one is used. A QPlainTextEdit only has textChanged(), which
    // it emits after each letter.
    for (const auto *name : {"changedByUser()", "changedByUser(int)", "clicked(bool)", "activated(int)",
                             "valueChanged(int)", "editingFinished()", "textChanged()"})
        if (const int index = control->metaObject()->indexOfSignal(name); index >= 0)
            return control->metaObject()->method(index);
    return {};
}

// Calls a function when the user has edited the control. The signal is only known at run time, and connect() then needs
// a slot instead of a lambda.
class EditListener : public QObject
{
    Q_OBJECT

public:
    EditListener(QWidget *control, QObject *owner, std::function<void()> handler)
        : QObject(owner)
        , handler(std::move(handler))
    {
        if (const auto signal = editSignal(control); signal.isValid())
            connect(control, signal, this, metaObject()->method(metaObject()->indexOfSlot("callHandler()")));
    }

public Q_SLOTS:
    void callHandler() { handler(); }

private:
    std::function<void()> handler;
};

} // namespace

QVariant Control::currentValue(const QWidget *control)
{
    const auto value = findValueProperty(control).read(control);
    const auto *lineEdit = qobject_cast<const QLineEdit *>(control);
    const bool isPassword = lineEdit && lineEdit->echoMode() == QLineEdit::Password;
    const bool ignoresSpaces = value.typeId() == QMetaType::QString && !isPassword;
    return ignoresSpaces ? QVariant(value.toString().trimmed()) : value;
}

// Checks the text, because the value of an empty number field is 0.
bool Control::isBlank(const QWidget *textField) { return textField->property("text").toString().trimmed().isEmpty(); }

// Only fields for numbers, dates and times have the property "fault".
QString Control::inputError(const QWidget *control) { return control->property("fault").toString(); }

QVariant Control::toControlValue(const QWidget *control, const QVariant &value)
{
    const auto type = findValueProperty(control).metaType();
    QVariant converted(type);
    convertAndAssign(type, converted.data(), value);
    return converted;
}

void Control::setCurrentValue(QWidget *control, const QVariant &value)
{
    findValueProperty(control).write(control, value);
}

const QLineEdit *Control::findModifiedLineEdit(const QWidget *control)
{
    auto lineEdits = control->findChildren<const QLineEdit *>(); // doesn't include the control itself
    if (const auto *lineEdit = qobject_cast<const QLineEdit *>(control))
        lineEdits << lineEdit;
    const auto modifiedEdit = std::ranges::find_if(lineEdits, &QLineEdit::isModified);
    return modifiedEdit == lineEdits.end() ? nullptr : *modifiedEdit;
}

bool Control::canFieldStoreControlValue(const QVariant &record, const QByteArray &name, const QWidget *control)
{
    // The types may differ: a text can also store a number. So this writes a sample value into a copy of the record,
    // and checks that the control gets the same one back.
    const auto sampleValue = toControlValue(control, 7); // for a checkbox: true; for a date: empty, which always fits
    auto recordCopy = record;
    return setValue(recordCopy, name, sampleValue) && toControlValue(control, ::value(recordCopy, name)) == sampleValue;
}

void Control::callWhenEdited(QWidget *control, QObject *owner, std::function<void()> handler)
{
    new EditListener(control, owner, std::move(handler));
}

QAbstractItemView *Control::tableOfCellEditor(const QWidget *field)
{
    // `field` may be only a part of the cell editor, such as the line edit in a drop-down field. So its parents are
    // checked, too.
    for (const auto *editor = field; editor && editor->parentWidget(); editor = editor->parentWidget()) {
        const auto *viewport = editor->parentWidget(); // the parent of every cell editor
        auto *table = qobject_cast<QAbstractItemView *>(viewport->parentWidget());
        if (table && table->viewport() == viewport)
            return table;
    }
    return nullptr;
}

#include "control.moc"
