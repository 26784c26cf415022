#include "ui/fields/choice_box.h"

#include "base/text/language.h"
#include "ui/theme/texts.h"

QString ChoiceBox::text(const Choices &choices, const QString &value)
{
    for (const auto &[known, text] : choices)
        if (known == value)
            return Language::text(text);
    return value;
}

ChoiceBox::ChoiceBox(const Choices &choices, QWidget *parent)
    : QComboBox(parent)
{
    for (const auto &[value, text] : choices)
        addItem(text, value);
    followLanguage(this, [this, choices] {
        for (int i = 0; i < choices.size(); ++i)
            setItemText(i, Language::text(choices[i].second));
    });
}

void ChoiceBox::setValue(const QString &value)
{
    if (!kept.isEmpty())
        removeItem(findData(std::exchange(kept, {})));
    if (findData(value) < 0 && !value.isEmpty())
        addItem(kept = value, value);
    setCurrentIndex(findData(value));
}
