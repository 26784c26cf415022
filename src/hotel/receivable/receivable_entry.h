#pragma once

#include "hotel/folio/folio.h"

// A charge or a payment in a receivable account, which is for customers who pay later. Amounts are decimal strings.
struct ArAccount : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , accnt, subaccnt, number, inumber, moduCode)
    FIELDS(QDateTime, , bizDate, genDate)
    FIELDS(QString, , taCode, arrageCode, quantity, charge, pay, balance, charge0, pay0, charge1, pay1, charge9, pay9,
           balance9, disputed, invoiceCode, invoiceAmt, guestName, guestName2, cashier, reason, actFlag)
    FIELDS(QString, , transFlag, transAccnt, transSubaccnt, taDescript, taDescriptEn, taNo, taRemark, rmno, closeFlag,
           closeId, actTag)
    FIELD(QString, auditTag) // "1" if it was audited
    FIELD(QString, auditUser)
    FIELD(QDateTime, auditDatetime)
    FIELDS(QString, , auditCashier, mode1, pkgNumber, pkgCode)
    FIELD(QVariant, img)

    // Whether a user has checked the entry. It can't be transferred or matched before that.
    bool isEntryAudited() const { return auditTag == u'1'; }
    // Whether the entry is the bill of a guest who has checked out, or the bill of a restaurant or shop in the hotel. A
    // restaurant's bill is audited as a whole, without its single lines.
    bool isEntryFromFolio() const { return moduCode == u"02" && actTag == u'P'; }
    bool isEntryFromOutlet() const { return moduCode == u"04"; }
    Money entryChargeAmount() const;
    Money entryPaymentAmount() const;
    // Returns the amount to which no payment is assigned yet. It is negative for payments, which can still be assigned
    // to charges.
    Money entryOpenAmount() const;
    // Subtracts a part of entryOpenAmount(), because a payment was assigned to it. If `part` has the opposite sign,
    // undoes that.
    void subtractFromEntryOpenAmount(Money part);
};

// A line of the guest's bill that an entry consists of.
struct ArDetail : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , accnt, subaccnt, number, inumber, moduCode)
    FIELDS(QDateTime, , bizDate, genDate)
    FIELDS(QString, , taCode, arrangeCode, articleCode, quantity, charge, chargeBase, chargeDsc, chargeSrv, chargeTax,
           chargeOth, packageUse, packageLimit, packageRate, pay, balance, cashier, actFlag, acceptBank, market)
    FIELDS(QString, , src, rmClass, reason, transFlag, transAccnt, transSubaccnt, taDescript, taDescriptEn, taNo,
           taRemark, rmno, grpAccnt, rmpostMode, closeFlag, closeId, splitFlag, splitUser)
    FIELD(QDateTime, splitDatetime)
    FIELDS(QString, , splitCashier, mode1, pkgNumber)
    FIELDS(QString, , arAccnt, arSubaccnt, arNumber, arInumber, arTag, arSubtotal, arPnumber, charge9, credit9)

    // Converts a row of the server, which is an array of 60 values. They have the order of the fields, except that the
    // users who created and changed the record come first.
    static ArDetail fromColumns(const QVariantList &columns);
};

struct ArAccountSub : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , type, tag, accnt, rmno, guestId, toAccnt, toRmno, name, taCodes, payCode)
    FIELDS(QDateTime, , beginDatetime, endDatetime)
    FIELD(QString, remark)
};

// Assigns a payment, or a part of it, to the charge that it pays for.
struct ArApplyDetailDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    // `charge` and `pay` both contain the assigned amount.
    FIELDS(Num, , accnt, hotelGroupId, hotelId, charge, pay)
    FIELDS(QDateTime, , bizDate, createDatetime)
    FIELD(QString, createUser)
    FIELDS(Num, , number, inumber) // `number` is that of the charge, `inumber` that of the payment
    FIELDS(QString, , taCode, arrangeCode)
    FIELDS(Num, , cashier, closeId)
    FIELDS(QString, , descript, descriptEn)
};

struct ArChargeOffDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , id, type, charge)
};

// Parameters for auditing an entry.
struct ArShenheDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(Account, account)
    PART(AccountHistory, accountHistory)
};
