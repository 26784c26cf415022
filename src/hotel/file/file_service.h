#pragma once

#include "hotel/file/file.h"
#include "remote/http.h"
#include "remote/remote.h"

// What is known of the files that belong to guests, bills and accounts.
namespace FileFacadeService {
inline constexpr auto destination = "superFileFacadeService";
inline constexpr auto groupDestination = "superFileFacadeService|group";
inline constexpr Remote<void(UploadFile)> deleteUploadFile{destination, "deleteUploadFile"},
    deleteUploadFileGroup{groupDestination, "deleteUploadFileGroup"};
inline constexpr Remote<QVariant(UploadFile)> findUploadFile{destination, "findUploadFile"},
    findUploadFileGroup{groupDestination, "findUploadFileGroup"};
inline constexpr Remote<QVariant(UploadFileLog)> listUploadFileLog{groupDestination, "listUploadFileLog"},
    listUploadFileLogGroup{groupDestination, "listUploadFileLogGroup"};
} // namespace FileFacadeService

// The files themselves, kept by the hotel's or the group's file service.
namespace FileUtil {

enum Server { HotelServer, GroupServer };

// How a transfer goes on and ends: with `done` or `failed`.
template <class Result>
struct TransferHandlers
{
    Callback<Result> done;
    Callback<QString> failed{};          // why
    Callback<qint64, qint64> progress{}; // bytes done, bytes in all or -1
    Server server = HotelServer;
};

// Sends a file from memory, named by `realName`, and answers its id:
//     FileUtil::saveUploadFileForSingleByteArray(photo, file, {.done = {this, [this](Num id) { ... }}});
Http::Transfer saveUploadFileForSingleByteArray(const QByteArray &content, const UploadFile &file,
                                                const TransferHandlers<Num> &transfer);
// Sends a file of this workstation. With `needExtName` it keeps its extension on the server.
Http::Transfer saveUploadFileForSingle(const QString &path, const UploadFile &file,
                                       const TransferHandlers<Num> &transfer, const std::optional<HotelIds> &hotel = {},
                                       bool needExtName = false);
// The same in the place of the file with the record's id.
Http::Transfer updateUploadFileForSingle(const QString &path, const UploadFile &file,
                                         const TransferHandlers<Num> &transfer,
                                         const std::optional<HotelIds> &hotel = {}, bool needExtName = false);

Http::Transfer loadFile(const QString &fileId, const TransferHandlers<QByteArray> &transfer);
// Into a file of this workstation, which is there only when it is whole.
Http::Transfer downLoadFile(const QString &fileId, const QString &path, const TransferHandlers<QString> &transfer);

// The address of "upload", "update" or "download"; empty without a group server.
QString getLoadUrl(const QString &operation, Server server = HotelServer);
QString getGroupFileServiceUrl();

} // namespace FileUtil
