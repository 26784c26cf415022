#pragma once

#include "base/entity.h"

// Compresses data as zlib streams, which the server uses for the session header and the code tables.
namespace SimpleBytesCompress {
QByteArray compressUtf8(const QString &text);
// Compresses the AMF encoding of the value.
QByteArray compress(const QVariant &value);
// Returns an empty array if the data is damaged.
QByteArray uncompress(QByteArrayView data);
// Expects data without header and checksum, as in a ZIP file.
QByteArray uncompressRaw(QByteArrayView data);
} // namespace SimpleBytesCompress

// Unpacks replies that the server may have compressed. These functions throw a std::runtime_error if the data is
// damaged.
namespace CompressedUtil {
// If the result is compressed, replaces it by the uncompressed value and returns true.
bool tryDecompressROResult(ROResult &reply);
QVariant decompressAmf(QByteArrayView data);
} // namespace CompressedUtil
