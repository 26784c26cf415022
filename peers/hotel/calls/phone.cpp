#include "practice_hotel.h"

#include "hotel/staff/login.h"
#include "hotel/staff/user.h"

#include <qrencode.h>

namespace {

// Returns a picture of a QR code in the PGM format, with the white border that scanners need.
QByteArray drawQrCode(const QString &text)
{
    constexpr int smallestPossibleVersion = 0, isCaseSensitive = 1;
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        QRcode_encodeString(text.toUtf8().constData(), smallestPossibleVersion, QR_ECLEVEL_M, QR_MODE_8,
                            isCaseSensitive),
        QRcode_free);
    constexpr int border = 4;
    const int width = code->width + 2 * border;
    QByteArray dots(width * width, '\xff');
    for (int y = 0; y < code->width; ++y)
        for (int x = 0; x < code->width; ++x)
            if (code->data[y * code->width + x] & 1) // a black dot
                dots[(y + border) * width + x + border] = 0;
    return "P5 " + QByteArray::number(width) + ' ' + QByteArray::number(width) + " 255\n" + dots;
}

// The address in the code leads nowhere. The test command /practice/scan simulates the phone.
QRCodeRSDto createQrCode(Call &call, const QString &page)
{
    QRCodeRSDto answer;
    answer.expireSeconds = 300;
    answer.url = call.hotel.address() + "practice/" + page;
    answer.qrCodeByte = drawQrCode(answer.url);
    return answer;
}

// Creates a QR code that stores whether it was scanned. The client asks for this status.
QRCodeRSDto createQrCodeWithStatus(Call &call, const QString &page)
{
    const auto id = call.database.upsert("scan", {{"status", "new"}});
    auto answer = createQrCode(call, page + "?id=" + QString::number(id));
    answer.sceneId = int(id);
    answer.qrcodeId = QString::number(id);
    answer.status = "new";
    return answer;
}

std::optional<QRCodeRSDto> getLoginStatus(Call &call, const QString &hotelCode, const QString &id)
{
    const auto scan = call.database.queryRowWithFieldNames("select * from scan where id = ?", {id});
    if (!scan.isValid())
        return {};
    QRCodeRSDto answer;
    answer.qrcodeId = id;
    answer.status = value(scan, "status").toString();
    answer.userCode = value(scan, "userCode").toString();
    answer.selectCashier = value(scan, "shift").toString(); // the client calls the shift "cashier"
    answer.code = answer.hotelCode = hotelCode;
    answer.hotelGroupId = QString::number(groupId);
    answer.hotelId = QString::number(hotelId);
    return answer;
}

} // namespace

CallHandlers qrCodeCallHandlers()
{
    return {
        {"vyFansMainFacadeService.generateQRCode", [](Call &call) { return createQrCodeWithStatus(call, "login"); }},
        {"vyFansMainFacadeService.getLoginStatus", getLoginStatus},
        {"vyFansMainFacadeService.sendLoginSuccess", [](Call &) {}}, // the phone isn't simulated
        {"vyFansMainFacadeService.generateLinkQRCode", [](Call &call) { return createQrCodeWithStatus(call, "link"); }},
        {"vyFansMainFacadeService.getLinkStatus",
         [](Call &call, Ignored /* hotel group */, Ignored /* hotel */, const QString &id) {
             const bool isDone =
                 call.database.queryValue("select status from scan where id = ?", {id}) == QVariant("success");
             VyFansPolling answer;
             answer.resultCode = isDone ? "0" : "1304"; // "1304": not linked yet
             return answer;
         }},
        {"vyFansMainFacadeService.updateVyFansPopAfter", [](Call &) {}}, // would postpone the offer to link a phone
        {"vyFansMainFacadeService.getMobileLoginQRCode", [](Call &call) { return createQrCode(call, "mobile"); }},
        {"vyFansMainFacadeService.getMobileDownQRCode", [](Call &call) { return createQrCode(call, "application"); }},
    };
}
