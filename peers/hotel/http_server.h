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
    QString field(const QString &name) const;
};

struct HttpAnswer
{
    // How the answer reaches the client: whole, not at all, or broken off in its middle.
    enum Delivery { Whole, Never, Cut };

    QByteArray body = {};
    int status = 200;
    QByteArray type = "text/plain; charset=utf-8";
    QByteArray cookie = {}; // "name=value"
    Delivery delivery = Whole;
    int pause = 0; // before it, in milliseconds
};

// As much of HTTP/1.1 as the client speaks. Answers programs on this machine only.
class HttpServer : public QObject
{
public:
    using Handler = std::function<HttpAnswer(const HttpRequest &)>;
    explicit HttpServer(Handler handler);

    // Port 0 takes a free one.
    bool listen(quint16 port);
    quint16 port() const { return server.serverPort(); }
    QString error() const { return server.errorString(); }
    int pause = 0; // before each answer

private:
    void read(QTcpSocket *socket);
    QTcpServer server;
    Handler handler;
};
