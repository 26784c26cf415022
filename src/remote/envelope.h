#pragma once

#include "base/record.h"

// The messages for remote calls and their replies. Each is sent over HTTP in its own packet. The simulated hotel server
// in peers/hotel uses these types, too.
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

// A call, with the list of arguments as its body.
struct RemotingMessage : AbstractMessage
{
    Q_GADGET
    FIELD(QString, operation)
    FIELD(QString, source)
};

// A message to the server itself instead of one of its services. This program sends none.
struct CommandMessage : AbstractMessage
{
    Q_GADGET
    FIELD(QString, correlationId)
    FIELD(int, operation, 0)
};

// A reply, with the result as its body.
struct AcknowledgeMessage : AbstractMessage
{
    Q_GADGET
    FIELD(QString, correlationId) // the messageId of the call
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
// The client's id, which the server assigns in its first reply.
inline constexpr QLatin1String clientIdHeader("DSId");
inline constexpr QLatin1String noClientId("nil"); // before the first reply

QString createMessageId();

struct Packet
{
    QString target;          // "/1/onResult"
    QString addressForReply; // "/1"
    QVariant message;
    QString error; // parse error, if any

    bool isErrorReply() const { return target.endsWith(QLatin1String("/onStatus")); }
};

QByteArray packRequest(const QVariant &message);
// Used by the simulated server. Also fills in the ids and the timestamp of the reply.
QByteArray packReply(const Packet &request, const QVariant &resultOrError);
// Reads a packet, and converts its message to the type of `expectedMessage`, if that is set.
Packet parsePacket(QByteArrayView bytes, const QVariant &expectedMessage = {});

} // namespace amf
