#pragma once

#include "hotel/folio/folio.h"

// An entry of a receivable account. Amounts are decimal texts.
struct ArAccount : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , accnt, subaccnt, number, inumber, moduCode)
    FIELDS(QDateTime, , bizDate, genDate)
    FIELDS(QString, , taCode, arrageCode, quantity, charge, pay, balance, charge0, pay0, charge1, pay1, charge9, pay9,
           balance9, disputed, invoiceCode, invoiceAmt, guestName, guestName2, cashier, reason, actFlag)
    FIELDS(QString, , transFlag, transAccnt, transSubaccnt, taDescript, taDescriptEn, taNo, taRemark, rmno, closeFlag,
           closeId, actTag)
    FIELD(QString, auditTag) // "1" once it was audited
    FIELD(QString, auditUser)
    FIELD(QDateTime, auditDatetime)
    FIELDS(QString, , auditCashier, mode1, pkgNumber, pkgCode)
    FIELD(QVariant, img)

    // Only audited entries are transferred or written off.
    bool isAudited() const { return auditTag == u'1'; }
    // Came with a guest who left; one of the outlets is audited without looking at its lines.
    bool isFromFolio() const { return moduCode == u"02" && actTag == u'P'; }
    bool isFromOutlet() const { return moduCode == u"04"; }
    Money charged() const;
    Money paid() const;
    // What isn't written off yet; below zero it can cover others.
    Money openAmount() const;
    // Writes off as much, or gives it back.
    void writeOff(Money part);
};

// A line of the folio behind an entry.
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

    // From 60 columns: the fields in their order, with who made and changed the line before those of the account.
    static ArDetail of(const QVariantList &columns);
};

struct ArAccountSub : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , type, tag, accnt, rmno, guestId, toAccnt, toRmno, name, taCodes, payCode)
    FIELDS(QDateTime, , beginDatetime, endDatetime)
    FIELD(QString, remark)
};

// A charge that a payment covers, as a whole or in part.
struct ArApplyDetailDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, , accnt, hotelGroupId, hotelId, charge, pay) // the covered amount is both
    FIELDS(QDateTime, , bizDate, createDatetime)
    FIELD(QString, createUser)
    FIELDS(Num, , number, inumber) // of the charge, and of the payment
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

// Auditing
struct ArShenheDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(Account, account)
    PART(AccountHistory, accountHistory)
};
