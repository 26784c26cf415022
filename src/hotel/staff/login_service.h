#pragma once

#include "hotel/staff/login.h"
#include "remote/remote.h"

// The way into the hotel's server and back to a lost session.
namespace LoginFacadeService {
inline constexpr auto destination = "ssoAppFacadeService";
// Nothing is answered when the login is refused.
inline constexpr Remote<std::optional<UserDto>(LoginAppDto request, QString appCode)> loginAppById{
    destination, "loginAppById", WithoutSession};
inline constexpr Remote<SessionDto(SessionDto session)> resetSession{destination, "resetSession", WithoutSession};
inline constexpr Remote<void()> destroySession{destination, "destroySession"};
// A notice about reports that have to be made again, or nothing.
inline constexpr Remote<QString()> checkAuditReport{destination, "checkAuditReport"};

// Checks the password over plain HTTP and answers a token.
void loginCenter(const QString &userName, const QString &password, const QString &typeCode, const QString &type,
                 const QString &passwordMode, Callback<QString> success, Callback<Fault> failure);
} // namespace LoginFacadeService
