#pragma once

#include <QDateTime>

struct FMasterDto;

// What a new stay begins with: the hotel's options for names, codes, rates and times. A field whose option the hotel
// doesn't have keeps its value.
namespace MivoUtil {

// A time of day among the hotel's options.
QTime timeOption(const QString &catalog, const QString &item, QTime fallback = {});
// When guests are expected who tell no hour.
QTime defaultArrivalTime();
// When guests leave, unless the hotel doesn't say.
QTime defaultDepartureTime(QTime fallback = {});
// Until then it is still the night of the evening before.
QTime endOfNight();
// Whoever comes before the morning leaves on the same day, not the next.
bool isSameDayDeparture(const QDateTime &arrival);

// A walk-in. `arr` becomes the server's time, `dep` and `liveDayNum` follow from the hotel's rules.
void setDefaultData(FMasterDto &stay);

// A walk-in on one page, once its class was chosen.
void setClassDefaults(FMasterDto &stay);

// A quick check-in, by the kind of guest: StaticConst::GUEST_COMPANY, GUEST_SOURCE, GUEST_VIP, or any other.
void resetDefaultReserveValues(FMasterDto &stay, const QString &guestKind = {});

// A new reservation.
void setResrvDefaultData(FMasterDto &stay);

} // namespace MivoUtil

namespace DataUtil {
// Of a guest who walks in, or a house account.
FMasterDto generateInitFMasterDto(const QString &rsvClass = {});
} // namespace DataUtil
