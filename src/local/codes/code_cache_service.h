#pragma once

#include "remote/remote.h"

// Fetches the code tables from the server. Compressed replies are zlib streams that contain one AMF value.
namespace CodeCacheFacadeService {
inline constexpr auto destination = "codeCacheFacadeService";

// Returns the tables that were changed after `times`, a map of times by class name. If it is invalid, returns all
// tables. The reply is a map: "com.ostrel.entity.CodeBase" contains the rows of this table, and
// "time.com.ostrel.entity.CodeBase" its CodeCache record with the time of the last change.
inline constexpr Remote<QByteArray(QVariant times)> listCompressedCache{destination, "listCompressedCache"};
// Returns the rows of one table.
inline constexpr Remote<QByteArray(QDateTime since, QString entityName)> findCompressedCache{
    destination, "findCompressedCache", NoBusyMask};
inline constexpr Remote<QVariantList()> findAllCodeCaches{destination, "findAllCodeCaches", NoBusyMask};
inline constexpr Remote<QVariant(Num id)> findCodeCacheById{destination, "findCodeCacheById"};
using RowsByConditionMethod = Remote<QVariantList(QString, QString, QString, QString, Num, Num)>;
inline constexpr RowsByConditionMethod findTabToolBarByCondition{destination, "findTabToolBarByCondition"};
inline constexpr RowsByConditionMethod findLinkTabToolBarByCondition{destination, "findLinkTabToolBarByCondition"};

using RowsSinceMethod = Remote<QVariantList(QDateTime since)>;
inline constexpr RowsSinceMethod findCodeBase{destination, "findCodeBase"};
inline constexpr RowsSinceMethod findTabToolBar{destination, "findTabToolBar"};
inline constexpr RowsSinceMethod findSysOption{destination, "findSysOption"};
inline constexpr RowsSinceMethod findCodeTransaction{destination, "findCodeTransaction"};
inline constexpr RowsSinceMethod findCodeArticle{destination, "findCodeArticle"};
inline constexpr RowsSinceMethod findCodeReason{destination, "findCodeReason"};
inline constexpr RowsSinceMethod findCodeBankcardLink{destination, "findCodeBankcardLink"};
inline constexpr RowsSinceMethod findToolbar{destination, "findToolbar"};
inline constexpr RowsSinceMethod findSysHelp{destination, "findSysHelp"};
inline constexpr RowsSinceMethod findCodeCurrency{destination, "findCodeCurrency"};
inline constexpr RowsSinceMethod findCodeProfileCardLevel{destination, "findCodeProfileCardLevel"};
inline constexpr RowsSinceMethod findSalesGroup{destination, "findSalesGroup"};
inline constexpr RowsSinceMethod findSalesMan{destination, "findSalesMan"};
inline constexpr RowsSinceMethod findCodeRentalShowPeriod{destination, "findCodeRentalShowPeriod"};
inline constexpr RowsSinceMethod findPhoneCallno{destination, "findPhoneCallno"};
inline constexpr RowsSinceMethod findPhoneChargeCode{destination, "findPhoneChargeCode"};
inline constexpr RowsSinceMethod findPhoneExtno{destination, "findPhoneExtno"};
inline constexpr RowsSinceMethod findPhoneParams{destination, "findPhoneParams"};
inline constexpr RowsSinceMethod findPhonePeriodDiscount{destination, "findPhonePeriodDiscount"};
inline constexpr RowsSinceMethod findPhoneServiceCode{destination, "findPhoneServiceCode"};
inline constexpr RowsSinceMethod findCodeRound{destination, "findCodeRound"};
inline constexpr RowsSinceMethod findCodeCountry{destination, "findCodeCountry"};
inline constexpr RowsSinceMethod findSysConstraint{destination, "findSysConstraint"};
inline constexpr RowsSinceMethod findSysConstraintRule{destination, "findSysConstraintRule"};
inline constexpr RowsSinceMethod findSysListMeta{destination, "findSysListMeta"};
inline constexpr RowsSinceMethod findWorkSheet{destination, "findWorkSheet"};
inline constexpr RowsSinceMethod findWorkStatus{destination, "findWorkStatus"};
inline constexpr RowsSinceMethod findWorkBtn{destination, "findWorkBtn"};
inline constexpr RowsSinceMethod findWorkSheetStatusCfg{destination, "findWorkSheetStatusCfg"};
inline constexpr RowsSinceMethod findWorkSheetBtnCfg{destination, "findWorkSheetBtnCfg"};
} // namespace CodeCacheFacadeService
