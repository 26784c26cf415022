#pragma once

#include <QStringDecoder>

// What travels between the program and the device gateway: "C", the length, ":" and a text of that length, in UTF-8.
// The length counts UTF-16 units, as QString::size() does.
QByteArray encodeFrame(const QString &text);

// Cuts what arrives on one connection into texts. Pieces may end anywhere, also within a character.
class FrameReader
{
public:
    // The texts that are complete now.
    QStringList read(const QByteArray &bytes);
    // What arrives begins no text, or one longer than any device has to say, and more of it would only fill the memory.
    bool hasInvalidData() const { return isTooLong || (awaitsHeader && buffer.size() > 10'000); }

private:
    static constexpr qsizetype maxLength = 20'000'000; // a picture as text
    QStringDecoder decoder{QStringDecoder::Utf8};
    QString buffer;
    bool awaitsHeader = true, isTooLong = false;
};
