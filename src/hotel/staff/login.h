#pragma once

#include "hotel/staff/user.h"
#include "hotel/system/hotel.h"
#include "local/codes/fields.h"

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
    FIELDS(QDateTime, , loginTimeClient, loginTimeAppServer)
    FIELDS(QString, , idle, version)
    FIELD(QDateTime, bizDate)
    FIELDS(QString, , bizDateStr, alert, alertFlag, buildingStr, cashier)

    // Who is working where, as every call to the server says it: no rights, no passwords.
    UserDto simpleUserDto() const;
};

struct LoginAppDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , token, mac)
    FIELD(QString, computerName, QStringLiteral(""))
    FIELDS(QString, , ip, appType, loginType, loginTypeCode)
    FIELDS(QDateTime, , loginTimeClient, runTimeClient)
    FIELD(QString, clientType)
};

// Asks the server to take up a lost session again.
struct SessionDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, workStationId)
    FIELDS(Num, , hotelGroupId, hotelId)
    FIELDS(QString, , userId, loginType)
    FIELDS(QDateTime, , loginTimeClient, loginTimeAppserver)
    FIELD(QString, appId)
    FIELD(QDateTime, bizDate)
    FIELDS(QString, , bizDateStr, cashier)
};

struct QRCodeRSDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(int, resultCode)
    FIELD(QString, resultMessage)
    FIELDS(int, , expireSeconds, sceneId)
    FIELD(QString, url)
    FIELD(QByteArray, qrCodeByte)
    FIELDS(QString, , token, openId, userCode, qrcodeId, message)
    FIELD(QVariant, req)
    FIELDS(QString, , status, code, selectCashier, hotelGroupCode, hotelCode, hotelGroupId, hotelId, type, title,
           promptMsg)
    FIELD(QDateTime, createDatetime) // when the code arrived, by the server's clock
};

// A text on screen that the hotel changed.
struct PropertiesLanDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , key, descript, descriptEn)
    FIELD(bool, visable)
};
