#include "screens/stay/guests/document_scanner.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/stay/stay.h"
#include "local/options.h"

static const QString offeredDocument = QStringLiteral("document"); // the one that was read last

void offerDocument(const QString &ofWhom, const QString &inPlaceOf, const Reply<> &take, const char *question,
                   const Reply<> &share, const Reply<> &decline)
{
    QList<NoticeBar::Answer> answers{{"yesLabel", take}, {"noLabel", decline}};
    if (share)
        answers.insert(1, {"add_one_house", share});
    NoticeBar::say(offeredDocument, LanguageUtil::getMessage(Language::text(question), ofWhom, inPlaceOf), answers,
                   NoticeBar::WaitingGuest);
}

void offerCorrection(const QString &name, const QString &former, const Reply<> &other, const Reply<> &same)
{
    NoticeBar::say(offeredDocument, LanguageUtil::getMessage(Language::text("guest_is_another"), name, former),
                   {{"yesLabel", other}, {"noLabel", same}}, NoticeBar::WaitingGuest);
}

void withdrawDocument() { NoticeBar::takeBack(offeredDocument); }

std::function<void()> setDocumentAside()
{
    const auto notice = NoticeBar::setAside(offeredDocument);
    return notice.isEmpty() ? std::function<void()>() : [notice] { NoticeBar::say(notice); };
}

DocumentScanner::DocumentScanner(int number, bool wantsPhotos)
    : DeviceButton("identity", "scan_document")
    , number(number)
    , wantsPhotos(wantsPhotos)
{
    connect(this, &QPushButton::clicked, this, [this] {
        isAsked = true;
        send(IntSocketUtil::scanIdCard("E", this->number));
    });
    photoLate.setSingleShot(true);
    connect(&photoLate, &QTimer::timeout, this, &DocumentScanner::givePhotoUp);
}

std::shared_ptr<DocumentScanner::Documents> DocumentScanner::ofAllForms()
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
    connect(now, &QObject::destroyed, this, &DocumentScanner::endUnused);
    photosDue.isEmpty() ? connectAnew() : lookForDocuments(); // over the line on which they come
}

// Whoever leaves the form doesn't leave the photo behind.
void DocumentScanner::endUnused()
{
    if (!owner && photosDue.isEmpty())
        letGo();
}

void DocumentScanner::connectAnew()
{
    photoLate.stop();
    if (!owner) {
        photosDue.clear();
        return endUnused();
    }
    // Photos that were asked for don't come any more once the connection is lost.
    hold(
        IntSocketUtil::SCAN, this, [this](const DeviceReply &reply) { answered(reply); },
        [this] {
            photoLate.stop();
            photosDue.clear();
            Q_EMIT offered({});
            endUnused();
        });
    photosDue.isEmpty() ? lookForDocuments() : fetchPhoto();
}

void DocumentScanner::lookForDocuments()
{
    if (option("walkin", "auto_check_interface_status") == u"F")
        return;
    send(IntSocketUtil::scanIdCard("E", number), [this] { isAsked = false; }); // what is laid down earlier is read
}

void DocumentScanner::askPhoto(const QString &idNo, const std::shared_ptr<void> &waiting)
{
    if (!wantsPhotos || idNo.isEmpty())
        return;
    photosDue.append({idNo, waiting});
    if (photosDue.size() == 1)
        fetchPhoto();
    QTimer::singleShot(patience, this, [this, idNo] {
        for (auto &photo : photosDue)
            if (photo.idNo == idNo)
                photo.waiting.reset();
    });
}

// The device doesn't say whose photo it sends, so one is on its way at a time.
void DocumentScanner::fetchPhoto()
{
    if (photosDue.isEmpty())
        return endUnused();
    if (send(IntSocketUtil::scanIdCardPic(photosDue.first().idNo)))
        photoLate.start(patience);
    else
        photosDue.clear();
}

// What still comes over this connection may be the photo that stayed away.
void DocumentScanner::givePhotoUp()
{
    photosDue.removeFirst();
    connectAnew();
}

QHash<QString, ScannedGuest> DocumentScanner::documentsOf(const FMasterDto &stay) const
{
    QHash<QString, ScannedGuest> found;
    for (const auto &guest : QList<FMasterDto>{stay} + stay.masterLiveList)
        if (const auto &idNo = guest.masterGuest.idNo; !idNo.isEmpty() && documents->contains(idNo))
            found.insert(idNo, (*documents)[idNo]);
    return found;
}

void DocumentScanner::answered(const DeviceReply &reply)
{
    setState(reply.isSuccess() ? QString() : reply.rest());
    if (!reply.isSuccess()) {
        Q_EMIT offered({});
        if (photoLate.isActive()) // it may have been the photo
            givePhotoUp();
        else // nothing lies there, and the next document is laid down now
            isAsked = true;
        return;
    }
    if (const auto photo = MasterUtil::scannedPhoto(reply)) {
        if (!photoLate.isActive())
            return;
        photoLate.stop();
        if (const auto due = photosDue.takeFirst(); documents->contains(due.idNo))
            (*documents)[due.idNo].pic = *photo;
        return fetchPhoto();
    }
    if (!owner) // whoever lays it down now means another form
        return;
    const auto guests = MasterUtil::restrutScanData(reply);
    for (const auto &guest : guests)
        if (!documents->contains(guest.idNo))
            documents->insert(guest.idNo, guest);
    Q_EMIT offered(guests);
    if (std::exchange(isAsked, true) && !guests.isEmpty())
        Q_EMIT scanned(guests.first());
}
