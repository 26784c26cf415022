#pragma once

#include "local/codes/code_tables.h"
#include "remote/remote.h"

// Reads the hotel's options. Each is identified by a catalog and an item, and its value is a text. Switches have the
// values "T" (on) and "F" (off). By default, the options of the logged-in hotel are read.

// These functions also return disabled ("halted") options, and distinguish between missing and empty ones, unless
// stated otherwise.
namespace SysOptionUtil {
std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel = {});
// Returns a null text if there is no such option.
QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel = {});
// Returns the fallback if there is no such option. An empty value is returned as it is.
QString getSysOptionByCatalogItem1(const QString &catalog, const QString &item,
                                   const QString &fallback = QStringLiteral("F"));
// Returns the trimmed text, or the fallback if the option is missing, empty or disabled.
QString getStringSysOptionByCatalogAndItem(const QString &catalog, const QString &item,
                                           const QString &fallback = QStringLiteral("F"));
QList<SysOption> getSysOptionsByCatalog(const QString &catalog);
// Returns only the options for this program, not those for other programs of the hotel.
QList<SysOption> getSysOptionsByCatalogWithYun(const QString &catalog);
// Returns a setting for devices, such as the address of a device gateway. The workstation's own setting takes
// precedence over the hotel's, which is in the catalog "interface". If both are missing, returns the fallback, usually
// the address in config.xml. A setting with the value "config" counts as missing.
QString workstationOrHotelDeviceSetting(const QString &item, const QString &fallback = {});
} // namespace SysOptionUtil

// These functions ignore disabled ("halted") options, and return an empty text for a missing one.
namespace LocalDBUtil {
std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel = {});
QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel = {});
// Used by the login form for the hours of the cashiers' shifts, before a hotel is logged in. Also returns disabled
// options.
std::optional<SysOption> getCashierSysOption(const QString &catalog, const QString &item, const HotelIds &hotel);
} // namespace LocalDBUtil
// Shorthands for options of the logged-in hotel.
QString optionValue(const QString &catalog, const QString &item);
bool isOptionOn(const QString &catalog, const QString &item);
// Whether the hotel has a membership program. It has one unless an option says otherwise.
bool isVipSystemAvailable();

// Reads and changes options on the server. The functions above read a local copy, which contains a change only after
// the next synchronisation. Some of these calls have different names but use the same remote method. With NoBusyMask,
// the user can go on working until the reply arrives.
namespace SysOptionFacadeService {
inline constexpr auto destination = "superSysOptionFacadeService";
using OptionalSysOption = std::optional<SysOption>;

// No screen uses the methods with unnamed parameters, so the meaning of these isn't known.
inline constexpr Remote<OptionalSysOption(QString catalog, QString item)> findSysOptionByCatalogItem{
    destination, "findSysOptionByCatalogItem", NoBusyMask};
inline constexpr Remote<OptionalSysOption(QString catalog, QString item)> findSysOptionByCatalogItem1{
    destination, "findSysOptionByCatalogItem"};
inline constexpr Remote<OptionalSysOption(QString catalog, QString item)> getMaxTabpages{destination,
                                                                                         "findSysOptionByCatalogItem"};
inline constexpr Remote<OptionalSysOption(QString catalog, QString item, HotelIds)> findSysOptionByCatalogItem2{
    destination, "findSysOptionByCatalogItem1"};
inline constexpr Remote<QString(QString catalog, QString item)> findSysOptionByCatalogItemAsStringFromGroup{
    destination, "findSysOptionByCatalogItemAsString"};
inline constexpr Remote<QList<SysOption>(QString catalog)> findSysOptionListByCatalog{destination,
                                                                                      "findSysOptionListByCatalog"};
inline constexpr Remote<void(HotelIds, QString catalog, QString item, QString value)> updateSysOptionByitem{
    destination, "updateSysOptionByitem"};
inline constexpr Remote<void(QString, QString)> updateByItem{destination, "updateByItem"};
inline constexpr Remote<void(HotelIds, SysOption)> updateByItemGroup{destination, "updateByItemGroup"};
// Of the methods for the business date, this program only uses findBizDate().
inline constexpr Remote<QVariant()> getBizDate{destination, "getBizDate"};
inline constexpr Remote<QDateTime()> findBizDate{destination, "findBizDate", NoBusyMask};
inline constexpr Remote<QVariant(HotelIds)> findHotelBizDate{destination, "findHotelBizDate"};
inline constexpr Remote<QVariant()> currentDate{destination, "currentDate"};
inline constexpr Remote<QVariant()> findInterfaceActionInfo{destination, "findInterfaceActionInfo"};
inline constexpr Remote<QVariant(HotelIds, QString)> listProfileDeleteCondition{destination,
                                                                                "listProfileDeleteCondition"};
} // namespace SysOptionFacadeService
