#pragma once

#include "base/record.h"
#include "hotel/staff/user.h"
#include "hotel/system/hotel.h"

// The reply to a login: the user, the hotel, the workstation and the user's rights.
struct UserDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(User, user)
    PART(WorkStation, workStation)
    PART(Hotel, hotel)
    PART(HotelGroup, hotelGroup)
    PART(App, app)
    FIELD(QString, authCode) // the user's rights, separated by ","
    FIELD(QDateTime, currentDate)
    FIELD(QString, loginType) // LoginConstant::LOGIN_TYPE_HOTEL or LOGIN_TYPE_GROUP
    FIELDS(QDateTime, loginTimeClient, loginTimeAppServer)
    FIELDS(QString, idle, version) // not used by this program
    FIELD(QDateTime, bizDate)
    FIELD(QString, bizDateStr)
    FIELD(QString, alert)       // a message for the user, which is shown after the login
    FIELD(QString, alertFlag)   // "1" if the message says that reports have to be computed again
    FIELD(QString, buildingStr) // not used by this program
    FIELD(QString, cashier)     // the number of the user's shift

    // Returns the part that has to be sent with every request. It contains no rights and no passwords.
    UserDto simpleUserDto() const;
};

// The request that starts a session after the password was checked.
struct LoginAppDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, token, mac)
    FIELD(QString, computerName, QStringLiteral(""))
    FIELDS(QString, ip, appType, loginType)
    FIELD(QString, loginTypeCode) // code of the hotel
    FIELDS(QDateTime, loginTimeClient, runTimeClient)
    FIELD(QString, clientType)
};

// A request to renew a session that the server has lost.
struct SessionDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, workStationId)
    FIELDS(Num, hotelGroupId, hotelId)
    FIELDS(QString, userId, loginType)
    FIELDS(QDateTime, loginTimeClient, loginTimeAppserver)
    FIELD(QString, appId)
    FIELD(QDateTime, bizDate)
    FIELDS(QString, bizDateStr, cashier)
};

// A QR code that the user scans with a phone, for example to log in. The server also returns this record when the
// program asks whether the code was scanned: see `status`.
struct QRCodeRSDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(int, resultCode)
    FIELD(QString, resultMessage)
    FIELD(int, expireSeconds)
    FIELD(int, sceneId) // id of a code that links the user's account of a messaging app
    FIELD(QString, url)
    FIELD(QByteArray, qrCodeByte)
    FIELDS(QString, token, openId) // not used by this program
    FIELD(QString, userCode)       // the user who has scanned the code
    FIELD(QString, qrcodeId)       // id of the code, for getLoginStatus()
    FIELD(QString, message)        // text for the user, if the status is "error"
    FIELD(QVariant, req)
    FIELD(QString, status) // "new", "scan", "error", "authFailed" or "success"
    FIELD(QString, code)
    FIELD(QString, selectCashier) // the shift that the user has selected on the phone
    FIELDS(QString, hotelGroupCode, hotelCode, hotelGroupId, hotelId, type, title, promptMsg)
    FIELD(QDateTime, createDatetime) // server's time at which the code was received
};

// A text of the user interface that the hotel has replaced by its own.
struct PropertiesLanDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, key, descript, descriptEn)
    FIELD(bool, visable)
};
