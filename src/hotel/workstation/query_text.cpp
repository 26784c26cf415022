#include "hotel/workstation/query_text.h"

namespace EncodeAndDecode {

// These values are defined by the web page that decodes the text.
static constexpr char prefix[] = "MV", separator[] = "QT";

QString encode(const QString &text)
{
    const auto code = (prefix + text.toUtf8()).toBase64();
    return encodeByte(code.last(2) + code + separator + code.first(2));
}

QString decode(const QString &encoded)
{
    auto code = decodeByte(encoded);
    if (code.size() < 6)
        return QStringLiteral("");
    code = QByteArray::fromBase64(code.mid(2, code.size() - 6));
    return QString::fromUtf8(code.mid(2));
}

} // namespace EncodeAndDecode
