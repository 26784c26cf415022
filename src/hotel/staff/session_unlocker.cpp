#include "hotel/staff/session_unlocker.h"

#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/system_service.h"
#include "hotel/workstation/workstation_service.h"

static SessionDto createSessionRenewalRequest()
{
    const auto &loginReply = UserManager::instance();
    auto session = createRecordWithHotelIds<SessionDto>();
    session.loginTimeAppserver = UserManager::getLoginTimeAppServer();
    session.loginTimeClient = UserManager::getLoginTimeClient();
    session.loginType = UserManager::getLoginType();
    session.userId = UserManager::getUserId().toString();
    session.workStationId = UserManager::getWorkStationId().toString();
    session.appId = UserManager::getAppId().toString();
    session.bizDate = loginReply.bizDate;
    session.cashier = QString::number(UserManager::getCashier());
    return session;
}

void SessionUnlocker::unlock(const QString &password, Callback<Result> done)
{
    if (std::exchange(isUnlocking, true))
        return;
    const auto reportResult = [this, done](Result result) {
        isUnlocking = false;
        done(result);
    };
    const auto handlePasswordCheck = [this, reportResult](bool isCorrect) {
        if (isCorrect) {
            Service::handleSessionRestored();
        } else {
            ++failedTries;
            if (triesLeft() == 0)
                WorkStationStatusFacadeService::exitWorkStation();
        }
        reportResult(isCorrect ? Unlocked : WrongPassword);
    };
    Service::lockTime = {};
    LoginFacadeService::resetSession(
        createSessionRenewalRequest(),
        {this,
         [=, this](const SessionDto &renewed) {
             UserManager::setBizDate(renewed.bizDate, renewed.bizDateStr);
             SystemFacadeService::unlockAPP(password, {this, handlePasswordCheck},
                                            {this, [reportResult](const Fault &) { reportResult(ServerUnreachable); }});
         }},
        {this, [reportResult](const Fault &) { reportResult(FailedBeforePasswordCheck); }});
}
