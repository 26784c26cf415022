#pragma once

#include <QByteArray>
#include <QStringList>
#include <optional>

// Reads the files of a ZIP archive that is in memory. If the archive is damaged, names() is empty. Additional data
// after the end of the archive is ignored.
class ZipArchiveReader
{
public:
    explicit ZipArchiveReader(const QByteArray &archive = {});

    QStringList names() const;
    std::optional<QByteArray> content(const QString &name) const;

private:
    struct Entry
    {
        QString name;
        int compressionMethod;
        quint32 checksum, compressedSize, size, fileHeaderOffset;
    };
    QByteArray archiveBytes;
    QList<Entry> entries;
};
