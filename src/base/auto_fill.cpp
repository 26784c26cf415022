#include "base/auto_fill.h"

#include <algorithm>

void AutoFill::apply(const QByteArray &source, const Values &values)
{
    for (const auto &[name, value] : values)
        for (const auto &field : fields)
            if (field.name == name)
                updateField(field, source, value);
}

void AutoFill::revertValuesFrom(const QByteArray &source)
{
    for (const auto &field : fields)
        if (fieldStates.contains(field.name) && fieldStates[field.name].valuesBySource.contains(source))
            updateField(field, source, {});
}

void AutoFill::setCurrentValuesAsOriginal(const QList<QByteArray> &names)
{
    if (names.isEmpty())
        fieldStates.clear();
    for (const auto &name : names)
        fieldStates.remove(name);
}

void AutoFill::updateField(const Field &field, const QByteArray &source, const QVariant &value)
{
    const auto current = readField(field.name);
    if (const auto found = fieldStates.constFind(field.name);
        found != fieldStates.cend() && found->displayedValue != current)
        fieldStates.erase(found); // the user has edited the field since
    if (!fieldStates.contains(field.name)) {
        if (!value.isValid())
            return;
        fieldStates.insert(field.name, {current, {}, {}});
    }
    auto &state = fieldStates[field.name];
    if (value.isValid())
        state.valuesBySource.insert(source, value);
    else
        state.valuesBySource.remove(source);
    const auto highestPrioritySource =
        std::find_if(field.sourceFields.begin(), field.sourceFields.end(),
                     [&](const QByteArray &name) { return state.valuesBySource.contains(name); });
    const auto newValue = highestPrioritySource == field.sourceFields.end()
                              ? state.originalValue
                              : state.valuesBySource.value(*highestPrioritySource);
    if (!field.isRequired || !newValue.toString().isEmpty())
        writeField(field.name, newValue);
    state.displayedValue = readField(field.name);
    if (state.valuesBySource.isEmpty())
        fieldStates.remove(field.name);
}
