#pragma once

#include "base/callback.h"
#include "local/update_step.h"

#include <QMap>

namespace Http {
struct Response;
}

// Pictures and texts that the server distributes to all workstations. The server lists the latest versions in a file
// "resource.xml", and the workstation has such a file for the versions that it has downloaded.
class ResourceUtil : public UpdateStep
{
    Q_OBJECT

public:
    static ResourceUtil &getInstance();

    void check() override;
    void update() override;

    // Returns the path of the downloaded file. If it doesn't exist, returns that of the built-in one or an empty text.
    QString getFile(const QString &name) const;
    // Returns the path for the downloaded file, even if it doesn't exist yet.
    QString downloadedFilePath(const QString &name) const;

    QString remoteResourceXmlUrl; // set when the user has selected a server, before check()
    QString description;          // of the latest version, for the user

    struct ResourceFile
    {
        QString name;
        QString version; // a file with the version "auto" is downloaded at each update
        QString dirname; // the subfolder for the file; empty if it needs none
        QString url;     // may be relative to the URL of resource.xml
    };
    struct ResourceFileList
    {
        QString version, description;
        bool force = false; // the user can't log in without these files
        QList<ResourceFile> files;
        // The hotel whose files were downloaded. Empty if an older version of the program has written the list.
        QString hotel{};

        const ResourceFile *find(const QString &name) const; // nullptr if the list doesn't contain the file
    };

private:
    ResourceUtil();
    void handleRemoteList(const std::optional<ResourceFileList> &list);
    void downloadFilesStartingAt(qsizetype index);
    bool isDownloadNeeded(const ResourceFile &file) const;
    void storeDownloadedFile(qsizetype index, const ResourceFile &file, const Http::Response &response);
    const ResourceFile *findLocalFile(const QString &name) const;
    void finishUpdate();
    QString fileUrl(const ResourceFile &file) const;
    bool areFilesForSelectedHotel() const;

    std::optional<ResourceFileList> localList; // the downloaded files; nullopt if there are none
    ResourceFileList remoteList;               // the latest files on the server
    StaleReplyFilter ifLatestCheck;            // ignores a reply if check() was called again meanwhile
};
