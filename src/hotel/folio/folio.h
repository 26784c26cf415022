#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/stay/stay_parts.h"

// Types of accounts, in the `accntType` of invoices and payments by phone. An outlet is a restaurant or shop.
namespace AccntType {
inline constexpr QLatin1String Folio{"FO"}, Receivable{"AR"}, Outlet{"POS"};
} // namespace AccntType

// One line of a folio, not the whole folio (the account of a guest). Each line is either a charge or a payment.
struct Account : OperationInfo
{
    Q_GADGET
    FIELD(Num, accnt, 0)         // number of the account, which is the id of the guest's stay
    FIELD(Num, subaccnt)         // part of the account, see SubAccount
    FIELD(int, number)           // number of the line within its account
    FIELD(Num, inumber)          // another number of the line, only used by the server
    FIELD(QString, moduCode, "") // the part of the system that has posted the line
    FIELDS(QDateTime, bizDate, genDate)
    FIELD(QString, taCode, "")      // transaction code: what was sold, or how it was paid
    FIELD(QString, arrangeCode, "") // group of the transaction code, see isPayment()
    FIELD(QString, articleCode, "")
    FIELD(DecimalQuantity, quantity, 0)
    FIELD(Money, charge, 0) // the amount of a charge
    // Parts of the charge: base price, discount, service, tax and others. Set by the server, like the next line.
    FIELDS_WITH_DEFAULT(Money, 0, chargeBase, chargeDsc, chargeSrv, chargeTax, chargeOth)
    FIELDS_WITH_DEFAULT(Money, 0, packageUse, packageLimit, packageRate)
    FIELD(Money, pay, 0)           // the amount of a payment; negative for a refund
    FIELD(Money, balance, 0)       // set by the server
    FIELD(int, cashier)            // number of the shift, not a person
    FIELD(QString, actFlag, "")    // whether the line was reversed or transferred, see below
    FIELD(QString, acceptBank, "") // the bank of the guest's card
    FIELDS_WITH_DEFAULT(QString, "", market, reason)
    FIELD(QString, transFlag)              // "TO" or "FM" (from) another account, if the line was transferred
    FIELDS(Num, transAccnt, transSubaccnt) // the account to which the line was transferred, or from which it came
    FIELDS_WITH_DEFAULT(QString, "", taDescript, taDescriptEn)
    FIELD(QString, taNo, "")     // the voucher number
    FIELD(QString, taRemark, "") // see LineRemark
    FIELD(QString, cardNo)       // the member card or, after "CAR", the receivable account that has paid
    FIELD(Num, cardId)           // id of the member card; for an article sale, its internal number
    FIELD(QString, rmno, "")
    FIELD(Num, grpAccnt)           // account of the guest's group
    FIELD(QString, rmpostMode, "") // only set for room charges
    FIELD(QString, closeFlag, "")  // whether the line is settled, see below
    FIELD(Num, closeId)            // number of the settlement that the line belongs to
    FIELD(QString, splitFlag, "")  // "T" if the line is a part of a line that was split
    FIELD(QString, splitUser, "")
    FIELD(QDateTime, splitDatetime)
    FIELD(Num, splitCashier)
    FIELD(QString, mode1, "") // only used by the server
    FIELD(Num, pkgNumber)     // only used by the server

    // Values of `closeFlag`, which is empty while the line is open.
    static constexpr QLatin1String Settled{"B"};
    static constexpr QLatin1String CancelledOut{"C"}; // reversed or transferred: another line has the opposite amount
    // Values of `actFlag`. "C" means something else than in `closeFlag`.
    static constexpr QLatin1String Reversed{"CO"};   // the original line, after the user has reversed it
    static constexpr QLatin1String Reversal{"C"};    // the new line with the opposite amount
    static constexpr QLatin1String Transferred{"L"}; // followed by another letter, as in "LT"

    // Compares texts: the groups of payments begin with 9, such as "98", those of charges with a lower digit.
    bool isPayment() const { return arrangeCode > u"9"; }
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
    FIELD(QString, accntType, "MASTER") // a guest's account; not one of AccntType
    FIELD(Num, accnt, 0)
    FIELDS_WITH_DEFAULT(QString, "", taCode, arrangeCode, reason)
    FIELD(QString, isTemplate, "F") // only used by the server, like `isEcard` and `isUsed`
    FIELD(Money, amount, 0)         // for each night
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
    FIELDS(QString, type, tag) // codes of the server
    FIELDS(QString, accntType, accnt)
    FIELD(QString, rmno, "")
    FIELD(QString, guestId)
    FIELDS(QString, toAccnt, toAccntType, toRmno) // the account that pays for this part
    FIELD(QString, name, "")
    FIELD(QString, taCodes) // the transaction codes of its charges
    FIELD(QString, payCode, "")
    FIELDS(QDateTime, beginDatetime, endDatetime)
    FIELD(QString, remark, "")
};

// The parameters of requests for folios, created by FolioOperationParameters.
struct AccountDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(Account, account)
    PART(FixedCharge, fixedCharge)
    PART(SubAccount, subAccount)
    PART(MasterBase, masterBase)
    FIELD(QString, accnt)                       // one or several accounts: "10001,10002"
    FIELDS(QString, isEffective, isNotCheckOut) // not used by this program
    FIELD(QString, partString)                  // ids of the account lines, if the request is only about some of them
    FIELD(QString, accntType)
    FIELD(int, midId)              // not used by this program
    FIELD(QString, isxiaofeizhang) // not used by this program
    FIELD(QString, closeId)        // number of the settlement
};

// An article that was sold, but not charged to the account of a guest.
struct AccountArticle : OperationInfo
{
    Q_GADGET
    FIELD(DecimalQuantity, quantity, 0)
    FIELD(Num, price, 0)
    FIELD(Money, charge, 0)
    FIELD(Num, accnt, 0)                              // the hotel's account for all such sales
    FIELDS_WITH_DEFAULT(Num, 0, chargeDsc, chargeSrv) // discount and service charge; always 0
    FIELDS(QString, articleCode, articleDescript, remark, taNo, rmno)
    FIELD(int, cashier)
    FIELD(QDateTime, bizDate)
    FIELD(QString, moduCode) // always "06", for sales at the front desk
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
    FIELDS_WITH_DEFAULT(QString, "", src, market, ratecode, cmscode, packages, payCode) // `cmscode` is for commissions
    FIELDS_WITH_DEFAULT(Money, 0, rackRate, negoRate, realRate) // list price, rate code's price, price to pay
    FIELD(QString, dscReason, "")                               // reason for the discount
    // Parts of the charge: base price, discount, service, tax and others.
    FIELDS_WITH_DEFAULT(Money, 0, chargeBase, chargeDsc, chargeSrv, chargeTax, chargeOth, packageLimit)
    FIELD(QString, todayArr, "F")   // "T" if the guest has arrived on this day
    FIELD(int, wholeHalf, 1)        // 1 for a whole day, 0 for half a day
    FIELD(QString, isRmposted, "F") // "T" as soon as the charge is posted
    FIELD(QDateTime, rmpostDate)
    FIELD(int, cashier)
    FIELD(QString, postUser, "")
    FIELD(QDateTime, postDatetime)
};

// The price of a stay by the hour.
struct DayuseAccountDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, unitHour, unitRate)          // hours and price of a unit, such as three hours for 100.00
    FIELDS(Num, allowBeyondMins, beyondMins) // minutes that the guest may stay longer, and really stays longer
    FIELDS(Num, unitCount, rate)
};
