#pragma once

#include "base/callback.h"

#include <QNetworkReply>
#include <chrono>

// Plain HTTP. All requests share one cookie jar with the remote calls, and certificates are always checked.
namespace Http {

struct Response
{
    int status = 0;             // none when no answer began
    bool mayHaveArrived = true; // whether the server may have got what was posted
    QByteArray body;
    bool timedOut = false;
    QNetworkReply::NetworkError networkError = QNetworkReply::NoError;
    QString error; // empty when all went well

    explicit operator bool() const { return error.isEmpty(); }
    QString text() const { return QString::fromUtf8(body); }
};

struct Options
{
    std::chrono::milliseconds timeout{10000}; // for the whole request; 0 or less: none
    QList<std::pair<QByteArray, QByteArray>> headers{};
    Callback<qint64, qint64> progress{}; // bytes done, bytes in all or -1
    bool background = false;             // nobody waits for it
    bool repeatable = false;             // may go on a connection that its server is about to close
    bool ownConnection = false;          // on a connection of its own, whatever holds the others
};

// A request under way.
class Transfer
{
public:
    Transfer(QNetworkReply *reply = nullptr)
        : reply(reply)
    {}
    // Ends it without an answer.
    void abort();
    // Whether it runs, and no answer has begun.
    bool isAwaitingResponse() const;

private:
    QPointer<QNetworkReply> reply;
};

using Done = Callback<Response>;
using Fields = QList<std::pair<QString, QString>>;

Transfer get(const QUrl &url, Done done, const Options &options = {});
// Sent once at most, whatever the connection does, and on a connection of its own unless it is repeatable.
Transfer post(const QUrl &url, const QByteArray &contentType, const QByteArray &body, Done done,
              const Options &options = {});
Transfer postForm(const QUrl &url, const Fields &fields, Done done, const Options &options = {});
Transfer postFile(const QUrl &url, const QString &fileName, const QByteArray &content, Done done,
                  const Options &options = {});

void clearCookies();

} // namespace Http
