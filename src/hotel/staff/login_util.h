#pragma once

#include "base/callback.h"
#include "hotel/staff/login.h"
#include "remote/fault.h"

// The name and the network addresses of this computer. The hotel's server identifies a workstation by them.
namespace MachineManager {
struct MachineInfo
{
    QString mac;          // twelve upper-case hexadecimal digits
    QString ip;           // IPv4 addresses, joined by ";"
    QString computerInfo; // host name
};
QString getMac();
QString getIp();
QString getComputerInfo();
// Not called by this program. Replaces the function that returns these values. Without an argument, they are read from
// the operating system again.
void setMachineManager(std::function<MachineInfo()> source = {});
} // namespace MachineManager

// A login has two steps. First the password is checked, and the server returns a token. Then a session is started with
// this token.
namespace LoginUtil {

struct Credentials
{
    QString userCode;
    QString password;
    QString hotelCode;                                // code of the hotel; a part after ":" isn't sent to the server
    QString authenticationMode = QStringLiteral("0"); // "1" if the user has scanned a QR code instead
};

// An error that is shown in the login form. If the connection was lost, the login may still succeed with another URL of
// the server.
struct Failure
{
    bool isConnectionLost = false;
    QString text;
};

void startLogin(const Credentials &credentials, Callback<UserDto> success, Callback<Failure> failure);
Failure toLoginFailure(const Fault &fault);

} // namespace LoginUtil
