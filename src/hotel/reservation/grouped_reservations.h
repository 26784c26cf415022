#pragma once

#include <QVariant>

namespace MivoUtil {

// Converts rows from the server, each for a reservation or a room, to the front desk's list of reservations. Each
// reservation has its rooms in `children`. `info` contains the numbers of rooms that are reserved, in house and
// departed, such as "2:1:0". Reservations without rooms are omitted.
QVariantList setDetailGrid(const QVariantList &rows);

// Returns the reservations with one status, and their rooms with another one. An empty status matches all.
QVariantList filterByReservationAndRoomStatus(const QVariantList &reservations, const QString &reservationSta,
                                              const QString &roomSta);

} // namespace MivoUtil
