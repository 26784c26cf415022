#pragma once

#include <QVariant>

namespace MivoUtil {

// Returns the front desk's list of reservations. Each has its rooms in `children`, and in `info` how many are reserved,
// in house and left. Reservations without rooms are omitted.
QVariantList setDetailGrid(const QVariantList &rows);

// Returns the reservations with the status `group`, and their rooms with the status `room`. An empty status matches
// all.
QVariantList filterByStatus(const QVariantList &groups, const QString &group, const QString &room);

} // namespace MivoUtil
