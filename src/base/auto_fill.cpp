#include "base/auto_fill.h"

#include <algorithm>

void AutoFill::apply(const QByteArray &source, const Values &values)
{
    for (const auto &[name, value] : values)
        for (const auto &field : fields)
            if (field.name == name)
                updateField(field, source, value);
}

void AutoFill::revert(const QByteArray &source)
{
    for (const auto &field : fields)
        if (states.contains(field.name) && states[field.name].valuesBySource.contains(source))
            updateField(field, source, {});
}

void AutoFill::setCurrentValuesAsOriginal(const QList<QByteArray> &names)
{
    if (names.isEmpty())
        states.clear();
    for (const auto &name : names)
        states.remove(name);
}

void AutoFill::updateField(const Field &field, const QByteArray &source, const QVariant &value)
{
    const auto current = read(field.name);
    if (const auto found = states.constFind(field.name); found != states.cend() && found->displayedValue != current)
        states.erase(found); // the user has edited the field since
    if (!states.contains(field.name)) {
        if (!value.isValid())
            return;
        states.insert(field.name, {current, {}, {}});
    }
    auto &state = states[field.name];
    if (value.isValid())
        state.valuesBySource.insert(source, value);
    else
        state.valuesBySource.remove(source);
    const auto highestPrioritySource =
        std::find_if(field.sources.begin(), field.sources.end(),
                     [&](const QByteArray &name) { return state.valuesBySource.contains(name); });
    const auto newValue = highestPrioritySource == field.sources.end()
                              ? state.originalValue
                              : state.valuesBySource.value(*highestPrioritySource);
    if (!field.isRequired || !newValue.toString().isEmpty())
        write(field.name, newValue);
    state.displayedValue = read(field.name);
    if (state.valuesBySource.isEmpty())
        states.remove(field.name);
}
