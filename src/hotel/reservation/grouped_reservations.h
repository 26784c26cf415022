#pragma once

#include <QVariant>

namespace MivoUtil {

// The front desk's list of grouped reservations: a reservation with its rooms as `children`, its balance, and in `info`
// how many rooms are reserved, in house and left. Reservations without rooms are left out.
QVariantList setDetailGrid(const QVariantList &rows);

// Those groups that have come so far, and of their rooms those that have; an empty state stands for all.
QVariantList filterByStatus(const QVariantList &groups, const QString &group, const QString &room);

} // namespace MivoUtil
