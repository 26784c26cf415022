#include "hotel/staff/session_unlocker.h"

#include "hotel/audit/business_day.h"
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
    if (isUnlocking)
        return;
    isUnlocking = true;
    const Callback<Result> reportResult{this, [this, done](Result result) {
                                            isUnlocking = false;
                                            done(result);
                                        }};
    Service::lockTime = {}; // otherwise, the following requests would fail half an hour after the lock
    const auto continueWithPassword = [=, this](const SessionDto &renewed) {
        BusinessDay::setBusinessDate(renewed.bizDate);
        checkPassword(password, reportResult);
    };
    LoginFacadeService::resetSession(
        createSessionRenewalRequest(), {this, continueWithPassword},
        {this, [reportResult](const Fault &) { reportResult(FailedBeforePasswordCheck); }});
}

void SessionUnlocker::checkPassword(const QString &password, const Callback<Result> &done)
{
    const auto handleResult = [this, done](bool isCorrect) {
        if (isCorrect) {
            Service::handleSessionRestored();
        } else {
            ++failedTries;
            if (triesLeft() == 0) // the user can now only exit the program
                WorkStationStatusFacadeService::exitWorkStation();
        }
        done(isCorrect ? Unlocked : WrongPassword);
    };
    SystemFacadeService::unlockAPP(password, {this, handleResult},
                                   {this, [done](const Fault &) { done(ServerUnreachable); }});
}
