#pragma once

#include "base/entity.h"

// A zlib stream, as the session header and the code tables travel.
namespace SimpleBytesCompress {
QByteArray compressUtf8(const QString &text);
// The wire form of a value.
QByteArray compress(const QVariant &value);
// Empty for damaged data.
QByteArray uncompress(QByteArrayView data);
// The same without header and checksum, as in a ZIP file.
QByteArray uncompressRaw(QByteArrayView data);
} // namespace SimpleBytesCompress

// Answers that the server may have packed as raw DEFLATE. Damaged ones throw a std::runtime_error.
namespace CompressedUtil {
// Puts the packed value in its place; answers whether there was one.
bool tryDecompressROResult(ROResult &answer);
QVariant decompressAmf(QByteArrayView data);
} // namespace CompressedUtil
