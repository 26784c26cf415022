#pragma once

#include <QStringDecoder>

// The format of the device gateway: "C", the length, ":" and the text in UTF-8. The length counts UTF-16 units, as
// QString::size() does.
QByteArray encodeFrame(const QString &text);

// Splits received data into messages. The data may arrive in pieces that end anywhere, even within a character.
class FrameReader
{
public:
    // Returns all complete messages.
    QStringList readCompleteMessages(const QByteArray &bytes);
    // Whether the data has no header, or announces a message that is longer than any device sends.
    bool hasInvalidData() const { return isTooLong || (awaitsHeader && buffer.size() > maxLengthWithoutHeader); }

private:
    static constexpr qsizetype maxLength = 20'000'000; // a picture as text
    static constexpr qsizetype maxLengthWithoutHeader = 10'000;
    QStringDecoder decoder{QStringDecoder::Utf8};
    QString buffer;
    bool awaitsHeader = true, isTooLong = false;
};
