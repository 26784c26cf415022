#pragma once

#include "local/server_url.h"
#include "remote/remote.h"

// Manages the list of hotels that users of this workstation can log in to.
namespace Registration {

// Parses the registration code that a hotel gets from the vendor. Returns a text for each RegistrationField, or nothing
// if the code is invalid.
std::optional<QStringList> parseRegistrationCode(const QString &registrationCode);

// Adds a hotel to this workstation and selects it in the login form. `fields` is the result of parseRegistrationCode().
// `urlNames` are the names that the vendor has sent for the URLs. The next login fetches all code tables of the hotel
// again.
void saveHotel(const QStringList &fields, const QStringList &urlNames = {});

// Removes a hotel from this workstation, even if it is selected in the login form.
void removeHotel(const RegisterHotel &hotel);

struct ServerUrlsAndNames
{
    QStringList names, urls;
};
// Converts the rows that GlobalPlatformUtil::getServerUrl() has returned.
ServerUrlsAndNames parseServerUrlsFromVendor(const QVariantList &answer);

} // namespace Registration

// The vendor has a central server with the server URLs of all hotels.
namespace GlobalPlatformUtil {
inline const QString webAppCode = QStringLiteral("MIVO"); // this program's name on the vendor's server
// Fetches the server URLs of a hotel. Passes rows with "url" and "urlName", or an empty list if the hotel is unknown.
// Calls neither function if `hotelCode` is empty.
void getServerUrl(const QString &programName, const QString &hotelCode, Callback<QVariantList> success,
                  Callback<Fault> failure = {});
} // namespace GlobalPlatformUtil

// The vendor's older server. It is asked if there is no newer one, or if that one doesn't answer.
namespace HotelUrlFacadeService {
inline constexpr auto destination = "hotelUrlFacadeService";
inline constexpr Remote<QVariantList(QString hotelCode)> getHotelUrlList{destination, "getHotelUrlList",
                                                                         CallOptions(WithoutSession) | NoBusyMask};
} // namespace HotelUrlFacadeService
