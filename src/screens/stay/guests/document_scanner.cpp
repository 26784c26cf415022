#include "screens/stay/guests/document_scanner.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/stay/stay.h"
#include "local/options.h"

static const QString scanNoticeName = QStringLiteral("document"); // the one that was read last

void showScanNotice(const QString &ofWhom, const QString &inPlaceOf, const Callback<> &take, const char *question,
                    const Callback<> &share, const Callback<> &decline)
{
    QList<NoticeBar::Answer> answers{{"yesLabel", take}, {"noLabel", decline}};
    if (share)
        answers.insert(1, {"add_one_house", share});
    NoticeBar::showNotice(scanNoticeName, LanguageUtil::getMessage(Language::text(question), ofWhom, inPlaceOf),
                          answers, NoticeBar::WaitingGuest);
}

void showRenameNotice(const QString &name, const QString &former, const Callback<> &other, const Callback<> &same)
{
    NoticeBar::showNotice(scanNoticeName, LanguageUtil::getMessage(Language::text("guest_is_another"), name, former),
                          {{"yesLabel", other}, {"noLabel", same}}, NoticeBar::WaitingGuest);
}

void removeScanNotice() { NoticeBar::removeNotice(scanNoticeName); }

std::function<void()> suspendScanNotice()
{
    const auto notice = NoticeBar::extractNotices(scanNoticeName);
    return notice.isEmpty() ? std::function<void()>() : [notice] { NoticeBar::showNotice(notice); };
}

DocumentScanner::DocumentScanner(int number, bool wantsPhotos)
    : DeviceButton("identity", "scan_document")
    , number(number)
    , wantsPhotos(wantsPhotos)
{
    connect(this, &QPushButton::clicked, this, [this] {
        isScanRequested = true;
        send(IntSocketUtil::scanIdCard("E", this->number));
    });
    photoTimeout.setSingleShot(true);
    connect(&photoTimeout, &QTimer::timeout, this, &DocumentScanner::abandonPhoto);
}

std::shared_ptr<DocumentScanner::Documents> DocumentScanner::sharedDocuments()
{
    static std::weak_ptr<Documents> kept;
    auto documents = kept.lock();
    if (!documents)
        kept = documents = std::make_shared<Documents>();
    return documents;
}

void DocumentScanner::open(QObject *now)
{
    owner = now;
    connect(now, &QObject::destroyed, this, &DocumentScanner::disconnectIfUnused);
    pendingPhotos.isEmpty() ? reconnect() : requestDocuments(); // over the line on which they come
}

// Whoever leaves the form doesn't leave the photo behind.
void DocumentScanner::disconnectIfUnused()
{
    if (!owner && pendingPhotos.isEmpty())
        disconnectDevice();
}

void DocumentScanner::reconnect()
{
    photoTimeout.stop();
    if (!owner) {
        pendingPhotos.clear();
        return disconnectIfUnused();
    }
    // Photos that were asked for don't come any more once the connection is lost.
    connectDevice(
        IntSocketUtil::SCAN, this, [this](const DeviceReply &reply) { handleReply(reply); },
        [this] {
            photoTimeout.stop();
            pendingPhotos.clear();
            Q_EMIT documentsFound({});
            disconnectIfUnused();
        });
    pendingPhotos.isEmpty() ? requestDocuments() : fetchNextPhoto();
}

void DocumentScanner::requestDocuments()
{
    if (optionValue("walkin", "auto_check_interface_status") == u"F")
        return;
    send(IntSocketUtil::scanIdCard("E", number),
         [this] { isScanRequested = false; }); // what is laid down earlier is read
}

void DocumentScanner::queuePhoto(const QString &idNo, const std::shared_ptr<void> &waiting)
{
    if (!wantsPhotos || idNo.isEmpty())
        return;
    pendingPhotos.append({idNo, waiting});
    if (pendingPhotos.size() == 1)
        fetchNextPhoto();
    QTimer::singleShot(timeout, this, [this, idNo] {
        for (auto &photo : pendingPhotos)
            if (photo.idNo == idNo)
                photo.saveHold.reset();
    });
}

// The device doesn't say whose photo it sends, so one is on its way at a time.
void DocumentScanner::fetchNextPhoto()
{
    if (pendingPhotos.isEmpty())
        return disconnectIfUnused();
    if (send(IntSocketUtil::scanIdCardPic(pendingPhotos.first().idNo)))
        photoTimeout.start(timeout);
    else
        pendingPhotos.clear();
}

// What still comes over this connection may be the photo that stayed away.
void DocumentScanner::abandonPhoto()
{
    pendingPhotos.removeFirst();
    reconnect();
}

QHash<QString, ScannedGuest> DocumentScanner::documentsOf(const FMasterDto &stay) const
{
    QHash<QString, ScannedGuest> found;
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        if (const auto &idNo = guest.masterGuest.idNo; !idNo.isEmpty() && documents->contains(idNo))
            found.insert(idNo, (*documents)[idNo]);
    return found;
}

void DocumentScanner::handleReply(const DeviceReply &reply)
{
    setState(reply.isSuccess() ? QString() : reply.message());
    if (!reply.isSuccess()) {
        Q_EMIT documentsFound({});
        if (photoTimeout.isActive()) // it may have been the photo
            abandonPhoto();
        else // nothing lies there, and the next document is laid down now
            isScanRequested = true;
        return;
    }
    if (const auto photo = MasterUtil::scannedPhoto(reply)) {
        if (!photoTimeout.isActive())
            return;
        photoTimeout.stop();
        if (const auto due = pendingPhotos.takeFirst(); documents->contains(due.idNo))
            (*documents)[due.idNo].pic = *photo;
        return fetchNextPhoto();
    }
    if (!owner) // whoever lays it down now means another form
        return;
    const auto guests = MasterUtil::restrutScanData(reply);
    for (const auto &guest : guests)
        if (!documents->contains(guest.idNo))
            documents->insert(guest.idNo, guest);
    Q_EMIT documentsFound(guests);
    if (std::exchange(isScanRequested, true) && !guests.isEmpty())
        Q_EMIT documentScanned(guests.first());
}
