#pragma once

#include "app/window/device_button.h"
#include "device/scan.h"

// Reads the guests' identity documents, and keeps them with their photos until the guests are saved.
class DocumentScanner : public DeviceButton
{
    Q_OBJECT

public:
    DocumentScanner();
    // What lies on the scanner at this moment is only offered.
    void open(QObject *owner);

    // The photo comes later.
    void askPhoto(const QString &idNo);
    const ScannedGuest *document(const QString &idNo) const;
    void forget(const QString &idNo) { documents.remove(idNo); }

Q_SIGNALS:
    // The documents that lie there; none after a failure.
    void offered(const QList<ScannedGuest> &guests);
    // The user asked for it, or laid another one down.
    void scanned(const ScannedGuest &guest);

private:
    void answered(const DeviceReply &reply);

    QHash<QString, ScannedGuest> documents;
    QStringList photosDue;
    bool isAsked = false;
};
