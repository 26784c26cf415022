#pragma once

#include "base/record.h"

// A setting of this workstation, such as the address of a device or the name of the printer.
struct LocalSetting : Record
{
    Q_GADGET
    FIELDS(QString, key, value)
    FIELD(QString, caption)   // key of the text with the setting's name
    FIELD(QString, range)     // key of the text that describes the valid values
    FIELD(QString, given)     // default value, which is used if `value` is empty
    FIELD(bool, travels)      // the user can send the setting to other workstations
    FIELD(QString, receivers) // codes of the workstations that the setting is sent to

    bool isNew() const { return key.isEmpty(); }
};

namespace LocalSettings {
// Returns all settings, with the values for the hotel where the user is logged in.
QList<LocalSetting> allSettings();
// Returns nothing for an unknown key.
std::optional<LocalSetting> find(const QString &key);
// Whether the value is valid for this setting. An empty value is valid, because it stands for the default.
bool isValidValue(const QString &key, const QString &value);
// Whether the setting can be sent to other workstations. Also checked when a setting arrives from another workstation.
bool isShareable(const QString &key, const QString &value);
// Stores the value and applies it immediately. Returns false without storing it if the value isn't valid.
bool storeIfValid(const QString &key, const QString &value);
} // namespace LocalSettings
