#include "device/frames.h"

#include <QRegularExpression>

QByteArray encodeFrame(const QString &text) { return 'C' + QByteArray::number(text.size()) + ':' + text.toUtf8(); }

QStringList FrameReader::readCompleteMessages(const QByteArray &bytes)
{
    static const QRegularExpression header(QStringLiteral("C([0-9]{1,9}):"));
    buffer += decoder(bytes);
    QStringList texts;
    while (true) {
        const auto found = header.match(buffer);
        awaitsHeader = !found.hasMatch();
        const auto length = found.capturedView(1).toLongLong();
        isTooLong = length > maxLength;
        if (awaitsHeader || isTooLong || buffer.size() - found.capturedEnd() < length)
            return texts;
        if (length > 0)
            texts += buffer.sliced(found.capturedEnd(), length);
        buffer.remove(0, found.capturedEnd() + length);
    }
}
