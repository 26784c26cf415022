#pragma once

#include "remote/remote.h"

// Fetches the code tables from the server. Each reply of a "Compressed" method is a zlib stream with one AMF value.
// With NoBusyMask, the user can go on working until the reply arrives.
namespace CodeCacheFacadeService {
inline constexpr auto destination = "codeCacheFacadeService";

// Returns the tables that are newer than their local copies. The argument is a map with the time of each copy, by class
// name such as "com.ostrel.entity.CodeBase". An invalid QVariant requests all tables.
//
// The reply is a map, too. "com.ostrel.entity.CodeBase" contains the rows of this table, and
// "time.com.ostrel.entity.CodeBase" a CodeCache record with the time of its last change.
inline constexpr Remote<QByteArray(QVariant timesOfLocalTables)> listCompressedCache{destination,
                                                                                     "listCompressedCache"};
// Returns the rows of one table that have changed since a time. If the time is invalid, returns all rows.
inline constexpr Remote<QByteArray(QDateTime since, QString entityName)> findCompressedCache{
    destination, "findCompressedCache", NoBusyMask};

// This program uses none of the following methods. The meaning of their unnamed parameters isn't known.
inline constexpr Remote<QVariantList()> findAllCodeCaches{destination, "findAllCodeCaches", NoBusyMask};
inline constexpr Remote<QVariant(Num id)> findCodeCacheById{destination, "findCodeCacheById"};
using FetchRowsByConditionMethod = Remote<QVariantList(QString, QString, QString, QString, Num, Num)>;
inline constexpr FetchRowsByConditionMethod findTabToolBarByCondition{destination, "findTabToolBarByCondition"};
inline constexpr FetchRowsByConditionMethod findLinkTabToolBarByCondition{destination, "findLinkTabToolBarByCondition"};

using FetchRowsSinceMethod = Remote<QVariantList(QDateTime since)>;
inline constexpr FetchRowsSinceMethod findCodeBase{destination, "findCodeBase"};
inline constexpr FetchRowsSinceMethod findTabToolBar{destination, "findTabToolBar"};
inline constexpr FetchRowsSinceMethod findSysOption{destination, "findSysOption"};
inline constexpr FetchRowsSinceMethod findCodeTransaction{destination, "findCodeTransaction"};
inline constexpr FetchRowsSinceMethod findCodeArticle{destination, "findCodeArticle"};
inline constexpr FetchRowsSinceMethod findCodeReason{destination, "findCodeReason"};
inline constexpr FetchRowsSinceMethod findCodeBankcardLink{destination, "findCodeBankcardLink"};
inline constexpr FetchRowsSinceMethod findToolbar{destination, "findToolbar"};
inline constexpr FetchRowsSinceMethod findSysHelp{destination, "findSysHelp"};
inline constexpr FetchRowsSinceMethod findCodeCurrency{destination, "findCodeCurrency"};
inline constexpr FetchRowsSinceMethod findCodeProfileCardLevel{destination, "findCodeProfileCardLevel"};
inline constexpr FetchRowsSinceMethod findSalesGroup{destination, "findSalesGroup"};
inline constexpr FetchRowsSinceMethod findSalesMan{destination, "findSalesMan"};
inline constexpr FetchRowsSinceMethod findCodeRentalShowPeriod{destination, "findCodeRentalShowPeriod"};
inline constexpr FetchRowsSinceMethod findPhoneCallno{destination, "findPhoneCallno"};
inline constexpr FetchRowsSinceMethod findPhoneChargeCode{destination, "findPhoneChargeCode"};
inline constexpr FetchRowsSinceMethod findPhoneExtno{destination, "findPhoneExtno"};
inline constexpr FetchRowsSinceMethod findPhoneParams{destination, "findPhoneParams"};
inline constexpr FetchRowsSinceMethod findPhonePeriodDiscount{destination, "findPhonePeriodDiscount"};
inline constexpr FetchRowsSinceMethod findPhoneServiceCode{destination, "findPhoneServiceCode"};
inline constexpr FetchRowsSinceMethod findCodeRound{destination, "findCodeRound"};
inline constexpr FetchRowsSinceMethod findCodeCountry{destination, "findCodeCountry"};
inline constexpr FetchRowsSinceMethod findSysConstraint{destination, "findSysConstraint"};
inline constexpr FetchRowsSinceMethod findSysConstraintRule{destination, "findSysConstraintRule"};
inline constexpr FetchRowsSinceMethod findSysListMeta{destination, "findSysListMeta"};
inline constexpr FetchRowsSinceMethod findWorkSheet{destination, "findWorkSheet"};
inline constexpr FetchRowsSinceMethod findWorkStatus{destination, "findWorkStatus"};
inline constexpr FetchRowsSinceMethod findWorkBtn{destination, "findWorkBtn"};
inline constexpr FetchRowsSinceMethod findWorkSheetStatusCfg{destination, "findWorkSheetStatusCfg"};
inline constexpr FetchRowsSinceMethod findWorkSheetBtnCfg{destination, "findWorkSheetBtnCfg"};
} // namespace CodeCacheFacadeService
