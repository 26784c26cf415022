#pragma once

#include "base/record.h"

// Looks up record types by class name, such as "com.ostrel.entity.CodeBase". The last dot may also be written as "::".
namespace ClassUtil {
inline constexpr QLatin1String PACKAGE_NAME{"com.ostrel"};

// The package may be omitted: "entity.CodeBase". Returns nullptr for an unknown name.
const RecordType *getClassByName(const QString &name);
QString getClassName(const QVariant &recordOrName);      // such as "com.ostrel.entity.CodeBase"
QString getClassShortName(const QVariant &recordOrName); // such as "CodeBase"
// Creates a record and fills it from a text such as "guest.name=Li&count=2". Here, the package can't be omitted.
// Returns an invalid QVariant for an unknown name.
QVariant generateInstance(const QString &name, const QString &parameters = {});
} // namespace ClassUtil

namespace BeanUtils {
// Copies the fields of a record or map that `target` also has, except for the names in `except`.
void copyProperties(const QVariant &source, QVariant &target, const QStringList &except = {});
} // namespace BeanUtils
