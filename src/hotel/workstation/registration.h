#pragma once

#include "local/server_url.h"
#include "remote/remote.h"

// How a workstation gets to know a hotel.
namespace Registration {

// What a registration code says: code, description, province, city and the addresses of the hotel's lines. Nothing for
// a code that says anything else.
std::optional<QStringList> parseCode(const QString &serial);

// Makes the hotel known here, and the one to log in to. The next login fetches all its code tables.
void saveHotel(const QStringList &fields, const QStringList &lineNames = {});

// The current hotel may be the one that goes.
void removeHotel(const RegisterHotel &hotel);

struct Lines
{
    QStringList names, addresses;
};
// From the platform's answer.
Lines parseLines(const QVariantList &answer);

} // namespace Registration

// The maker's platform knows the lines of its hotels.
namespace GlobalPlatformUtil {
inline const QString webAppCode = QStringLiteral("MIVO");
// Answers rows with "url" and "urlName"; none for a hotel that it doesn't know.
void getServerUrl(const QString &webAppCode, const QString &hotelCode, Callback<QVariantList> success,
                  Callback<Fault> failure = {});
} // namespace GlobalPlatformUtil

namespace HotelUrlFacadeService {
inline constexpr auto destination = "hotelUrlFacadeService";
inline constexpr Remote<QVariantList(QString hotelCode)> getHotelUrlList{destination, "getHotelUrlList",
                                                                         CallOptions(WithoutSession) | NoBusyMask};
} // namespace HotelUrlFacadeService
