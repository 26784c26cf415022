#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/stay/stay_parts.h"

// Types of accounts, in the `accntType` of invoices and payments by phone. An outlet is a restaurant or shop.
namespace AccntType {
inline constexpr QLatin1String Folio{"FO"}, Receivable{"AR"}, Outlet{"POS"};
} // namespace AccntType

// A line of a folio, which is the account of a guest. Each line is either a charge or a payment.
struct Account : OperationInfo
{
    Q_GADGET
    FIELD(Num, accnt, 0)         // number of the account, which is the id of the guest's stay
    FIELD(Num, subaccnt)         // part of the account, see SubAccount
    FIELD(int, number)           // number of the line within its account
    FIELD(Num, inumber)          // only used by the server
    FIELD(QString, moduCode, "") // the part of the system that has posted the line
    FIELDS(QDateTime, bizDate, genDate)
    FIELD(QString, taCode, "")      // transaction code: what was sold, or how it was paid
    FIELD(QString, arrangeCode, "") // group of the transaction code, see isPayment()
    FIELD(QString, articleCode, "")
    FIELD(DecimalQuantity, quantity, 0)
    // `charge` is the amount of a charge, and `pay` that of a payment. The others are set by the server.
    FIELDS_WITH_DEFAULT(Money, 0, charge, chargeBase, chargeDsc, chargeSrv, chargeTax, chargeOth, packageUse,
                        packageLimit, packageRate, pay, balance)
    FIELD(int, cashier) // number of the shift
    FIELDS_WITH_DEFAULT(QString, "", actFlag, acceptBank, market, reason)
    FIELD(QString, transFlag)              // "TO" or "FM" (from) another account, if the line was transferred
    FIELDS(Num, transAccnt, transSubaccnt) // the account to which the line was transferred, or from which it came
    FIELDS_WITH_DEFAULT(QString, "", taDescript, taDescriptEn)
    FIELD(QString, taNo, "")     // the voucher number
    FIELD(QString, taRemark, "") // see LineRemark
    FIELD(QString, cardNo)
    FIELD(Num, cardId)
    FIELD(QString, rmno, "")
    FIELD(Num, grpAccnt)
    FIELD(QString, rmpostMode, "") // only set for room charges
    FIELD(QString, closeFlag, "")
    FIELD(Num, closeId) // number of the settlement that the line belongs to
    FIELDS_WITH_DEFAULT(QString, "", splitFlag, splitUser)
    FIELD(QDateTime, splitDatetime)
    FIELD(Num, splitCashier)
    FIELD(QString, mode1, "") // only used by the server, like `pkgNumber`
    FIELD(Num, pkgNumber)

    // Values of `closeFlag`, which is empty while the line is open. CancelledOut: the line was reversed or transferred,
    // and another line has the opposite amount.
    static constexpr QLatin1String Settled{"B"}, CancelledOut{"C"};
    // Values of `actFlag`. If a line is reversed, it becomes `Reversed`, and a new line with the opposite amount is its
    // `Reversal`. If a line was transferred, the server adds a letter, as in "LT".
    static constexpr QLatin1String Reversal{"C"}, Reversed{"CO"}, Transferred{"L"};

    bool isPayment() const { return arrangeCode > u"9"; } // the groups of payment codes begin with "9"
    bool isOpen() const { return closeFlag.isEmpty(); }
    bool isSettled() const { return closeFlag == Settled; }
    // Value of `moduCode` in lines of a receivable account, which belongs to a company that pays later. Then `accnt` is
    // the number of that account, not of a stay.
    static constexpr QLatin1String receivableModuleCode{"22"};
    bool isReceivableLine() const { return moduCode == receivableModuleCode; }
    // If a company pays for the guest, `cardNo` is this prefix and the number of the company's receivable account.
    static constexpr QLatin1String receivableNumberPrefix{"CAR"};
};

// A line of a folio that was moved to the history after the guest's departure.
struct AccountHistory : Account
{
    Q_GADGET
};

struct AccountTransRmDto : Account
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, transRmno) // if the line was transferred: the room that it came from, or went to
};

// A charge that the server posts to an account every night, such as for a parking space.
struct FixedCharge : OperationInfo
{
    Q_GADGET
    FIELD(QString, accntType, "MASTER")
    FIELD(Num, accnt, 0)
    FIELDS_WITH_DEFAULT(QString, "", taCode, arrangeCode, reason)
    FIELD(QString, isTemplate, "F")
    FIELD(Money, amount, 0)
    FIELD(DecimalQuantity, quantity, 0)
    FIELDS(QDateTime, beginDatetime, endDatetime)
    FIELD(QString, isEcard, "F")
    FIELD(QString, cardNo, "")
    FIELD(QString, isUsed, "F")
};

// A part of an account, with the codes of the charges that are posted to it. Another account may pay for it.
struct SubAccount : OperationInfo
{
    Q_GADGET
    FIELDS(QString, type, tag, accntType, accnt)
    FIELD(QString, rmno, "")
    FIELDS(QString, guestId, toAccnt, toAccntType, toRmno)
    FIELD(QString, name, "")
    FIELD(QString, taCodes)
    FIELD(QString, payCode, "")
    FIELDS(QDateTime, beginDatetime, endDatetime)
    FIELD(QString, remark, "")
};

// The parameters of requests for folios. See FolioOperationParameters for their meaning. This program doesn't use
// `isEffective`, `isNotCheckOut`, `midId` and `isxiaofeizhang`.
struct AccountDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(Account, account)
    PART(FixedCharge, fixedCharge)
    PART(SubAccount, subAccount)
    PART(MasterBase, masterBase)
    FIELDS(QString, accnt, isEffective, isNotCheckOut, partString, accntType) // `accnt` may be a list of accounts
    FIELD(int, midId)
    FIELDS(QString, isxiaofeizhang, closeId)
};

// An article that was sold, but not charged to the account of a guest.
struct AccountArticle : OperationInfo
{
    Q_GADGET
    FIELD(DecimalQuantity, quantity, 0)
    FIELD(Num, price, 0)
    FIELD(Money, charge, 0)
    FIELDS_WITH_DEFAULT(Num, 0, accnt, chargeDsc, chargeSrv)
    FIELDS(QString, articleCode, articleDescript, remark, taNo, rmno)
    FIELD(int, cashier)
    FIELD(QDateTime, bizDate)
    FIELD(QString, moduCode)
};

// The room charge of a stay for one day.
struct AccountRmpost : EntityInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", rsvClass, classDescript)
    FIELDS_WITH_DEFAULT(Num, 0, accnt, grpAccnt)
    FIELDS_WITH_DEFAULT(QString, "", name, rmtype, rmno)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELDS(QDateTime, arr, dep)
    FIELDS_WITH_DEFAULT(QString, "", src, market, ratecode, cmscode, packages, payCode)
    FIELDS_WITH_DEFAULT(Money, 0, rackRate, negoRate, realRate)
    FIELD(QString, dscReason, "")
    FIELDS_WITH_DEFAULT(Money, 0, chargeBase, chargeDsc, chargeSrv, chargeTax, chargeOth, packageLimit)
    FIELD(QString, todayArr, "F")
    FIELD(int, wholeHalf, 1) // 1 for a whole day, 0 for half a day
    FIELD(QString, isRmposted, "F")
    FIELD(QDateTime, rmpostDate)
    FIELD(int, cashier)
    FIELD(QString, postUser, "")
    FIELD(QDateTime, postDatetime)
};

struct DayuseAccountDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, unitHour, unitRate, allowBeyondMins, beyondMins, unitCount, rate)
};
