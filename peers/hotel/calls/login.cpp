#include "practice_hotel.h"

#include "base/text/locale_files.h"
#include "hotel/staff/login.h"

#include <QPasswordDigestor>
#include <QRandomGenerator>

namespace {

QByteArray hashPassword(const QString &password, const QByteArray &salt)
{
    constexpr int iterations = 10000, hashSize = 32;
    return QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha256, password.toUtf8(), salt, iterations,
                                              hashSize);
}

// Adds the workstation if its network address is new.
WorkStation registerWorkStation(HotelDatabase &database, const LoginAppDto &login)
{
    auto station = database.first<WorkStation>("mac = ?", {login.mac}).value_or(WorkStation());
    const auto computer = login.computerName.section(u'[', 0, 0); // an address may follow in brackets
    if (station.isNew()) {
        const int count = database.queryValue("select count(*) from work_station").toInt();
        station.code = QStringLiteral("FO%1").arg(count + 1, 2, 10, QLatin1Char('0'));
        station.descript = QStringLiteral("前台%1").arg(count + 1);
        station.descriptEn = QStringLiteral("Front Desk %1").arg(count + 1);
        station.hotelGroupId = groupId;
        station.hotelId = hotelId;
        station.mac = login.mac;
    }
    station.computerInfo = QStringLiteral("%1[%2]").arg(computer, login.ip);
    database.save(station);
    return station;
}

std::optional<UserDto> loginAppById(Call &call, const LoginAppDto &login, const QString &)
{
    const auto userCode = call.hotel.redeemLoginToken(login.token);
    auto user = call.database.first<User>("code = ?", {userCode});
    if (!user) // the token is wrong or was already used
        return {};
    user->loginDate = QDateTime::currentDateTime();
    call.database.save(*user);

    UserDto answer;
    answer.user = user;
    answer.hotel = call.database.first<Hotel>("id = ?", {hotelId});
    answer.hotelGroup = call.database.first<HotelGroup>("id = ?", {groupId});
    answer.app = call.database.first<App>("1"); // there is only one
    answer.workStation = registerWorkStation(call.database, login);
    answer.authCode = rightCodesOf(call.database, userCode);
    answer.loginType = login.loginType;
    answer.loginTimeClient = login.loginTimeClient;
    answer.loginTimeAppServer = answer.currentDate = user->loginDate;
    answer.bizDate = call.hotel.businessDate();
    answer.bizDateStr = answer.bizDate.toString("yyyy-MM-dd");
    answer.alert = missingReportsNotice(call);
    if (!answer.alert.isEmpty())
        answer.alertFlag = "1";
    call.hotel.sessions.insert(call.sessionId, {userCode, answer.workStation->code});
    return answer;
}

// Restores a lost session, which stays locked until the user types the password.
SessionDto resetSession(Call &call, SessionDto session)
{
    const auto user = call.database.first<User>("id = ? and is_halt = 'F'", {session.userId});
    if (!user)
        throw CallRejected{call.localized("用户不存在或已停用", "There is no such user, or it is inactive")};
    call.hotel.sessions.insert(
        call.sessionId,
        {.userCode = user->code,
         .workStation =
             call.database.queryValue("select code from work_station where id = ?", {session.workStationId}).toString(),
         .isPasswordRequired = true,
         .shift = std::max(1, session.cashier.toInt())}); // `cashier` is the number of the shift
    session.bizDate = call.hotel.businessDate();
    session.bizDateStr = session.bizDate.toString("yyyy-MM-dd");
    return session;
}

bool unlockAPP(Call &call, const QString &password)
{
    if (!call.session || !call.hotel.isCorrectPassword(call.session->userCode, password))
        return false;
    call.session->isPasswordRequired = false;
    return true;
}

// Opens a shift, whose number is in the field `cashier`. Returns the client's own text for "login_success", because the
// client recognizes success only by this text.
QString openAccount(Call &call, const QVariantMap &shift)
{
    constexpr int shiftCount = 4;
    const int number = shift["cashier"].toInt();
    if (number < 1 || number > shiftCount)
        return call.localized("没有这个班别", "There is no such shift");
    call.session->shift = number;
    call.database.run("update open_cashier set cashier = ? where user_code = ?",
                      {QString::number(number), call.session->userCode});
    for (const auto &text : LocaleFiles::texts(call.locale + "_local.xml"))
        if (text.key == "login_success")
            return text.text;
    return "Successful login";
}

void exitWorkStation(Call &call) { call.hotel.sessions.remove(call.sessionId); }

void updateUserPassword(Call &call, const QString &, const QString &oldPassword, const QString &newPassword)
{
    if (!call.hotel.isCorrectPassword(call.session->userCode, oldPassword))
        throw CallRejected{call.localized("原密码不正确", "The old password is wrong")};
    call.hotel.setPassword(call.session->userCode, newPassword);
}

} // namespace

CallHandlers loginCallHandlers()
{
    return {
        {"ssoAppFacadeService.loginAppById", loginAppById},
        {"ssoAppFacadeService.resetSession", resetSession},
        {"ssoAppFacadeService.destroySession", exitWorkStation},
        {"ssoAppFacadeService.checkAuditReport", missingReportsNotice},
        {"superSystemFacadeService.unlockAPP", unlockAPP},
        {"superUserAuthFacadeService.updateUserPassword", updateUserPassword},
        {"accountSubFacade.openAccount", openAccount},
        {"fAccountSubFacade.openAccountWithPwdMode", openAccount},
        {"hotelUrlFacadeService.getHotelUrlList",
         [](Call &call, const QString &hotelCode) {
             const QVariantMap line{{"url", call.hotel.address()}, {"urlName", "本机"}}; // "this machine"
             return hotelCode == "PRACTICE" ? QVariantList{line} : QVariantList();
         }},
        {"workStationStatusFacadeService.exitWorkStation", exitWorkStation},
    };
}

QByteArray PracticeHotel::createLoginToken(const QString &userCode, const QString &password, bool byPhone,
                                           const QString &hotelCode, const QString &locale)
{
    const Call call{*this, database, locale}; // translates the messages
    if (!database.first<Hotel>("code = ?", {hotelCode}))
        throw CallRejected{call.localized("没有这个酒店：", "There is no hotel ") + hotelCode};
    // After the phone has scanned the QR code, the scan replaces the password for one login. It can't be used any more
    // after the next login, even if the user has typed the password instead.
    const auto scanId = database.queryValue("select id from scan where status = 'success' and upper(user_code) = ?",
                                            {userCode.toUpper()});
    const bool hasScanned = !scanId.isNull();
    database.run("update scan set status = 'used' where id = ?", {scanId});
    const bool isAuthorized = byPhone ? hasScanned : isCorrectPassword(userCode, password);
    if (!isAuthorized)
        throw CallRejected{call.localized("用户名或密码不正确", "The user or the password is wrong")};
    if (database.first<User>("code = ? and is_halt = 'T'", {userCode}))
        throw CallRejected{call.localized("该用户已停用", "This user is inactive")};
    const auto token = randomToken();
    loginTokens.insert(token, userCode);
    return token;
}

bool PracticeHotel::isCorrectPassword(const QString &userCode, const QString &password)
{
    const auto rows = database.queryRows("select salt, hash from password where user_code = ?", {userCode});
    return !rows.isEmpty() && value(rows.first(), "hash").toByteArray() ==
                                  hashPassword(password, value(rows.first(), "salt").toByteArray());
}

QDateTime PracticeHotel::businessDate()
{
    return database.queryValue("select biz_date from business_day").toDateTime();
}

void PracticeHotel::setPassword(const QString &userCode, const QString &password)
{
    const auto salt = randomToken();
    database.run("insert or replace into password values (?, ?, ?)", {userCode, salt, hashPassword(password, salt)});
}

QString rightCodesOf(HotelDatabase &database, const QString &userCode)
{
    const auto userId = database.queryValue("select id from user where code = ?", {userCode});
    // Rights that were set for this user replace the rights from the user's roles.
    const auto ownRights =
        database.queryValue("select auth_cache_str from user_auth_cache_custom where user_id = ?", {userId});
    if (!ownRights.isNull())
        return ownRights.toString();
    return database
        .queryValue("select group_concat(code) from user_auth "
                    "where exists (select 1 from user_role_link "
                    "              join user_role on user_role.id = user_role_link.role_id "
                    "              join role_right on role_right.role = user_role.code "
                    "              where user_role_link.user_id = ? and user_auth.code glob role_right.pattern)",
                    {userId})
        .toString();
}

QByteArray randomToken()
{
    QList<quint32> numbers(6);
    QRandomGenerator::system()->fillRange(numbers.data(), numbers.size());
    const auto byteCount = numbers.size() * qsizetype(sizeof(quint32));
    return QByteArray(reinterpret_cast<const char *>(numbers.constData()), byteCount).toHex();
}
