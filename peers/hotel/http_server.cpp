/*
 * Turns the byte stream of each connection into requests and passes them one by one to the handler
 * given to the constructor. Incoming bytes stay in the socket's buffer until a whole request has
 * arrived, so no parsing state is kept between signals. The handler's result is written back to
 * the same socket, at once or after a delay, and the connection stays open for further requests
 * unless a response is truncated.
 */
#include "http_server.h"

#include <QTcpSocket>
#include <QTimer>

namespace {

constexpr qsizetype maxHeaderSize = 64 * 1024, maxBodySize = 64 * 1024 * 1024;

// Tests can order the practice hotel to send no response or only half of it, to see how the client reacts.
void sendResponse(QTcpSocket *socket, const HttpResponse &response)
{
    if (response.delivery == HttpResponse::NoResponse)
        return;
    QByteArray head = "HTTP/1.1 " + QByteArray::number(response.status) + (response.status < 400 ? " OK" : " Failed") +
                      "\r\nContent-Type: " + response.contentType +
                      "\r\nContent-Length: " + QByteArray::number(response.body.size()) + "\r\n";
    if (!response.cookie.isEmpty())
        head += "Set-Cookie: " + response.cookie + "; Path=/; HttpOnly\r\n";
    socket->write(head + "\r\n");
    if (response.delivery == HttpResponse::Complete) {
        socket->write(response.body);
    } else {
        // The header has already announced the full size, so the client can tell that data is
        // missing: of 10 bytes it gets 5, then the connection closes.
        socket->write(response.body.first(response.body.size() / 2));
        socket->disconnectFromHost();
    }
}

} // namespace

QByteArray HttpRequest::cookie(const QByteArray &name) const
{
    // Comparing with the "=" included keeps "id" from matching a cookie named "id2".
    for (const auto &piece : headers.value("cookie").split(';'))
        if (piece.trimmed().startsWith(name + '='))
            return piece.trimmed().mid(name.size() + 1);
    return {};
}

QString HttpRequest::formField(const QString &name) const
{
    auto form = body; // contains "+" for a blank, which QUrlQuery would keep
    // The blanks are put in before the percent codes are decoded, so a real plus survives:
    // "a+b%2Bc" becomes "a b+c".
    return QUrlQuery(QString::fromUtf8(form.replace('+', ' '))).queryItemValue(name, QUrl::FullyDecoded);
}

HttpServer::HttpServer(Handler handler)
    : requestHandler(std::move(handler))
{
    connect(&server, &QTcpServer::newConnection, this, [this] {
        while (auto *socket = server.nextPendingConnection()) {
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] { answerCompleteRequests(socket); });
            connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        }
    });
}

bool HttpServer::listen(quint16 port) { return server.listen(QHostAddress::LocalHost, port); }

// The received data can contain several requests, and end in the middle of one.
void HttpServer::answerCompleteRequests(QTcpSocket *socket)
{
    // Ends the loop after a truncated response, which has begun to close the connection.
    while (socket->state() == QTcpSocket::ConnectedState) {
        const auto received = socket->peek(maxHeaderSize); // it stays in the socket until the request is complete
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
            const auto nameSize = line.indexOf(':'); // -1 if the line is invalid
            // An invalid line is stored whole under an empty name. If a name is repeated, the last
            // value wins.
            request.headers.insert(line.first(qMax(0, nameSize)).toLower(), line.mid(nameSize + 1).trimmed());
        }
        const auto bodyStart = headSize + 4; // after the empty line
        // Gives 0 if the header is missing or not a number, so the request then has no body.
        const auto bodySize = request.headers.value("content-length").toLongLong();
        if (requestLine.size() != 3 || bodySize < 0 || bodySize > maxBodySize) {
            socket->abort();
            return;
        }
        // With the empty line found at 100 and a body of 20 bytes, 124 bytes must have arrived.
        // Otherwise the next readyRead parses the header again.
        const bool isComplete = socket->bytesAvailable() >= bodyStart + bodySize;
        if (!isComplete)
            return;
        socket->skip(bodyStart);
        request.body = socket->read(bodySize);

        const QUrl address(QString::fromLatin1(requestLine[1]));
        request.method = requestLine[0];
        request.path = address.path();
        request.query = QUrlQuery(address);
        request.isOnReusedConnection = socket->property("isReused").toBool();
        socket->setProperty("isReused", true);
        const auto response = requestHandler(request);
        // The longer delay counts, not the sum: 200 and 500 give 500. As the timer's context, the
        // socket cancels the response if it is deleted first.
        if (const int delay = std::max(delayMs, response.delayMs); delay > 0)
            QTimer::singleShot(delay, socket, [socket, response] { sendResponse(socket, response); });
        else
            sendResponse(socket, response);
    }
}
