#include "screens/stay/guests/document_scanner.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/stay/stay.h"
#include "local/options.h"

// All notices about scanned persons have this id, so that a new one replaces the previous one.
static const QString guestReplacementQuestionNoticeId = QStringLiteral("document");

void askToReplaceGuest(const QString &newName, const QString &currentName, const GuestReplacementAnswers &answers,
                       const char *question)
{
    QList<NoticeBar::Answer> buttons{{"yesLabel", answers.yes}};
    if (answers.addAsSharer)
        buttons.append({"add_one_house", answers.addAsSharer});
    buttons.append({"noLabel", answers.no});
    NoticeBar::showNotice(guestReplacementQuestionNoticeId, Language::text(question, newName, currentName), buttons,
                          NoticeBar::WaitingGuest);
}

void askIfRenamedGuestIsDifferent(const QString &name, const QString &previousName, const Callback<> &ifDifferent,
                                  const Callback<> &ifSame)
{
    NoticeBar::showNotice(guestReplacementQuestionNoticeId, Language::text("guest_is_another", name, previousName),
                          {{"yesLabel", ifDifferent}, {"noLabel", ifSame}}, NoticeBar::WaitingGuest);
}

void removeGuestReplacementQuestion() { NoticeBar::removeNotice(guestReplacementQuestionNoticeId); }

std::function<void()> hideGuestReplacementQuestion()
{
    const auto notice = NoticeBar::takeNotices(guestReplacementQuestionNoticeId);
    return notice.isEmpty() ? std::function<void()>() : [notice] { NoticeBar::showNotices(notice); };
}

DocumentScanner::DocumentScanner(int requestNumber, PhotoMode photoMode)
    : DeviceStatusButton("identity", "scan_document")
    , requestNumber(requestNumber)
    , shouldFetchPhotos(photoMode == FetchPhotos)
{
    connect(this, &QPushButton::clicked, this, [this] {
        // An empty scanner may not reply to readAlreadyPlacedDocuments(). So the next reply counts as the user's scan.
        if (placedDocumentsRequest == Sent)
            placedDocumentsRequest = NoRequest;
        send(createReadCommand());
    });
    photoTimeoutTimer.setSingleShot(true);
    connect(&photoTimeoutTimer, &QTimer::timeout, this, &DocumentScanner::abandonPhoto);
}

std::shared_ptr<DocumentScanner::ScannedGuestsByIdNo> DocumentScanner::scannedGuestsOfAllForms()
{
    static std::weak_ptr<ScannedGuestsByIdNo> instance;
    auto documents = instance.lock();
    if (!documents) {
        documents = std::make_shared<ScannedGuestsByIdNo>();
        instance = documents;
    }
    return documents;
}

DeviceCommand DocumentScanner::createReadCommand() const
{
    constexpr QLatin1String readDocument("E"); // a code of the device gateway
    return IntSocketUtil::scanIdCard(readDocument, requestNumber);
}

void DocumentScanner::connectScanner(QObject *newOwner)
{
    owner = newOwner;
    connect(newOwner, &QObject::destroyed, this, &DocumentScanner::disconnectIfUnused);
    if (pendingPhotos.isEmpty())
        reconnect();
    else
        readAlreadyPlacedDocuments(); // reconnecting would interrupt a photo's transfer
}

// Keeps the connection until the last photo has arrived.
void DocumentScanner::disconnectIfUnused()
{
    if (!owner && pendingPhotos.isEmpty())
        closeDeviceConnection();
}

void DocumentScanner::reconnect()
{
    photoTimeoutTimer.stop();
    placedDocumentsRequest = NoRequest;
    if (!owner) {
        pendingPhotos.clear();
        return disconnectIfUnused();
    }
    openDeviceConnection(
        IntSocketUtil::SCAN, this, [this](const DeviceReply &reply) { handleReply(reply); },
        [this] { handleConnectionFailure(); });
    if (pendingPhotos.isEmpty())
        readAlreadyPlacedDocuments();
    else
        fetchNextPhoto();
}

void DocumentScanner::handleConnectionFailure()
{
    photoTimeoutTimer.stop();
    placedDocumentsRequest = NoRequest;
    pendingPhotos.clear(); // the requested photos won't arrive
    const QList<ScannedGuest> noDocuments;
    Q_EMIT documentsFound(noDocuments);
    disconnectIfUnused();
}

void DocumentScanner::readAlreadyPlacedDocuments()
{
    const bool isAutomaticReadingOff = optionValue("walkin", "auto_check_interface_status") == u"F";
    if (placedDocumentsRequest != NoRequest || isAutomaticReadingOff)
        return;
    const auto markAsSent = [this] { placedDocumentsRequest = Sent; }; // runs after this function
    const bool isQueued = send(createReadCommand(), markAsSent);
    if (isQueued)
        placedDocumentsRequest = Queued;
}

void DocumentScanner::queuePhotoRequest(const QString &idNo, const std::shared_ptr<void> &saveDelayToken)
{
    if (!shouldFetchPhotos || idNo.isEmpty())
        return;
    pendingPhotos.append({idNo, saveDelayToken});
    if (pendingPhotos.size() == 1)
        fetchNextPhoto();
    const auto stopDelayingSave = [this, idNo] {
        for (auto &photo : pendingPhotos)
            if (photo.idNo == idNo)
                photo.saveDelayToken.reset();
    };
    QTimer::singleShot(maxReplyWait, this, stopDelayingSave);
}

// The device sends photos without an ID number, so only one photo is requested at a time.
void DocumentScanner::fetchNextPhoto()
{
    if (pendingPhotos.isEmpty())
        return disconnectIfUnused();
    const bool isQueued = send(IntSocketUtil::scanIdCardPic(pendingPhotos.first().idNo));
    if (isQueued)
        photoTimeoutTimer.start(maxReplyWait);
    else
        pendingPhotos.clear();
}

// Reconnects, because a photo that arrives late would be attached to the next document.
void DocumentScanner::abandonPhoto()
{
    pendingPhotos.removeFirst();
    reconnect();
}

QHash<QString, ScannedGuest> DocumentScanner::scannedGuestsOfStay(const FMasterDto &stay) const
{
    QHash<QString, ScannedGuest> stayDocuments;
    const auto mainGuestAndSharers = QList<FMasterDto>{stay} + stay.masterLiveList;
    for (const auto &guest : mainGuestAndSharers) {
        const auto &idNo = guest.masterGuest.idNo;
        if (!idNo.isEmpty() && scannedGuestsByIdNo->contains(idNo))
            stayDocuments.insert(idNo, (*scannedGuestsByIdNo)[idNo]);
    }
    return stayDocuments;
}

void DocumentScanner::handleReply(const DeviceReply &reply)
{
    setConnectionError(reply.isSuccess() ? QString() : reply.message());
    if (!reply.isSuccess())
        return handleFailedRequest();
    if (const auto photo = MasterUtil::scannedPhoto(reply))
        return storePhoto(*photo);
    const bool isUserScan = placedDocumentsRequest != Sent;
    if (!isUserScan)
        placedDocumentsRequest = NoRequest;
    if (!owner) // no form is open that needs the document
        return;
    const auto documentsOnScanner = MasterUtil::restrutScanData(reply);
    for (const auto &guest : documentsOnScanner)
        if (!scannedGuestsByIdNo->contains(guest.idNo)) // keeps the photo from an earlier scan
            scannedGuestsByIdNo->insert(guest.idNo, guest);
    Q_EMIT documentsFound(documentsOnScanner); // forms can offer all of them, but only fill in the first one
    if (isUserScan && !documentsOnScanner.isEmpty())
        Q_EMIT documentScanned(documentsOnScanner.first());
}

void DocumentScanner::handleFailedRequest()
{
    const QList<ScannedGuest> noDocuments;
    Q_EMIT documentsFound(noDocuments);
    if (photoTimeoutTimer.isActive()) // the failure may belong to the photo
        abandonPhoto();
    else if (placedDocumentsRequest == Sent) // this request has failed, so the next document is a new scan
        placedDocumentsRequest = NoRequest;
}

void DocumentScanner::storePhoto(const QByteArray &photo)
{
    const bool isPhotoAwaited = photoTimeoutTimer.isActive();
    if (!isPhotoAwaited)
        return;
    photoTimeoutTimer.stop();
    const auto request = pendingPhotos.takeFirst();
    if (scannedGuestsByIdNo->contains(request.idNo))
        (*scannedGuestsByIdNo)[request.idNo].pic = photo;
    fetchNextPhoto();
}
