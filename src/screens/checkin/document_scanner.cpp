#include "screens/checkin/document_scanner.h"

#include "device/commands.h"
#include "local/options.h"

DocumentScanner::DocumentScanner()
    : DeviceButton("identity", "scan_document")
{
    connect(this, &QPushButton::clicked, this, [this] {
        isAsked = true;
        send(IntSocketUtil::scanIdCard());
    });
}

void DocumentScanner::open(QObject *owner)
{
    isAsked = false;
    photosDue.clear();
    // Photos that were asked for don't come any more once the connection is lost.
    hold(
        IntSocketUtil::SCAN, owner, [this](const DeviceReply &reply) { answered(reply); },
        [this] { photosDue.clear(); });
    if (LocalDBUtil::getSysOptionByCatalogItem("walkin", "auto_check_interface_status") != u"F")
        send(IntSocketUtil::scanIdCard());
}

void DocumentScanner::askPhoto(const QString &idNo)
{
    if (!idNo.isEmpty() && send(IntSocketUtil::scanIdCardPic(idNo)))
        photosDue.append(idNo);
}

const ScannedGuest *DocumentScanner::document(const QString &idNo) const
{
    const auto found = documents.constFind(idNo);
    return idNo.isEmpty() || found == documents.cend() ? nullptr : &*found;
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
        if (const auto idNo = photosDue.isEmpty() ? QString() : photosDue.takeFirst(); documents.contains(idNo))
            documents[idNo].pic = *photo;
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
