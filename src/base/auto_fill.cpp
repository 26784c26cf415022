#include "base/auto_fill.h"

#include <algorithm>

void AutoFill::apply(const QByteArray &by, const Values &values)
{
    for (const auto &[name, value] : values)
        for (const auto &field : fields)
            if (field.name == name)
                updateField(field, by, value);
}

void AutoFill::revert(const QByteArray &by)
{
    for (const auto &field : fields)
        if (states.contains(field.name) && states[field.name].valuesBySource.contains(by))
            updateField(field, by, {});
}

void AutoFill::keepCurrentValues(const QList<QByteArray> &names)
{
    if (names.isEmpty())
        states.clear();
    for (const auto &name : names)
        states.remove(name);
}

void AutoFill::updateField(const Field &field, const QByteArray &by, const QVariant &value)
{
    const auto now = read(field.name);
    if (const auto found = states.constFind(field.name); found != states.cend() && found->displayedValue != now)
        states.erase(found); // typed since
    if (!states.contains(field.name)) {
        if (!value.isValid())
            return;
        states.insert(field.name, {now, {}, {}});
    }
    auto &one = states[field.name];
    if (value.isValid())
        one.valuesBySource.insert(by, value);
    else
        one.valuesBySource.remove(by);
    const auto first = std::find_if(field.sources.begin(), field.sources.end(),
                                    [&](const QByteArray &each) { return one.valuesBySource.contains(each); });
    const auto wanted = first == field.sources.end() ? one.originalValue : one.valuesBySource.value(*first);
    if (!field.isRequired || !wanted.toString().isEmpty())
        write(field.name, wanted);
    one.displayedValue = read(field.name);
    if (one.valuesBySource.isEmpty())
        states.remove(field.name);
}
