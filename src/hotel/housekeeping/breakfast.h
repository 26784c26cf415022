#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// Where guests show that their rate includes breakfast; one a workstation.
struct PosBfStation : EntityInfo
{
    Q_GADGET
    FIELD(QString, taCode) // what is posted there; a station without it isn't set up
    FIELDS(QString, , taDescript, taDescriptEn)
    FIELD(QString, packageCat)
    FIELDS(QString, , mac, descript)
    FIELD(QString, isSound) // "1" plays files, "2" or "T" says the room
};

// What a stay may eat on a day.
struct PackageBfDetail : EntityInfo
{
    Q_GADGET
    FIELD(QString, sta) // of the stay
    FIELDS(QString, , accnt, linkAccnt, rmno, rmnoSon)
    FIELD(QDateTime, bizDate)
    FIELDS(QString, , code, codeCategory, descript, descriptEn)
    FIELDS(QDateTime, , startingDate, closingDate)
    FIELDS(QString, , name, guestType, startingTime, closingTime, taCodes)
    FIELDS(QString, , quantity, quantityUsed, amountLimit, amountUse)
    FIELD(QString, quantityleft) // worked out here

    // Not a number where the hotel's figures are none.
    double remainingPortions() const;
};

// The figures of a day.
struct BreakFastNumDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , bfTotal, bfUsed, bfCost)
    FIELD(QString, bfLeft) // worked out here
};

struct BreakFastGuestInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , name, sex, rmno)
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , accnt, grpAccnt, companyId, companyDescript, companyRemark, groupName, remark, sta, allowAccnt)
};

// What was eaten.
struct PosBfCost : OperationInfo
{
    Q_GADGET
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta) // "I", or "X" once it was taken back
    FIELDS(QString, , rmno, code, codeCategory, quantity, descript)
    FIELD(QDateTime, pbizDate)
    FIELDS(QString, , accnt, taCode)
};

// The difference of two such figures, as short as it can be written.
QString remainingMeals(const QString &all, const QString &used);
