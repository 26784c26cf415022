/*
 * Packs texts and AMF values into zlib streams, and unpacks streams with or without the zlib
 * header. The work is done by the local helpers deflate() and inflate(). The SimpleBytesCompress
 * functions turn an error into an empty array, whereas decompressAmf() throws, and
 * tryDecompressROResult() lets that exception through.
 */
#include "remote/compress.h"

#include "remote/amf.h"

#include <stdexcept>
#include <zlib.h>

namespace {

// zlib's window sizes for streams with and without header and checksum.
enum CompressionFormat { Zlib = MAX_WBITS, RawDeflate = -MAX_WBITS };
constexpr qsizetype maxUncompressedSize = 512 << 20; // 512 MB

QByteArray deflate(const QByteArray &data)
{
    // compressBound() is zlib's worst case, so the output fits. `size` goes in as the capacity and
    // comes back as the length used.
    QByteArray result(qsizetype(compressBound(data.size())), Qt::Uninitialized);
    auto size = uLongf(result.size());
    ::compress(reinterpret_cast<Bytef *>(result.data()), &size, reinterpret_cast<const Bytef *>(data.data()),
               data.size());
    return result.first(qsizetype(size));
}

// Uncompresses the data into `result`. Returns an error, or an empty text on success.
QByteArray inflate(QByteArrayView data, CompressionFormat format, QByteArray &result)
{
    z_stream stream{};
    if (inflateInit2(&stream, format) != Z_OK)
        return "out of memory";
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(data.data()));
    stream.avail_in = uInt(data.size());
    int statusCode = Z_OK;
    while (statusCode == Z_OK && result.size() < maxUncompressedSize) {
        // Begins with about four times the size of the data, and then doubles the buffer as often as necessary.
        const auto previousSize = result.size();
        // For 100 bytes of data, the buffer grows to 464, then 992, then 2048 bytes. The extra 64
        // leave room for output even if the data is empty.
        result.resize(qMax<qsizetype>(4 * data.size(), 2 * previousSize) + 64);
        stream.next_out = reinterpret_cast<Bytef *>(result.data() + previousSize);
        stream.avail_out = uInt(result.size() - previousSize);
        statusCode = ::inflate(&stream, Z_NO_FLUSH);
        // Cuts off the unused tail, so that the size is again the offset at which the next round
        // goes on writing.
        result.resize(result.size() - stream.avail_out);
    }
    QByteArray errorText;
    // Reaching the size limit leaves Z_OK here, so it counts as an error just like incomplete
    // data.
    if (statusCode != Z_STREAM_END)
        errorText = stream.msg ? stream.msg : "cut off";
    inflateEnd(&stream);
    return errorText;
}

} // namespace

QByteArray SimpleBytesCompress::compressUtf8(const QString &text) { return deflate(text.toUtf8()); }

QByteArray SimpleBytesCompress::compress(const QVariant &value) { return deflate(amf::encode(value)); }

QByteArray SimpleBytesCompress::uncompress(QByteArrayView data)
{
    QByteArray result;
    return inflate(data, Zlib, result).isEmpty() ? result : QByteArray();
}

QByteArray SimpleBytesCompress::uncompressRaw(QByteArrayView data)
{
    QByteArray result;
    return inflate(data, RawDeflate, result).isEmpty() ? result : QByteArray();
}

QVariant CompressedUtil::decompressAmf(QByteArrayView data)
{
    // Null data means no value. Data that is empty but not null goes on to inflate(), and throws.
    if (data.isNull())
        return {};
    QByteArray bytes;
    auto errorText = inflate(data, RawDeflate, bytes);
    if (errorText.isEmpty()) {
        const auto decoded = amf::decode(bytes);
        if (decoded.error.isEmpty())
            return decoded.value;
        errorText = decoded.error.toUtf8();
    }
    throw std::runtime_error("IOError during decompressing: " + errorText.toStdString());
}

bool CompressedUtil::tryDecompressROResult(ROResult &reply)
{
    if (reply.result.metaType() != QMetaType::fromType<CompressedResult>())
        return false;
    const auto value = decompressAmf(reply.result.value<CompressedResult>().data);
    // Without a valid value, the reply keeps its compressed result.
    if (!value.isValid())
        return false;
    reply.result = value;
    return true;
}
