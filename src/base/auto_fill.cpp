#include "base/auto_fill.h"

void AutoFill::apply(const QByteArray &source, const Values &values)
{
    for (const auto &[name, value] : values)
        for (const auto &field : fields)
            if (field.name == name)
                applyValueSuggestedBySource(field, source, value);
}

void AutoFill::revertFieldsFilledBy(const QByteArray &source)
{
    const QVariant noValue;
    for (const auto &field : fields)
        if (fieldStates.contains(field.name) && fieldStates[field.name].valuesBySourceFieldName.contains(source))
            applyValueSuggestedBySource(field, source, noValue);
}

void AutoFill::treatCurrentValuesAsOriginal(const QList<QByteArray> &names)
{
    if (names.isEmpty())
        fieldStates.clear();
    for (const auto &name : names)
        fieldStates.remove(name);
}

// Returns the value of the choice with the highest priority, or the original value if no choice fills the field.
QVariant AutoFill::FieldState::valueToDisplay(const Field &field) const
{
    for (const auto &source : field.sourceFields)
        if (valuesBySourceFieldName.contains(source))
            return valuesBySourceFieldName[source];
    return valueBeforeAutoFill;
}

void AutoFill::applyValueSuggestedBySource(const Field &field, const QByteArray &source, const QVariant &value)
{
    const auto currentValue = readFormField(field.name);
    const bool hasUserEditedField =
        fieldStates.contains(field.name) && fieldStates[field.name].displayedValue != currentValue;
    if (hasUserEditedField)
        fieldStates.remove(field.name); // the user's value becomes the original one
    const bool isFilledForFirstTime = !fieldStates.contains(field.name);
    if (isFilledForFirstTime) {
        if (!value.isValid())
            return; // there is no earlier value to remove
        fieldStates[field.name].valueBeforeAutoFill = currentValue;
    }
    auto &state = fieldStates[field.name];
    if (value.isValid())
        state.valuesBySourceFieldName.insert(source, value);
    else
        state.valuesBySourceFieldName.remove(source);
    const auto newValue = state.valueToDisplay(field);
    const bool isIgnored = field.ignoresEmptyValues && newValue.toString().isEmpty();
    if (!isIgnored)
        writeFormField(field.name, newValue);
    state.displayedValue = readFormField(field.name);
    if (state.valuesBySourceFieldName.isEmpty())
        fieldStates.remove(field.name);
}
