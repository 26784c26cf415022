#include "base/auto_fill.h"

#include <algorithm>

void AutoFill::apply(const QByteArray &source, const Values &values)
{
    for (const auto &[name, value] : values)
        for (const auto &field : fields)
            if (field.name == name)
                applyValueSuggestedBySource(field, source, value);
}

void AutoFill::revertFieldsFilledBy(const QByteArray &source)
{
    for (const auto &field : fields)
        if (fieldStates.contains(field.name) && fieldStates[field.name].valuesBySourceFieldName.contains(source))
            applyValueSuggestedBySource(field, source, {});
}

void AutoFill::useCurrentValuesForRevert(const QList<QByteArray> &names)
{
    if (names.isEmpty())
        fieldStates.clear();
    for (const auto &name : names)
        fieldStates.remove(name);
}

void AutoFill::applyValueSuggestedBySource(const Field &field, const QByteArray &source, const QVariant &value)
{
    const auto current = readFormField(field.name);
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
        state.valuesBySourceFieldName.insert(source, value);
    else
        state.valuesBySourceFieldName.remove(source);
    const auto highestPrioritySource =
        std::find_if(field.sourceFields.begin(), field.sourceFields.end(),
                     [&](const QByteArray &name) { return state.valuesBySourceFieldName.contains(name); });
    const auto newValue = highestPrioritySource == field.sourceFields.end()
                              ? state.valueBeforeAutoFill
                              : state.valuesBySourceFieldName.value(*highestPrioritySource);
    if (!field.ignoresEmptyValues || !newValue.toString().isEmpty())
        writeFormField(field.name, newValue);
    state.displayedValue = readFormField(field.name);
    if (state.valuesBySourceFieldName.isEmpty())
        fieldStates.remove(field.name);
}
