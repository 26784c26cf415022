#pragma once

#include "hotel/staff/login.h"
#include "remote/remote.h"

#include <chrono>

// Users can link their account of a messaging app. Then they can log in by scanning a QR code with their phone.
namespace VyFansMainFacadeService {
inline constexpr auto destination = "vyFansMainFacadeService";
inline constexpr Remote<QRCodeRSDto(HotelIds, QString user)> generateLinkQRCode{destination, "generateLinkQRCode",
                                                                                NoBusyMask};
// Tells the server that the user has closed the window for linking an account.
inline constexpr Remote<void(HotelIds, QString user)> updateVyFansPopAfter{destination, "updateVyFansPopAfter"};
// Not called by this program.
inline constexpr Remote<QVariant(HotelIds, QString user)> findVyFansPopByUserCode{destination,
                                                                                  "findVyFansPopByUserCode"};
// Returns the account that the user has linked.
inline constexpr Remote<std::optional<VyFans>(HotelIds, QString user)> findVyFansByUserCode{destination,
                                                                                            "findVyFansByUserCode"};
// These requests are sent before a login.
inline constexpr Remote<QRCodeRSDto(QString hotelCode, QString shifts, QString defaultShift, QString addresses)>
    generateQRCode{destination, "generateQRCode", NoBusyMask | WithoutSession};
inline constexpr Remote<std::optional<QRCodeRSDto>(QString hotelCode, QString qrcodeId)> getLoginStatus{
    destination, "getLoginStatus", NoBusyMask | WithoutSession};
// Reports whether the login with the QR code has succeeded. `outcome` is "0" if it has, otherwise "-1". `status` is the
// reply of getLoginStatus() that started the login.
inline constexpr Remote<void(HotelIds, QString outcome, QRCodeRSDto status)> sendLoginSuccess{
    destination, "sendLoginSuccess", NoBusyMask | WithoutSession};
inline constexpr Remote<std::optional<VyFansPolling>(HotelIds, QString sceneId)> getLinkStatus{
    destination, "getLinkStatus", NoBusyMask};
// Return QR codes for the hotel's program for phones: to download it, and to log in there.
inline constexpr Remote<QRCodeRSDto(HotelIds)> getMobileDownQRCode{destination, "getMobileDownQRCode"};
inline constexpr Remote<QRCodeRSDto(HotelIds, QString server, QString user)> getMobileLoginQRCode{
    destination, "getMobileLoginQRCode"};
} // namespace VyFansMainFacadeService

// For screens that show a QR code, and ask the server every second whether the user has scanned it. nextLoginStep() and
// nextMessagingAccountLinkStep() return the next step after each reply.
namespace QrCode {

enum class LoginStep {
    Wait,                 // poll again
    Scanned,              // hide the code and poll again
    ShowMessage,          // show the reply's message and poll again
    Unknown,              // show an error and poll again
    Expired,              // offer a new code
    AuthenticationFailed, // show the password field again
    Confirmed             // log in with the reply's `userCode` and the shift `selectCashier`
};
LoginStep nextLoginStep(const std::optional<QRCodeRSDto> &status, const QString &shownCodeId);
// Whether it is one of the four steps that poll again.
constexpr bool continuesPolling(LoginStep step) { return step < LoginStep::Expired; }

enum class MessagingAccountLinkStep {
    Wait,
    Linked,
    LinkRemoved, // the user has removed the link on the phone
    Expired,     // offer a new code
    Failed,
    EmptyReply // the reply was empty
};
MessagingAccountLinkStep nextMessagingAccountLinkStep(const std::optional<VyFansPolling> &status);

// Delays before the next request: after a reply, and after a failed request.
inline constexpr std::chrono::seconds pollInterval{1}, pollIntervalAfterFault{5};

// Whether a QR code is still valid. By default, it is valid for the time that the server has returned with it.
// `seconds` replaces that time, for example with loginCodeLifetimeSeconds for a login.
bool isCodeUnexpired(const QRCodeRSDto &code, std::optional<int> seconds = {});
inline constexpr int loginCodeLifetimeSeconds = 300;

} // namespace QrCode
