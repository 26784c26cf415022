#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A thing that was found in the house, and who fetched it.
struct LostFoundReg : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , billNo, sta, goodsGrade, goodsClass, goodsName, remark, amount, pickMan, pickAddress)
    FIELD(QDateTime, pickDate)
    FIELDS(QString, , pickDescript, repMan)
    FIELD(QDateTime, repDate)
    FIELDS(QString, , repPhone, repAddress, hostGuestId, hostName, hostMobile, getGuestId, getName, getIdcls, getIdent)
    FIELD(QDateTime, getDate)
    FIELDS(QString, , getReason, getPhone, getAddress, auditUser, lostFoundRepId, lostFoundRepBillNo)

    // From the hotel's list, which spells one column in its own way.
    static LostFoundReg ofRow(const QVariant &row);
};

// A thing that somebody misses.
struct LostFoundRep : OperationInfo
{
    Q_GADGET
    FIELD(QString, billNo)
    FIELD(QString, sta) // "I", "O" or "X"
    FIELDS(QString, , goodsGrade, goodsClass, goodsName, remark, amount, loseGuestId, loseName, loseMobile, loseAddress)
    FIELD(QDateTime, loseDate)
    FIELDS(QString, , loseDescript, repMan)
    FIELD(QDateTime, repDate)
    FIELDS(QString, , repPhone, repAddress, lostFoundRegId, lostFoundRegBillNo)

    static LostFoundRep ofRow(const QVariant &row) { return toRecord<LostFoundRep>(row); }
};

// Carries one of them.
struct LostAndFoundDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(LostFoundReg, swreg)
    PART(LostFoundRep, swrep)

    static LostAndFoundDto of(const LostFoundReg &found);
    static LostAndFoundDto of(const LostFoundRep &lost);
};
