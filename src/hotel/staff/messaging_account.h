#pragma once

#include "hotel/staff/login.h"
#include "remote/remote.h"

#include <chrono>

// A user may link an account of a messaging platform, and then log in by scanning a code with the phone.
namespace VyFansMainFacadeService {
inline constexpr auto destination = "vyFansMainFacadeService";
inline constexpr Remote<QRCodeRSDto(HotelIds, QString user)> generateLinkQRCode{destination, "generateLinkQRCode",
                                                                                NoBusyMask};
inline constexpr Remote<void(HotelIds, QString user)> updateVyFansPopAfter{destination, "updateVyFansPopAfter"};
inline constexpr Remote<QVariant(HotelIds, QString user)> findVyFansPopByUserCode{destination,
                                                                                  "findVyFansPopByUserCode"};
inline constexpr Remote<std::optional<VyFans>(HotelIds, QString user)> findVyFansByUserCode{destination,
                                                                                            "findVyFansByUserCode"};
// Before a login:
inline constexpr Remote<QRCodeRSDto(QString hotelCode, QString shifts, QString shift, QString addresses)>
    generateQRCode{destination, "generateQRCode", NoBusyMask | WithoutSession};
inline constexpr Remote<std::optional<QRCodeRSDto>(QString hotelCode, QString qrcodeId)> getLoginStatus{
    destination, "getLoginStatus", NoBusyMask | WithoutSession};
// "0" for a login that went well, "-1" for another, and the status that led to it.
inline constexpr Remote<void(HotelIds, QString outcome, QRCodeRSDto status)> sendLoginSuccess{
    destination, "sendLoginSuccess", NoBusyMask | WithoutSession};
inline constexpr Remote<std::optional<VyFansPolling>(HotelIds, QString sceneId)> getLinkStatus{
    destination, "getLinkStatus", NoBusyMask};
inline constexpr Remote<QRCodeRSDto(HotelIds)> getMobileDownQRCode{destination, "getMobileDownQRCode"};
inline constexpr Remote<QRCodeRSDto(HotelIds, QString server, QString user)> getMobileLoginQRCode{
    destination, "getMobileLoginQRCode"};
} // namespace VyFansMainFacadeService

// What a screen that shows a code learns from asking whether it was scanned.
namespace QrCode {

enum class LoginStep {
    Wait,    // ask again
    Scanned, // hide the code and ask again
    Message, // show the answer's message and ask again
    Unknown, // say so and ask again
    Expired, // offer a new code
    NoUser,  // back to the password
    LogIn    // as the answer's userCode, in shift selectCashier
};
LoginStep loginStep(const std::optional<QRCodeRSDto> &status, const QString &shownId);
constexpr bool continuesPolling(LoginStep step) { return step < LoginStep::Expired; }

enum class LinkStep {
    Wait,
    Linked,
    Unlinked, // on the phone
    Expired,  // offer a new code
    Failed,
    NoReply // nothing was answered
};
LinkStep linkStep(const std::optional<VyFansPolling> &status);

// Between an answer and the next question, and after a fault.
inline constexpr std::chrono::seconds pollInterval{1}, pollIntervalAfterFault{5};

// Whether a code that arrived at `createDatetime` may be shown again. Codes for a login live five minutes.
bool isUsable(const QRCodeRSDto &code, std::optional<int> seconds = {});
inline constexpr int loginCodeLifetime = 300;

} // namespace QrCode
