#include "hotel/staff/login_util.h"

#include "base/text/language.h"
#include "hotel/staff/login_service.h"
#include "hotel/staff/session.h"
#include "local/login_manager.h"
#include "local/store/key_value_store.h"

#include <QHostInfo>
#include <QNetworkInterface>

namespace {

// Returns the active network interfaces. VPN tunnels are ignored, because they have no hardware address.
QList<QNetworkInterface> activeNetworkInterfaces()
{
    QList<QNetworkInterface> result;
    for (const auto &network : QNetworkInterface::allInterfaces()) {
        const auto flags = network.flags();
        const bool isActive = flags.testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning);
        const bool isLoopback = flags.testFlag(QNetworkInterface::IsLoopBack);
        const bool hasHardwareAddress = !network.hardwareAddress().isEmpty();
        if (isActive && !isLoopback && hasHardwareAddress)
            result << network;
    }
    return result;
}

MachineManager::MachineInfo readMachineInfo()
{
    const auto interfaces = activeNetworkInterfaces();
    QStringList addresses;
    for (const auto &network : interfaces)
        for (const auto &entry : network.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol)
                addresses << entry.ip().toString();
    return {interfaces.isEmpty() ? QStringLiteral("000000000000")
                                 : interfaces.first().hardwareAddress().remove(u':').toUpper(),
            addresses.join(u';'), QHostInfo::localHostName()};
}

std::function<MachineManager::MachineInfo()> machineInfoReader = readMachineInfo;

} // namespace

QString MachineManager::getMac() { return machineInfoReader().mac; }

QString MachineManager::getIp() { return machineInfoReader().ip; }

QString MachineManager::getComputerInfo() { return machineInfoReader().computerInfo; }

void MachineManager::setMachineManager(std::function<MachineInfo()> source)
{
    machineInfoReader = source ? std::move(source) : readMachineInfo;
}

LoginUtil::Failure LoginUtil::toLoginFailure(const Fault &fault)
{
    const bool isRefused = fault.kind == Fault::Business;
    // The server sends the reason as the detail of a fault with the code "1".
    const bool isTextInDetail = isRefused && fault.faultCode == "1" && !fault.faultDetail.isEmpty();
    auto text = fault.faultString;
    if (isTextInDetail)
        text = fault.faultDetail;
    // For other requests, the message says that the request may have been processed although its reply got lost. That
    // doesn't matter here, because the user can simply log in again.
    else if (fault.isReplyLost())
        text = connectionFaultText(u"Channel.Call.Failed"_qs);
    if (text.isEmpty())
        text = BasicLanguage::text("login_failed");
    return {.isConnectionLost = !isRefused, .text = text};
}

static void storeLogin(const LoginUtil::Credentials &credentials, const UserDto &reply)
{
    EncryptedLocalStoreUtil::setItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE, credentials.hotelCode);
    auto &loginManager = LoginManager::getInstance();
    loginManager.hotelCode = hotelCodeWithoutSuffix(credentials.hotelCode);
    loginManager.username = credentials.userCode;
    UserManager::setLoginReply(reply);
}

// The second step of the login. `token` is the result of the first one.
static void startSession(const LoginUtil::Credentials &credentials, const QString &token,
                         const Callback<UserDto> &success, const Callback<Fault> &failure)
{
    UserManager::setToken(token);
    LoginAppDto request;
    request.token = token;
    request.mac = MachineManager::getMac();
    request.ip = MachineManager::getIp();
    request.computerName = MachineManager::getComputerInfo();
    request.loginType = LoginConstant::LOGIN_TYPE_HOTEL;
    request.loginTypeCode = hotelCodeWithoutSuffix(credentials.hotelCode);
    request.loginTimeClient = request.runTimeClient = QDateTime::currentDateTime();
    request.clientType = LoginConstant::CLIENT_TYPE_MIVO;
    const auto handleReply = [=](const std::optional<UserDto> &reply) {
        const bool isAccepted = reply && reply->user;
        if (!isAccepted) {
            Fault refusalFault;
            refusalFault.kind = Fault::Business;
            failure(refusalFault);
            return;
        }
        storeLogin(credentials, *reply);
        success(*reply);
    };
    const QString appCode = "1"; // the front desk's program
    LoginFacadeService::loginAppById(request, appCode, {UserManager::sessionContext(), handleReply}, failure);
}

void LoginUtil::startLogin(const Credentials &credentials, Callback<UserDto> success, Callback<Failure> failure)
{
    const auto *owner = UserManager::sessionContext();
    const Callback<Fault> handleFailure{owner, [failure](const Fault &fault) {
                                            Service::clearChannelSet(); // forgets the cookies of this attempt
                                            failure(toLoginFailure(fault));
                                        }};
    const auto continueWithToken = [=](const QString &token) {
        startSession(credentials, token, success, handleFailure);
    };
    LoginFacadeService::loginCenter(credentials.userCode, credentials.password,
                                    hotelCodeWithoutSuffix(credentials.hotelCode), LoginConstant::LOGIN_TYPE_HOTEL,
                                    credentials.authenticationMode, {owner, continueWithToken}, handleFailure);
}
