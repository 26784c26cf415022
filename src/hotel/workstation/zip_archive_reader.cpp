#include "hotel/workstation/zip_archive_reader.h"

#include "remote/compress.h"

#include <QtEndian>
#include <zlib.h>

namespace {

// The sizes of the records in a ZIP archive, without their file names.
constexpr int endRecordSize = 22, directoryEntrySize = 46, fileHeaderSize = 30;
constexpr quint32 directoryEntrySignature = 0x02014B50;
constexpr auto endRecordSignature = "PK\5\6";

template <class Number>
Number readLittleEndian(const QByteArray &archive, qsizetype offset)
{
    return qFromLittleEndian<Number>(archive.constData() + offset);
}

} // namespace

ZipArchiveReader::ZipArchiveReader(const QByteArray &archive)
    : archiveBytes(archive)
{
    // The numbers that are added to an offset are the positions of the fields, as defined by the ZIP format.
    const auto end = archive.lastIndexOf(endRecordSignature);
    if (end < 0 || end + endRecordSize > archive.size())
        return;
    const int entryCount = readLittleEndian<quint16>(archive, end + 10);
    qsizetype directoryEntryOffset = readLittleEndian<quint32>(archive, end + 16);
    for (int i = 0; i < entryCount; ++i) {
        const bool isEntryValid = directoryEntryOffset + directoryEntrySize <= end &&
                                  readLittleEndian<quint32>(archive, directoryEntryOffset) == directoryEntrySignature;
        if (!isEntryValid) {
            entries.clear();
            return;
        }
        const int fileNameLength = readLittleEndian<quint16>(archive, directoryEntryOffset + 28);
        const int extraFieldLength = readLittleEndian<quint16>(archive, directoryEntryOffset + 30);
        const int commentLength = readLittleEndian<quint16>(archive, directoryEntryOffset + 32);
        entries.append(
            {.name = QString::fromUtf8(archive.mid(directoryEntryOffset + directoryEntrySize, fileNameLength)),
             .compressionMethod = readLittleEndian<quint16>(archive, directoryEntryOffset + 10),
             .checksum = readLittleEndian<quint32>(archive, directoryEntryOffset + 16),
             .compressedSize = readLittleEndian<quint32>(archive, directoryEntryOffset + 20),
             .size = readLittleEndian<quint32>(archive, directoryEntryOffset + 24),
             .fileHeaderOffset = readLittleEndian<quint32>(archive, directoryEntryOffset + 42)});
        directoryEntryOffset += directoryEntrySize + fileNameLength + extraFieldLength + commentLength;
    }
}

QStringList ZipArchiveReader::names() const
{
    QStringList names;
    for (const auto &entry : entries)
        names << entry.name;
    return names;
}

std::optional<QByteArray> ZipArchiveReader::content(const QString &name) const
{
    const auto entry =
        std::find_if(entries.begin(), entries.end(), [&](const Entry &entry) { return entry.name == name; });
    if (entry == entries.end() || qsizetype(entry->fileHeaderOffset) + fileHeaderSize > archiveBytes.size())
        return {};
    const auto fileNameLength = readLittleEndian<quint16>(archiveBytes, entry->fileHeaderOffset + 26);
    const auto extraFieldLength = readLittleEndian<quint16>(archiveBytes, entry->fileHeaderOffset + 28);
    const auto start = qsizetype(entry->fileHeaderOffset) + fileHeaderSize + fileNameLength + extraFieldLength;
    const auto compressed = archiveBytes.mid(start, entry->compressedSize);
    const auto content =
        entry->compressionMethod == Z_DEFLATED ? SimpleBytesCompress::uncompressRaw(compressed) : compressed;
    const auto checksum = crc32(0, reinterpret_cast<const Bytef *>(content.constData()), uInt(content.size()));
    const bool isIntact = content.size() == entry->size && checksum == entry->checksum;
    return isIntact ? std::optional(content) : std::nullopt;
}
