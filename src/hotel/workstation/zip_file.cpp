#include "hotel/workstation/zip_file.h"

#include "remote/compress.h"

#include <QtEndian>
#include <zlib.h>

namespace {

constexpr int endSize = 22, entrySize = 46, headerSize = 30;

template <class Number>
Number number(const QByteArray &archive, qsizetype at)
{
    return qFromLittleEndian<Number>(archive.constData() + at);
}

} // namespace

ZipFile::ZipFile(const QByteArray &archive)
    : archive(archive)
{
    const auto end = archive.lastIndexOf("PK\5\6");
    if (end < 0 || end + endSize > archive.size())
        return;
    qsizetype at = number<quint32>(archive, end + 16);
    for (int left = number<quint16>(archive, end + 10); left > 0; --left) {
        if (at + entrySize > end || number<quint32>(archive, at) != 0x02014B50) {
            entries.clear();
            return;
        }
        const int nameSize = number<quint16>(archive, at + 28);
        entries.append({QString::fromUtf8(archive.mid(at + entrySize, nameSize)), number<quint16>(archive, at + 10),
                        number<quint32>(archive, at + 16), number<quint32>(archive, at + 20),
                        number<quint32>(archive, at + 24), number<quint32>(archive, at + 42)});
        at += entrySize + nameSize + number<quint16>(archive, at + 30) + number<quint16>(archive, at + 32);
    }
}

QStringList ZipFile::names() const
{
    QStringList names;
    for (const auto &entry : entries)
        names << entry.name;
    return names;
}

std::optional<QByteArray> ZipFile::content(const QString &name) const
{
    const auto entry =
        std::find_if(entries.begin(), entries.end(), [&](const Entry &entry) { return entry.name == name; });
    if (entry == entries.end() || qsizetype(entry->offset) + headerSize > archive.size())
        return {};
    const auto start = qsizetype(entry->offset) + headerSize + number<quint16>(archive, entry->offset + 26) +
                       number<quint16>(archive, entry->offset + 28);
    const auto packed = archive.mid(start, entry->packed);
    const auto content = entry->method == Z_DEFLATED ? SimpleBytesCompress::uncompressRaw(packed) : packed;
    const auto checksum = crc32(0, reinterpret_cast<const Bytef *>(content.constData()), uInt(content.size()));
    return content.size() == entry->size && checksum == entry->checksum ? std::optional(content) : std::nullopt;
}
