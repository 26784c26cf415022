#pragma once

#include "base/entity.h"
#include "base/record.h"

// The front desk asks a housekeeper to check a room.
struct RoomCheck : OperationInfo
{
    Q_GADGET
    FIELDS(QString, checkType, stationId, rmno) // `stationId` is the workstation that has sent the request
    FIELD(QString, accnt)                       // id of the stay
    // Values of `checkType`: before a check-in, before a check-out (two codes with the same meaning), or because a
    // guest is waiting for the room.
    static constexpr QLatin1String CheckIn{"CI"}, CheckOut{"CO"}, CheckOutAlias{"CO2"}, GuestWaiting{"QR"};
    // Values of `sta`. The last two are only for rooms that a guest is waiting for.
    static constexpr QLatin1String Requested{"0"}, Answered{"1"}, Done{"9"}, RoomWanted{"I"}, RoomReady{"O"};
    FIELD(QString, sta)
    FIELDS(QString, remarkAsk, remarkAnswer, answerUser)
    FIELD(QDateTime, answerDatetime)
    FIELD(QString, doneUser)
    FIELD(QDateTime, doneDatetime)
    FIELD(QDateTime, createDatetime2) // set by the server, and sent back unchanged

    static RoomCheck forDeparture(const QString &rmno, Num stay);
};

// A room check together with data about the room's guest.
struct RoomCheckReportInfoDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, grpAccnt)
    FIELD(Num, id)
    FIELDS(QString, groupName, sta, remarkAsk, remarkAnswer, checkType, rmno, isWalkin)
    FIELD(QString, allName)    // names of all guests in the room
    FIELD(QString, memberType) // "0" if the guest isn't a member
    FIELD(QString, rsvClass)   // one of StayClass
    FIELDS(QString, creditCompany, createUser)
    FIELDS(QDateTime, createDatetime, createDatetime2)
    FIELDS(QString, accnt, answerUser)
    FIELD(QDateTime, answerDatetime)
    FIELD(QString, doneUser)
    FIELD(QDateTime, doneDatetime)
    FIELD(QString, hasInterest) // the guest's interests
    FIELD(QString, isRental)    // "0" if the guest has borrowed nothing
    FIELDS(QDateTime, arr, dep)
    FIELD(QString, stationId)
    FIELD(QString, mSta) // state of the stay
    FIELD(QString, amenities)

    bool isAnswered() const { return sta == RoomCheck::Answered; }
    // Return the record to save after a housekeeper has answered, or after the check is done.
    RoomCheck toAnsweredCheck() const;
    RoomCheck toDoneCheck() const;
};

// A task that a housekeeper has done.
struct HouseKeepingLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, rmno)
    FIELD(QString, masterId) // id of the stay
    // State of the room before and after the task: clean or dirty, and (`staOcc...`) vacant or occupied.
    FIELDS(QString, staOld, staNew, staOccOld, staOccNew)
    FIELDS(QString, houseKeeper, score, taRemark)
    FIELD(QString, staChg) // kind of the task, a code from the list "house_keep"
    FIELD(QString, type)   // "user" if a user has entered it; only these can be changed
};

// The points that a housekeeper gets for a task.
struct HouseKeepingScores : OperationInfo
{
    Q_GADGET
    FIELDS(QString, rmtype, staChg)
    FIELDS(Num, baseScore, extraScore)
    FIELDS(QDateTime, extraBeginDate, extraEndDate)
    FIELDS(QString, extraRemark, isHalt)
    FIELD(int, listOrder)
};

struct HouseKeepingSearchDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, houseKeeper) // several codes are separated by ","
    FIELDS(QDateTime, beginDate, endDate)

    // Returns an SQL condition for the server's list "house_keeping_log_f".
    QString toSqlCondition() const;
};
