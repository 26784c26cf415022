#pragma once

#include <QString>

// Encodes a short text that is passed in the URL of a web page. Not secure: anybody can decode the text.
namespace EncodeAndDecode {
QString encode(const QString &text);
QString decode(const QString &encoded);
// These two functions convert to and from Base64.
inline QString encodeByte(const QByteArray &bytes) { return QString::fromLatin1(bytes.toBase64()); }
inline QByteArray decodeByte(const QString &text) { return QByteArray::fromBase64(text.toLatin1()); }
} // namespace EncodeAndDecode
