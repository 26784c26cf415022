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

    QByteArray cookie(const QByteArray &name) const;
    // A field of a form body.
    QString formField(const QString &name) const;
};

struct HttpResponse
{
    // How the answer reaches the client: whole, not at all, or broken off in its middle.
    enum Delivery { Complete, NoResponse, Truncated };

    QByteArray body = {};
    int status = 200;
    QByteArray contentType = "text/plain; charset=utf-8";
    QByteArray cookie = {}; // "name=value"
    Delivery delivery = Complete;
    int delayMs = 0; // before it, in milliseconds
};

// As much of HTTP/1.1 as the client speaks. Answers programs on this machine only.
class HttpServer : public QObject
{
public:
    using Handler = std::function<HttpResponse(const HttpRequest &)>;
    explicit HttpServer(Handler handler);

    // Port 0 takes a free one.
    bool listen(quint16 port);
    quint16 port() const { return server.serverPort(); }
    QString error() const { return server.errorString(); }
    int delayMs = 0; // before each answer

private:
    void read(QTcpSocket *socket);
    QTcpServer server;
    Handler handler;
};
