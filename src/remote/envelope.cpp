/*
 * Writes and reads the binary packets that carry one remote message each. Requests and replies
 * share writePacket(), which puts the addresses and the length before a body that is already
 * encoded. parsePacket() walks through the same fields with a PacketReader and leaves the rest to
 * the AMF 3 Reader. Damage is remembered while reading, so the envelope is checked once at its
 * end, and errors are returned in the Packet.
 */
#include "remote/envelope.h"

#include "remote/amf.h"

#include <QUuid>
#include <QtEndian>

#include "moc_envelope.cpp"

RECORDS(RemotingMessage, CommandMessage, AcknowledgeMessage, ErrorMessage)

namespace amf {

namespace {

// The envelope uses the older AMF 0. The marker Amf3 switches to AMF 3.
enum Amf0Marker { Number = 0, Boolean = 1, String = 2, Null = 5, Undefined = 6, StrictArray = 10, Amf3 = 17 };

// Stands for a missing address: a request has no target, and a reply needs no reply.
const QString noAddress = QStringLiteral("null");

template <class T>
void appendBigEndian(QByteArray &bytes, T number)
{
    char raw[sizeof(T)];
    qToBigEndian(number, raw);
    bytes.append(raw, sizeof(T));
}

QByteArray writePacket(const QString &target, const QString &addressForReply, const QByteArray &body)
{
    QByteArray bytes;
    appendBigEndian<quint16>(bytes, 3); // version
    appendBigEndian<quint16>(bytes, 0); // number of headers
    appendBigEndian<quint16>(bytes, 1); // number of messages
    // The length counts UTF-8 bytes, not characters: "/1" is written as 00 02 2F 31.
    for (const auto &address : {target.toUtf8(), addressForReply.toUtf8()}) {
        appendBigEndian(bytes, quint16(address.size()));
        bytes.append(address);
    }
    appendBigEndian(bytes, quint32(body.size()));
    return bytes + body;
}

struct PacketReader
{
    QByteArrayView unreadBytes;
    // Once set, it stays set, and each later read returns zero or nothing. Callers can therefore
    // read several fields in a row and check only afterwards.
    bool isDamaged = false;

    template <class T>
    T readNumber()
    {
        const auto raw = readBytes(sizeof(T));
        return isDamaged ? T() : qFromBigEndian<T>(raw.data());
    }
    QByteArrayView readBytes(qsizetype size)
    {
        isDamaged |= size > unreadBytes.size();
        if (isDamaged)
            return {};
        const auto result = unreadBytes.first(size);
        unreadBytes = unreadBytes.sliced(size);
        return result;
    }
    QString readText() { return QString::fromUtf8(readBytes(readNumber<quint16>())); }

    // Skips the value of a header. The program needs no headers.
    void skipHeaderValue()
    {
        switch (readNumber<quint8>()) {
        case Number:
            readBytes(8);
            break;
        case Boolean:
            readBytes(1);
            break;
        case String:
            readText();
            break;
        case Null:
        case Undefined:
            break;
        case Amf3: {
            // The Reader doesn't advance `unreadBytes`, so the bytes that it has used are skipped
            // below.
            Reader reader(unreadBytes);
            reader.read();
            isDamaged |= !reader.error().isEmpty();
            readBytes(reader.position());
            break;
        }
        // The size of an unknown value can't be told, so the next field can't be found either.
        default:
            isDamaged = true;
        }
    }
};

} // namespace

QString createMessageId() { return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(); }

QByteArray packRequest(const QVariant &message)
{
    // One byte, the marker of the list that wraps a request. Replies have no such list.
    QByteArray body(1, StrictArray);
    appendBigEndian<quint32>(body, 1); // number of items
    return writePacket(noAddress, QStringLiteral("/1"),
                       body + char(Amf3) + encode(message, Writer::ArraysAndNullTextAsEmptyText));
}

QByteArray packReply(const Packet &request, const QVariant &resultOrError)
{
    // Takes the base type, so that it fills ErrorMessage as well as AcknowledgeMessage.
    const auto fillHeader = [&](AcknowledgeMessage &reply) {
        reply.correlationId = value(request.message, "messageId").toString();
        reply.destination = value(request.message, "destination").toString();
        reply.messageId = createMessageId();
        reply.timestamp = double(QDateTime::currentMSecsSinceEpoch());
        const auto clientId = value(request.message, "headers").toMap().value(clientIdHeader).toString();
        // A client that sends no id, or "nil", gets a new one. Any other id is sent back
        // unchanged.
        const bool isNewClient = clientId.isEmpty() || clientId == noClientId;
        reply.headers.insert(clientIdHeader, isNewClient ? createMessageId() : clientId);
    };
    QVariant message;
    const bool isError = resultOrError.metaType() == QMetaType::fromType<ErrorMessage>();
    if (isError) {
        auto reply = resultOrError.value<ErrorMessage>();
        // Must come before setValue(), which stores a copy of the reply.
        fillHeader(reply);
        message.setValue(reply);
    } else {
        AcknowledgeMessage reply;
        reply.body = resultOrError;
        fillHeader(reply);
        message.setValue(reply);
    }
    // Packet::isErrorReply() recognizes errors by this suffix. A failed request with the address
    // "/1" is answered to "/1/onStatus".
    return writePacket(request.addressForReply + QLatin1String(isError ? "/onStatus" : "/onResult"), noAddress,
                       char(Amf3) + encode(message, Writer::Collections));
}

Packet parsePacket(QByteArrayView bytes, const QVariant &expectedMessage)
{
    Packet packet;
    // Gives the Reader an object of the right type to fill. If parsing fails, the message may
    // still be this copy, so callers must look at the error first.
    packet.message = expectedMessage;
    PacketReader envelope{bytes};
    const auto version = envelope.readNumber<quint16>();
    // The count comes from the packet and can be up to 65535, so the loop also ends at the first
    // damage.
    for (auto headers = envelope.readNumber<quint16>(); headers > 0 && !envelope.isDamaged; --headers) {
        envelope.readText();
        envelope.readBytes(1 + 4); // the "must understand" flag, and a length that servers don't fill in
        envelope.skipHeaderValue();
    }
    const auto messageCount = envelope.readNumber<quint16>();
    packet.target = envelope.readText();
    packet.addressForReply = envelope.readText();
    envelope.readBytes(4); // the length of the message
    auto marker = envelope.readNumber<quint8>();
    if (marker == StrictArray) { // a request is a list with one item
        const auto itemCount = envelope.readNumber<quint32>();
        // With any other count, the marker remains StrictArray, and the check below rejects the
        // packet.
        if (itemCount == 1)
            marker = envelope.readNumber<quint8>();
    }
    const bool isVersionKnown = version == 0 || version == 3;
    const bool hasOneAmf3Message = messageCount == 1 && marker == Amf3;
    if (envelope.isDamaged || !isVersionKnown || !hasOneAmf3Message) {
        packet.error = QStringLiteral("no packet of the server's format");
        return packet;
    }
    Reader reader(envelope.unreadBytes);
    // data() detaches the variant from `expectedMessage`, so the caller's object isn't changed.
    if (expectedMessage.isValid())
        reader.read(expectedMessage.metaType(), packet.message.data());
    else
        packet.message = reader.read();
    packet.error = reader.error();
    return packet;
}

} // namespace amf
