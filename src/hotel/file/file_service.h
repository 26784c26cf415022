#pragma once

#include "hotel/file/file.h"
#include "remote/http.h"
#include "remote/remote.h"

// Records that describe uploaded files. Each file belongs to a guest, a bill or an account.
namespace FileFacadeService {
inline constexpr auto destination = "superFileFacadeService";
inline constexpr auto groupServiceDestination = "superFileFacadeService|group"; // for files of the hotel group
inline constexpr Remote<void(UploadFile)> deleteUploadFile{destination, "deleteUploadFile"},
    deleteUploadFileGroup{groupServiceDestination, "deleteUploadFileGroup"};
inline constexpr Remote<QVariant(UploadFile)> findUploadFile{destination, "findUploadFile"},
    findUploadFileGroup{groupServiceDestination, "findUploadFileGroup"};
inline constexpr Remote<QVariant(UploadFileLog)> listUploadFileLog{groupServiceDestination, "listUploadFileLog"},
    listUploadFileLogGroup{groupServiceDestination, "listUploadFileLogGroup"};
} // namespace FileFacadeService

// Transfers files to and from the file server of the hotel or of the group.
namespace FileUtil {

enum FileServer { HotelFileServer, GroupFileServer };

// Functions that are called during a transfer. At the end, either `done` or `failed` is called.
template <class Result>
struct TransferOptions
{
    Callback<Result> done;
    Callback<QString> failed{};          // error text
    Callback<qint64, qint64> progress{}; // number of transferred bytes, and the total or -1 if it is unknown
    FileServer fileServer = HotelFileServer;
};

// Uploads `content` as a file with the name `file.realName`, and passes the id of the file to `done`:
//     FileUtil::saveUploadFileForSingleByteArray(photo, file, {.done = {this, [this](Num id) { ... }}});
Http::RunningRequest saveUploadFileForSingleByteArray(const QByteArray &content, const UploadFile &file,
                                                      const TransferOptions<Num> &transfer);
// Uploads a local file. `hotel` is the hotel that the file belongs to; it isn't needed for a file of the group. Set
// `needExtName` if the file needs its extension on the server, too.
Http::RunningRequest saveUploadFileForSingle(const QString &path, const UploadFile &file,
                                             const TransferOptions<Num> &transfer,
                                             const std::optional<HotelIds> &hotel = {}, bool needExtName = false);
// Replaces the uploaded file that has the id `file.id`.
Http::RunningRequest updateUploadFileForSingle(const QString &path, const UploadFile &file,
                                               const TransferOptions<Num> &transfer,
                                               const std::optional<HotelIds> &hotel = {}, bool needExtName = false);

Http::RunningRequest downloadFileContent(const QString &fileId, const TransferOptions<QByteArray> &transfer);
// Downloads a file to `path`. The local file is only created after the download was successful.
Http::RunningRequest downLoadFile(const QString &fileId, const QString &path, const TransferOptions<QString> &transfer);

// Returns the URL for the operation "upload", "update" or "download". Returns an empty string if the hotel group has no
// server.
QString getLoadUrl(const QString &operation, FileServer server = HotelFileServer);
QString getGroupFileServiceUrl();

} // namespace FileUtil
