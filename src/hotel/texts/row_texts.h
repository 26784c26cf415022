#pragma once

#include <QVariant>

// What several grids show of a row, and read from it.
namespace MivoUtil {

QString labelFunctionSex(const QVariant &sex); // of the code "1" or "2"
QString guestKind(const QVariant &kind);       // usual, expected or not wanted: `sysCat`

// The header of a day: "3.5(Tu)".
QString formatDateToWeekDate(const QDateTime &date);

// Why a marketplace refused something.
QString marketplaceFailure(const QString &message, const QString &detail);

// The first of the marks of a stay or profile counts the files that are attached to it: "0" to "9", or "*" for more.
QString withAttachments(QString marks, int files);

} // namespace MivoUtil
