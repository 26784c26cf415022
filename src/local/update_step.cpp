#include "local/update_step.h"

#include <QRegularExpression>

QString resolveUrlRelativeToFile(const QString &address, const QString &fileUrl)
{
    const bool isAbsolute =
        address.startsWith("http://", Qt::CaseInsensitive) || address.startsWith("https://", Qt::CaseInsensitive);
    if (isAbsolute || address.isEmpty())
        return address;
    const auto folderUrl = fileUrl.left(fileUrl.lastIndexOf(u'/') + 1);
    return folderUrl + address;
}

bool isPlainFileName(const QString &name)
{
    // Allows neither a leading dot nor any character that Linux or Windows forbids in file names.
    static const QRegularExpression plain("^[^./\\\\:*?\"<>|\\x00-\\x1f][^/\\\\:*?\"<>|\\x00-\\x1f]*$");
    return plain.match(name).hasMatch();
}
