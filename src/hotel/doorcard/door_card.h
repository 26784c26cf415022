#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// A card for a guest's room: what is to be written on it, and what the server is told once it is written or cancelled.
struct DoorcardMakeDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(bool, selected, true)
    FIELDS(QString, , rmno, rmnoSon, name)
    FIELDS(QDateTime, , arr, dep)
    FIELD(Num, id)              // the stay; 0 on a temporary card
    FIELD(Num, num)             // cards that were made before this one
    FIELD(bool, cardType, true) // a new card, not a copy
    FIELDS(Num, , rsvId, linkId, masterId)
    FIELD(QString, lotno, "ll")
    FIELD(QString, makeSource, "1") // for a stay; "2" read and cancelled, "3" quickly, "4" before the check-in
    FIELD(QString, cancelMode, "1")
    FIELD(QString, rmsta)
    FIELD(QString, cardno, "")
    FIELD(QString, uid) // its place in the list
    FIELD(bool, tag)
    FIELD(QString, rmtype, "")
    FIELDS(Num, , resrvRmnoId, adult)
    FIELD(QString, remark, "")
    FIELD(QDateTime, masterDep) // the stay's departure, while `dep` may be later by some minutes
    FIELD(QString, uniqueFlag)
    FIELD(QString, cardSta, "I")
    FIELD(QString, physicalCardNo)

    // The first card for the same guest.
    static DoorcardMakeDto doorcardCopy(const DoorcardMakeDto &source);
};

// The lock of a room. Its ids are texts.
struct DoorcardMap : BaseEntity
{
    Q_GADGET
    FIELDS(QString, , rmno, building, floor, lockNo)
    FIELD(QString, lotNo) // the serial number of the current card
    FIELD(QString, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELDS(QString, , id, hotelId, hotelGroupId, extFlag)
};

struct DoorcardMapDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, , hotelGroupId, hotelId)
    FIELDS(QString, , building, rmno, floor, lockNo, buildingName, floorName)
};

// A card that was made or cancelled.
struct DoorcardLog : BaseEntity
{
    Q_GADGET
    FIELDS(QString, , sta, accnt, resrvRmnoId, resrvId, rmno, guestName)
    FIELDS(QDateTime, , arr, dep)
    FIELD(int, cardType) // 1 a guest's card, 2 a copy
    FIELD(QString, cardTypeDescript)
    FIELD(int, num) // 1 made, -1 cancelled
    FIELD(QDateTime, bizDate)
    FIELDS(QString, , stationCode, cardNo, remark, createUser)
    FIELD(QDateTime, createDatetime)

    bool isGuestCard() const { return cardType == 1 || cardType == 2; }
};

// A card in the register of those that are out.
struct DoorcardBusiness : BaseEntity
{
    Q_GADGET
    FIELDS(QString, , hotelGroupId, hotelId)
    FIELD(QString, cardSta) // "I" valid, "X" cancelled
    FIELDS(QString, , accnt, rmno, guestName)
    FIELD(int, cardType)
    FIELDS(QString, , physicalCardNo, uniqueFlag, cardNo, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELDS(QDateTime, , modifyDatetime, begin, end)
};

// The guest who holds a card that was read.
struct DoorcardReadMasterDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , rmno, name)
    FIELDS(QDateTime, , arr, dep)
    FIELD(QString, id)
    FIELD(QString, rsvClass, "M")
    FIELDS(QString, , grpaccnt, vip, packages, balance)
    FIELD(Num, cardNum)
};

// A workplace that writes cards.
struct DoorcardStation : BaseEntity
{
    Q_GADGET
    FIELDS(QString, , code, descript, isHalt, deviceId, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELDS(int, , id, hotelId, hotelGroupId)
    FIELD(QString, params) // "2" shows what was read in a window of its own
};

// Cards of the staff: "M" manager, "T" time, "S" setting.
struct DoorcardConfig : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , doorcardType, fangkaType)
    FIELD(int, makeNum) // 0 for no limit
    FIELDS(int, , makedNum, dayNum)
    FIELDS(QDateTime, , startDatetime, endDatetime) // times of day
    FIELDS(QString, , remark, isHalt)
};

struct DoorcardFeatureNumControl : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , doorcardType, fangkaType)
    FIELD(int, makedNum)
};

struct DoorcardManagerLog : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , cardType, doorType)
    FIELD(QString, isHalt, "F")
};
