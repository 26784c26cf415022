#include "hotel/staff/session_lock.h"

#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/system_service.h"
#include "hotel/workstation/workstation_service.h"

static SessionDto heldSession()
{
    const auto &held = UserManager::instance();
    auto session = ofThisHotel<SessionDto>();
    session.loginTimeAppserver = UserManager::getLoginTimeAppServer();
    session.loginTimeClient = UserManager::getLoginTimeClient();
    session.loginType = UserManager::getLoginType();
    session.userId = UserManager::getUserId().toString();
    session.workStationId = UserManager::getWorkStationId().toString();
    session.appId = UserManager::getAppId().toString();
    session.bizDate = held.bizDate;
    session.cashier = QString::number(UserManager::getCashier());
    return session;
}

void SessionLock::unlock(const QString &password, Reply<Result> done)
{
    if (std::exchange(waiting, true))
        return;
    const auto finish = [this, done](Result result) {
        waiting = false;
        done(result);
    };
    const auto answered = [this, finish](bool right) {
        if (right) {
            Service::takeUpSession();
        } else if (++refused == tries) {
            WorkStationStatusFacadeService::exitWorkStation();
        }
        finish(right ? Unlocked : WrongPassword);
    };
    Service::lockTime = {};
    LoginFacadeService::resetSession(heldSession(),
                                     {this,
                                      [=, this](const SessionDto &renewed) {
                                          UserManager::setBizDate(renewed.bizDate, renewed.bizDateStr);
                                          SystemFacadeService::unlockAPP(
                                              password, {this, answered},
                                              {this, [finish](const Fault &) { finish(NotReached); }});
                                      }},
                                     {this, [finish](const Fault &) { finish(NotRenewed); }});
}
