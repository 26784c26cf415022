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
using ByCondition = Remote<QVariantList(QString, QString, QString, QString, Num, Num)>;
inline constexpr ByCondition findTabToolBarByCondition{destination, "findTabToolBarByCondition"};
inline constexpr ByCondition findLinkTabToolBarByCondition{destination, "findLinkTabToolBarByCondition"};

using Since = Remote<QVariantList(QDateTime since)>;
inline constexpr Since findCodeBase{destination, "findCodeBase"};
inline constexpr Since findTabToolBar{destination, "findTabToolBar"};
inline constexpr Since findSysOption{destination, "findSysOption"};
inline constexpr Since findCodeTransaction{destination, "findCodeTransaction"};
inline constexpr Since findCodeArticle{destination, "findCodeArticle"};
inline constexpr Since findCodeReason{destination, "findCodeReason"};
inline constexpr Since findCodeBankcardLink{destination, "findCodeBankcardLink"};
inline constexpr Since findToolbar{destination, "findToolbar"};
inline constexpr Since findSysHelp{destination, "findSysHelp"};
inline constexpr Since findCodeCurrency{destination, "findCodeCurrency"};
inline constexpr Since findCodeProfileCardLevel{destination, "findCodeProfileCardLevel"};
inline constexpr Since findSalesGroup{destination, "findSalesGroup"};
inline constexpr Since findSalesMan{destination, "findSalesMan"};
inline constexpr Since findCodeRentalShowPeriod{destination, "findCodeRentalShowPeriod"};
inline constexpr Since findPhoneCallno{destination, "findPhoneCallno"};
inline constexpr Since findPhoneChargeCode{destination, "findPhoneChargeCode"};
inline constexpr Since findPhoneExtno{destination, "findPhoneExtno"};
inline constexpr Since findPhoneParams{destination, "findPhoneParams"};
inline constexpr Since findPhonePeriodDiscount{destination, "findPhonePeriodDiscount"};
inline constexpr Since findPhoneServiceCode{destination, "findPhoneServiceCode"};
inline constexpr Since findCodeRound{destination, "findCodeRound"};
inline constexpr Since findCodeCountry{destination, "findCodeCountry"};
inline constexpr Since findSysConstraint{destination, "findSysConstraint"};
inline constexpr Since findSysConstraintRule{destination, "findSysConstraintRule"};
inline constexpr Since findSysListMeta{destination, "findSysListMeta"};
inline constexpr Since findWorkSheet{destination, "findWorkSheet"};
inline constexpr Since findWorkStatus{destination, "findWorkStatus"};
inline constexpr Since findWorkBtn{destination, "findWorkBtn"};
inline constexpr Since findWorkSheetStatusCfg{destination, "findWorkSheetStatusCfg"};
inline constexpr Since findWorkSheetBtnCfg{destination, "findWorkSheetBtnCfg"};
} // namespace CodeCacheFacadeService
