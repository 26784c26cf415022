#include "screens/cashier/bills/e_signature_util.h"

#include "app/desk_devices.h"
#include "base/text/language.h"
#include "hotel/bill/bill_service.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_parts.h"
#include "local/options.h"
#include "ui/panels/the_alert.h"

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>

namespace {

const QString unsignedFileName = QStringLiteral("wacom_temp.pdf"),
              signedFileName = QStringLiteral("wacom_temp_preview.pdf");
constexpr qint64 maxPictureSize = 10'000'000;

QString sharePath() { return SysOptionUtil::getStringSysOptionByCatalogAndItem("interface", "wacom_share_path", {}); }

void clearFolder(const QString &path)
{
    for (const auto &name : {unsignedFileName, signedFileName})
        QFile::remove(path + '/' + name);
}

// Returns the image of the signature. The gateway sends it in its reply, or as a file in the shared folder.
QByteArray readPicture(const DeviceReply &reply)
{
    auto content = QByteArray::fromBase64(reply.field(3).toLatin1());
    const QFileInfo file(reply.field(4));
    const bool isShared = !sharePath().isEmpty() && file.dir().canonicalPath() == QDir(sharePath()).canonicalPath();
    QFile picture(file.filePath());
    if (!isShared || !file.isFile())
        return content;
    if (content.isEmpty() && file.size() <= maxPictureSize && picture.open(QFile::ReadOnly))
        content = picture.readAll();
    picture.remove();
    return content;
}

} // namespace

ESignatureUtil &ESignatureUtil::getInstance()
{
    static QPointer<ESignatureUtil> instance;
    if (!instance)
        instance = new ESignatureUtil;
    return *instance;
}

// The instance is destroyed at the logout.
ESignatureUtil::ESignatureUtil()
    : QObject(UserManager::sessionContext())
{
    clearFolder(sharePath()); // deletes files that remained after a crash
    connect(this, &QObject::destroyed, [path = sharePath()] { clearFolder(path); });
    EventLocator::listen(EventTypes::CLIENT_SESSION_INVALID, this, [this] { closePdfView(); });
}

void ESignatureUtil::wacomSignature(const ReportDocument &newBill, const SignAnchor &newAnchor)
{
    if (!isSigning) {
        startSigning(newBill, newAnchor);
        return;
    }
    TheAlert::show(Language::text("last_sign_finish"), Language::infoAlert(), TheAlert::OK | TheAlert::CANCEL, nullptr,
                   {this,
                    [=, this](TheAlert::Button pressed) {
                        if (pressed == TheAlert::CANCEL)
                            startSigning(newBill, newAnchor);
                    }},
                   {.cancelLabel = Language::text("sign_again")});
}

void ESignatureUtil::startSigning(const ReportDocument &newBill, const SignAnchor &newAnchor)
{
    isOnPad = isStoring = false;
    bill = newBill;
    if (bill.language.isEmpty())
        bill.language = "C";
    anchor = newAnchor;
    isSigning = true;
    requestContext = std::make_unique<QObject>();
    delete pad;
    pad = new DeviceChannel(
        IntSocketUtil::WACOM, this, [this](const DeviceReply &reply) { handleCapture(reply); },
        [this](const QString &error) { reportFailure(error, Language::infoAlert()); });
    showOnPad(unsignedFileName, "10");
}

// Fetches the current bill and displays it on the pad.
void ESignatureUtil::showOnPad(const QString &fileName, const QString &command)
{
    const auto title = Language::infoAlert();
    const auto show = [=, this](const QByteArray &pdf) {
        const auto path = QDir(sharePath()).absoluteFilePath(fileName);
        if (pdf.isEmpty())
            return reportFailure(Language::text("sign_pdf_damaged"), title);
        QSaveFile file(path);
        if (sharePath().isEmpty() || !file.open(QFile::WriteOnly) || file.write(pdf) != pdf.size() || !file.commit())
            return reportFailure(Language::text("sign_folder_missing"), title);
        isOnPad = pad->send(IntSocketUtil::wacomSignature(command, DeskDevices::commandOrigin(), path));
        if (!isOnPad)
            reportFailure({}, {});
    };
    BillFacadeService::getPdfDataWacom(
        {}, bill.dataId, bill.code, bill.listMetaCode, bill.filterSql, bill.parameters, bill.language,
        {requestContext.get(), show},
        {requestContext.get(), [=, this](const Fault &) { reportFailure(Language::text("sign_pdf_failed"), title); }});
}

void ESignatureUtil::handleCapture(const DeviceReply &reply)
{
    const bool isEmptyReply = reply.isSuccess() && reply.field(3).isEmpty() && reply.field(4).isEmpty();
    if (!isSigning || isEmptyReply)
        return;
    QFile::remove(sharePath() + '/' + unsignedFileName);
    if (!reply.isSuccess())
        return reportFailure(reply.field(2), Language::text("sign_failed"));
    const auto picture = readPicture(reply);
    if (picture.isEmpty())
        return reportFailure(Language::text("sign_photoSign_error"), Language::text("sign_failed"));
    isStoring = true;
    storeSignature(picture, anchor, {requestContext.get(), [this](const QString &error, const QString &title) {
                                         isStoring = false;
                                         if (!error.isEmpty())
                                             return reportFailure(error, title);
                                         isSigning = false;
                                         storeSignedBill();
                                         Q_EMIT finish();
                                         if (isOnPad)
                                             showOnPad(signedFileName, "20");
                                     }});
}

// Shows an error. If the signature was already stored, only its display on the pad has failed, and stop() isn't
// emitted.
void ESignatureUtil::reportFailure(const QString &text, const QString &title)
{
    if (!text.isEmpty())
        TheAlert::show(text, title);
    QFile::remove(sharePath() + '/' + unsignedFileName);
    if (std::exchange(isSigning, false) && isOnPad)
        Q_EMIT stop();
}

void ESignatureUtil::closePdfView()
{
    clearFolder(sharePath());
    // Doesn't cancel the request that stores the guest's signature.
    if (!isStoring) {
        isSigning = false;
        requestContext.reset();
    }
    if (std::exchange(isOnPad, false) && pad)
        pad->send(IntSocketUtil::wacomSignature("30", DeskDevices::commandOrigin()));
}

// Stores the signed bill without waiting until the user closes it on the pad, because the user may log out before.
void ESignatureUtil::storeSignedBill()
{
    if (anchor.extraFlagIndex() == 20 || anchor.extraFlagIndex() == 21)
        billType = anchor.extraFlagIndex() == 20 ? "register" : "account";
    if (!bill.parameters.isEmpty())
        bill.parameters["RC_BILL_TYPE"] = billType;
    const auto storeBill = [bill = bill](const QList<MasterBase> &stays) {
        QStringList ids;
        for (const auto &stay : stays)
            ids << stay.id.toString();
        for (const auto &id : ids.size() > 1 ? ids : QStringList{bill.dataId})
            BillFacadeService::saveToHardDisk(id, bill.code, bill.listMetaCode, bill.filterSql, bill.parameters, 0, 0,
                                              bill.language);
    };
    GuestInfoFacadeService::findMasterBaseByLiveId(bill.dataId, UserManager::getHotelGroupId().toString(),
                                                   UserManager::getHotelId().toString(), {this, storeBill},
                                                   {this, [storeBill](const Fault &) { storeBill({}); }});
}
