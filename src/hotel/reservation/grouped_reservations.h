#pragma once

#include <QVariant>

namespace MivoUtil {

// Returns the front desk's list of reservations. Each row from the server is either a reservation or one of its rooms.
// In the result, the rooms are the `children` of their reservation. `info` tells how many rooms are reserved, in house
// and departed, for example "2:1:0". Reservations without rooms are omitted.
QVariantList setDetailGrid(const QVariantList &rows);

// Returns the reservations with the status `reservationSta` that have a room with the status `roomSta`. Their other
// rooms are removed. An empty status matches all.
QVariantList filterByReservationAndRoomStatus(const QVariantList &reservations, const QString &reservationSta,
                                              const QString &roomSta);

} // namespace MivoUtil
