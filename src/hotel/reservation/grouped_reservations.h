#pragma once

#include <QVariant>

namespace MivoUtil {

// The front desk's list of grouped reservations: a reservation with its rooms as `children`, its balance, and in `info`
// how many rooms are reserved, in house and left. Reservations without rooms are left out.
QVariantList setDetailGrid(const QVariantList &rows);

} // namespace MivoUtil
