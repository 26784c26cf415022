#include "http_server.h"

#include <QTcpSocket>
#include <QTimer>

namespace {

constexpr qsizetype maxHeaderSize = 64 * 1024, maxBodySize = 64 * 1024 * 1024;

void sendResponse(QTcpSocket *socket, const HttpResponse &answer)
{
    if (answer.delivery == HttpResponse::NoResponse)
        return;
    QByteArray head = "HTTP/1.1 " + QByteArray::number(answer.status) + (answer.status < 400 ? " OK" : " Failed") +
                      "\r\nContent-Type: " + answer.contentType +
                      "\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n";
    if (!answer.cookie.isEmpty())
        head += "Set-Cookie: " + answer.cookie + "; Path=/; HttpOnly\r\n";
    socket->write(head + "\r\n");
    if (answer.delivery == HttpResponse::Complete) {
        socket->write(answer.body);
    } else {
        socket->write(answer.body.first(answer.body.size() / 2));
        socket->disconnectFromHost();
    }
}

} // namespace

QByteArray HttpRequest::cookie(const QByteArray &name) const
{
    for (const auto &piece : headers.value("cookie").split(';'))
        if (piece.trimmed().startsWith(name + '='))
            return piece.trimmed().mid(name.size() + 1);
    return {};
}

QString HttpRequest::formField(const QString &name) const
{
    auto form = body;
    return QUrlQuery(QString::fromUtf8(form.replace('+', ' '))).queryItemValue(name, QUrl::FullyDecoded);
}

HttpServer::HttpServer(Handler handler)
    : requestHandler(std::move(handler))
{
    connect(&server, &QTcpServer::newConnection, this, [this] {
        while (auto *socket = server.nextPendingConnection()) {
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] { readRequest(socket); });
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        }
    });
}

bool HttpServer::listen(quint16 port) { return server.listen(QHostAddress::LocalHost, port); }

void HttpServer::readRequest(QTcpSocket *socket)
{
    while (socket->state() == QTcpSocket::ConnectedState) {
        const auto received = socket->peek(maxHeaderSize);
        const auto headSize = received.indexOf("\r\n\r\n");
        if (headSize < 0) {
            if (received.size() == maxHeaderSize)
                socket->abort();
            return;
        }
        HttpRequest request;
        auto lines = received.first(headSize).split('\n');
        const auto requestLine = lines.takeFirst().trimmed().split(' ');
        for (const auto &line : lines) {
            const auto nameSize = line.indexOf(':');
            request.headers.insert(line.first(qMax(0, nameSize)).toLower(), line.mid(nameSize + 1).trimmed());
        }
        const auto bodyStart = headSize + 4;
        const auto bodySize = request.headers.value("content-length").toLongLong();
        if (requestLine.size() != 3 || bodySize < 0 || bodySize > maxBodySize)
            return socket->abort();
        if (socket->bytesAvailable() < bodyStart + bodySize)
            return;
        socket->skip(bodyStart);
        request.body = socket->read(bodySize);

        const QUrl address(QString::fromLatin1(requestLine[1]));
        request.method = requestLine[0];
        request.path = address.path();
        request.query = QUrlQuery(address);
        request.isOnReusedConnection = socket->property("isReused").toBool();
        socket->setProperty("isReused", true);
        const auto answer = requestHandler(request);
        if (const int delay = std::max(delayMs, answer.delayMs); delay > 0)
            QTimer::singleShot(delay, socket, [socket, answer] { sendResponse(socket, answer); });
        else
            sendResponse(socket, answer);
    }
}
