#pragma once

#include "hotel/folio/folio.h"

// A charge or a payment in a receivable account, which is for customers who pay later. Amounts are decimal strings.
// This program doesn't use disputed, transSubaccnt, auditCashier, mode1, pkgNumber, pkgCode and img.
struct ArAccount : OperationInfo
{
    Q_GADGET
    FIELDS(QString, accnt, subaccnt)
    FIELDS(QString, number, inumber) // `number` is unique within the account; `inumber` is only for the server
    FIELD(QString, moduCode)
    FIELDS(QDateTime, bizDate, genDate) // business date, and the time at which the entry was made
    FIELD(QString, taCode)              // transaction code: the kind of charge or payment
    FIELD(QString, arrageCode)          // group of the transaction code
    FIELDS(QString, quantity, charge, pay, balance)
    FIELDS(QString, charge0, pay0) // further amounts, which are added to `charge` and `pay`
    FIELDS(QString, charge1, pay1) // not used by this program
    FIELDS(QString, charge9, pay9) // the parts of the amounts that were matched with payments or charges
    FIELDS(QString, balance9, disputed, invoiceCode, invoiceAmt, guestName, guestName2, cashier, reason, actFlag)
    // `closeFlag` is empty as long as the entry is open.
    FIELDS(QString, transFlag, transAccnt, transSubaccnt, taDescript, taDescriptEn, taNo, taRemark, rmno, closeFlag,
           closeId, actTag)
    // Values of `auditTag`. The server uses two codes for entries that still have to be audited. An entry without a tag
    // isn't audited, either, but it can be matched with payments nevertheless.
    static constexpr QLatin1String Audited{"1"}, AuditPending{"0"}, AuditPendingAlias{"2"};
    FIELD(QString, auditTag)
    FIELD(QString, auditUser)
    FIELD(QDateTime, auditDatetime)
    FIELDS(QString, auditCashier, mode1, pkgNumber, pkgCode)
    FIELD(QVariant, img)

    // Whether a user has checked the entry. It can't be transferred before that.
    bool isEntryAudited() const { return auditTag == Audited; }
    // Whether the entry can't be matched with payments yet, because a user has to check it first.
    bool isEntryAuditPending() const { return auditTag == AuditPending || auditTag == AuditPendingAlias; }
    // An entry can be a whole bill: either that of a guest who has checked out ("folio"), or that of a restaurant or
    // shop in the hotel ("outlet"). The lines of an outlet's bill aren't audited separately.
    static constexpr QLatin1String FrontDeskModule{"02"}, OutletModule{"04"}; // values of `moduCode`
    static constexpr QLatin1String FolioBill{"P"};                            // a value of `actTag`
    bool isEntryFromFolio() const { return moduCode == FrontDeskModule && actTag == FolioBill; }
    bool isEntryFromOutlet() const { return moduCode == OutletModule; }
    Money entryChargeAmount() const;
    Money entryPaymentAmount() const;
    // For a charge, returns the amount to which no payment was assigned yet. For a payment, returns the amount that can
    // still be assigned to charges, as a negative number.
    Money entryOpenAmount() const;
    // To be called for the charge and for the payment after they were matched. `part` is the matched amount: positive
    // for the charge, negative for the payment. If the match is undone, pass it with the opposite sign.
    void subtractFromEntryOpenAmount(Money part);
};

// An entry can be the whole bill of a guest or of a restaurant. This is one line of that bill.
struct ArDetail : OperationInfo
{
    Q_GADGET
    FIELDS(QString, accnt, subaccnt, number, inumber, moduCode)
    FIELDS(QDateTime, bizDate, genDate)
    FIELDS(QString, taCode, arrangeCode, articleCode, quantity, charge)
    // Set by the server. The first ones are parts of `charge`: base price, discount, service charge, tax, others.
    FIELDS(QString, chargeBase, chargeDsc, chargeSrv, chargeTax, chargeOth, packageUse, packageLimit, packageRate)
    FIELDS(QString, pay, balance, cashier, actFlag, acceptBank, market)
    FIELDS(QString, src, rmClass, reason, transFlag, transAccnt, transSubaccnt, taDescript, taDescriptEn, taNo,
           taRemark, rmno, grpAccnt, rmpostMode, closeFlag, closeId, splitFlag, splitUser)
    FIELD(QDateTime, splitDatetime)
    FIELDS(QString, splitCashier, mode1, pkgNumber)
    FIELDS(QString, arAccnt, arSubaccnt, arNumber, arInumber, arTag, arSubtotal, arPnumber, charge9, credit9)

    // Converts a row of the server, which is an array of 60 values in the order of the fields above. Before `arAccnt`,
    // it contains the users who have created and changed the record, with the times.
    static ArDetail fromColumns(const QVariantList &columns);
};

// A part of a receivable account, with the codes of the charges that are posted to it.
struct ArAccountSub : OperationInfo
{
    Q_GADGET
    FIELDS(QString, type, tag, accnt, rmno, guestId, toAccnt, toRmno, name, taCodes, payCode)
    FIELDS(QDateTime, beginDatetime, endDatetime)
    FIELD(QString, remark)
};

// Assigns a payment, or a part of it, to the charge that it pays for.
struct ArApplyDetailDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    // `charge` and `pay` both contain the assigned amount.
    FIELDS(Num, accnt, hotelGroupId, hotelId, charge, pay)
    FIELDS(QDateTime, bizDate, createDatetime)
    FIELD(QString, createUser)
    FIELDS(Num, number, inumber) // `number` is that of the charge, `inumber` that of the payment
    FIELDS(QString, taCode, arrangeCode)
    FIELDS(Num, cashier, closeId)
    FIELDS(QString, descript, descriptEn)
};

// Not used by this program.
struct ArChargeOffDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, id, type, charge)
};

// Parameters for auditing an entry ("shenhe"). Not used by this program.
struct ArShenheDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(Account, account)
    PART(AccountHistory, accountHistory)
};
