#pragma once

#include "base/entity.h"
#include "base/record.h"

// A member of the hotel's staff who can log in.
struct User : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, name, nameEn)
    FIELD(Num, deptId)
    FIELDS(QString, deptCode, job, sex, phone, mobile, email)
    FIELD(QDateTime, loginDate)
    FIELD(int, cashier)           // the user's current shift, 1 to 4
    FIELD(QString, isFuncSpecial) // "T" after the user's roles were changed
    FIELD(QString, isHalt)        // "T" if the user was deactivated
    FIELD(Num, cacheId)           // like saveId, only kept for the server
    FIELD(int, listOrder)
    FIELD(QString, extraFlag, QStringLiteral("00000000000000000000")) // each character is a flag
    FIELD(Num, saveId)
    FIELDS(QString, cardno, password)
    FIELD(QDateTime, lockDate)
    FIELD(QString, language)
    FIELD(QDateTime, birth)
    FIELDS(QString, lockStatus, bb) // not used by this program
    FIELDS(QString, country, authPassword)
};

// A department of the hotel.
struct UserDept : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, parentCode)
    FIELD(Num, parentId)
    FIELDS(QString, descript, descriptEn, isHalt)
    FIELD(QString, isGroup, QStringLiteral("F"))
    FIELD(Num, cacheId)
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

// A role such as "Cashier", with the rights of all users who have it.
struct UserRole : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn)
    FIELDS(Num, parentId, cacheId)
    FIELD(QString, isHalt)
    FIELDS_WITH_DEFAULT(QString, "F", isGroup, isSys) // hotels can't assign a role with isSys "T"
    FIELD(QString, brands)                            // the hotel brands that can use the role; empty for all
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

// A right, such as to change a price.
struct UserAuth : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, parentCode)
    FIELD(Num, parentId)
    FIELDS(QString, appCode, descript, descriptEn)
    // The first character says whether a supervisor can grant the right: 0 no, 1 with a password, 2 without one.
    FIELD(QString, authFlag)
    FIELD(QString, isHalt)
    FIELD(int, listOrder)
    FIELD(Num, saveId)

    bool isGrantable() const { return !authFlag.isEmpty() && !authFlag.startsWith(u'0'); }
    bool isGrantableWithoutPassword() const { return authFlag.startsWith(u'2'); }
};

// A right, and whether a user has it.
struct UserAuthAllowDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(UserAuth, userAuth)
    FIELD(bool, isAllow)
};

// Rights that were set for a single user. They replace the rights from the user's roles.
struct UserAuthCacheCustom : OperationInfo
{
    Q_GADGET
    FIELD(Num, userId)
    FIELD(QString, authCacheStr, "") // empty if the user has no rights at all
};

// The lowest price that a user can set. `ratio` is its share of the normal price, such as 0.8.
struct UserRatePrivilege : OperationInfo
{
    Q_GADGET
    FIELDS(Num, userId, ratio)
};

// A permission that a supervisor has granted to a user for a single operation.
struct UserAuthTemp : OperationInfo
{
    Q_GADGET
    FIELDS(QString, authCode, authContent, accnt, guestName)
    FIELD(QString, operUser) // the user who needs the permission
    FIELD(QString, authUser) // the supervisor
    FIELD(QDateTime, bizDate)
    FIELD(QString, isGive) // "T" if the supervisor has entered the password
    FIELD(QDateTime, giveDatetime)
};

// Links a user with an account of a messaging app.
struct VyFans : OperationInfo
{
    Q_GADGET
    FIELDS(QString, userCode, fansType, fansId, remark)
};

// The server's reply to the question whether the user has linked the account.
struct VyFansPolling : OperationInfo
{
    Q_GADGET
    FIELDS(Num, sceneId, expireSeconds)
    FIELD(QDateTime, lastCheckTime)
    FIELDS(QString, isDone, resultCode, resultMessage, imgUrl, remark)
};
