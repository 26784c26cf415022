#pragma once

#include "base/entity.h"
#include "base/record.h"

// An item that was found in the hotel, and the person who has collected it. LostFoundRep is for lost items.
struct LostFoundReg : OperationInfo
{
    Q_GADGET
    FIELDS(QString, billNo, sta, goodsGrade, goodsClass, goodsName, remark, amount)
    // Who found the item, where and when.
    FIELDS(QString, pickMan, pickAddress)
    FIELD(QDateTime, pickDate)
    FIELD(QString, pickDescript)
    // Who handed it in.
    FIELD(QString, repMan)
    FIELD(QDateTime, repDate)
    FIELDS(QString, repPhone, repAddress)
    FIELDS(QString, hostGuestId, hostName, hostMobile) // the owner
    // Who has collected the item. `getIdcls` and `getIdent` are the type and number of this person's document.
    FIELDS(QString, getGuestId, getName, getIdcls, getIdent)
    FIELD(QDateTime, getDate)
    FIELDS(QString, getReason, getPhone, getAddress)
    FIELD(QString, auditUser)                           // the user who allowed it
    FIELDS(QString, lostFoundRepId, lostFoundRepBillNo) // the LostFoundRep in which the guest reported the loss

    // Converts a row from the server's list, in which one column has another name than the field.
    static LostFoundReg fromListRow(const QVariant &row);
};

// An item that was reported as lost. LostFoundReg is for found items.
struct LostFoundRep : OperationInfo
{
    Q_GADGET
    FIELD(QString, billNo)
    static constexpr QLatin1String StillLost{"I"}, Settled{"O"}, GivenUp{"X"}; // values of `sta`
    FIELD(QString, sta)
    FIELDS(QString, goodsGrade, goodsClass, goodsName, remark, amount)
    // Who lost the item, where and when.
    FIELDS(QString, loseGuestId, loseName, loseMobile, loseAddress)
    FIELD(QDateTime, loseDate)
    FIELD(QString, loseDescript)
    // Who reported it.
    FIELD(QString, repMan)
    FIELD(QDateTime, repDate)
    FIELDS(QString, repPhone, repAddress)
    FIELDS(QString, lostFoundRegId, lostFoundRegBillNo) // the LostFoundReg of the item, once it was found

    static LostFoundRep fromListRow(const QVariant &row) { return toRecord<LostFoundRep>(row); }
};

// The parameter of requests that handle both kinds of records. Only one of the fields is set: `swreg` for a found item,
// `swrep` for a lost one.
struct LostAndFoundDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(LostFoundReg, swreg)
    PART(LostFoundRep, swrep)

    static LostAndFoundDto fromRecord(const LostFoundReg &found);
    static LostAndFoundDto fromRecord(const LostFoundRep &lost);
};
