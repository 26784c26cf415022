#pragma once

#include "hotel/staff/login.h"
#include "remote/remote.h"

namespace LoginFacadeService {
inline constexpr auto destination = "ssoAppFacadeService";
// Second step of the login: starts a session with the token from loginCenter(). Returns nothing if the login is
// refused.
inline constexpr Remote<std::optional<UserDto>(LoginAppDto request, QString appCode)> loginAppById{
    destination, "loginAppById", WithoutSession};
inline constexpr Remote<SessionDto(SessionDto session)> resetSession{destination, "resetSession", WithoutSession};
inline constexpr Remote<void()> destroySession{destination, "destroySession"}; // not called by this program
// Returns a notice for the user if reports have to be computed again, otherwise nothing.
inline constexpr Remote<QString()> checkAuditReport{destination, "checkAuditReport"};

// First step of the login: checks the password and passes a token for loginAppById(). `loginType` is
// LoginConstant::LOGIN_TYPE_HOTEL. `authenticationMode` is "0" for a login with a password, and "1" after the user has
// scanned a QR code.
void loginCenter(const QString &userName, const QString &password, const QString &hotelCode, const QString &loginType,
                 const QString &authenticationMode, Callback<QString> success, Callback<Fault> failure);
} // namespace LoginFacadeService
