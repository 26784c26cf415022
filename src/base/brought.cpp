#include "base/brought.h"

#include <algorithm>

void Brought::bring(const QByteArray &by, const Values &values)
{
    for (const auto &[name, value] : values)
        for (const auto &field : fields)
            if (field.name == name)
                settle(field, by, value);
}

void Brought::takeBack(const QByteArray &by)
{
    for (const auto &field : fields)
        if (known.contains(field.name) && known[field.name].values.contains(by))
            settle(field, by, {});
}

void Brought::forget(const QList<QByteArray> &names)
{
    if (names.isEmpty())
        known.clear();
    for (const auto &name : names)
        known.remove(name);
}

void Brought::settle(const Field &field, const QByteArray &by, const QVariant &value)
{
    const auto now = read(field.name);
    if (const auto found = known.constFind(field.name); found != known.cend() && found->shown != now)
        known.erase(found); // typed since
    if (!known.contains(field.name)) {
        if (!value.isValid())
            return;
        known.insert(field.name, {now, {}, {}});
    }
    auto &one = known[field.name];
    if (value.isValid())
        one.values.insert(by, value);
    else
        one.values.remove(by);
    const auto first = std::find_if(field.by.begin(), field.by.end(),
                                    [&](const QByteArray &each) { return one.values.contains(each); });
    const auto wanted = first == field.by.end() ? one.before : one.values.value(*first);
    if (!field.isNeeded || !wanted.toString().isEmpty())
        write(field.name, wanted);
    one.shown = read(field.name);
    if (one.values.isEmpty())
        known.remove(field.name);
}
