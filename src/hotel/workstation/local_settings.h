#pragma once

#include "local/codes/fields.h"

// What can be set on this workstation alone: its devices, its printer, how long logs stay. One table says for each what
// it may hold and what takes a change up at once. The settings screen shows them, and one workstation may offer some to
// others; nothing else is sent, and nothing else is taken from there.
struct LocalSetting : Record
{
    Q_GADGET
    FIELDS(QString, , key, value)
    FIELD(QString, caption)   // the key of its text
    FIELD(QString, range)     // the same for what it may hold
    FIELD(QString, given)     // by the hotel or the program, while there is no value
    FIELD(bool, travels)      // to other workstations
    FIELD(QString, receivers) // those that are offered the same now

    bool isNew() const { return key.isEmpty(); }
};

namespace LocalSettings {
// For the hotel where the user is logged in, as they are stored here.
QList<LocalSetting> all();
// Nothing for another key.
std::optional<LocalSetting> find(const QString &key);
// An empty value leaves it to the hotel, or to the program.
bool isValidValue(const QString &key, const QString &value);
// Whether it may be sent to another workstation, or come from one.
bool isShareable(const QString &key, const QString &value);
// Stores what the setting may hold, and nothing else.
bool store(const QString &key, const QString &value);
} // namespace LocalSettings
