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

QByteArray pack(const QString &target, const QString &response, const QByteArray &body)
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

struct Opener
{
    QByteArrayView bytes;
    bool broken = false;

    template <class T>
    T number()
    {
        const auto raw = take(sizeof(T));
        return broken ? T() : qFromBigEndian<T>(raw.data());
    }
    QByteArrayView take(qsizetype size)
    {
        broken |= size > bytes.size();
        if (broken)
            return {};
        const auto taken = bytes.first(size);
        bytes = bytes.sliced(size);
        return taken;
    }
    QString text() { return QString::fromUtf8(take(number<quint16>())); }

    // Headers hold plain values, none of which is of interest.
    void skipValue()
    {
        switch (number<quint8>()) {
        case Number:
            take(8);
            break;
        case Boolean:
            take(1);
            break;
        case String:
            text();
            break;
        case Null:
        case Undefined:
            break;
        case Amf3: {
            Reader reader(bytes);
            reader.read();
            broken |= !reader.error().isEmpty();
            take(reader.position());
            break;
        }
        default:
            broken = true;
        }
    }
};

} // namespace

QString newId() { return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(); }

QByteArray packRequest(const QVariant &message)
{
    QByteArray body(1, StrictArray);
    append<quint32>(body, 1);
    return pack(QStringLiteral("null"), QStringLiteral("/1"), body + char(Amf3) + encode(message, Writer::Request));
}

QByteArray packAnswer(const Packet &request, const QVariant &resultOrError)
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
    return pack(request.response + QLatin1String(failed ? "/onStatus" : "/onResult"), QStringLiteral("null"),
                char(Amf3) + encode(message, Writer::Collections));
}

Packet unpack(QByteArrayView bytes, const QVariant &message)
{
    Packet packet;
    packet.message = message;
    Opener opener{bytes};
    const auto version = opener.number<quint16>();
    for (auto headers = opener.number<quint16>(); headers > 0 && !opener.broken; --headers) {
        opener.text();
        opener.take(1 + 4); // whether it must be understood, and a length that servers don't fill in
        opener.skipValue();
    }
    const auto messages = opener.number<quint16>();
    packet.target = opener.text();
    packet.response = opener.text();
    opener.take(4);
    auto marker = opener.number<quint8>();
    if (marker == StrictArray && opener.number<quint32>() == 1)
        marker = opener.number<quint8>();
    if (opener.broken || (version != 0 && version != 3) || messages != 1 || marker != Amf3) {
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
