#pragma once

#include <QHash>
#include <QTcpServer>
#include <QUrlQuery>

struct HttpRequest
{
    QByteArray method;
    QString path; // without the query
    QUrlQuery query;
    QHash<QByteArray, QByteArray> headers; // names in lower case
    QByteArray body;
    bool isOnReusedConnection = false; // an earlier request has used the same connection

    QByteArray cookie(const QByteArray &name) const;
    QString formField(const QString &name) const;
};

struct HttpResponse
{
    // How the response reaches the client: whole, not at all, or cut off in the middle.
    enum SimulatedDelivery { Complete, NoResponse, Truncated };

    QByteArray body = {};
    int status = 200;
    QByteArray contentType = "text/plain; charset=utf-8";
    QByteArray cookie = {}; // "name=value"
    SimulatedDelivery delivery = Complete;
    int delayMs = 0; // delay before the response is sent
};

// A minimal HTTP/1.1 server for the practice hotel. Accepts only connections from this machine.
class HttpServer : public QObject
{
public:
    using Handler = std::function<HttpResponse(const HttpRequest &)>;
    explicit HttpServer(Handler handler);

    // Port 0 selects a free port.
    bool listen(quint16 port);
    quint16 port() const { return server.serverPort(); }
    QString error() const { return server.errorString(); }
    int delayMs = 0; // delay of each response

private:
    void answerCompleteRequests(QTcpSocket *socket);
    QTcpServer server;
    Handler requestHandler;
};
