#include "hotel/staff/session.h"

#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "local/codes/code_table_cache.h"
#include "remote/service.h"

#include <QSet>

namespace {

QString token; // null before a login
UserDto sessionData;
std::unique_ptr<QObject> sessionContextObject;

// Gives the layers below access to the session, before main() starts.
const bool sessionProvidersInstalled = [] {
    Service::hotelIdsProvider = [] { return HotelIds(UserManager::getHotelGroupId(), UserManager::getHotelId()); };
    getLoggedInUser = [] {
        return LoggedInUser{UserManager::getUserCode(), UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_GROUP};
    };
    Service::userHeaderValueProvider = [] {
        return sessionData.user ? toJson(sessionData.simpleUserDto()) : QString();
    };
    return true;
}();

// Returns the data that is used before a login. The login form needs it, because every request contains the ids of a
// hotel.
UserDto makeDefaultSession(QLatin1String loginType)
{
    constexpr int administratorId = 651, groupAdministratorId = 653;
    const bool isGroup = loginType == LoginConstant::LOGIN_TYPE_GROUP;
    UserDto dto;
    dto.loginType = loginType;
    auto &user = dto.user.emplace();
    user.id = isGroup ? groupAdministratorId : administratorId;
    user.name = user.nameEn = isGroup ? QStringLiteral("GroupAdministrator") : QStringLiteral("Administrator");
    user.cashier = 1;
    auto &hotel = dto.hotel.emplace();
    hotel.id = isGroup ? 0 : 1;
    hotel.code = isGroup ? QStringLiteral("TESTG") : QStringLiteral("TEST");
    hotel.districtCode = QStringLiteral("310000"); // Shanghai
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

// Returns the user's rights in lower case. Only parses them again if they have changed.
const QSet<QString> &sessionRights()
{
    static QString parsedText;
    static QSet<QString> rights;
    if (parsedText != UserManager::getAuthCodeString()) {
        parsedText = UserManager::getAuthCodeString();
        const auto rightKeys = parsedText.toLower().split(u',', Qt::SkipEmptyParts);
        rights = {rightKeys.begin(), rightKeys.end()};
    }
    return rights;
}

} // namespace

namespace UserManager {

void setToken(const QString &text) { token = text; }

void setLoginReply(const UserDto &answer)
{
    sessionData = answer;
    setBizDate(answer.bizDate, answer.bizDateStr);
    Service::session_invalid = false;
}

// The server calls the number of the shift `cashier`.
void setCashier(int shift)
{
    if (!sessionData.user)
        return;
    sessionData.user->cashier = shift;
    sessionData.cashier = QString::number(shift);
}

void clearUserManager()
{
    sessionContextObject.reset();
    token = QString();
    sessionData = {};
    Service::handleLogout();
}

bool isSessionLocked() { return sessionData.user && Service::session_invalid; }

void setBizDate(const QDateTime &date, const QString &text)
{
    DateUtils::bizDate = sessionData.bizDate = date;
    DateUtils::bizDateStr = sessionData.bizDateStr = text;
}

void appendAuthCodeString(const QString &keys)
{
    sessionData.authCode = sessionData.authCode.isEmpty() ? keys : sessionData.authCode + u',' + keys;
}

void setLoginType(const QString &type) { sessionData.loginType = type; }

QObject *sessionContext()
{
    if (!sessionContextObject)
        sessionContextObject = std::make_unique<QObject>();
    return sessionContextObject.get();
}

// Returns "1" or "0" for each key, such as "0110". If `all` is true, returns only "1" or "0" for all of them together.
QString checkAuth(const QString &keys, bool all)
{
    QString results;
    for (const auto &key : keys.split(u','))
        results += sessionRights().contains(key.trimmed().toLower()) ? u'1' : u'0';
    if (!all)
        return results;
    const bool hasAllRights = !results.contains(u'0');
    return hasAllRights ? QStringLiteral("1") : QStringLiteral("0");
}

const UserDto &instance() { return sessionData; }

const UserDto &loginReplyOrDefaults()
{
    static const UserDto hotelDefaults = makeDefaultSession(LoginConstant::LOGIN_TYPE_HOTEL),
                         groupDefaults = makeDefaultSession(LoginConstant::LOGIN_TYPE_GROUP);
    if (!token.isNull())
        return sessionData;
    return sessionData.loginType == LoginConstant::LOGIN_TYPE_GROUP ? groupDefaults : hotelDefaults;
}

QString getToken() { return token; }

bool isColleague(const QString &userCode)
{
    return !userCode.isEmpty() && userCode.compare(getUserCode(), Qt::CaseInsensitive) != 0;
}

QString getWorkStationIp()
{
    // The text consists of the computer's name and its addresses: "desk1[10.0.0.5]".
    return StringUtils::between(getWorkStationComputerInfo(), QStringLiteral("["), QStringLiteral("]"));
}

// Before a login, the current time counts as its time.
QDateTime getLoginTimeClient() { return token.isNull() ? DateUtils::localTime() : sessionData.loginTimeClient; }
QDateTime getLoginTimeAppServer() { return token.isNull() ? DateUtils::localTime() : sessionData.loginTimeAppServer; }

} // namespace UserManager
