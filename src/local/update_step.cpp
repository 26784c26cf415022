#include "local/update_step.h"

#include <QRegularExpression>

QString resolveUrlRelativeToFile(const QString &address, const QString &fileUrl)
{
    const bool absolute =
        address.startsWith("http://", Qt::CaseInsensitive) || address.startsWith("https://", Qt::CaseInsensitive);
    return absolute || address.isEmpty() ? address : fileUrl.left(fileUrl.lastIndexOf(u'/') + 1) + address;
}

bool isPlainFileName(const QString &name)
{
    static const QRegularExpression plain("^[^./\\\\:*?\"<>|\\x00-\\x1f][^/\\\\:*?\"<>|\\x00-\\x1f]*$");
    return plain.match(name).hasMatch();
}
