#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

struct User : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, name, nameEn)
    FIELD(Num, deptId)
    FIELDS(QString, , deptCode, job, sex, phone, mobile, email)
    FIELD(QDateTime, loginDate)
    FIELD(int, cashier) // shift of the running session, 1 to 4
    FIELDS(QString, , isFuncSpecial, isHalt)
    FIELD(Num, cacheId)
    FIELD(int, listOrder)
    FIELD(QString, extraFlag, QStringLiteral("00000000000000000000"))
    FIELD(Num, saveId)
    FIELDS(QString, , cardno, password)
    FIELD(QDateTime, lockDate)
    FIELD(QString, language)
    FIELD(QDateTime, birth)
    FIELDS(QString, , lockStatus, bb, country, authPassword)
};

struct UserDept : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, parentCode)
    FIELD(Num, parentId)
    FIELDS(QString, , descript, descriptEn, isHalt)
    FIELD(QString, isGroup, QStringLiteral("F"))
    FIELD(Num, cacheId)
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

struct UserRole : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn)
    FIELDS(Num, , parentId, cacheId)
    FIELD(QString, isHalt)
    FIELDS(QString, "F", isGroup, isSys)
    FIELD(QString, brands)
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

// A permission key.
struct UserAuth : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, parentCode)
    FIELD(Num, parentId)
    FIELDS(QString, , appCode, descript, descriptEn)
    FIELD(QString, authFlag) // may a supervisor grant it? 0 no, 1 with password, 2 without
    FIELD(QString, isHalt)
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

struct UserAuthAllowDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(UserAuth, userAuth)
    FIELD(bool, isAllow)
};

// Rights of one user that stand in place of those of the roles.
struct UserAuthCacheCustom : OperationInfo
{
    Q_GADGET
    FIELD(Num, userId)
    FIELD(QString, authCacheStr, "") // empty for who may do nothing
};

struct UserRatePrivilege : OperationInfo
{
    Q_GADGET
    FIELDS(Num, , userId, ratio)
};

// A supervisor let a user do one thing.
struct UserAuthTemp : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , authCode, authContent, accnt, guestName, operUser, authUser)
    FIELD(QDateTime, bizDate)
    FIELD(QString, isGive)
    FIELD(QDateTime, giveDatetime)
};

// The link of a user to an account of a messaging platform.
struct VyFans : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , userCode, fansType, fansId, remark)
};

struct VyFansPolling : OperationInfo
{
    Q_GADGET
    FIELDS(Num, , sceneId, expireSeconds)
    FIELD(QDateTime, lastCheckTime)
    FIELDS(QString, , isDone, resultCode, resultMessage, imgUrl, remark)
};
