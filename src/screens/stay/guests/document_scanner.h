#pragma once

#include "app/window/device_button.h"
#include "base/reply.h"
#include "device/scan.h"

#include <QTimer>

struct FMasterDto;

// A document that nobody asked for replaces nobody who is named already, unless the user says so; nor does the member
// card of somebody else. Whoever's it is may share the room, too.
void offerDocument(const QString &ofWhom, const QString &inPlaceOf, const Reply<> &take,
                   const char *question = "document_in_place", const Reply<> &share = {}, const Reply<> &decline = {});
// A name was typed over that of a known guest, whose record went with it: it may have been a correction.
void offerCorrection(const QString &name, const QString &former, const Reply<> &other, const Reply<> &same);
void withdrawDocument();
// For a question about the same. Answers what brings it back; nothing where nothing was offered.
std::function<void()> setDocumentAside();

// Reads the guests' identity documents, and keeps them with their photos until the guests are saved.
class DocumentScanner : public DeviceButton
{
    Q_OBJECT

public:
    // The device knows what the number means.
    explicit DocumentScanner(int number = 10, bool wantsPhotos = true);
    // What lies on the scanner at this moment is only offered.
    void open(QObject *owner);
    void lookForDocuments();

    // The photo comes later. Who waits for it holds on for some seconds at most.
    void askPhoto(const QString &idNo, const std::shared_ptr<void> &waiting = {});
    // What the guests of a stay were read from, by number, with the photos that have come.
    QHash<QString, ScannedGuest> documentsOf(const FMasterDto &stay) const;
    void forget(const QString &idNo) { documents->remove(idNo); }

    static inline std::chrono::milliseconds patience{4000};

Q_SIGNALS:
    // The documents that lie there; none after a failure.
    void offered(const QList<ScannedGuest> &guests);
    // The user asked for it, or laid another one down.
    void scanned(const ScannedGuest &guest);

private:
    void endUnused();
    void connectAnew();
    void fetchPhoto();
    void givePhotoUp();
    void answered(const DeviceReply &reply);

    const int number;
    const bool wantsPhotos;
    using Documents = QHash<QString, ScannedGuest>;
    static std::shared_ptr<Documents> ofAllForms(); // who was read in one may be saved in another
    const std::shared_ptr<Documents> documents = ofAllForms();
    struct Photo
    {
        QString idNo;
        std::shared_ptr<void> waiting;
    };
    QList<Photo> photosDue;
    QTimer photoLate; // runs while the first of them is on its way
    QPointer<QObject> owner;
    bool isAsked = true;
};
