#pragma once

#include "hotel/staff/login.h"

namespace LoginConstant {
inline constexpr QLatin1String VYADMIN{"VYADMIN"};
inline constexpr QLatin1String ADMIN{"ADMIN"};
inline constexpr QLatin1String LOGIN_TYPE_HOTEL{"LOGIN_TYPE_HOTEL"};
inline constexpr QLatin1String LOGIN_TYPE_GROUP{"LOGIN_TYPE_GROUP"};
inline constexpr QLatin1String CLIENT_TYPE_MIVO{"MIVO"};
inline constexpr QLatin1String SESSION_INVALID{"SESSION_INVALID"};
inline constexpr QLatin1String CLIENT_ERROR_MESSAGESEND{"Client.Error.MessageSend"};
} // namespace LoginConstant

// Who is logged in, where, and with which rights. Before a login the functions answer for hotel 1 of group 1, without
// user code, token or rights.
namespace UserManager {

// A login in its order: the token of the login centre, the answer of the application login, the cashier shift. Calls to
// the server go out from the second step on.
void setToken(const QString &token);
void logIn(const UserDto &answer);
void setCashier(int shift);
// Ends the login and what belongs to it.
void clearUserManager();
// The server has forgotten the user, who has to give the password again.
bool isLocked();

// The business date, here and in what every call tells the server.
void setBizDate(const QDateTime &date, const QString &text);
void appendAuthCodeString(const QString &keys);
void setLoginType(const QString &type);

// Owns what shall end with the login: ticks, handlers, answers that are still out.
QObject *sessionContext();

// One character a key of a comma-separated list, "1" where the user holds it; with `all` one for the whole list.
QString checkAuth(const QString &keys, bool all = false);

// What the login answered; empty before it.
const UserDto &instance();
// The same, or what stands in before a login.
const UserDto &session();

template <class Record, class Field, class Owner>
Field fieldOrDefault(const std::optional<Record> &record, Field Owner::*field)
{
    return record ? (*record).*field : Field{};
}
template <class Record>
Num idOf(const std::optional<Record> &record)
{
    return record ? record->id.orZero() : 0;
}

QString getToken();
inline Num getAppId() { return idOf(session().app); }
inline QString getAppCode() { return fieldOrDefault(session().app, &App::code); }
inline QString getAppDescript() { return fieldOrDefault(session().app, &App::descript); }
inline std::optional<WorkStation> getWorkStation() { return instance().workStation; }
inline Num getWorkStationId() { return idOf(session().workStation); }
inline QString getWorkStationCode() { return fieldOrDefault(session().workStation, &WorkStation::code); }
inline QString getWorkStationDescript() { return fieldOrDefault(session().workStation, &WorkStation::descript); }
inline QString getWorkStationDescriptEn() { return fieldOrDefault(session().workStation, &WorkStation::descriptEn); }
inline QString getWorkStationMac() { return fieldOrDefault(session().workStation, &WorkStation::mac); }
inline QString getWorkStationComputerInfo()
{
    return fieldOrDefault(session().workStation, &WorkStation::computerInfo);
}
QString getWorkStationIp();
inline QString getAuthCodeString() { return session().authCode; }
inline QStringList getAuthCodeArray() { return getAuthCodeString().split(u',', Qt::SkipEmptyParts); }
inline std::optional<User> getUser() { return instance().user; }
inline Num getUserId() { return idOf(session().user); }
inline QString getUserCode() { return fieldOrDefault(session().user, &User::code); }
inline QString getUserName() { return fieldOrDefault(session().user, &User::name); }
inline QString getUserNameEn() { return fieldOrDefault(session().user, &User::nameEn); }
inline int getCashier() { return fieldOrDefault(session().user, &User::cashier); }
inline Num getHotelGroupId() { return idOf(session().hotelGroup); }
inline QString getHotelGroupCode() { return fieldOrDefault(session().hotelGroup, &HotelGroup::code); }
inline QString getHotelGroupDescript() { return fieldOrDefault(session().hotelGroup, &HotelGroup::descript); }
inline QString getHotelGroupDescriptEn() { return fieldOrDefault(session().hotelGroup, &HotelGroup::descriptEn); }
inline QString getHotelGroupDescriptShort() { return fieldOrDefault(session().hotelGroup, &HotelGroup::descriptShort); }
inline QByteArray getHotelGroupLogo() { return fieldOrDefault(session().hotelGroup, &HotelGroup::logo); }
inline QString getHotelGroupIsSingle() { return fieldOrDefault(session().hotelGroup, &HotelGroup::isSingle); }
inline std::optional<Hotel> getHotel() { return instance().hotel; }
inline Num getHotelId() { return idOf(session().hotel); }
inline QString getHotelCode() { return fieldOrDefault(session().hotel, &Hotel::code); }
inline QString getHotelDescript() { return fieldOrDefault(session().hotel, &Hotel::descript); }
inline QString getHotelDescriptEn() { return fieldOrDefault(session().hotel, &Hotel::descriptEn); }
inline QString getHotelDescriptShort() { return fieldOrDefault(session().hotel, &Hotel::descriptShort); }
inline QByteArray getHotelLogo() { return fieldOrDefault(session().hotel, &Hotel::logo); }
inline QString getHotelBrandCode() { return fieldOrDefault(session().hotel, &Hotel::brandCode); }
inline QString getHotelDistrictCode() { return fieldOrDefault(session().hotel, &Hotel::districtCode); }
inline QString getLoginType() { return session().loginType; }
QDateTime getLoginTimeClient();
QDateTime getLoginTimeAppServer();

} // namespace UserManager

// A new record of the hotel where the user is logged in.
template <class T>
T newHotelRecord()
{
    T record;
    record.hotelGroupId = UserManager::getHotelGroupId();
    record.hotelId = UserManager::getHotelId();
    return record;
}
