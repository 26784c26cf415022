#include "hotel/file/file_service.h"

#include "base/program/config.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/staff/session.h"
#include "remote/remote_conn.h"

#include <QFile>
#include <QSaveFile>
#include <QTimer>

namespace FileUtil {

namespace {

// Returns the URL of a request to the file server. Encodes all special characters, so that a "+" or "&" in a remark is
// preserved.
QUrl buildRequestUrl(const QString &operation, FileServer server, const Http::FormData &fields)
{
    QStringList query;
    for (const auto &[name, value] : fields)
        query += name + u'=' + QString::fromLatin1(QUrl::toPercentEncoding(value));
    return QUrl(getLoadUrl(operation, server) + u'?' + query.join(u'&'));
}

template <class Result>
Http::Options httpOptions(const TransferOptions<Result> &transfer)
{
    return {.timeout = std::chrono::seconds(LoadConfig::requestTimeout), .progress = transfer.progress};
}

QString uploadErrorText(const Http::Response &response)
{
    if (response) // the server has replied, but without the id of the file
        return Language::text("fault_no_acknowledge");
    const bool isRefused = response.status >= 400;
    const bool mayHaveArrived = response.mayHaveReachedServer && !isRefused;
    if (!mayHaveArrived)
        return response.error;
    return Language::text(response.hasTimedOut ? "fault_timed_out" : "fault_in_doubt");
}

Http::RunningRequest send(const QUrl &url, const QString &name, const QByteArray &content,
                          const TransferOptions<Num> &transfer)
{
    const auto handleReply = [transfer](const Http::Response &response) {
        const Num id = response ? response.text().trimmed().toLongLong() : 0;
        if (id > 0)
            transfer.done(id);
        else
            transfer.failed(uploadErrorText(response));
    };
    return Http::postFile(url, name, content, {UserManager::sessionContext(), handleReply}, httpOptions(transfer));
}

Http::RunningRequest sendLocalFile(const QString &operation, const QString &path, const UploadFile &file,
                                   const TransferOptions<Num> &transfer, const std::optional<HotelIds> &hotel,
                                   bool needExtName)
{
    QFile localFile(path);
    if (!localFile.open(QIODevice::ReadOnly)) {
        // As after a failed request, `failed` is only called after this function has returned.
        QTimer::singleShot(0, [=, error = localFile.errorString()] { transfer.failed(error); });
        return {};
    }
    Http::FormData fields{{"serviceId", file.serviceId.toString()},
                          {"serviceName", file.serviceName},
                          {"fileType", file.fileType},
                          {"userCode", UserManager::getUserCode()},
                          {"remark", file.remark}};
    if (hotel)
        fields += Http::FormData{{"hotelGroupId", hotel->group.toString()}, {"hotelId", hotel->hotel.toString()}};
    if (!file.dirCode.isNull())
        fields.emplaceBack("dirCode", file.dirCode);
    if (needExtName)
        fields.emplaceBack("needExtName", "1");
    if (operation == u"update")
        fields.emplaceBack("id", file.id.toString());
    return send(buildRequestUrl(operation, transfer.fileServer, fields), path.section(u'/', -1), localFile.readAll(),
                transfer);
}

} // namespace

Http::RunningRequest saveUploadFileForSingleByteArray(const QByteArray &content, const UploadFile &file,
                                                      const TransferOptions<Num> &transfer)
{
    Http::FormData fields{{"a", "1"}}; // has no meaning, but is always sent first
    for (const auto &[name, value] : Http::FormData{{"serviceName", file.serviceName},
                                                    {"serviceId", file.serviceId.toString()},
                                                    {"dirCode", file.dirCode},
                                                    {"remark", file.remark},
                                                    {"fileType", file.fileType}})
        if (!value.isNull())
            fields.emplaceBack(name, value);
    fields.emplaceBack("userCode", UserManager::getUserCode());
    if (transfer.fileServer == HotelFileServer)
        fields += Http::FormData{{"hotelGroupId", UserManager::getHotelGroupId().toString()},
                                 {"hotelId", UserManager::getHotelId().toString()}};
    return send(buildRequestUrl("upload", transfer.fileServer, fields), file.realName, content, transfer);
}

Http::RunningRequest saveUploadFileForSingle(const QString &path, const UploadFile &file,
                                             const TransferOptions<Num> &transfer, const std::optional<HotelIds> &hotel,
                                             bool needExtName)
{
    return sendLocalFile("upload", path, file, transfer, hotel, needExtName);
}

Http::RunningRequest updateUploadFileForSingle(const QString &path, const UploadFile &file,
                                               const TransferOptions<Num> &transfer,
                                               const std::optional<HotelIds> &hotel, bool needExtName)
{
    return sendLocalFile("update", path, file, transfer, hotel, needExtName);
}

Http::RunningRequest downloadFileContent(const QString &fileId, const TransferOptions<QByteArray> &transfer)
{
    const auto handleReply = [transfer](const Http::Response &response) {
        if (response)
            transfer.done(response.body);
        else
            transfer.failed(response.error);
    };
    return Http::get(buildRequestUrl("download", transfer.fileServer, {{"id", fileId}}),
                     {UserManager::sessionContext(), handleReply}, httpOptions(transfer));
}

Http::RunningRequest downLoadFile(const QString &fileId, const QString &path, const TransferOptions<QString> &transfer)
{
    const auto saveToPath = [transfer, path](const QByteArray &content) {
        QSaveFile file(path);
        if (file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.commit())
            transfer.done(path);
        else
            transfer.failed(file.errorString());
    };
    return downloadFileContent(fileId, {.done = {UserManager::sessionContext(), saveToPath},
                                        .failed = transfer.failed,
                                        .progress = transfer.progress,
                                        .fileServer = transfer.fileServer});
}

QString getLoadUrl(const QString &operation, FileServer server)
{
    if (server == HotelFileServer)
        return RemoteConn::serverContextUrl() + LoadConfig::varoFileService + operation;
    const auto group = getGroupFileServiceUrl();
    return group.isEmpty() ? group : group + operation;
}

QString getGroupFileServiceUrl()
{
    const auto &url = RemoteConn::GROUP_URL;
    return StringUtils::isNotEmpty(url) ? url + u'/' + LoadConfig::varoFileService : QStringLiteral("");
}

} // namespace FileUtil
