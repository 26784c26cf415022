#pragma once

#include "remote/remote.h"

struct ArAccount;
struct ArAccountDto;
struct ArAccountSub;
struct ArApplyDetailDto;
struct ArMaster;
struct ArMasterGuest;

// Receivable accounts. Some names are spelt so.
namespace ArAccountFacade {
inline constexpr auto destination = "arAccountFacadeService";

// Accounts. A new one answers its id; addSubPosting with "*" follows.
inline constexpr Remote<QString(ArMaster, ArMasterGuest, QString name)> addArAccount{destination, "addArAccount"};
inline constexpr Remote<void(QString account, QString all)> addSubPosting{destination, "addSubPosting"};
inline constexpr Remote<void(QString account, ArMaster, ArMasterGuest, QString name)> updateAraccount{
    destination, "updateAraccount"};
// One account, or all of a link; the other one is "0".
inline constexpr Remote<QList<ArAccountDto>(QString account, QString link)> findArByArid{destination, "findArByArid"};
inline constexpr Remote<QList<ArAccountDto>(QString account, HotelIdTexts)> findArAccountInfo{destination,
                                                                                              "findArAccountInfo"};
// What was owed in each month, twelve of them.
inline constexpr Remote<QVariantList(QString account, int months)> findAccountAnalysisByAccount{
    destination, "findAccountAnalysisByAccount"};
inline constexpr Remote<QVariant(QString, QString, QString)> findArMastersByQuey{destination, "findArMastersByQuey"},
    updateArAccountTa{destination, "updateArAccountTa"};
inline constexpr Remote<QVariant(QString, QString, QString, QString)> updateCreditArMaster{destination,
                                                                                           "updateCreditArMaster"},
    findAccountSubById{destination, "findAccountSubById"};
inline constexpr Remote<QVariant(QString, QString)> findprofileId{destination, "findprofileId"},
    addParty{destination, "addParty"}, getTree{destination, "getTree"},
    updateSubPosting{destination, "updateSubPosting"},
    updateMasterBaseExtraFlag{destination, "updateMasterBaseExtraFlag"}, isAllowAccount{destination, "isAllowAccount"},
    findArAccountSub{destination, "findArAccountSub"};
inline constexpr Remote<QVariant(QString)> findArMasterLink{destination, "findArMasterLink"},
    removeParty{destination, "removeParty"}, findPInfo{destination, "findPInfo"},
    updateClernArMaster{destination, "updateClernArMaster"},
    findAraccountSubByAccntId{destination, "findAraccountSubByAccntId"};
inline constexpr Remote<QVariant(ArAccountSub)> addArAccountSub{destination, "addArAccountSub"},
    updateArAccountSub{destination, "updateArAccountSub"}, delArAccountSub{destination, "delArAccountSub"};

// Entries: all, or those that are still open.
inline constexpr Remote<QList<ArAccount>(QString account)> findArAccountByAccnt{destination, "findArAccountByAccnt"};
inline constexpr Remote<QList<ArAccount>(HotelIds, QString account, bool open)> findArAccountByAccntEffective{
    destination, "findArAccountByAccntEffective"};
inline constexpr Remote<QList<ArAccount>(HotelIds, QString hotelOutId)> findArAccountByHotelOutId{
    destination, "findArAccountByHotelOutId"};
inline constexpr Remote<QVariant(QString)> findArAccountByid{destination, "findArAccountByid"},
    findlistArDetail{destination, "findlistArDetail"}, findArDetailByAccount{destination, "findArDetailByAccount"},
    findArApplyByAccount{destination, "findArApplyByAccount"},
    findArApplyInfoByCloseId{destination, "findArApplyInfoByCloseId"};
inline constexpr Remote<QVariant(QString, QString, int)> findArArDetailById{destination, "findArArDetailById"};
inline constexpr Remote<QVariant(QString, QString, QString, QString, QString)> findAccountTree{destination,
                                                                                               "findAccountTree"};
inline constexpr Remote<QVariant(QString, QString, QString, ArAccount)> addaccount{destination, "addaccount"};
inline constexpr Remote<QVariant(QString, QString, QString, ArAccount, ArAccount)> editArAccountSub{destination,
                                                                                                    "editArAccountSub"};
inline constexpr Remote<QVariant(QVariantList)> updateArAccountArrangeCode{destination, "updateArAccountArrangeCode"},
    updateOutAmount{destination, "updateOutAmount"};
inline constexpr Remote<QVariant(QVariantList, QString)> amountArAccountById{destination, "amountArAccountById"};
inline constexpr Remote<QVariant(QVariantList, QString, QString)> updateArDetailById{destination, "updateArDetailById"};
inline constexpr Remote<QVariant(QString, QString, QString, QString, QString, QString)> auditArAccount{
    destination, "auditArAccount"};
inline constexpr Remote<QVariantList(ArApplyDetailDto)> listArApplyDetail{destination, "listArApplyDetail"};

// Payments by code
inline constexpr auto payments = "arAccountPmsFacade";
inline constexpr Remote<QVariant(HotelIds, Num account)> getLastScan{payments, "getLastScan", Writes};
inline constexpr Remote<QVariantMap(HotelIds, Num entry)> scanPayRefundCheck{payments, "scanPayRefundCheck"};
inline constexpr Remote<QVariant(ArAccount, QString, Num, Num, QString, QString, QString, QString, QString)>
    saveScanAccountForAr{payments, "saveScanAccountForAr"};
inline constexpr Remote<QVariant(Num, Num, Num, Num)> saveReturnScanPay{payments, "saveReturnScanPay"};
inline constexpr Remote<QVariant(Num, Num, QString)> getRemainFee{payments, "getRemainFee"};
} // namespace ArAccountFacade
