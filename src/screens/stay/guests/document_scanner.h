#pragma once

#include "app/window/device_status_button.h"
#include "base/callback.h"
#include "device/scan.h"

#include <QTimer>

struct FMasterDto; // a stay

// The functions that askToReplaceGuest() calls after the user's answer. If `addAsSharer` is set, the user can also add
// the person as a co-guest.
struct GuestReplacementAnswers
{
    Callback<> yes{}, addAsSharer{}, no{};
};
// Shows a notice that asks whether another person replaces the guest in the form. Call if the document or member's card
// of this person was read. `question` is the key of a text with places for both names.
void askToReplaceGuest(const QString &newName, const QString &currentName, const GuestReplacementAnswers &answers,
                       const char *question = "document_in_place");
// Shows a notice that asks whether a new name means a different guest, or is only a correction. Call if the user has
// typed it over the name of a known guest, whose data was therefore removed.
void askIfRenamedGuestIsDifferent(const QString &name, const QString &previousName, const Callback<> &ifDifferent,
                                  const Callback<> &ifSame);
void removeGuestReplacementQuestion();
// Removes the notice, and returns a function that shows it again, or null if there was none. Call before a dialog asks
// the same question.
std::function<void()> hideGuestReplacementQuestion();

// Scans the guests' identity documents, and keeps them with their photos until the guests are saved.
class DocumentScanner : public DeviceStatusButton
{
    Q_OBJECT

public:
    enum PhotoMode { FetchPhotos, NoPhotos };
    // The device expects a number in each request for a document, and defines what it means. The quick check-in sends
    // another one.
    static constexpr int defaultRequestNumber = 10;
    explicit DocumentScanner(int requestNumber = defaultRequestNumber, PhotoMode photoMode = FetchPhotos);
    // Connects to the scanner until `owner` is destroyed. Documents that are already on the scanner are reported
    // by documentsFound(), but not by documentScanned().
    void connectScanner(QObject *owner);
    void readAlreadyPlacedDocuments();

    // Requests the photo of a document. Pass `saveDelayToken` to delay a save until the photo has arrived, for a few
    // seconds at most.
    void queuePhotoRequest(const QString &idNo, const std::shared_ptr<void> &saveDelayToken = {});
    // Returns the scanned documents of a stay's guests by ID number, with their photos.
    QHash<QString, ScannedGuest> scannedGuestsOfStay(const FMasterDto &stay) const;
    void removeDocument(const QString &idNo) { scannedGuestsByIdNo->remove(idNo); }

    static inline std::chrono::milliseconds maxReplyWait{4000}; // for a document or a photo; tests shorten it

Q_SIGNALS:
    // Reports all documents that are on the scanner. The list is empty if the scanner has failed.
    void documentsFound(const QList<ScannedGuest> &guests);
    // The user started a scan, or placed another document on the scanner.
    void documentScanned(const ScannedGuest &guest);

private:
    DeviceCommand createReadCommand() const;
    void disconnectIfUnused();
    void reconnect();
    void fetchNextPhoto();
    void abandonPhoto();
    void handleReply(const DeviceReply &reply);
    void handleFailedRequest();
    void handleConnectionFailure();
    void storePhoto(const QByteArray &photo);

    const int requestNumber;
    const bool shouldFetchPhotos;
    using ScannedGuestsByIdNo = QHash<QString, ScannedGuest>;
    // Shared by all forms, because a guest may be scanned in one form and saved in another. Destroyed with the last
    // form.
    static std::shared_ptr<ScannedGuestsByIdNo> scannedGuestsOfAllForms();
    const std::shared_ptr<ScannedGuestsByIdNo> scannedGuestsByIdNo = scannedGuestsOfAllForms();
    struct PendingPhoto
    {
        QString idNo;
        std::shared_ptr<void> saveDelayToken;
    };
    QList<PendingPhoto> pendingPhotos;
    QTimer photoTimeoutTimer; // runs while the first photo is being fetched
    QPointer<QObject> owner;
    // The request for documents that are already on the scanner. Its reply doesn't count as a scan by the user.
    enum { NoRequest, Queued, Sent } placedDocumentsRequest = NoRequest;
};
