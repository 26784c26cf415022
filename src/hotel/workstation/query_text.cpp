#include "hotel/workstation/query_text.h"

namespace EncodeAndDecode {

// These values are defined by the web page that decodes the text.
static constexpr char prefix[] = "MV", separator[] = "QT";
constexpr int partSize = 2; // of the prefix, the separator and the two copied parts

// Converts the text to Base64 twice. In between, copies the last two characters to the beginning, and the first two
// characters to the end.
QString encode(const QString &text)
{
    const auto code = (prefix + text.toUtf8()).toBase64();
    return encodeByte(code.last(partSize) + code + separator + code.first(partSize));
}

QString decode(const QString &encoded)
{
    auto code = decodeByte(encoded);
    if (code.size() < 3 * partSize)
        return QStringLiteral("");
    // Removes the copied characters at both ends, and the separator.
    code = QByteArray::fromBase64(code.mid(partSize, code.size() - 3 * partSize));
    return QString::fromUtf8(code.mid(partSize)); // without the prefix
}

} // namespace EncodeAndDecode
