#pragma once

#include "app/window/device_button.h"
#include "base/callback.h"
#include "device/scan.h"

#include <QTimer>

struct FMasterDto;

// A document that nobody asked for replaces nobody who is named already, unless the user says so; nor does the member
// card of somebody else. Whoever's it is may share the room, too.
void showScanNotice(const QString &ofWhom, const QString &inPlaceOf, const Callback<> &take,
                    const char *question = "document_in_place", const Callback<> &share = {},
                    const Callback<> &decline = {});
// A name was typed over that of a known guest, whose record went with it: it may have been a correction.
void showRenameNotice(const QString &name, const QString &former, const Callback<> &other, const Callback<> &same);
void removeScanNotice();
// For a question about the same. Answers what brings it back; nothing where nothing was offered.
std::function<void()> suspendScanNotice();

// Reads the guests' identity documents, and keeps them with their photos until the guests are saved.
class DocumentScanner : public DeviceButton
{
    Q_OBJECT

public:
    // The device knows what the number means.
    explicit DocumentScanner(int number = 10, bool wantsPhotos = true);
    // What lies on the scanner at this moment is only offered.
    void open(QObject *owner);
    void requestDocuments();

    // The photo comes later. Who waits for it holds on for some seconds at most.
    void queuePhoto(const QString &idNo, const std::shared_ptr<void> &waiting = {});
    // What the guests of a stay were read from, by number, with the photos that have come.
    QHash<QString, ScannedGuest> documentsOf(const FMasterDto &stay) const;
    void removeDocument(const QString &idNo) { documents->remove(idNo); }

    static inline std::chrono::milliseconds timeout{4000};

Q_SIGNALS:
    // The documents that lie there; none after a failure.
    void documentsFound(const QList<ScannedGuest> &guests);
    // The user asked for it, or laid another one down.
    void documentScanned(const ScannedGuest &guest);

private:
    void disconnectIfUnused();
    void reconnect();
    void fetchNextPhoto();
    void abandonPhoto();
    void handleReply(const DeviceReply &reply);

    const int number;
    const bool wantsPhotos;
    using Documents = QHash<QString, ScannedGuest>;
    static std::shared_ptr<Documents> sharedDocuments(); // who was read in one may be saved in another
    const std::shared_ptr<Documents> documents = sharedDocuments();
    struct PendingPhoto
    {
        QString idNo;
        std::shared_ptr<void> saveHold;
    };
    QList<PendingPhoto> pendingPhotos;
    QTimer photoTimeout; // runs while the first of them is on its way
    QPointer<QObject> owner;
    bool isScanRequested = true;
};
