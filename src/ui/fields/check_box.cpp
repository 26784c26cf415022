#include "ui/fields/check_box.h"

#include "ui/theme/texts.h"

CheckBox::CheckBox(const QString &textKey, QWidget *parent)
    : QCheckBox(parent)
{
    if (!textKey.isEmpty())
        ::setText(this, textKey);
    connect(this, &QCheckBox::stateChanged, this, [this] { Q_EMIT valueChanged(value()); });
}

QString CheckBox::value() const
{
    switch (checkState()) {
    case Qt::Unchecked:
        return UNCHECKED;
    case Qt::PartiallyChecked:
        return INDETERMINATE;
    case Qt::Checked:
        return CHECKED;
    }
    Q_UNREACHABLE();
}

void CheckBox::setValue(const QString &value)
{
    if (value == CHECKED)
        setCheckState(Qt::Checked);
    else if (value == UNCHECKED)
        setCheckState(Qt::Unchecked);
    else if (value == INDETERMINATE)
        setCheckState(Qt::PartiallyChecked);
    // Other texts are ignored.
}

// A checkbox for a yes/no field of a record, while a CheckBox selects all items of a list.
CheckBoxX::CheckBoxX(const QString &textKey, QWidget *parent)
    : QCheckBox(parent)
{
    if (!textKey.isEmpty())
        ::setText(this, textKey);
    connect(this, &QCheckBox::clicked, this, [this](bool checked) { setValue(checked ? isTrue : isFalse); });
}

void CheckBoxX::setValue(const QString &value)
{
    setChecked(value == isTrue);
    if (value != recordValue) {
        recordValue = value;
        Q_EMIT valueChanged(value);
    }
}
