#include "device/frames.h"

#include <QRegularExpression>

QByteArray encodeFrame(const QString &text) { return 'C' + QByteArray::number(text.size()) + ':' + text.toUtf8(); }

QStringList FrameReader::readCompleteMessages(const QByteArray &bytes)
{
    static const QRegularExpression header(QStringLiteral("C([0-9]{1,9}):"));
    buffer += decoder(bytes);
    QStringList texts;
    while (true) {
        const auto match = header.match(buffer);
        awaitsHeader = !match.hasMatch();
        if (awaitsHeader)
            return texts;
        const auto textStart = match.capturedEnd(); // anything before the header is skipped
        const auto length = match.capturedView(1).toLongLong();
        isTooLong = length > maxLength;
        const bool isComplete = buffer.size() - textStart >= length;
        if (isTooLong || !isComplete)
            return texts;
        if (length > 0)
            texts += buffer.sliced(textStart, length);
        buffer.remove(0, textStart + length);
    }
}
