#pragma once

#include "hotel/file/file.h"
#include "remote/http.h"
#include "remote/remote.h"

// What is known of the files that belong to guests, bills and accounts.
namespace FileFacadeService {
inline constexpr auto destination = "superFileFacadeService";
inline constexpr auto group = "superFileFacadeService|group";
inline constexpr Remote<void(UploadFile)> deleteUploadFile{destination, "deleteUploadFile"},
    deleteUploadFileGroup{group, "deleteUploadFileGroup"};
inline constexpr Remote<QVariant(UploadFile)> findUploadFile{destination, "findUploadFile"},
    findUploadFileGroup{group, "findUploadFileGroup"};
inline constexpr Remote<QVariant(UploadFileLog)> listUploadFileLog{group, "listUploadFileLog"},
    listUploadFileLogGroup{group, "listUploadFileLogGroup"};
} // namespace FileFacadeService

// The files themselves, kept by the hotel's or the group's file service.
namespace FileUtil {

enum Server { HotelServer, GroupServer };

// How a transfer goes on and ends: with `done` or `failed`.
template <class Result>
struct Transfer
{
    Reply<Result> done;
    Reply<QString> failed{};          // why
    Reply<qint64, qint64> progress{}; // bytes done, bytes in all or -1
    Server server = HotelServer;
};

// Sends a file from memory, named by `realName`, and answers its id:
//     FileUtil::saveUploadFileForSingleByteArray(photo, file, {.done = {this, [this](Num id) { ... }}});
Http::Transfer saveUploadFileForSingleByteArray(const QByteArray &content, const UploadFile &file,
                                                const Transfer<Num> &transfer);
// Sends a file of this workstation. With `needExtName` it keeps its extension on the server.
Http::Transfer saveUploadFileForSingle(const QString &path, const UploadFile &file, const Transfer<Num> &transfer,
                                       const std::optional<HotelIds> &hotel = {}, bool needExtName = false);
// The same in the place of the file with the record's id.
Http::Transfer updateUploadFileForSingle(const QString &path, const UploadFile &file, const Transfer<Num> &transfer,
                                         const std::optional<HotelIds> &hotel = {}, bool needExtName = false);

Http::Transfer loadFile(const QString &fileId, const Transfer<QByteArray> &transfer);
// Into a file of this workstation, which is there only when it is whole.
Http::Transfer downLoadFile(const QString &fileId, const QString &path, const Transfer<QString> &transfer);

// The address of "upload", "update" or "download"; empty without a group server.
QString getLoadUrl(const QString &operation, Server server = HotelServer);
QString getGroupFileServiceUrl();

} // namespace FileUtil
