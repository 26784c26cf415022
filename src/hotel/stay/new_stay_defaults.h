#pragma once

#include <QDateTime>

struct FMasterDto;

// Initial values of new stays, from the hotel's options for names, codes, rates and times. If an option is missing, the
// field isn't changed.
namespace MivoUtil { // Mivo is the name of this program

inline constexpr int defaultLongStayNights = 30;

QTime readTimeOption(const QString &catalog, const QString &item, QTime fallback = {});
// Returns the time of arrival for reservations without one.
QTime defaultArrivalTime();
// Returns the hotel's time of departure, or `fallback` if there is none.
QTime defaultDepartureTime(QTime fallback = {});
// Returns the time of day at which the night ends. Guests who arrive before it pay for the previous night.
QTime previousNightCutoffTime();
// Whether a guest arrives before previousNightCutoffTime(), and therefore leaves on the day of arrival.
bool isArrivalForPreviousNight(const QDateTime &arrival);

// Fills in the stay of a guest without a reservation, who arrives now. The hotel's options determine the number of
// nights and the time of departure.
void setDefaultData(FMasterDto &stay);

// Fills in codes after the user has selected the class of a new stay, such as day use, in a single-page form.
void setStayClassDefaults(FMasterDto &stay);

// Fills in a check-in or reservation from the room board, or a check-in from the police system. Always sets the status
// of a check-in, so the caller changes it for a reservation. `guestKind` is StaticConst::GUEST_COMPANY, GUEST_SOURCE,
// GUEST_VIP, or any other text.
void resetDefaultReserveValues(FMasterDto &stay, const QString &guestKind = {});

// Sets the hotel's default type of reservation.
void setResrvDefaultData(FMasterDto &stay);

} // namespace MivoUtil

namespace DataUtil {
// Returns a new stay with the values of setDefaultData(): a house account if `rsvClass` is StayClass::HOUSE_ACCOUNT,
// otherwise the stay of a guest.
FMasterDto generateInitFMasterDto(const QString &rsvClass = {});
} // namespace DataUtil
