#include "local/options.h"

#include "base/text/string_utils.h"
#include "local/codes/code_table_cache.h"
#include "local/store/key_value_store.h"

// Returns the hotel's own option. If it doesn't exist, returns that of the hotel group.
static std::optional<SysOption> hotelOrGroupOption(const QString &condition, const QVariantList &values,
                                                   const HotelIds &hotel)
{
    const auto hotelOption = findCodeRowByCondition<SysOption>(condition, values, hotel);
    const HotelIds wholeGroup{hotel.group, 0};
    return hotelOption ? hotelOption : findCodeRowByCondition<SysOption>(condition, values, wholeGroup);
}

// These functions also find disabled ("halted") options, except getStringSysOptionByCatalogAndItem().
namespace SysOptionUtil {

std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    return hotelOrGroupOption("catalog = ? AND item = ?", {catalog, item}, hotel);
}

QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    const auto option = getSysOption(catalog, item, hotel);
    return option ? option->setValue : QString(); // `setValue` is the field with the option's value
}

// Differs from getSysOptionByCatalogItem() in the fallback for a missing option.
QString getSysOptionByCatalogItem1(const QString &catalog, const QString &item, const QString &fallback)
{
    const auto option = getSysOption(catalog, item);
    return option ? option->setValue : fallback;
}

QString getStringSysOptionByCatalogAndItem(const QString &catalog, const QString &item, const QString &fallback)
{
    const auto option = getSysOption(catalog, item);
    const bool isEnabled = option && option->isHalt == u'F';
    const bool hasValue = isEnabled && StringUtils::isNotEmpty(option->setValue);
    return hasValue ? option->setValue.trimmed() : fallback;
}

// Unlike the functions above, returns no options of the hotel group.
QList<SysOption> getSysOptionsByCatalog(const QString &catalog)
{
    return findCodeRowsByCondition<SysOption>("catalog = ?", {catalog});
}

// "WithYun" means only the options for this program.
QList<SysOption> getSysOptionsByCatalogWithYun(const QString &catalog)
{
    const QString isForThisProgram = "licCode = 'MIVO'";
    return findCodeRowsByCondition<SysOption>("catalog = ? AND " + isForThisProgram, {catalog});
}

QString workstationOrHotelDeviceSetting(const QString &item, const QString &fallback)
{
    const auto workstationSetting = EncryptedLocalStoreUtil::getItem(item);
    const auto hotelSetting = LocalDBUtil::getSysOptionByCatalogItem(QStringLiteral("interface"), item);
    for (const auto &setting : {workstationSetting, hotelSetting}) {
        const bool meansFallback = setting == u"config"; // usually the address in config.xml
        if (!setting.isEmpty() && !meansFallback)
            return setting;
    }
    return fallback;
}

} // namespace SysOptionUtil

// These functions ignore disabled options, except getCashierSysOption().
namespace LocalDBUtil {

std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    return hotelOrGroupOption("catalog = ? AND item = ? AND isHalt = 'F'", {catalog, item}, hotel);
}

QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    const auto option = getSysOption(catalog, item, hotel);
    return option ? option->setValue : QStringLiteral("");
}

std::optional<SysOption> getCashierSysOption(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    return SysOptionUtil::getSysOption(catalog, item, hotel);
}

} // namespace LocalDBUtil

QString optionValue(const QString &catalog, const QString &item)
{
    return LocalDBUtil::getSysOptionByCatalogItem(catalog, item);
}

bool isOptionOn(const QString &catalog, const QString &item) { return optionValue(catalog, item) == u'T'; }

bool isVipSystemAvailable()
{
    const bool isSwitchedOff = SysOptionUtil::getSysOptionByCatalogItem("system", "vip_system_isAvailable") == u'F';
    return !isSwitchedOff;
}
