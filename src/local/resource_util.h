#pragma once

#include "base/reply.h"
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
    QString ownFile(const QString &name) const;

    QString remoteResourceXmlUrl;
    QString description;

    struct Entry
    {
        QString name, version, dirname, url;
    };
    struct Listing
    {
        QString version, description;
        bool force = false;
        QList<Entry> files;
        QString hotel{}; // here alone; none of a listing from before hotels were told apart

        const Entry *find(const QString &name) const;
    };

private:
    ResourceUtil();
    void fetch(qsizetype index);
    void finish();
    QString address(const Entry &entry) const;
    bool isOfHotel() const;

    std::optional<Listing> local;
    Listing remote;
    Latest latest;
};
