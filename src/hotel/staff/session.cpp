#include "hotel/staff/session.h"

#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "local/codes/code_rows.h"
#include "remote/service.h"

#include <QSet>

namespace {

QString token; // missing before a login
UserDto held;
std::unique_ptr<QObject> period;

const bool toldToTheServer = [] {
    Service::hotelIds = [] { return HotelIds(UserManager::getHotelGroupId(), UserManager::getHotelId()); };
    localUser = [] {
        return LocalUser{UserManager::getUserCode(), UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP};
    };
    Service::userText = [] { return held.user ? toJson(held.simpleUserDto()) : QString(); };
    return true;
}();

// Stands in before a login, so that the login form has a hotel to ask for.
UserDto nobody(bool group)
{
    UserDto dto;
    dto.loginType = group ? LoginConstant::LOGIN_TYPE_GROUP : LoginConstant::LOGIN_TYPE_HOTEL;
    auto &user = dto.user.emplace();
    user.id = group ? 653 : 651;
    user.name = user.nameEn = group ? QStringLiteral("GroupAdministrator") : QStringLiteral("Administrator");
    user.cashier = 1;
    auto &hotel = dto.hotel.emplace();
    hotel.id = group ? 0 : 1;
    hotel.code = group ? QStringLiteral("TESTG") : QStringLiteral("TEST");
    hotel.districtCode = QStringLiteral("310000");
    auto &hotelGroup = dto.hotelGroup.emplace();
    hotelGroup.id = 1;
    hotelGroup.code = QStringLiteral("VY");
    auto &app = dto.app.emplace();
    app.id = 1;
    app.code = app.descript = QStringLiteral("1");
    auto &workStation = dto.workStation.emplace();
    workStation.id = 1;
    workStation.code = QStringLiteral("workstation code");
    return dto;
}

const QSet<QString> &rights()
{
    static QString keys;
    static QSet<QString> cut;
    if (keys != UserManager::getAuthCodeString()) {
        keys = UserManager::getAuthCodeString();
        const auto list = keys.toLower().split(u',', Qt::SkipEmptyParts);
        cut = {list.begin(), list.end()};
    }
    return cut;
}

} // namespace

namespace UserManager {

void setToken(const QString &text) { token = text; }

void logIn(const UserDto &answer)
{
    held = answer;
    setBizDate(answer.bizDate, answer.bizDateStr);
    Service::session_invalid = false;
}

void setCashier(int shift)
{
    if (!held.user)
        return;
    held.user->cashier = shift;
    held.cashier = QString::number(shift);
}

void clearUserManager()
{
    period.reset();
    token = QString();
    held = {};
    Service::endSession();
}

bool isLocked() { return held.user && Service::session_invalid; }

void setBizDate(const QDateTime &date, const QString &text)
{
    DateUtils::bizDate = held.bizDate = date;
    DateUtils::bizDateStr = held.bizDateStr = text;
}

void appendAuthCodeString(const QString &keys)
{
    held.authCode = held.authCode.isEmpty() ? keys : held.authCode + u',' + keys;
}

void setLoginType(const QString &type) { held.loginType = type; }

QObject *whileLoggedIn()
{
    if (!period)
        period = std::make_unique<QObject>();
    return period.get();
}

QString checkAuth(const QString &keys, bool all)
{
    QString answer;
    for (const auto &key : keys.split(u','))
        answer += rights().contains(key.trimmed().toLower()) ? u'1' : u'0';
    return all ? QString(answer.contains(u'0') ? u'0' : u'1') : answer;
}

const UserDto &instance() { return held; }

const UserDto &session()
{
    static const UserDto hotel = nobody(false), group = nobody(true);
    if (!token.isNull())
        return held;
    return held.loginType == LoginConstant::LOGIN_TYPE_GROUP ? group : hotel;
}

QString getToken() { return token; }

QString getWorkStationIp()
{
    return StringUtils::between(getWorkStationComputerInfo(), QStringLiteral("["), QStringLiteral("]"));
}

QDateTime getLoginTimeClient() { return token.isNull() ? DateUtils::localTime() : held.loginTimeClient; }
QDateTime getLoginTimeAppServer() { return token.isNull() ? DateUtils::localTime() : held.loginTimeAppServer; }

} // namespace UserManager
