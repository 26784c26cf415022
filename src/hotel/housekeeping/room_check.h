#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// Asks housekeeping to look after a room: "CI" at a check-in, "CO" or "CO2" at a departure, "QR" as soon as possible.
struct RoomCheck : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , checkType, stationId, rmno, accnt)
    FIELD(QString, sta) // "0" asked, "1" answered, "9" done; "I" and "O" for a "QR"
    FIELDS(QString, , remarkAsk, remarkAnswer, answerUser)
    FIELD(QDateTime, answerDatetime)
    FIELD(QString, doneUser)
    FIELDS(QDateTime, , doneDatetime, createDatetime2)

    static RoomCheck forDeparture(const QString &rmno, Num stay);
};

// The same with what is known of the stay.
struct RoomCheckReportInfoDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, grpAccnt)
    FIELD(Num, id)
    FIELDS(QString, , groupName, sta, remarkAsk, remarkAnswer, checkType, rmno, isWalkin, allName)
    FIELD(QString, memberType) // "0" for none
    FIELDS(QString, , rsvClass, creditCompany, createUser)
    FIELDS(QDateTime, , createDatetime, createDatetime2)
    FIELDS(QString, , accnt, answerUser)
    FIELD(QDateTime, answerDatetime)
    FIELD(QString, doneUser)
    FIELD(QDateTime, doneDatetime)
    FIELD(QString, hasInterest)
    FIELD(QString, isRental) // "0" when nothing is lent
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , stationId, mSta, amenities)

    // The next states of a check, by whom and when.
    RoomCheck toAnsweredCheck() const;
    RoomCheck toDoneCheck() const;
};

// What a room maid did.
struct HouseKeepingLog : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , rmno, masterId, staOld, staNew, staOccOld, staOccNew, houseKeeper, score, taRemark)
    FIELD(QString, staChg) // a code of "house_keep"
    FIELD(QString, type)   // "user" when it was entered by hand, and may be changed
};

// What that is worth.
struct HouseKeepingScores : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , rmtype, staChg)
    FIELDS(Num, , baseScore, extraScore)
    FIELDS(QDateTime, , extraBeginDate, extraEndDate)
    FIELDS(QString, , extraRemark, isHalt)
    FIELD(int, listOrder)
};

struct HouseKeepingSearchDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, houseKeeper) // several are separated by ","
    FIELDS(QDateTime, , beginDate, endDate)

    // For the list "house_keeping_log_f".
    QString condition() const;
};
