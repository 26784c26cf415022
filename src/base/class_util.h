#pragma once

#include "base/record.h"

// Record types by the names that travel, such as "com.ostrel.entity.CodeBase"; "::" may stand before the last part.
namespace ClassUtil {
inline constexpr QLatin1String PACKAGE_NAME{"com.ostrel"};

// The package may be left out: "entity.CodeBase". None for an unknown name.
const RecordType *getClassByName(const QString &name);
// Of a record, or of a name given as text.
QString getClassName(const QVariant &recordOrName);
QString getClassShortName(const QVariant &recordOrName);
// A record filled from a text such as "guest.name=Li&count=2"; nothing for an unknown name.
QVariant generateInstance(const QString &name, const QString &parameters = {});
} // namespace ClassUtil

namespace BeanUtils {
// Copies the fields that both records or maps have, except those left out.
void copyProperties(const QVariant &source, QVariant &target, const QStringList &except = {});
} // namespace BeanUtils
