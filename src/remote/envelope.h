#pragma once

#include "base/record.h"

// The messages of remote calls and the packets that carry them over HTTP, one message a packet. Client and server
// write and read them with the same functions.
struct AbstractMessage : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "flex.messaging.messages")
    FIELD(QString, messageId)
    FIELD(QString, clientId)
    FIELD(QString, destination)
    FIELD(QVariantMap, headers)
    FIELD(QVariant, body)
    FIELD(double, timestamp, 0)
    FIELD(double, timeToLive, 0)
};

// A call: its body is the list of arguments.
struct RemotingMessage : AbstractMessage
{
    Q_GADGET
    FIELD(QString, operation)
    FIELD(QString, source)
};

struct CommandMessage : AbstractMessage
{
    Q_GADGET
    FIELD(QString, correlationId)
    FIELD(int, operation, 0)
};

// An answer: its body is the result.
struct AcknowledgeMessage : AbstractMessage
{
    Q_GADGET
    FIELD(QString, correlationId)
};

struct ErrorMessage : AcknowledgeMessage
{
    Q_GADGET
    FIELD(QString, faultCode)
    FIELD(QString, faultString)
    FIELD(QString, faultDetail)
    FIELD(QVariantMap, extendedData)
};

namespace amf {

inline constexpr QLatin1String contentType("application/x-amf");
// The header that names the client: the server gives the name with its first answer.
inline constexpr QLatin1String clientIdHeader("DSId");
inline constexpr QLatin1String noClientId("nil");

QString newId();

struct Packet
{
    QString target;   // "/1/onResult"
    QString response; // where the answer goes: "/1"
    QVariant message;
    QString error; // why it can't be read; empty when all went well

    bool isError() const { return target.endsWith(QLatin1String("/onStatus")); }
};

QByteArray packRequest(const QVariant &message);
// The packet that answers a request: with a result, or with an ErrorMessage. Texts and fields that every answer has are
// filled in.
QByteArray packReply(const Packet &request, const QVariant &resultOrError);
// The message is read into the type that `message` holds; without one, into the type that the wire names.
Packet unpack(QByteArrayView bytes, const QVariant &message = {});

} // namespace amf
