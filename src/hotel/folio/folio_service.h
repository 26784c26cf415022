#pragma once

#include "hotel/folio/cashier_shift.h"
#include "hotel/folio/folio.h"
#include "remote/remote.h"

struct Accredit;
struct BursarCode;
struct BursarDef;
struct BursarItem;
struct InvoceDto;
struct QvldCouponDto;
struct Receipt;
struct ReceiptDto;
struct ScanPayParamDto;

// Requests for the lines of folios (the accounts of guests) and their sums.
namespace AccountFacadeService {
inline constexpr auto destination = "fAccountFacade";

// Lists of account lines. "Resrv" stands for a reservation, and "History" for guests who have left. `firstRow` starts
// from 0.
inline constexpr Remote<QList<Account>(Num accnt, bool onlyThisRoom, bool onlyOpenLines)> listAccountByAccnt{
    destination, "listAccountByAccnt"};
// Lists the lines of an account and of the other guests in its room, including settled lines, but without those of
// linked rooms.
inline void listOpenAndSettledLines(Num accnt, const Callback<QList<Account>> &listed, const Callback<Fault> &failed)
{
    constexpr bool onlyThisRoom = true, onlyOpenLines = false;
    listAccountByAccnt(accnt, onlyThisRoom, onlyOpenLines, listed, failed);
}
inline constexpr Remote<Container(Num accnt, bool onlyThisRoom, bool onlyOpenLines, Num firstRow, Num pageSize)>
    listAccountByAccntWithPage{destination, "listAccountByAccntWithPage"},
    listAccountHistoryByAccntWithPage{destination, "listAccountHistoryByAccntWithPage"};
inline constexpr Remote<QVariantList(Num reservation, bool onlyOpenLines)> listResrvAllAccount{destination,
                                                                                               "listResrvAllAccount"},
    listResrvAllAccountHistory{destination, "listResrvAllAccountHistory"};
inline constexpr Remote<QVariantList(Num reservation, QString rmno, bool onlyOpenLines)> listResrvRmnoAccount{
    destination, "listResrvRmnoAccount"},
    listResrvRmnoAccountHistory{destination, "listResrvRmnoAccountHistory"};
// List the settlements of an account, and the sold articles and payments of an account for article sales.
inline constexpr Remote<QVariantList(Num accnt)> listAccountClose{destination, "listAccountClose"},
    listAccountArticleClosed{destination, "listAccountArticleClosed"};
// `condition` is an SQL condition for the lines, and `list` the name of a query that is stored on the server.
inline constexpr Remote<Container(QString condition, QString list, int firstRow, int pageSize)> findByCondition{
    destination, "findByCondition"};

// Requests for a single line. saveAccount() adds a line and returns its id.
inline constexpr Remote<Num(Account)> saveAccount{destination, "saveAccount"};
// These requests return the line. updateAccountTano() assigns a voucher number to it first.
inline constexpr Remote<Account(Num line)> updateAccountTano{destination, "updateAccountTano"},
    findAccountById{destination, "findAccountById"}, findAccountHistoryById{destination, "findAccountHistoryById"};
inline constexpr Remote<void(Num line, QString remark)> updateTaremark{destination, "updateTaremark"},
    updateHistoryTaremark{destination, "updateHistoryTaremark"};

// Requests that return several sums in one string. FolioSummary parses those of an account. findCashInfo() returns the
// payments that the user has received by card, in cash and in other ways, such as "300.00,25.00,0.00".
inline constexpr Remote<QString(Num accnt)> findPreAccountInfo{destination, "findPreAccountInfo"},
    findPreAccountInfoLink{destination, "findPreAccountInfoLink"};
inline constexpr Remote<QString()> findCashInfo{destination, "findCashInfo", NoBusyMask};

// Requests that transfer lines between accounts. transAccountCreditToMB() moves a reservation's deposit to a stay.
inline constexpr Remote<void(HotelIds, Num reservation, Num stay)> transAccountCreditToMB{destination,
                                                                                          "transAccountCreditToMB"};
// Moves lines to another account. `kind` is the type of the target account: "F" for the account of a guest.
inline constexpr Remote<void(QString from, QString to, QString kind, int shift, QString reason, QStringList lines,
                             QString remark)>
    transferAccount{destination, "transferAccount"};
// Marks lines as settled because their amounts add up to zero, for example a charge and its correction.
inline constexpr Remote<void(QStringList lines, QString accnt, QString reason)> balanceAccountReason{
    destination, "balanceAccountReason"};
// Returns two lists of accounts, separated by "|": those of the linked rooms, and those that pay the room charges.
inline constexpr Remote<QString(Num accnt)> listGroupAccnts{destination, "listGroupAccnts"};

// Charges that are posted every night. `accntType` is "MASTER" for a stay.
inline constexpr Remote<QList<FixedCharge>(HotelIds, QString accntType, Num accnt)> listFixedCharge{destination,
                                                                                                    "listFixedCharge"};
inline constexpr Remote<QVariant(FixedCharge)> updateFixedCharge{destination, "updateFixedCharge"},
    deleteFixedCharge{destination, "deleteFixedCharge"};

// Requests for payments that guests make with their phone. getLastScan() makes the server post a payment that has no
// account line yet.
inline constexpr Remote<QVariant(HotelIds, Num accnt)> getLastScan{destination, "getLastScan", Writes};
inline constexpr Remote<QList<Account>(HotelIdTexts, QString order)> findAccountByHotelOutId{destination,
                                                                                             "findAccountByHotelOutId"};
inline constexpr Remote<QVariantMap(HotelIds, Num line)> scanPayRefundCheck{destination, "scanPayRefundCheck"};
// Collects a payment with the code that was scanned from the guest's phone, and posts it. `channel` is the payment
// service, "ALIPAY" or "WEIXIN". The five texts without a name are always empty. Returns the id of the account line.
inline constexpr Remote<Num(Account, QString phoneCode, Num group, Num hotel, QString channel, QString, QString,
                            QString, QString, QString)>
    scanAndCharge{destination, "scanAndCharge"};

// The server also offers the following methods. This program doesn't call them.
inline constexpr Remote<QList<Account>(Num accnt, bool thisRoom, bool openLines)> listAccountHistoryByAccnt{
    destination, "listAccountHistoryByAccnt"};
inline constexpr Remote<QVariant(Num, bool)> listAccountPrint{destination, "listAccountPrint"},
    listAccountHistoryPrint{destination, "listAccountHistoryPrint"};
inline constexpr Remote<QVariantList(Account)> listAccount{destination, "listAccount"};
inline constexpr Remote<QVariantList(AccountDto statement, HotelIds)> listByCode{destination, "listByCode"};
inline constexpr Remote<QVariant(QString, QString)> findStaONotBalance{destination, "findStaONotBalance"};
inline constexpr Remote<Account(Num line)> updateCloseAccountTano{destination, "updateCloseAccountTano"};
inline constexpr Remote<QVariant(Num, Num, Account, QVariantList)> saveAccountForCardTreat{destination,
                                                                                           "saveAccountForCardTreat"};
inline constexpr Remote<QVariant(Num)> findExecPayFormula{destination, "findExecPayFormula"};
inline constexpr Remote<QVariant(QString, QString, QString, int, QString, QVariantList, QString, Account, QString)>
    transferAccountAndCheckOut{destination, "transferAccountAndCheckOut"};
inline constexpr Remote<QVariant(QVariantList, QString)> balanceAccount{destination, "balanceAccount"};
// findGrpfee() is called getTree() on the server.
inline constexpr Remote<QVariant(AccountDto)> update{destination, "update"}, save{destination, "save"},
    findGrpfee{destination, "getTree"}, getMainTree{destination, "getMainTree"}, deleteMid{destination, "deleteMid"};
inline constexpr Remote<QList<SubAccount>(Num accnt)> listSubAccount{destination, "listSubAccount"};
inline constexpr Remote<QVariantList()> listCodeTransactionAndArticle{destination, "listCodeTransactionAndArticle"},
    listCodeTransactionAllAndArticle{destination, "listCodeTransactionAllAndArticle"},
    listCodeTransactionForDepositPay{destination, "listCodeTransactionForDepositPay"};
inline constexpr Remote<QVariant(Accredit, Num)> updateAccreditCloseId{destination, "updateAccreditCloseId"};
inline constexpr Remote<QVariant(Accredit)> updateAccredit{destination, "updateAccredit"},
    deleteAccredit{destination, "deleteAccredit"};
inline constexpr Remote<QVariantList(Num, Num, QString, Num, QString, bool)> listAccredit{destination, "listAccredit"},
    listAccreditHistory{destination, "listAccreditHistory"}, listAccreditRCV{destination, "listAccreditRCV"};
inline constexpr Remote<QVariantList(Num, Num, QString, Num, QString)> listAccreditAR{destination, "listAccreditAR"};
inline constexpr Remote<QVariant(Account, QString, Num, Num, QString, QString, QString, QString, QString, QString)>
    saveScanAccount{destination, "saveScanAccount"}, saveScanAccountStepTwo{destination, "saveScanAccountStepTwo"};
inline constexpr Remote<QVariant(QString, Num, Num, QString)> getScanSta{destination, "getScanSta"};
inline constexpr Remote<QVariant(Num, Num, Num, Num, ScanPayParamDto)> savereturnCharge{destination,
                                                                                        "savereturnCharge"};
inline constexpr Remote<QVariant(Num, Num, QString)> getRemainFee{destination, "getRemainFee"};
inline constexpr Remote<QVariant(Num, Num, QString, Num, QString)> createQrCode{destination, "createQrCode"};
inline constexpr Remote<QVariant(Num, Num, QString, QString, QDateTime)> findZorVoucher{destination, "findZorVoucher"};
inline constexpr Remote<QVariant(Num, Num, QString, QString, QString, QDateTime)> useZorVoucher{destination,
                                                                                                "useZorVoucher"};
inline constexpr Remote<QVariant(Num, Num, QvldCouponDto, QString, QString, QDateTime)> updateQvldCouponUse{
    destination, "updateQvldCouponUse"};
} // namespace AccountFacadeService

// Operations on whole accounts. The server has two services for them. If a request exists in both, this program calls
// at most one of the two.
namespace FAccountSubFacadeService {
// Adds the price of a room to its account. Returns "SUCCESS", or the reason why it wasn't possible.
inline constexpr Remote<QString(AccountDto)> addRoomCharge{destination, "addRoomCharge"};
// Returns the amounts that addRoomCharge() would post. There is a row for each room with its "rmno", the guest's
// "name", and the prices for a day ("wholeDay") and half a day ("halfDay").
inline constexpr Remote<QVariantList(AccountDto)> preAddRoomCharge{destination, "preAddRoomCharge", ReadOnly};
// Posts a sale together with its payments. Returns the settlement's number.
inline constexpr Remote<QString(Account sale, QList<AccountArticle>, QList<Account> payments)>
    updateBusinessCheckOutMivo{destination, "updateBusinessCheckOutMivo"};
// A Receipt is an invoice for a guest or a company, and a ReceiptDto one of its lines.
inline constexpr Remote<void(Receipt, QList<ReceiptDto>)> saveReceipt{destination, "saveReceipt"};
inline constexpr Remote<void(Receipt, QList<ReceiptDto>, QString alwaysEmpty)> updateReceipt{destination,
                                                                                             "updateReceipt"};
inline constexpr Remote<void(QString receipt)> deleteReceiptById{destination, "deleteReceiptById"};
// For guests whose room is paid by the marketplace where they have booked it. Returns the "accounts" and the "balance"
// that the marketplace pays. updateCheckOutTaoBaoFace() needs both values to check the guest out.
inline constexpr Remote<QVariantMap(HotelIds, Num accnt)> findTaoBaoFaceResrvListAndBalance{
    destination, "findTaoBaoFaceResrvListAndBalance"};
inline constexpr Remote<void(HotelIds, Num accnt, QString accounts, Num balance, QString remark)>
    updateCheckOutTaoBaoFace{destination, "updateCheckOutTaoBaoFace"};

// The server also offers the following methods. This program doesn't call them.
inline constexpr Remote<QVariant(AccountDto)> getDayUseArr{destination, "getDayUseArr"},
    updateTeamPay{destination, "updateTeamPay"}, updateMasterBaseOtoS{destination, "updateMasterBaseOtoS"};
inline constexpr Remote<QVariant(Num, Num, Num, QDateTime)> hasAddRoomCharge{destination, "hasAddRoomCharge"};
inline constexpr Remote<QVariant(AccountDto, QString, Num)> addRoomChargeAndsuspend{destination,
                                                                                    "addRoomChargeAndsuspend"};
inline constexpr Remote<QVariant(QString, QString, QString, DayuseAccountDto)> addRoomChargeHour{destination,
                                                                                                 "addRoomChargeHour"};
inline constexpr Remote<QVariant(QString, QString, QString)> calculateRate{destination, "calculateRate"};
inline constexpr Remote<QVariant(Account, QString)> checkOut{destination, "checkOut"};
inline constexpr Remote<QVariant(Account)> saveAccountCheckOut{destination, "saveAccountCheckOut"};
} // namespace FAccountSubFacadeService

namespace AccountSubFacadeService {
// Requests for settlements and check-outs. FolioOperationParameters describes what they do, and their parameters.
inline constexpr Remote<QString(AccountDto)> getChargeAndPay{destination, "getChargeAndPay"};
inline constexpr Remote<QStringList(AccountDto)> getCheckOutPromp{destination, "getCheckOutPromp"};
// Returns the settlement's number. `payer` only contains the number of the account that pays.
inline constexpr Remote<Num(Account payer, QString accounts)> checkOut{destination, "checkOut"};
inline constexpr Remote<Num(AccountDto)> anticipatedCheckOut{destination, "anticipatedCheckOut"};
inline constexpr Remote<void(AccountDto)> addRoomChargeAndsuspend{destination, "addRoomChargeAndsuspend"},
    revocationCheckOut{destination, "revocationCheckOut"}, splitAccount{destination, "splitAccount"};

// Returns the data for the head of a bill, such as the guest's name.
inline constexpr Remote<QVariantMap(AccountDto)> getMasterObj{destination, "getMasterObj"};
// Call after a guest has paid the deposit at the check-in. Stores its way of payment in the stay. `line` is the account
// line of the payment.
inline constexpr Remote<void(QString accnt, Num line)> updateMasterPayway{destination, "updateMasterPayway"};
// Runs an SQL query. `accnt` of the AccountDto contains its text.
inline constexpr Remote<QVariantList(AccountDto statement, HotelIds)> listByCode{destination, "listByCode"};
// Reverses the settlement of an article sale. `accnt` of the AccountDto contains the number of the settlement.
inline constexpr Remote<void(AccountDto)> revocationCheckOutPayClient{destination, "revocationCheckOutPayClient"};
// Issues an invoice for settled accounts.
inline constexpr Remote<QVariant(Num group, Num hotel, InvoceDto)> saveInvoceInterface{destination,
                                                                                       "saveInvoceInterface"};

// The server also offers the following methods. This program doesn't call them.
inline constexpr Remote<void(QString id)> deleteBursarCode{destination, "deleteBursarCode"},
    deleteBursarDef{destination, "deleteBursarDef"}, deleteBursarItem{destination, "deleteBursarItem"};
inline constexpr Remote<QVariant(QString)> updateBanlaceTiqian{destination, "updateBanlaceTiqian"};
inline constexpr Remote<void(BursarCode)> saveBursarCode{destination, "saveBursarCode"},
    updateBursarCode{destination, "updateBursarCode"};
inline constexpr Remote<void(BursarDef)> saveBursarDef{destination, "saveBursarDef"},
    updateBursarDef{destination, "updateBursarDef"};
inline constexpr Remote<void(BursarItem)> saveBursarItem{destination, "saveBursarItem"},
    updateBursarItem{destination, "updateBursarItem"};
inline constexpr Remote<QVariant(QVariant payment)> saveCardPayAccount{destination, "saveCardPayAccount"};
inline constexpr Remote<QVariant(Account)> checkOutPart{destination, "checkOutPart"},
    saveAccountCheckOut{destination, "saveAccountCheckOut"};
inline constexpr Remote<QVariant(AccountDto)> getAnticipated{destination, "getAnticipated"},
    getTheLastLeave{destination, "getTheLastLeave"}, updateTeamPay{destination, "updateTeamPay"},
    addRoomCharge{destination, "addRoomCharge"}, getDayUseArr{destination, "getDayUseArr"},
    getMasterHistoryObj{destination, "getMasterHistoryObj"}, getMasterHistoryObj1{destination, "getMasterHistoryObj1"};
inline constexpr Remote<QVariant(QVariantList)> saveRoomChargeForDayUse{destination, "saveRoomChargeForDayUse"};
inline constexpr Remote<QVariant(Account, QVariantList)> saveAccountArticle{destination, "saveAccountArticle"};
inline constexpr Remote<QVariant(Num, Num, InvoceDto)> saveInvoceInterfaceWeb{destination, "saveInvoceInterfaceWeb"};
inline constexpr Remote<QVariant(Num, Num, QVariantList, QString)> saveInoviceByGroupid{destination,
                                                                                        "saveInoviceByGroupid"};
inline constexpr Remote<QVariant(Num, Num, QString)> findInvoiceLogList{destination, "findInvoiceLogList"};
inline constexpr Remote<QVariant(Num, Num, Num)> findInvoiceLogItemList{destination, "findInvoiceLogItemList"};
inline constexpr Remote<void()> rebuildAllAccnt{destination, "rebuildAllAccnt"};
} // namespace AccountSubFacadeService
