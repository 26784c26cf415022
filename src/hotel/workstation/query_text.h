#pragma once

#include <QString>

// How a short text travels in the address of one of the platform's web pages. It hides nothing.
namespace EncodeAndDecode {
QString encode(const QString &text);
QString decode(const QString &packed);
inline QString encodeByte(const QByteArray &bytes) { return QString::fromLatin1(bytes.toBase64()); }
inline QByteArray decodeByte(const QString &text) { return QByteArray::fromBase64(text.toLatin1()); }
} // namespace EncodeAndDecode
