#pragma once

#include "base/callback.h"

#include <QNetworkReply>
#include <chrono>

// Sends HTTP requests. They share their cookies with the remote calls, so they belong to the same session. Certificates
// are always checked.
namespace Http {

struct Response
{
    int status = 0;                   // the HTTP status, or 0 if the server hasn't responded
    bool mayHaveReachedServer = true; // whether the server may have received the posted body
    QByteArray body;
    bool hasTimedOut = false;
    QNetworkReply::NetworkError networkError = QNetworkReply::NoError;
    QString error; // empty on success

    explicit operator bool() const { return error.isEmpty(); }
    QString text() const { return QString::fromUtf8(body); }
};

struct Options
{
    std::chrono::milliseconds timeout{10000}; // for the whole request; 0 or less means none
    QList<std::pair<QByteArray, QByteArray>> headers{};
    Callback<qint64, qint64> progress{}; // transferred bytes, total bytes or -1
    bool isInBackground = false;         // the user isn't waiting for the response
    bool canBeRepeated = false;          // can be sent again if it fails, so an open connection may be reused
    bool needsOwnConnection = false;     // opens a new connection, even if all others are busy
};

// A running request.
class RunningRequest
{
public:
    RunningRequest(QNetworkReply *reply = nullptr)
        : reply(reply)
    {}
    // Cancels the request without calling its callback.
    void abort();
    bool isAwaitingResponse() const;

private:
    QPointer<QNetworkReply> reply;
};

using ResponseCallback = Callback<Response>;
using FormData = QList<std::pair<QString, QString>>;

RunningRequest get(const QUrl &url, ResponseCallback done, const Options &options = {});
// Never sends the request twice, even if the connection fails. Opens a new connection, unless `canBeRepeated` is set.
RunningRequest post(const QUrl &url, const QByteArray &contentType, const QByteArray &body, ResponseCallback done,
                    const Options &options = {});
RunningRequest postForm(const QUrl &url, const FormData &fields, ResponseCallback done, const Options &options = {});
RunningRequest postFile(const QUrl &url, const QString &fileName, const QByteArray &content, ResponseCallback done,
                        const Options &options = {});

void clearCookies();

} // namespace Http
