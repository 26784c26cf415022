#include "screens/guests/document_scanner.h"

#include "device/commands.h"
#include "hotel/stay/stay.h"
#include "local/options.h"

#include <QTimer>

DocumentScanner::DocumentScanner(int number, bool wantsPhotos)
    : DeviceButton("identity", "scan_document")
    , number(number)
    , wantsPhotos(wantsPhotos)
{
    connect(this, &QPushButton::clicked, this, [this] {
        isAsked = true;
        send(IntSocketUtil::scanIdCard("E", this->number));
    });
}

void DocumentScanner::open(QObject *owner)
{
    isAsked = false;
    photosDue.clear();
    // Photos that were asked for don't come any more once the connection is lost.
    hold(
        IntSocketUtil::SCAN, owner, [this](const DeviceReply &reply) { answered(reply); },
        [this] {
            photosDue.clear();
            Q_EMIT offered({});
        });
    if (option("walkin", "auto_check_interface_status") != u"F")
        send(IntSocketUtil::scanIdCard("E", number));
}

void DocumentScanner::askPhoto(const QString &idNo, const std::shared_ptr<void> &waiting)
{
    if (!wantsPhotos || idNo.isEmpty() || !send(IntSocketUtil::scanIdCardPic(idNo)))
        return;
    photosDue.append({idNo, waiting});
    QTimer::singleShot(4000, this, [this, idNo] {
        for (auto &photo : photosDue)
            if (photo.idNo == idNo)
                photo.waiting.reset();
    });
}

QHash<QString, ScannedGuest> DocumentScanner::documentsOf(const FMasterDto &stay) const
{
    QHash<QString, ScannedGuest> found;
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        if (const auto &idNo = guest.masterGuest.idNo; !idNo.isEmpty() && documents.contains(idNo))
            found.insert(idNo, documents[idNo]);
    return found;
}

void DocumentScanner::answered(const DeviceReply &reply)
{
    setState(reply.isSuccess() ? QString() : reply.rest());
    if (!reply.isSuccess()) {
        // It may have been a photo, and the next one must not be taken for it.
        photosDue.clear();
        Q_EMIT offered({});
        return;
    }
    if (const auto photo = MasterUtil::scannedPhoto(reply)) {
        // Photos come in the order in which they were asked for.
        if (const auto due = photosDue.isEmpty() ? Photo() : photosDue.takeFirst(); documents.contains(due.idNo))
            documents[due.idNo].pic = *photo;
        return;
    }
    const auto guests = MasterUtil::restrutScanData(reply);
    for (const auto &guest : guests)
        if (!documents.contains(guest.idNo))
            documents.insert(guest.idNo, guest);
    Q_EMIT offered(guests);
    if (std::exchange(isAsked, true) && !guests.isEmpty())
        Q_EMIT scanned(guests.first());
}
