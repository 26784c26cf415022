#pragma once

#include "base/callback.h"
#include "hotel/stay/stay_parts.h"
#include "remote/fault.h"

// A kind of items that guests can borrow, such as umbrellas.
struct CodeRentalSort : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, category, remark, isHalt, listOrder)
    FIELD(QString, codeType, "")
    static constexpr QLatin1String LentToGuests{"ZL"}; // the only value of `codeType` that this program uses
    FIELD(QString, groupCode, "")
    FIELD(QString, isGroup, "F")
};

// An item that guests can borrow.
struct CodeRentalPlu : OperationInfo
{
    Q_GADGET
    FIELD(QString, code, "")
    FIELD(QString, sortCode, "") // code of its CodeRentalSort
    FIELDS_WITH_DEFAULT(QString, "", descript, descriptEn, sta)
    FIELD(int, quantity)
    FIELD(QString, category, "")
    FIELD(Money, price, 0)
    FIELDS(QString, deptCode, principal, taCode, picture, place, remark)
    FIELD(QString, isGroup, "F")
    FIELD(QString, groupCode)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder)
    FIELD(QString, codeType)
};

// An item that a guest has borrowed.
struct Rental : OperationInfo
{
    Q_GADGET
    FIELD(QString, accntType, "")
    FIELD(Num, accnt, 0)                                          // id of the stay
    static constexpr QLatin1String WithGuest{"I"}, Returned{"O"}; // values of `sta`
    FIELD(QString, sta, "R")                                      // replaced by WithGuest when an item is lent
    FIELD(QString, pluCode, "")                                   // code of the CodeRentalPlu
    FIELD(int, quantity)
    FIELDS(QDateTime, bizDate, beginDatetime, endDatetime)
    FIELDS_WITH_DEFAULT(Money, 0, rackAmount, realAmount) // listed and charged price
    FIELDS(QString, linkman, phone, remark, reason)

    // Returns search criteria for all items that the guest hasn't returned yet, for countRental() and returnRentals().
    static Rental unreturnedItemsCriteria(Num stay);
    // Records that a guest has borrowed an item. If the reply gets lost and the user tries again, it isn't recorded
    // twice.
    static void lendItem(const Rental &rental, const Callback<> &lent, const Callback<Fault> &failed);
};

// A borrowed item, with its guest.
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
