#pragma once

#include "base/callback.h"
#include "hotel/stay/stay_parts.h"
#include "remote/fault.h"

// Things that guests borrow, by kind.
struct CodeRentalSort : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, category, remark, isHalt, listOrder)
    FIELD(QString, codeType, "") // "ZL"
    FIELD(QString, groupCode, "")
    FIELD(QString, isGroup, "F")
};

struct CodeRentalPlu : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", code, sortCode, descript, descriptEn, sta)
    FIELD(int, quantity)
    FIELD(QString, category, "")
    FIELD(Money, price, 0)
    FIELDS(QString, , deptCode, principal, taCode, picture, place, remark)
    FIELD(QString, isGroup, "F")
    FIELD(QString, groupCode)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder)
    FIELD(QString, codeType)
};

// What a stay borrowed.
struct Rental : OperationInfo
{
    Q_GADGET
    FIELD(QString, accntType, "")
    FIELD(Num, accnt, 0)
    FIELD(QString, sta, "R") // "I" while the guest has it
    FIELD(QString, pluCode, "")
    FIELD(int, quantity)
    FIELDS(QDateTime, , bizDate, beginDatetime, endDatetime)
    FIELDS(Money, 0, rackAmount, realAmount)
    FIELDS(QString, , linkman, phone, remark, reason)

    // What a stay still has, for countRental and returnRentals.
    static Rental openRentalQuery(Num stay);
    // Goes out once, also when the answer gets lost.
    static void lend(const Rental &rental, const Callback<> &lent, const Callback<Fault> &failed);
};

struct RentalInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(MasterBase, master)
    PART(MasterGuest, masterGuest)
    PART(CodeRentalPlu, codeRentalPlu)
    PART(Rental, rental)
    FIELD(QString, rentDescript)
};
