#pragma once

#include "hotel/staff/login.h"

namespace LoginConstant {
inline constexpr QLatin1String VYADMIN{"VYADMIN"};                   // user code; not used by this program
inline constexpr QLatin1String ADMIN{"ADMIN"};                       // user code of the hotel's administrator
inline constexpr QLatin1String LOGIN_TYPE_HOTEL{"LOGIN_TYPE_HOTEL"}; // to a single hotel
inline constexpr QLatin1String LOGIN_TYPE_GROUP{"LOGIN_TYPE_GROUP"}; // to a hotel group as a whole
inline constexpr QLatin1String CLIENT_TYPE_MIVO{"MIVO"};             // stands for this program
inline constexpr QLatin1String SESSION_INVALID{"SESSION_INVALID"};   // fault detail: the server has lost the session
inline constexpr QLatin1String CLIENT_ERROR_MESSAGESEND{"Client.Error.MessageSend"}; // fault code: sending has failed
} // namespace LoginConstant

// The current login. Before the user has logged in, the functions return default values: the ids of the hotel and of
// its group are 1, and the user code, the token and the rights are empty.
namespace UserManager {

// These functions are called during a login, in this order. setToken() stores the token that the server returns after
// it has checked the password. setLoginReply() stores the reply to the login; from then on, requests can be sent to the
// server. setCashier() stores the shift that the user has selected.
void setToken(const QString &token);
void setLoginReply(const UserDto &answer);
void setCashier(int shift);
// Logs the user out. Deletes the object from sessionContext(), which stops everything that uses it.
void clearUserManager();
// Whether the user has to enter the password again, because the server has lost the session.
bool isSessionLocked();

// Sets the business date. It is also part of the data that is sent with every request. `text` is the same date as text.
void setBizDate(const QDateTime &date, const QString &text);
// The next two functions aren't called by this program. The first one gives the user further rights, separated by ",".
void appendAuthCodeString(const QString &keys);
void setLoginType(const QString &type);

// Returns an object that exists until the logout. Use it as the context of callbacks, timers and connections that must
// not outlive the login.
QObject *sessionContext();

// Checks whether the user has the rights in `keys`, which are separated by commas. Returns a string with a "1" for each
// right that the user has, and a "0" for each missing one. With `all`, returns only one character: "1" if the user has
// all of these rights.
QString checkAuth(const QString &keys, bool all = false);

// Returns the reply to the login, or an empty record before a login.
const UserDto &instance();
// Returns the reply to the login, or a record with default values before a login.
const UserDto &loginReplyOrDefaults();

template <class Record, class Field, class Owner>
Field fieldOrDefault(const std::optional<Record> &record, Field Owner::*field)
{
    return record ? (*record).*field : Field{};
}
template <class Record>
Num recordIdOrZero(const std::optional<Record> &record)
{
    return record ? record->id.orZero() : 0;
}

QString getToken();
inline Num getAppId() { return recordIdOrZero(loginReplyOrDefaults().app); }
inline QString getAppCode() { return fieldOrDefault(loginReplyOrDefaults().app, &App::code); }
inline QString getAppDescript() { return fieldOrDefault(loginReplyOrDefaults().app, &App::descript); }
inline std::optional<WorkStation> getWorkStation() { return instance().workStation; }
inline Num getWorkStationId() { return recordIdOrZero(loginReplyOrDefaults().workStation); }
inline QString getWorkStationCode() { return fieldOrDefault(loginReplyOrDefaults().workStation, &WorkStation::code); }
inline QString getWorkStationDescript()
{
    return fieldOrDefault(loginReplyOrDefaults().workStation, &WorkStation::descript);
}
inline QString getWorkStationDescriptEn()
{
    return fieldOrDefault(loginReplyOrDefaults().workStation, &WorkStation::descriptEn);
}
inline QString getWorkStationMac() { return fieldOrDefault(loginReplyOrDefaults().workStation, &WorkStation::mac); }
inline QString getWorkStationComputerInfo()
{
    return fieldOrDefault(loginReplyOrDefaults().workStation, &WorkStation::computerInfo);
}
QString getWorkStationIp();
inline QString getAuthCodeString() { return loginReplyOrDefaults().authCode; }
inline QStringList getAuthCodeArray() { return getAuthCodeString().split(u',', Qt::SkipEmptyParts); }
inline std::optional<User> getUser() { return instance().user; }
inline Num getUserId() { return recordIdOrZero(loginReplyOrDefaults().user); }
inline QString getUserCode() { return fieldOrDefault(loginReplyOrDefaults().user, &User::code); }
// Whether `userCode` is the code of another user. Returns false for an empty one: the server doesn't always record the
// user who has changed a record.
bool isColleague(const QString &userCode);
inline QString getUserName() { return fieldOrDefault(loginReplyOrDefaults().user, &User::name); }
inline QString getUserNameEn() { return fieldOrDefault(loginReplyOrDefaults().user, &User::nameEn); }
// The number of the user's shift.
inline int getCashier() { return fieldOrDefault(loginReplyOrDefaults().user, &User::cashier); }
inline Num getHotelGroupId() { return recordIdOrZero(loginReplyOrDefaults().hotelGroup); }
inline QString getHotelGroupCode() { return fieldOrDefault(loginReplyOrDefaults().hotelGroup, &HotelGroup::code); }
inline QString getHotelGroupDescript()
{
    return fieldOrDefault(loginReplyOrDefaults().hotelGroup, &HotelGroup::descript);
}
inline QString getHotelGroupDescriptEn()
{
    return fieldOrDefault(loginReplyOrDefaults().hotelGroup, &HotelGroup::descriptEn);
}
inline QString getHotelGroupDescriptShort()
{
    return fieldOrDefault(loginReplyOrDefaults().hotelGroup, &HotelGroup::descriptShort);
}
inline QByteArray getHotelGroupLogo() { return fieldOrDefault(loginReplyOrDefaults().hotelGroup, &HotelGroup::logo); }
inline QString getHotelGroupIsSingle()
{
    return fieldOrDefault(loginReplyOrDefaults().hotelGroup, &HotelGroup::isSingle);
}
inline std::optional<Hotel> getHotel() { return instance().hotel; }
inline Num getHotelId() { return recordIdOrZero(loginReplyOrDefaults().hotel); }
inline QString getHotelCode() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::code); }
inline QString getHotelDescript() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::descript); }
inline QString getHotelDescriptEn() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::descriptEn); }
inline QString getHotelDescriptShort() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::descriptShort); }
inline QByteArray getHotelLogo() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::logo); }
inline QString getHotelBrandCode() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::brandCode); }
inline QString getHotelDistrictCode() { return fieldOrDefault(loginReplyOrDefaults().hotel, &Hotel::districtCode); }
inline QString getLoginType() { return loginReplyOrDefaults().loginType; }
QDateTime getLoginTimeClient();
QDateTime getLoginTimeAppServer();

} // namespace UserManager

// Creates a record that belongs to the hotel where the user is logged in.
template <class T>
T createRecordWithHotelIds()
{
    T record;
    record.hotelGroupId = UserManager::getHotelGroupId();
    record.hotelId = UserManager::getHotelId();
    return record;
}
