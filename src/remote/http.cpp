#include "remote/http.h"

#include <QCoreApplication>
#include <QLoggingCategory>
#include <QNetworkAccessManager>
#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QTimer>

namespace Http {

namespace {

Q_LOGGING_CATEGORY(log, "com.ostrel.net.URLLoader", QtInfoMsg)

struct Cookies : QNetworkCookieJar
{
    using QNetworkCookieJar::QNetworkCookieJar;
    using QNetworkCookieJar::setAllCookies; // protected in QNetworkCookieJar
};

Cookies *cookies()
{
    static QPointer<Cookies> jar;
    if (!jar)
        jar = new Cookies(qApp);
    return jar;
}

// Called when the program exits. The network managers must be deleted before the QCoreApplication, because their
// threads use it.
void deleteNetworkManagers() { qDeleteAll(qApp->findChildren<QNetworkAccessManager *>(Qt::FindDirectChildrenOnly)); }

QNetworkAccessManager *createNetworkManager()
{
    static bool isDeletionRegistered = false;
    if (!isDeletionRegistered) {
        isDeletionRegistered = true;
        qAddPostRoutine(deleteNetworkManagers);
    }
    auto *manager = new QNetworkAccessManager(qApp);
    manager->setCookieJar(cookies());
    cookies()->setParent(qApp); // setCookieJar() has made this manager the owner, but all managers share the cookies
    return manager;
}

// Qt limits the connections per server. Background requests have their own manager, so that they never delay the user.
QNetworkAccessManager *sharedNetworkManager(const Options &options)
{
    static QPointer<QNetworkAccessManager> managerForUser, managerForBackground;
    auto &manager = options.isInBackground ? managerForBackground : managerForUser;
    if (!manager)
        manager = createNetworkManager();
    return manager;
}

QNetworkReply *startRequest(const Options &options, const std::function<QNetworkReply *(QNetworkAccessManager *)> &send)
{
    if (!options.needsOwnConnection)
        return send(sharedNetworkManager(options));
    auto *manager = createNetworkManager();
    auto *reply = send(manager);
    QObject::connect(reply, &QObject::destroyed, manager, &QObject::deleteLater);
    return reply;
}

// The body of a POST request, which can be read only once. If the connection closes before the reply arrives, Qt would
// send the request again, and a payment might be posted twice. With this body, the second attempt fails.
class ReadOnceBody : public QIODevice
{
public:
    explicit ReadOnceBody(const QByteArray &body)
        : body(body)
    {
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return body.size(); }
    bool seek(qint64 position) override { return position == pos(); } // never goes back

protected:
    qint64 readData(char *data, qint64 maxSize) override
    {
        const auto chunk = QByteArrayView(body).sliced(pos(), qMin(maxSize, size() - pos()));
        std::copy(chunk.begin(), chunk.end(), data);
        return chunk.size();
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    const QByteArray body;
};

QNetworkRequest makeRequest(const QUrl &url, const Options &options)
{
    QNetworkRequest request(url);
    for (const auto &[name, value] : options.headers)
        request.setRawHeader(name, value);
    return request;
}

QString urlForLog(const QUrl &url) { return url.toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery); }

QString errorTextOfReply(const QNetworkReply *reply, const Response &response)
{
    if (response.hasTimedOut)
        return QStringLiteral("no answer in time");
    if (response.status < 400)
        return reply->errorString();
    // Qt's own text would contain the URL with its query.
    const auto reason = reply->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
    return QStringLiteral("HTTP %1 %2").arg(response.status).arg(reason);
}

// `postedBody` is nullptr for a GET request.
Response createResponse(QNetworkReply *reply, const QIODevice *postedBody, bool hasTimedOut)
{
    Response response;
    response.status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    response.body = reply->isOpen() ? reply->readAll() : QByteArray();
    const bool hasSentBody = postedBody && postedBody->pos() > 0; // at least a part of it
    response.mayHaveReachedServer = !postedBody || hasSentBody;
    response.hasTimedOut = hasTimedOut;
    response.networkError = reply->error();
    return response;
}

RunningRequest watchReply(QNetworkReply *reply, ResponseCallback done, const Options &options,
                          const QIODevice *postedBody = nullptr)
{
    const auto address = urlForLog(reply->url());
    QObject::connect(reply, &QNetworkReply::redirected, reply, [address](const QUrl &to) {
        qCWarning(log).noquote() << address << "redirects to" << urlForLog(to);
    });
    auto timedOut = std::make_shared<bool>(false);
    if (options.timeout.count() > 0) {
        auto *timeoutTimer = new QTimer(reply); // deleted with the reply, unlike the timer of QTimer::singleShot()
        timeoutTimer->setSingleShot(true);
        timeoutTimer->callOnTimeout(reply, [=] {
            qCInfo(log).noquote().nospace() << "加载:" << address << " 超时"; // "loading ... timed out"
            *timedOut = true;
            reply->abort();
        });
        timeoutTimer->start(options.timeout);
    }
    if (const auto progress = options.progress) {
        const bool isPost = reply->operation() == QNetworkAccessManager::PostOperation;
        QObject::connect(reply, isPost ? &QNetworkReply::uploadProgress : &QNetworkReply::downloadProgress, reply,
                         [progress](qint64 bytes, qint64 all) { progress(bytes, all); });
    }
    QObject::connect(reply, &QNetworkReply::finished, reply, [=] {
        reply->deleteLater();
        auto response = createResponse(reply, postedBody, *timedOut);
        if (response.networkError != QNetworkReply::NoError) {
            response.error = address + QLatin1String(": ") + errorTextOfReply(reply, response);
            qCWarning(log).noquote() << response.error;
        }
        done(response);
    });
    return reply;
}

} // namespace

void RunningRequest::abort()
{
    if (!reply)
        return;
    reply->disconnect(reply); // disconnects the handlers only, not Qt's own connections
    reply->abort();
    reply->deleteLater();
}

bool RunningRequest::isAwaitingResponse() const
{
    return reply && reply->isRunning() && !reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid();
}

RunningRequest get(const QUrl &url, ResponseCallback done, const Options &options)
{
    // "loading ... timeout ..."
    qCInfo(log).noquote().nospace() << "加载:" << urlForLog(url) << " 超时设置:" << options.timeout.count();
    auto *reply = startRequest(options, [&](auto *manager) { return manager->get(makeRequest(url, options)); });
    return watchReply(reply, std::move(done), options);
}

RunningRequest post(const QUrl &url, const QByteArray &contentType, const QByteArray &body, ResponseCallback done,
                    const Options &options)
{
    auto request = makeRequest(url, options);
    request.setHeader(QNetworkRequest::ContentTypeHeader, contentType);
    auto *readOnceBody = new ReadOnceBody(body);
    // A server may close an idle connection just when a request arrives. The client can't know then whether the server
    // has read the request. Only requests that can be repeated therefore reuse an open connection.
    auto postOptions = options;
    if (!options.canBeRepeated)
        postOptions.needsOwnConnection = true;
    auto *reply = startRequest(postOptions, [&](auto *manager) { return manager->post(request, readOnceBody); });
    readOnceBody->setParent(reply);
    return watchReply(reply, std::move(done), options, readOnceBody);
}

RunningRequest postForm(const QUrl &url, const FormData &fields, ResponseCallback done, const Options &options)
{
    QByteArray body;
    for (const auto &[name, value] : fields)
        body += (body.isEmpty() ? "" : "&") + QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value);
    return post(url, "application/x-www-form-urlencoded", body, std::move(done), options);
}

RunningRequest postFile(const QUrl &url, const QString &fileName, const QByteArray &content, ResponseCallback done,
                        const Options &options)
{
    // The boundary must not occur in the file.
    QByteArray boundary = "----mivo";
    while (content.contains(boundary))
        boundary += 'x';
    auto name = fileName.toUtf8();
    name.replace('"', "%22").replace('\r', "").replace('\n', "");
    const auto body = "--" + boundary + "\r\nContent-Disposition: form-data; name=\"Filedata\"; filename=\"" + name +
                      "\"\r\nContent-Type: application/octet-stream\r\n\r\n" + content + "\r\n--" + boundary + "--\r\n";
    return post(url, "multipart/form-data; boundary=" + boundary, body, std::move(done), options);
}

void clearCookies() { cookies()->setAllCookies({}); }

} // namespace Http
