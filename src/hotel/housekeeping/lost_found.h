#pragma once

#include "base/entity.h"
#include "base/record.h"

// An item that was found in the hotel, and the person who has collected it.
struct LostFoundReg : OperationInfo
{
    Q_GADGET
    FIELDS(QString, billNo, sta, goodsGrade, goodsClass, goodsName, remark, amount, pickMan, pickAddress)
    FIELD(QDateTime, pickDate)
    FIELDS(QString, pickDescript, repMan)
    FIELD(QDateTime, repDate)
    FIELDS(QString, repPhone, repAddress, hostGuestId, hostName, hostMobile, getGuestId, getName, getIdcls, getIdent)
    FIELD(QDateTime, getDate)
    FIELDS(QString, getReason, getPhone, getAddress, auditUser, lostFoundRepId, lostFoundRepBillNo)

    // Converts a row from the server's list, in which one column has another name than the field.
    static LostFoundReg fromListRow(const QVariant &row);
};

// An item that was reported as lost.
struct LostFoundRep : OperationInfo
{
    Q_GADGET
    FIELD(QString, billNo)
    static constexpr QLatin1String StillLost{"I"}, Settled{"O"}, GivenUp{"X"}; // values of `sta`
    FIELD(QString, sta)
    FIELDS(QString, goodsGrade, goodsClass, goodsName, remark, amount, loseGuestId, loseName, loseMobile, loseAddress)
    FIELD(QDateTime, loseDate)
    FIELDS(QString, loseDescript, repMan)
    FIELD(QDateTime, repDate)
    FIELDS(QString, repPhone, repAddress, lostFoundRegId, lostFoundRegBillNo)

    static LostFoundRep fromListRow(const QVariant &row) { return toRecord<LostFoundRep>(row); }
};

// The parameter of requests that handle both kinds of records. Only one of the fields is set.
struct LostAndFoundDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(LostFoundReg, swreg)
    PART(LostFoundRep, swrep)

    static LostAndFoundDto fromRecord(const LostFoundReg &found);
    static LostAndFoundDto fromRecord(const LostFoundRep &lost);
};
