#include "hotel/workstation/local_settings.h"

#include "base/program/config.h"
#include "base/program/log.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/options.h"
#include "local/store/key_value_store.h"

#include <QRegularExpression>

#include "moc_local_settings.cpp"

RECORDS(LocalSetting)

namespace {

bool isHostAddress(const QString &text)
{
    static const QRegularExpression host("^[\\w.-]+(:(\\d{1,5}))?\\z");
    const auto match = host.match(text);
    const auto port = match.captured(2);
    const bool isPortValid = port.isEmpty() || port.toUShort() > 0; // toUShort() returns 0 if the number is too large
    return match.hasMatch() && isPortValid;
}

bool isShortCode(const QString &text)
{
    static const QRegularExpression code("^\\w{1,20}\\z");
    return code.match(text).hasMatch();
}

// Whether the text is a size in pixels, such as "1024,768".
bool isWidthAndHeight(const QString &text)
{
    static const QRegularExpression size("^[1-9]\\d{2,3},[1-9]\\d{2,3}\\z");
    return size.match(text).hasMatch();
}

template <int min, int max>
bool isNumberBetween(const QString &text)
{
    bool isNumber;
    const int number = text.toInt(&isNumber);
    return isNumber && number >= min && number <= max;
}

template <int min, int max>
bool isZeroOrNumberBetween(const QString &text)
{
    return isNumberBetween<0, 0>(text) || isNumberBetween<min, max>(text);
}

bool isPrintHereValue(const QString &text) { return text == u"N"; } // this program prints, not the device gateway
bool isPrinterName(const QString &text) { return text.size() <= 200; }

constexpr const char *DefaultOfHotel = nullptr; // the default is a setting of the hotel
constexpr bool Shareable = true, OnlyHere = false;

struct
{
    QString key;
    const char *captionTextKey, *validValuesTextKey;
    bool (*isValid)(const QString &value);
    const char *defaultValue = DefaultOfHotel;
    bool isShareableWithWorkstations = Shareable;
    void (*apply)() = nullptr; // called after the value was stored
} const settingDefinitions[] = {
    {"fserver_scan", "setting_of_scan", "setting_address", isHostAddress},
    {"fserver_print", "setting_of_print", "setting_address", isHostAddress},
    {"fserver_doorcard", "setting_of_doorcard", "setting_address", isHostAddress},
    // The device that writes door cards gets these two values with each staff card.
    {"fserver_doorcard_port", "setting_of_encoder_port", "setting_short", isShortCode},
    {"fserver_doorcard_no", "setting_of_encoder_no", "setting_short", isShortCode},
    {"fserver_membercard", "setting_of_membercard", "setting_address", isHostAddress},
    {"fserver_ps", "setting_of_ps", "setting_address", isHostAddress},         // the system of the police
    {"fserver_bursar", "setting_of_bursar", "setting_address", isHostAddress}, // accounting vouchers
    {"fserver_fuzhu", "setting_of_fuzhu", "setting_address", isHostAddress},   // a second screen, for guests
    {"fserver_fuzhu_screenWH", "setting_of_guest_screen", "setting_size", isWidthAndHeight},
    {"fserver_ipdaSignature", "setting_of_tablet", "setting_address", isHostAddress},
    {"pos_ip_301", "setting_of_terminal_1", "setting_address", isHostAddress, DefaultOfHotel, OnlyHere},
    {"pos_ip_302", "setting_of_terminal_2", "setting_address", isHostAddress, DefaultOfHotel, OnlyHere},
    {"pos_ip_303", "setting_of_terminal_3", "setting_address", isHostAddress, DefaultOfHotel, OnlyHere},
    {EncryptedLocalStoreUtil::FLASHPRINT, "setting_of_printing", "", isPrintHereValue, "", OnlyHere},
    {EncryptedLocalStoreUtil::PRINTER, "setting_of_printer", "setting_printer", isPrinterName, "", OnlyHere},
    // The key ends with ":", since each hotel has its own value: see localStoreKey().
    {"the_emergency_treatment_plan:", "setting_of_emergency", "setting_minutes", isZeroOrNumberBetween<5, 30>, "0",
     Shareable, [] { EmergencyPlanUtil::getInstance().start(); }},
    {LogUtil::LOG_MAX_TIME_TO_LIVE, "setting_of_log", "setting_days", isNumberBetween<1, 10>, "7", Shareable,
     [] { LogUtil::setRetentionDays(EncryptedLocalStoreUtil::getItem(LogUtil::LOG_MAX_TIME_TO_LIVE).toInt()); }},
    {StaticConst::SHOWBAR_DELAY_TIME, "setting_of_bar", "setting_seconds", isNumberBetween<0, 5>, "0"},
};

// Returns the key under which the value is stored. If a key ends with ":", there is a separate value for each hotel,
// and for the training mode.
QString localStoreKey(const QString &key)
{
    const bool isForEmergencyPlan = key.endsWith(u':'); // the only setting with such a key
    return isForEmergencyPlan
               ? EmergencyPlanUtil::getEmergency_treatment(UserManager::getHotelCode(), LoadConfig::isTrain)
               : key;
}

const auto *findSettingDefinition(const QString &key)
{
    const auto found = std::find_if(std::begin(settingDefinitions), std::end(settingDefinitions),
                                    [&](const auto &row) { return localStoreKey(row.key) == key; });
    return found == std::end(settingDefinitions) ? nullptr : found;
}

} // namespace

QList<LocalSetting> LocalSettings::allSettings()
{
    QList<LocalSetting> settings;
    for (const auto &row : settingDefinitions)
        settings << *find(localStoreKey(row.key));
    return settings;
}

std::optional<LocalSetting> LocalSettings::find(const QString &key)
{
    const auto *definition = findSettingDefinition(key);
    if (!definition)
        return {};
    LocalSetting setting;
    setting.key = key;
    // The field `travels` means shareable, and `given` is the default value.
    setting.caption = definition->captionTextKey;
    setting.range = definition->validValuesTextKey;
    setting.travels = definition->isShareableWithWorkstations;
    const auto storedValue = EncryptedLocalStoreUtil::getItem(key);
    const bool hasDefaultOfHotel = definition->defaultValue == DefaultOfHotel;
    // The program ignores invalid values, so they aren't shown. Only the settings of devices are used unchecked: these
    // are the ones for which the hotel has a default.
    const bool isStoredValueUsed = hasDefaultOfHotel || isValidValue(key, storedValue);
    if (isStoredValueUsed)
        setting.value = storedValue;
    setting.given = hasDefaultOfHotel ? LocalDBUtil::getSysOptionByCatalogItem(QStringLiteral("interface"), key)
                                      : QString(definition->defaultValue);
    const bool isDeviceAddress = definition->isValid == isHostAddress;
    if (isDeviceAddress && setting.given.isEmpty())
        setting.given = "config"; // the address comes from config.xml
    return setting;
}

bool LocalSettings::isValidValue(const QString &key, const QString &value)
{
    const auto *definition = findSettingDefinition(key);
    return definition && (value.isEmpty() || definition->isValid(value));
}

bool LocalSettings::isShareable(const QString &key, const QString &value)
{
    const auto *definition = findSettingDefinition(key);
    return definition && definition->isShareableWithWorkstations && isValidValue(key, value);
}

bool LocalSettings::storeIfValid(const QString &key, const QString &value)
{
    if (!isValidValue(key, value))
        return false;
    EncryptedLocalStoreUtil::setItem(key, value);
    if (const auto apply = findSettingDefinition(key)->apply)
        apply();
    return true;
}
