#pragma once

#include "base/entity.h"

struct User : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, name)
    FIELD(QString, nameEn)
    FIELD(Num, deptId)
    FIELD(QString, deptCode)
    FIELD(QString, job)
    FIELD(QString, sex)
    FIELD(QString, phone)
    FIELD(QString, mobile)
    FIELD(QString, email)
    FIELD(QDateTime, loginDate)
    FIELD(int, cashier) // shift of the running session, 1 to 4
    FIELD(QString, isFuncSpecial)
    FIELD(QString, isHalt)
    FIELD(Num, cacheId)
    FIELD(int, listOrder)
    FIELD(QString, extraFlag, QStringLiteral("00000000000000000000"))
    FIELD(Num, saveId)
    FIELD(QString, cardno)
    FIELD(QString, password)
    FIELD(QDateTime, lockDate)
    FIELD(QString, language)
    FIELD(QDateTime, birth)
    FIELD(QString, lockStatus)
    FIELD(QString, bb)
    FIELD(QString, country)
    FIELD(QString, authPassword)
};

struct UserDept : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, parentCode)
    FIELD(Num, parentId)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(QString, isHalt)
    FIELD(QString, isGroup, QStringLiteral("F"))
    FIELD(Num, cacheId)
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

struct UserRole : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(Num, parentId)
    FIELD(Num, cacheId)
    FIELD(QString, isHalt)
    FIELD(QString, isGroup, QStringLiteral("F"))
    FIELD(QString, isSys, QStringLiteral("F"))
    FIELD(QString, brands)
    FIELD(int, listOrder)
    FIELD(Num, saveId)
};

// A permission key.
struct UserAuth : OperationInfo
{
    Q_GADGET
    FIELD(QString, code)
    FIELD(QString, parentCode)
    FIELD(Num, parentId)
    FIELD(QString, appCode)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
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
    FIELD(QString, authCacheStr)
};

struct UserRatePrivilege : OperationInfo
{
    Q_GADGET
    FIELD(Num, userId)
    FIELD(Num, ratio)
};

// A supervisor let a user do one thing.
struct UserAuthTemp : OperationInfo
{
    Q_GADGET
    FIELD(QString, authCode)
    FIELD(QString, authContent)
    FIELD(QString, accnt)
    FIELD(QString, guestName)
    FIELD(QString, operUser)
    FIELD(QString, authUser)
    FIELD(QDateTime, bizDate)
    FIELD(QString, isGive)
    FIELD(QDateTime, giveDatetime)
};

// The link of a user to an account of a messaging platform.
struct VyFans : OperationInfo
{
    Q_GADGET
    FIELD(QString, userCode)
    FIELD(QString, fansType)
    FIELD(QString, fansId)
    FIELD(QString, remark)
};

struct VyFansPolling : OperationInfo
{
    Q_GADGET
    FIELD(Num, sceneId)
    FIELD(Num, expireSeconds)
    FIELD(QDateTime, lastCheckTime)
    FIELD(QString, isDone)
    FIELD(QString, resultCode)
    FIELD(QString, resultMessage)
    FIELD(QString, imgUrl)
    FIELD(QString, remark)
};
