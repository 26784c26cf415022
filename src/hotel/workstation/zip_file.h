#pragma once

#include <QByteArray>
#include <QStringList>
#include <optional>

// The files of a ZIP archive that is held in memory. What stands behind its end is passed over; a damaged one has no
// files.
class ZipFile
{
public:
    explicit ZipFile(const QByteArray &archive = {});

    QStringList names() const;
    std::optional<QByteArray> content(const QString &name) const;

private:
    struct Entry
    {
        QString name;
        int method;
        quint32 checksum, packed, size, offset;
    };
    QByteArray archive;
    QList<Entry> entries;
};
