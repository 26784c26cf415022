#pragma once

#include "local/codes/code_tables.h"
#include "remote/remote.h"

// The hotel's settings: texts by catalog and item, "T" and "F" for switches. Without ids the logged-in hotel's.

// Counts halted options, and tells a missing one from an empty one.
namespace SysOptionUtil {
std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel = {});
// The null text when there is none.
QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel = {});
QString getSysOptionByCatalogItem1(const QString &catalog, const QString &item,
                                   const QString &fallback = QStringLiteral("F"));
// Trimmed; the fallback also for an empty or halted option.
QString getStringSysOptionByCatalogAndItem(const QString &catalog, const QString &item,
                                           const QString &fallback = QStringLiteral("F"));
QList<SysOption> getSysOptionsByCatalog(const QString &catalog);
// Those of this program.
QList<SysOption> getSysOptionsByCatalogWithYun(const QString &catalog);
// Of the catalog "interface", such as a device gateway's address: this workstation's own setting, else the hotel's,
// else the fallback. Either may be "config", which sets nothing.
QString interfaceSetting(const QString &item, const QString &fallback = {});
} // namespace SysOptionUtil

// Leaves halted options out, and answers the empty text for a missing one.
namespace LocalDBUtil {
std::optional<SysOption> getSysOption(const QString &catalog, const QString &item, const HotelIds &hotel = {});
QString getSysOptionByCatalogItem(const QString &catalog, const QString &item, const HotelIds &hotel = {});
// For the login form, with the ids of the hotel that logged in last; halted ones too.
std::optional<SysOption> getCashierSysOption(const QString &catalog, const QString &item, const HotelIds &hotel);
} // namespace LocalDBUtil
// The same for short, and whether a switch is on.
QString optionValue(const QString &catalog, const QString &item);
bool isOptionOn(const QString &catalog, const QString &item);
// Whether the hotel has members.
bool isVipSystemAvailable();

// What the server holds. An option that is written there shows here after the next synchronisation.
namespace SysOptionFacadeService {
inline constexpr auto destination = "superSysOptionFacadeService";
using Found = std::optional<SysOption>;
inline constexpr Remote<Found(QString catalog, QString item)> findSysOptionByCatalogItem{
    destination, "findSysOptionByCatalogItem", NoBusyMask};
inline constexpr Remote<Found(QString catalog, QString item)> findSysOptionByCatalogItem1{destination,
                                                                                          "findSysOptionByCatalogItem"};
inline constexpr Remote<Found(QString catalog, QString item)> getMaxTabpages{destination, "findSysOptionByCatalogItem"};
inline constexpr Remote<Found(QString catalog, QString item, HotelIds)> findSysOptionByCatalogItem2{
    destination, "findSysOptionByCatalogItem1"};
inline constexpr Remote<QString(QString catalog, QString item)> findSysOptionByCatalogItemAsStringFromGroup{
    destination, "findSysOptionByCatalogItemAsString"};
inline constexpr Remote<QList<SysOption>(QString catalog)> findSysOptionListByCatalog{destination,
                                                                                      "findSysOptionListByCatalog"};
inline constexpr Remote<void(HotelIds, QString catalog, QString item, QString value)> updateSysOptionByitem{
    destination, "updateSysOptionByitem"};
inline constexpr Remote<void(QString, QString)> updateByItem{destination, "updateByItem"};
inline constexpr Remote<void(HotelIds, SysOption)> updateByItemGroup{destination, "updateByItemGroup"};
inline constexpr Remote<QVariant()> getBizDate{destination, "getBizDate"};
// The hotel's business date, as it is now.
inline constexpr Remote<QDateTime()> findBizDate{destination, "findBizDate", NoBusyMask};
inline constexpr Remote<QVariant(HotelIds)> findHotelBizDate{destination, "findHotelBizDate"};
inline constexpr Remote<QVariant()> currentDate{destination, "currentDate"};
inline constexpr Remote<QVariant()> findInterfaceActionInfo{destination, "findInterfaceActionInfo"};
inline constexpr Remote<QVariant(HotelIds, QString)> listProfileDeleteCondition{destination,
                                                                                "listProfileDeleteCondition"};
} // namespace SysOptionFacadeService
