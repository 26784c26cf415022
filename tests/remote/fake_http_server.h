#pragma once

#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

// Replies to every HTTP request with the bytes that `createReply` returns, or not at all if they are null. Closes the
// connection if they are shorter than their Content-Length.
class FakeHttpServer : public QTcpServer
{
public:
    std::function<QByteArray(const QByteArray &head, const QByteArray &body)> createReply;
    int requestCount = 0;
    int postDelayMs = 0; // delay of the reply to a POST request

    FakeHttpServer()
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            auto *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] { handleRequest(socket); });
        });
    }
    QString url(const QString &path) const
    {
        return QStringLiteral("http://127.0.0.1:%1/%2").arg(serverPort()).arg(path);
    }
    static QByteArray response(const QByteArray &body, const QByteArray &status = "200 OK",
                               const QByteArray &header = {})
    {
        return "HTTP/1.1 " + status + "\r\n" + header + "Content-Length: " + QByteArray::number(body.size()) +
               "\r\n\r\n" + body;
    }

private:
    static inline const QByteArray endOfHead = "\r\n\r\n";

    static int contentLength(const QByteArray &head)
    {
        const QByteArray name = "content-length:";
        const auto position = head.toLower().indexOf(name);
        return position < 0 ? 0 : head.mid(position + name.size()).split('\r').first().trimmed().toInt();
    }
    void handleRequest(QTcpSocket *socket)
    {
        const auto received = socket->peek(1 << 20);
        const auto head = received.first(qMax(0, received.indexOf(endOfHead)));
        const auto bodyStart = head.size() + endOfHead.size();
        const auto bodySize = contentLength(head);
        if (head.isEmpty() || received.size() < bodyStart + bodySize)
            return;
        socket->skip(bodyStart + bodySize);
        ++requestCount;
        const auto bytes = createReply(head, received.mid(bodyStart, bodySize));
        if (bytes.isNull())
            return;
        if (postDelayMs && head.startsWith("POST"))
            return QTimer::singleShot(postDelayMs, socket, [socket, bytes] { socket->write(bytes); });
        socket->write(bytes);
        const auto headSize = bytes.indexOf(endOfHead);
        if (headSize < 0 || bytes.size() < headSize + endOfHead.size() + contentLength(bytes.first(headSize)))
            socket->disconnectFromHost();
    }
};
