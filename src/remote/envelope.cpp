#include "remote/envelope.h"

#include "remote/amf.h"

#include <QUuid>
#include <QtEndian>

#include "moc_envelope.cpp"

RECORDS(RemotingMessage, CommandMessage, AcknowledgeMessage, ErrorMessage)

namespace amf {

namespace {

// The envelope is in the older AMF 0; this marker switches to AMF 3.
enum Marker { Number = 0, Boolean = 1, String = 2, Null = 5, Undefined = 6, StrictArray = 10, Amf3 = 17 };

template <class T>
void append(QByteArray &bytes, T number)
{
    char raw[sizeof(T)];
    qToBigEndian(number, raw);
    bytes.append(raw, sizeof(T));
}

QByteArray writePacket(const QString &target, const QString &response, const QByteArray &body)
{
    QByteArray bytes;
    append<quint16>(bytes, 3); // version
    append<quint16>(bytes, 0); // headers
    append<quint16>(bytes, 1); // messages
    for (const auto &address : {target.toUtf8(), response.toUtf8()}) {
        append(bytes, quint16(address.size()));
        bytes.append(address);
    }
    append(bytes, quint32(body.size()));
    return bytes + body;
}

struct PacketReader
{
    QByteArrayView bytes;
    bool isDamaged = false;

    template <class T>
    T readNumber()
    {
        const auto raw = readBytes(sizeof(T));
        return isDamaged ? T() : qFromBigEndian<T>(raw.data());
    }
    QByteArrayView readBytes(qsizetype size)
    {
        isDamaged |= size > bytes.size();
        if (isDamaged)
            return {};
        const auto taken = bytes.first(size);
        bytes = bytes.sliced(size);
        return taken;
    }
    QString readText() { return QString::fromUtf8(readBytes(readNumber<quint16>())); }

    // Headers hold plain values, none of which is of interest.
    void skipValue()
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
            Reader reader(bytes);
            reader.read();
            isDamaged |= !reader.error().isEmpty();
            readBytes(reader.position());
            break;
        }
        default:
            isDamaged = true;
        }
    }
};

} // namespace

QString newId() { return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(); }

QByteArray packRequest(const QVariant &message)
{
    QByteArray body(1, StrictArray);
    append<quint32>(body, 1);
    return writePacket(QStringLiteral("null"), QStringLiteral("/1"),
                       body + char(Amf3) + encode(message, Writer::Request));
}

QByteArray packReply(const Packet &request, const QVariant &resultOrError)
{
    const auto fill = [&](AcknowledgeMessage &answer) {
        answer.correlationId = value(request.message, "messageId").toString();
        answer.destination = value(request.message, "destination").toString();
        answer.messageId = newId();
        answer.timestamp = double(QDateTime::currentMSecsSinceEpoch());
        const auto client = value(request.message, "headers").toMap().value(clientIdHeader).toString();
        answer.headers.insert(clientIdHeader, client.isEmpty() || client == noClientId ? newId() : client);
    };
    QVariant message;
    const bool failed = resultOrError.metaType() == QMetaType::fromType<ErrorMessage>();
    if (failed) {
        auto answer = resultOrError.value<ErrorMessage>();
        fill(answer);
        message.setValue(answer);
    } else {
        AcknowledgeMessage answer;
        answer.body = resultOrError;
        fill(answer);
        message.setValue(answer);
    }
    return writePacket(request.response + QLatin1String(failed ? "/onStatus" : "/onResult"), QStringLiteral("null"),
                       char(Amf3) + encode(message, Writer::Collections));
}

Packet unpack(QByteArrayView bytes, const QVariant &message)
{
    Packet packet;
    packet.message = message;
    PacketReader opener{bytes};
    const auto version = opener.readNumber<quint16>();
    for (auto headers = opener.readNumber<quint16>(); headers > 0 && !opener.isDamaged; --headers) {
        opener.readText();
        opener.readBytes(1 + 4); // whether it must be understood, and a length that servers don't fill in
        opener.skipValue();
    }
    const auto messages = opener.readNumber<quint16>();
    packet.target = opener.readText();
    packet.response = opener.readText();
    opener.readBytes(4);
    auto marker = opener.readNumber<quint8>();
    if (marker == StrictArray && opener.readNumber<quint32>() == 1)
        marker = opener.readNumber<quint8>();
    if (opener.isDamaged || (version != 0 && version != 3) || messages != 1 || marker != Amf3) {
        packet.error = QStringLiteral("no packet of the server's format");
        return packet;
    }
    Reader reader(opener.bytes);
    if (message.isValid())
        reader.read(message.metaType(), packet.message.data());
    else
        packet.message = reader.read();
    packet.error = reader.error();
    return packet;
}

} // namespace amf
