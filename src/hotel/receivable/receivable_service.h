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
inline constexpr Remote<QVariant(QString, QString, QString)> findArMastersByQuey{destination, "findArMastersByQuey"};
inline constexpr Remote<QVariant(QString, QString, QString, QString)> updateCreditArMaster{destination,
                                                                                           "updateCreditArMaster"},
    findAccountSubById{destination, "findAccountSubById"};
// Accounts that belong together, and one that no longer does.
inline constexpr Remote<void(QString account, QString other)> addParty{destination, "addParty"};
inline constexpr Remote<void(QString account)> removeParty{destination, "removeParty"};
// Which codes may be posted to the account, separated by commas; "*" for all.
inline constexpr Remote<void(QString account, QString codes)> updateSubPosting{destination, "updateSubPosting"};
inline constexpr Remote<QList<ArAccountSub>(QString account)> findAraccountSubByAccntId{destination,
                                                                                        "findAraccountSubByAccntId"};
inline constexpr Remote<QVariant(QString, QString)> findprofileId{destination, "findprofileId"},
    getTree{destination, "getTree"}, updateMasterBaseExtraFlag{destination, "updateMasterBaseExtraFlag"},
    isAllowAccount{destination, "isAllowAccount"}, findArAccountSub{destination, "findArAccountSub"};
inline constexpr Remote<QVariant(QString)> findArMasterLink{destination, "findArMasterLink"},
    findPInfo{destination, "findPInfo"}, updateClernArMaster{destination, "updateClernArMaster"};
inline constexpr Remote<QVariant(ArAccountSub)> addArAccountSub{destination, "addArAccountSub"},
    updateArAccountSub{destination, "updateArAccountSub"}, delArAccountSub{destination, "delArAccountSub"};

// Entries: all, or those that are still open.
inline constexpr Remote<QList<ArAccount>(QString account)> findArAccountByAccnt{destination, "findArAccountByAccnt"};
inline constexpr Remote<QList<ArAccount>(HotelIds, QString account, bool open)> findArAccountByAccntEffective{
    destination, "findArAccountByAccntEffective"};
inline constexpr Remote<QList<ArAccount>(HotelIds, QString hotelOutId)> findArAccountByHotelOutId{
    destination, "findArAccountByHotelOutId"};
// Posts a charge or a payment, and answers its id. A phone pays by the code that it shows.
inline constexpr Remote<Num(QString account, QString user, QString shift, ArAccount)> addaccount{destination,
                                                                                                 "addaccount"};
inline constexpr Remote<void(QString entry, QString user, QString remark)> updateArAccountTa{destination,
                                                                                             "updateArAccountTa"};
// An entry that came from a folio names the stay and its settlement.
inline constexpr Remote<void(QString entry, QString stay, QString closeId, QString user, QString shift, QString remark)>
    auditArAccount{destination, "auditArAccount"};
inline constexpr Remote<void(QVariantList entries, QString account, QString remark)> updateArDetailById{
    destination, "updateArDetailById"};
// The lines of the folio, or of the outlet's bill, behind an entry.
inline constexpr Remote<QVariantList(QString entry)> findArDetailByAccount{destination, "findArDetailByAccount"};
inline constexpr Remote<QVariant(QString)> findArAccountByid{destination, "findArAccountByid"},
    findlistArDetail{destination, "findlistArDetail"},
    findArApplyInfoByCloseId{destination, "findArApplyInfoByCloseId"};
inline constexpr Remote<QVariant(QString, QString, int)> findArArDetailById{destination, "findArArDetailById"};
inline constexpr Remote<QVariant(QString, QString, QString, QString, QString)> findAccountTree{destination,
                                                                                               "findAccountTree"};
inline constexpr Remote<QVariant(QString, QString, QString, ArAccount, ArAccount)> editArAccountSub{destination,
                                                                                                    "editArAccountSub"};
inline constexpr Remote<QVariant(QVariantList)> updateArAccountArrangeCode{destination, "updateArAccountArrangeCode"};
inline constexpr Remote<QVariant(QVariantList, QString)> amountArAccountById{destination, "amountArAccountById"};

// Writing off. The pairs are ArApplyDetailDto; their moment tells one write-off from another.
inline constexpr Remote<Num(QVariantList pairs)> updateOutAmount{destination, "updateOutAmount"};
// Those of an account, the latest first, with its number in `closeId`.
inline constexpr Remote<QVariantList(QString account)> findArApplyByAccount{destination, "findArApplyByAccount"};
// The pairs of the account, or of one write-off, with the texts of their entries.
inline constexpr Remote<QVariantList(ArApplyDetailDto like)> listArApplyDetail{destination, "listArApplyDetail"};

// Payments by code
inline constexpr auto payments = "arAccountPmsFacade";
inline constexpr Remote<QVariant(HotelIds, Num account)> getLastScan{payments, "getLastScan", Writes};
inline constexpr Remote<QVariantMap(HotelIds, Num entry)> scanPayRefundCheck{payments, "scanPayRefundCheck"};
inline constexpr Remote<Num(ArAccount, QString phoneCode, Num, Num, QString channel, QString, QString, QString,
                            QString)>
    saveScanAccountForAr{payments, "saveScanAccountForAr"};
inline constexpr Remote<QVariant(Num, Num, Num, Num)> saveReturnScanPay{payments, "saveReturnScanPay"};
inline constexpr Remote<QVariant(Num, Num, QString)> getRemainFee{payments, "getRemainFee"};
} // namespace ArAccountFacade

// What is done with whole accounts.
namespace ArFacadeService {
inline constexpr auto destination = "arFacadeService";

inline constexpr Remote<void(QString account)> updateClearAr{destination, "updateClearAr"}, // closes it
    updateRebuildAr{destination, "updateRebuildAr"}; // works out anew what is written off
inline constexpr Remote<void(QString entry)> updateShenhePos{destination, "updateShenhePos"}; // audits an outlet's bill
inline constexpr Remote<void(QString account, Num closeId)> updateApplyBack{destination, "updateApplyBack"};
} // namespace ArFacadeService
