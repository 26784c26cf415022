#include "ui/fields/choice_box.h"

#include "base/text/language.h"
#include "ui/theme/texts.h"

ChoiceBox::Choices ChoiceBox::choicesFromLanguageFile(const char *textKey, const Choices &fallback)
{
    Choices choices;
    const auto items = Language::itemsOfListText(textKey);
    for (const auto &item : items) {
        const auto fields = item.toMap();
        choices.append({fields.value("code", fields["value"]).toString(),
                        QStringLiteral("%1[%2]").arg(textKey).arg(choices.size())});
    }
    return choices.isEmpty() ? fallback : choices;
}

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
    callNowAndOnLanguageChange(this, [this, choices] {
        for (int i = 0; i < choices.size(); ++i)
            setItemText(i, Language::text(choices[i].second));
    });
}

void ChoiceBox::setValue(const QString &value)
{
    const auto previousUnlistedValue = std::exchange(unlistedValue, {});
    if (!previousUnlistedValue.isEmpty())
        removeItem(findData(previousUnlistedValue));
    if (findData(value) < 0 && !value.isEmpty()) {
        unlistedValue = value;
        addItem(value, value);
    }
    setCurrentIndex(findData(value));
}
