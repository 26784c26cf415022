#include "remote/http.h"

#include <QCoreApplication>
#include <QLoggingCategory>
#include <QNetworkAccessManager>
#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QTimer>
#include <QUrlQuery>

namespace Http {

namespace {

Q_LOGGING_CATEGORY(log, "com.ostrel.net.URLLoader", QtInfoMsg)

struct Cookies : QNetworkCookieJar
{
    using QNetworkCookieJar::QNetworkCookieJar;
    using QNetworkCookieJar::setAllCookies;
};

Cookies *cookies()
{
    static QPointer<Cookies> cookies;
    if (!cookies)
        cookies = new Cookies(qApp);
    return cookies;
}

// The threads of the managers need the application to the end: as its children they would go a moment too late.
void deleteManagers() { qDeleteAll(qApp->findChildren<QNetworkAccessManager *>(Qt::FindDirectChildrenOnly)); }

QNetworkAccessManager *newManager()
{
    [[maybe_unused]] static const bool ends = (qAddPostRoutine(deleteManagers), true);
    auto *manager = new QNetworkAccessManager(qApp);
    manager->setCookieJar(cookies());
    cookies()->setParent(qApp); // shared
    return manager;
}

// A server gets a few connections at a time. What runs in the background has its own, and so never keeps the user
// waiting.
QNetworkAccessManager *manager(const Options &options)
{
    static std::array<QPointer<QNetworkAccessManager>, 2> managers;
    auto &manager = managers[options.background];
    if (!manager)
        manager = newManager();
    return manager;
}

QNetworkReply *startRequest(const Options &options, const std::function<QNetworkReply *(QNetworkAccessManager *)> &send)
{
    if (!options.ownConnection)
        return send(manager(options));
    auto *own = newManager();
    auto *reply = send(own);
    QObject::connect(reply, &QObject::destroyed, own, &QObject::deleteLater);
    return reply;
}

// Qt sends a request again when the connection closes before the answer. A posted payment must not be posted twice, so
// this body can be read only once.
class ReadOnceBody : public QIODevice
{
public:
    explicit ReadOnceBody(const QByteArray &body)
        : body(body)
    {
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return body.size(); }
    bool seek(qint64 position) override { return position == pos(); }

protected:
    qint64 readData(char *data, qint64 most) override
    {
        const auto piece = QByteArrayView(body).sliced(pos(), qMin(most, size() - pos()));
        std::copy(piece.begin(), piece.end(), data);
        return piece.size();
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    const QByteArray body;
};

QNetworkRequest request(const QUrl &url, const Options &options)
{
    QNetworkRequest request(url);
    for (const auto &[name, value] : options.headers)
        request.setRawHeader(name, value);
    return request;
}

QString urlForLog(const QUrl &url) { return url.toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery); }

Transfer handleReply(QNetworkReply *reply, Done done, const Options &options, const QIODevice *posted = nullptr)
{
    const auto address = urlForLog(reply->url());
    QObject::connect(reply, &QNetworkReply::redirected, reply, [address](const QUrl &to) {
        qCWarning(log).noquote() << address << "redirects to" << urlForLog(to);
    });
    auto timedOut = std::make_shared<bool>(false);
    if (options.timeout.count() > 0) {
        auto *limit = new QTimer(reply); // and ends with it, as a single shot wouldn't
        limit->setSingleShot(true);
        limit->callOnTimeout(reply, [=] {
            qCInfo(log).noquote().nospace() << "加载:" << address << " 超时";
            *timedOut = true;
            reply->abort();
        });
        limit->start(options.timeout);
    }
    if (const auto progress = options.progress) {
        const bool upload = reply->operation() == QNetworkAccessManager::PostOperation;
        QObject::connect(reply, upload ? &QNetworkReply::uploadProgress : &QNetworkReply::downloadProgress, reply,
                         [progress](qint64 bytes, qint64 all) { progress(bytes, all); });
    }
    QObject::connect(reply, &QNetworkReply::finished, reply, [=] {
        reply->deleteLater();
        Response answer;
        answer.status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        answer.body = reply->isOpen() ? reply->readAll() : QByteArray();
        answer.mayHaveArrived = !posted || posted->pos() > 0;
        answer.timedOut = *timedOut;
        answer.networkError = reply->error();
        if (answer.networkError != QNetworkReply::NoError) {
            // Qt's own text for a refused request repeats the address, query included.
            const auto reason = reply->attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
            answer.error = address + QLatin1String(": ") +
                           (answer.timedOut        ? QStringLiteral("no answer in time")
                            : answer.status >= 400 ? QStringLiteral("HTTP %1 %2").arg(answer.status).arg(reason)
                                                   : reply->errorString());
            qCWarning(log).noquote() << answer.error;
        }
        done(answer);
    });
    return reply;
}

} // namespace

void Transfer::abort()
{
    if (!reply)
        return;
    reply->disconnect(reply); // from what waits for it, and not from its own connection
    reply->abort();
    reply->deleteLater();
}

bool Transfer::isAwaitingResponse() const
{
    return reply && reply->isRunning() && !reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid();
}

Transfer get(const QUrl &url, Done done, const Options &options)
{
    qCInfo(log).noquote().nospace() << "加载:" << urlForLog(url) << " 超时设置:" << options.timeout.count();
    return handleReply(startRequest(options, [&](auto *manager) { return manager->get(request(url, options)); }),
                       std::move(done), options);
}

Transfer post(const QUrl &url, const QByteArray &contentType, const QByteArray &body, Done done, const Options &options)
{
    auto post = request(url, options);
    post.setHeader(QNetworkRequest::ContentTypeHeader, contentType);
    auto *once = new ReadOnceBody(body);
    // A server closes connections that have been idle. When it does so as a request arrives, nobody knows whether it
    // was read.
    auto way = options;
    way.ownConnection = way.ownConnection || !way.repeatable;
    auto *reply = startRequest(way, [&](auto *manager) { return manager->post(post, once); });
    once->setParent(reply);
    return handleReply(reply, std::move(done), options, once);
}

Transfer postForm(const QUrl &url, const Fields &fields, Done done, const Options &options)
{
    QByteArray body;
    for (const auto &[name, value] : fields)
        body += (body.isEmpty() ? "" : "&") + QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value);
    return post(url, "application/x-www-form-urlencoded", body, std::move(done), options);
}

Transfer postFile(const QUrl &url, const QString &fileName, const QByteArray &content, Done done,
                  const Options &options)
{
    // No line of the file can be the boundary.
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
