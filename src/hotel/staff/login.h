#pragma once

#include "hotel/staff/user.h"
#include "hotel/system/hotel.h"

// The answer to a login.
struct UserDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(User, user)
    PART(WorkStation, workStation)
    PART(Hotel, hotel)
    PART(HotelGroup, hotelGroup)
    PART(App, app)
    FIELD(QString, authCode)
    FIELD(QDateTime, currentDate)
    FIELD(QString, loginType)
    FIELD(QDateTime, loginTimeClient)
    FIELD(QDateTime, loginTimeAppServer)
    FIELD(QString, idle)
    FIELD(QString, version)
    FIELD(QDateTime, bizDate)
    FIELD(QString, bizDateStr)
    FIELD(QString, alert)
    FIELD(QString, alertFlag)
    FIELD(QString, buildingStr)
    FIELD(QString, cashier)

    // Who is working where, as every call to the server says it: no rights, no passwords.
    UserDto simpleUserDto() const;
};

struct LoginAppDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, token)
    FIELD(QString, mac)
    FIELD(QString, computerName, QStringLiteral(""))
    FIELD(QString, ip)
    FIELD(QString, appType)
    FIELD(QString, loginType)
    FIELD(QString, loginTypeCode)
    FIELD(QDateTime, loginTimeClient)
    FIELD(QDateTime, runTimeClient)
    FIELD(QString, clientType)
};

// Asks the server to take up a lost session again.
struct SessionDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, workStationId)
    FIELD(Num, hotelGroupId)
    FIELD(Num, hotelId)
    FIELD(QString, userId)
    FIELD(QString, loginType)
    FIELD(QDateTime, loginTimeClient)
    FIELD(QDateTime, loginTimeAppserver)
    FIELD(QString, appId)
    FIELD(QDateTime, bizDate)
    FIELD(QString, bizDateStr)
    FIELD(QString, cashier)
};

struct QRCodeRSDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(int, resultCode)
    FIELD(QString, resultMessage)
    FIELD(int, expireSeconds)
    FIELD(int, sceneId)
    FIELD(QString, url)
    FIELD(QByteArray, qrCodeByte)
    FIELD(QString, token)
    FIELD(QString, openId)
    FIELD(QString, userCode)
    FIELD(QString, qrcodeId)
    FIELD(QString, message)
    FIELD(QVariant, req)
    FIELD(QString, status)
    FIELD(QString, code)
    FIELD(QString, selectCashier)
    FIELD(QString, hotelGroupCode)
    FIELD(QString, hotelCode)
    FIELD(QString, hotelGroupId)
    FIELD(QString, hotelId)
    FIELD(QString, type)
    FIELD(QString, title)
    FIELD(QString, promptMsg)
    FIELD(QDateTime, createDatetime) // when the code arrived, by the server's clock
};

// A text on screen that the hotel changed.
struct PropertiesLanDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, key)
    FIELD(QString, descript)
    FIELD(QString, descriptEn)
    FIELD(bool, visable)
};
