#include "local/options.h"

#include "base/text/string_utils.h"
#include "local/codes/code_table_cache.h"
#include "local/store/key_value_store.h"

// Returns the hotel's own option. If it doesn't exist, returns that of the hotel group, which is stored with hotel id
// 0.
static std::optional<SysOption> hotelOrGroupOption(const QString &condition, const QVariantList &values,
                                                   const HotelIds &hotel)
{
    const auto hotelOption = findCodeRowByCondition<SysOption>(condition, values, hotel);
    return hotelOption ? hotelOption : findCodeRowByCondition<SysOption>(condition, values, {hotel.group, 0});
}

namespace SysOptionUtil {

std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    return hotelOrGroupOption("catalog = ? AND item = ?", {catalog, item}, hotel);
}

QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel)
{
    const auto option = getSysOption(catalog, item, hotel);
    return option ? option->setValue : QString();
}

QString getSysOptionByCatalogItem1(const QString &catalog, const QString &item, const QString &fallback)
{
    const auto option = getSysOption(catalog, item);
    return option ? option->setValue : fallback;
}

QString getStringSysOptionByCatalogAndItem(const QString &catalog, const QString &item, const QString &fallback)
{
    const auto option = getSysOption(catalog, item);
    const bool hasValue = option && option->isHalt == u'F' && StringUtils::isNotEmpty(option->setValue);
    return hasValue ? option->setValue.trimmed() : fallback;
}

QList<SysOption> getSysOptionsByCatalog(const QString &catalog)
{
    return findCodeRowsByCondition<SysOption>("catalog = ?", {catalog});
}

QList<SysOption> getSysOptionsByCatalogWithYun(const QString &catalog)
{
    return findCodeRowsByCondition<SysOption>("catalog = ? AND licCode = 'MIVO'", {catalog});
}

QString workstationOrHotelDeviceSetting(const QString &item, const QString &fallback)
{
    const auto workstationSetting = EncryptedLocalStoreUtil::getItem(item);
    const auto hotelSetting = LocalDBUtil::getSysOptionByCatalogItem(QStringLiteral("interface"), item);
    for (const auto &setting : {workstationSetting, hotelSetting})
        if (!setting.isEmpty() && setting != u"config")
            return setting;
    return fallback;
}

} // namespace SysOptionUtil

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
    return SysOptionUtil::getSysOptionByCatalogItem("system", "vip_system_isAvailable") != u'F';
}
