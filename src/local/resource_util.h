#pragma once

#include "base/callback.h"
#include "local/update_step.h"

#include <QMap>

// The files that the hotel's server keeps in step on all workstations: pictures and texts. "resource.xml" lists them,
// here and on the server.
class ResourceUtil : public UpdateStep
{
    Q_OBJECT

public:
    static ResourceUtil &getInstance();

    void check() override;
    void update() override;

    // The file to use for a name: the server's, else the one that the program carries, else an empty text.
    QString getFile(const QString &name) const;
    // Where the workstation keeps its own file of a name, whether it exists or not.
    QString workstationPath(const QString &name) const;

    QString remoteResourceXmlUrl;
    QString description;

    struct ResourceFile
    {
        QString name, version, dirname, url;
    };
    struct ResourceList
    {
        QString version, description;
        bool force = false;
        QList<ResourceFile> files;
        QString hotel{}; // here alone; none of a listing from before hotels were told apart

        const ResourceFile *find(const QString &name) const;
    };

private:
    ResourceUtil();
    void fetchFile(qsizetype index);
    void finishUpdate();
    QString fileUrl(const ResourceFile &entry) const;
    bool isForCurrentHotel() const;

    std::optional<ResourceList> localList;
    ResourceList remoteList;
    StaleReplyFilter latest;
};
