#include "ui/fields/choice_box.h"

#include "base/text/language.h"
#include "ui/theme/texts.h"

ChoiceBox::Choices ChoiceBox::choicesFromLanguageFile(const char *textKey, const Choices &fallback)
{
    Choices choices;
    const auto items = Language::itemsOfListText(textKey);
    for (const auto &item : items) {
        const auto fields = item.toMap();
        const auto value = fields.value("code", fields["value"]).toString();                // the lists use either name
        const auto itemTextKey = QStringLiteral("%1[%2]").arg(textKey).arg(choices.size()); // such as "sex[0]"
        choices.append({value, itemTextKey});
    }
    return choices.isEmpty() ? fallback : choices;
}

QString ChoiceBox::text(const Choices &choices, const QString &value)
{
    for (const auto &[choiceValue, textKey] : choices)
        if (choiceValue == value)
            return Language::text(textKey);
    return value;
}

ChoiceBox::ChoiceBox(const Choices &choices, QWidget *parent)
    : QComboBox(parent)
{
    for (const auto &[value, textKey] : choices)
        addItem(QString(), value); // the text is set below
    callNowAndOnLanguageChange(this, [this, choices] {
        for (int i = 0; i < choices.size(); ++i) {
            const auto &[value, textKey] = choices[i];
            setItemText(i, Language::text(textKey));
        }
    });
}

void ChoiceBox::setValue(const QString &value)
{
    if (!unlistedValue.isEmpty())
        removeItem(findData(unlistedValue));
    unlistedValue.clear();
    if (findData(value) < 0 && !value.isEmpty()) {
        unlistedValue = value;
        addItem(value, value);
    }
    setCurrentIndex(findData(value));
}
