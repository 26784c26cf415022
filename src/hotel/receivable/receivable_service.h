#pragma once

#include "remote/remote.h"

struct ArAccount;
struct ArAccountDto;
struct ArAccountSub;
struct ArApplyDetailDto;
struct ArMaster;
struct ArMasterGuest;

// Receivable accounts, which are for customers who pay later. The misspelled names are defined by the server.
namespace ArAccountFacade {
inline constexpr auto destination = "arAccountFacadeService";

// Accounts. addArAccount() creates an account and returns its id. Call addSubPosting() with "*" afterwards, so that all
// kinds of charges can be posted to it.
inline constexpr Remote<QString(ArMaster, ArMasterGuest, QString name)> addArAccount{destination, "addArAccount"};
inline constexpr Remote<void(QString account, QString all)> addSubPosting{destination, "addSubPosting"};
inline constexpr Remote<void(QString account, ArMaster, ArMasterGuest, QString name)> updateAraccount{
    destination, "updateAraccount"};
// Returns the account with the id `account`, or all accounts with the link id `link`. Pass `noLink` or `noAccount` for
// the other argument.
inline constexpr auto noAccount = "0", noLink = "0";
inline constexpr Remote<QList<ArAccountDto>(QString account, QString link)> findArByArid{destination, "findArByArid"};
inline constexpr Remote<QList<ArAccountDto>(QString account, HotelIdTexts)> findArAccountInfo{destination,
                                                                                              "findArAccountInfo"};
// Returns the amounts that were owed in each of the last months.
inline constexpr Remote<QVariantList(QString account, int months)> findAccountAnalysisByAccount{
    destination, "findAccountAnalysisByAccount"};
// Links an account with another one, or removes its links.
inline constexpr Remote<void(QString account, QString other)> addParty{destination, "addParty"};
inline constexpr Remote<void(QString account)> removeParty{destination, "removeParty"};
// Sets the transaction codes that can be posted to the account. They are separated by commas; "*" allows all.
inline constexpr Remote<void(QString account, QString codes)> updateSubPosting{destination, "updateSubPosting"};
inline constexpr Remote<QList<ArAccountSub>(QString account)> findAraccountSubByAccntId{destination,
                                                                                        "findAraccountSubByAccntId"};

// The entries of an account: all of them, or only those that are still open.
inline constexpr Remote<QList<ArAccount>(QString account)> findArAccountByAccnt{destination, "findArAccountByAccnt"};
inline constexpr Remote<QList<ArAccount>(HotelIds, QString account, bool open)> findArAccountByAccntEffective{
    destination, "findArAccountByAccntEffective"};
// Returns the entry of a phone payment. `hotelOutId` is the order number that the hotel has given the payment.
inline constexpr Remote<QList<ArAccount>(HotelIds, QString hotelOutId)> findArAccountByHotelOutId{
    destination, "findArAccountByHotelOutId"};
// Posts an entry and returns its id. Payments by phone have another request: saveScanAccountForAr().
inline constexpr Remote<Num(QString account, QString user, QString shift, ArAccount)> addaccount{destination,
                                                                                                 "addaccount"};
// Changes the remark of an entry.
inline constexpr Remote<void(QString entry, QString user, QString remark)> updateArAccountTa{destination,
                                                                                             "updateArAccountTa"};
// Marks an entry as audited. If the entry is the bill of a guest who has checked out, `stay` is the id of the stay, and
// `closeId` the number of the settlement. Otherwise, both are empty.
inline constexpr Remote<void(QString entry, QString stay, QString closeId, QString user, QString shift, QString remark)>
    auditArAccount{destination, "auditArAccount"};
// Transfers entries to another account.
inline constexpr Remote<void(QVariantList entries, QString account, QString remark)> updateArDetailById{
    destination, "updateArDetailById"};
// Returns the lines of the guest's or restaurant's bill that the entry consists of.
inline constexpr Remote<QVariantList(QString entry)> findArDetailByAccount{destination, "findArDetailByAccount"};

// Assigns payments to charges. `pairs` are records of the type ArApplyDetailDto. Those of one match have the same
// creation time.
inline constexpr Remote<Num(QVariantList pairs)> updateOutAmount{destination, "updateOutAmount"};
// Lists the payment matches of an account, the latest first. `closeId` is the number of a match.
inline constexpr Remote<QVariantList(QString account)> findArApplyByAccount{destination, "findArApplyByAccount"};
// Lists the charges of an account, or of a single payment match, with the payments that were assigned to them.
inline constexpr Remote<QVariantList(ArApplyDetailDto like)> listArApplyDetail{destination, "listArApplyDetail"};

// Requests for payments that customers make with their phone.
inline constexpr auto phonePaymentServiceDestination = "arAccountPmsFacade";
inline constexpr Remote<QVariant(HotelIds, Num account)> getLastScan{phonePaymentServiceDestination, "getLastScan",
                                                                     Writes};
inline constexpr Remote<QVariantMap(HotelIds, Num entry)> scanPayRefundCheck{phonePaymentServiceDestination,
                                                                             "scanPayRefundCheck"};
// Collects a payment with the code from the customer's phone, and posts it. The texts after `channel` are always empty.
inline constexpr Remote<Num(ArAccount, QString phoneCode, Num group, Num hotel, QString channel, QString, QString,
                            QString, QString)>
    saveScanAccountForAr{phonePaymentServiceDestination, "saveScanAccountForAr"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<QVariant(QString, QString, QString)> findArMastersByQuey{destination, "findArMastersByQuey"};
inline constexpr Remote<QVariant(QString, QString, QString, QString)> updateCreditArMaster{destination,
                                                                                           "updateCreditArMaster"},
    findAccountSubById{destination, "findAccountSubById"};
inline constexpr Remote<QVariant(QString, QString)> findprofileId{destination, "findprofileId"},
    getTree{destination, "getTree"}, updateMasterBaseExtraFlag{destination, "updateMasterBaseExtraFlag"},
    isAllowAccount{destination, "isAllowAccount"}, findArAccountSub{destination, "findArAccountSub"};
inline constexpr Remote<QVariant(QString)> findArMasterLink{destination, "findArMasterLink"},
    findPInfo{destination, "findPInfo"}, updateClernArMaster{destination, "updateClernArMaster"};
inline constexpr Remote<QVariant(ArAccountSub)> addArAccountSub{destination, "addArAccountSub"},
    updateArAccountSub{destination, "updateArAccountSub"}, delArAccountSub{destination, "delArAccountSub"};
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
inline constexpr Remote<QVariant(Num, Num, Num, Num)> saveReturnScanPay{phonePaymentServiceDestination,
                                                                        "saveReturnScanPay"};
inline constexpr Remote<QVariant(Num, Num, QString)> getRemainFee{phonePaymentServiceDestination, "getRemainFee"};
} // namespace ArAccountFacade

// Operations on whole accounts.
namespace ArFacadeService {
inline constexpr auto destination = "arFacadeService";

inline constexpr Remote<void(QString account)> updateClearAr{destination, "updateClearAr"}, // closes an account
    updateRebuildAr{destination, "updateRebuildAr"}; // recalculates which amounts are covered by payments
// Marks the bill of a restaurant or shop as audited.
inline constexpr Remote<void(QString entry)> updateShenhePos{destination, "updateShenhePos"};
// Undoes the payment match with this number.
inline constexpr Remote<void(QString account, Num closeId)> updateApplyBack{destination, "updateApplyBack"};
} // namespace ArFacadeService
