#pragma once

#include "base/callback.h"
#include "hotel/staff/login.h"
#include "remote/fault.h"

// Who and where this machine is, as the hotel's server registers it.
namespace MachineManager {
struct Machine
{
    QString mac;          // twelve upper-case hexadecimal digits
    QString ip;           // IPv4 addresses, joined by ";"
    QString computerInfo; // its name
};
QString getMac();
QString getIp();
QString getComputerInfo();
// Who tells it from now on; without a function, the system does.
void setMachineManager(std::function<Machine()> source = {});
} // namespace MachineManager

// Logging in takes two steps: the login centre checks the password and answers a token, and for the token the
// application login answers the session.
namespace LoginUtil {

struct Credentials
{
    QString userCode;
    QString password;
    QString hotelCode; // as registered on this workstation; what follows a ":" is its own affair
    QString passwordMode = QStringLiteral("0"); // "1": a scanned code stands for the password
};

// What the login form says of a failure. A lost connection may go better on another line.
struct Failure
{
    bool isConnectionLost = false;
    QString text;
};

void startLogin(const Credentials &attempt, Callback<UserDto> success, Callback<Failure> failure);
Failure toLoginFailure(const Fault &fault);

} // namespace LoginUtil
