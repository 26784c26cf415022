#include "screens/cashier/bills/e_signature_util.h"

#include "app/desk_devices.h"
#include "base/text/language.h"
#include "hotel/bill/bill_pages.h"
#include "hotel/bill/bill_service.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_parts.h"
#include "local/options.h"
#include "ui/panels/the_alert.h"

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QSaveFile>

namespace {

const QString unsignedFileName = QStringLiteral("wacom_temp.pdf"),
              signedFileName = QStringLiteral("wacom_temp_preview.pdf");
constexpr qint64 maxSignatureFileSize = 10'000'000;

QString signaturePadSharedFolder()
{
    return SysOptionUtil::getStringSysOptionByCatalogAndItem("interface", "wacom_share_path", {});
}

void deleteTemporaryBillPdfs(const QString &path)
{
    for (const auto &name : {unsignedFileName, signedFileName})
        QFile::remove(path + '/' + name);
}

// Returns the image of the signature. The gateway sends it in its reply, or as a file in the shared folder. Only a
// picture that is newer than the bill is read and deleted, because the server sets the folder, and could name one with
// the user's own pictures or private keys.
QByteArray signatureImageFromPadReply(const DeviceReply &reply)
{
    auto content = QByteArray::fromBase64(reply.field(3).toLatin1());
    const QFileInfo file(reply.field(4));
    const bool isInSharedFolder = !signaturePadSharedFolder().isEmpty() &&
                                  file.dir().canonicalPath() == QDir(signaturePadSharedFolder()).canonicalPath();
    const QFileInfo bill(signaturePadSharedFolder() + '/' + unsignedFileName);
    QFile picture(file.filePath());
    if (!isInSharedFolder || !file.isFile() || file.isSymLink() || file.size() > maxSignatureFileSize ||
        file.lastModified() < bill.lastModified() || QImage(file.filePath()).isNull())
        return content;
    if (content.isEmpty() && picture.open(QFile::ReadOnly))
        content = picture.readAll();
    picture.remove();
    return content;
}

// The message names the bill, because the user may already serve another guest.
void showSigningError(const BillOrReportRequest &bill, const QString &text, const QString &title)
{
    if (!text.isEmpty())
        TheAlert::show(billNameWithGuest(bill.name, bill.parameters) + ": " + text, title);
}

} // namespace

TheAlert *offerToSignAgain(const QString &message, const Callback<bool> &answered)
{
    const auto handleAnswer = [answered](TheAlert::Button pressed) { answered(pressed == TheAlert::YES); };
    return TheAlert::show(message, Language::infoAlert(), TheAlert::OK | TheAlert::YES, nullptr,
                          {answered, handleAnswer}, {.yesLabel = Language::text("sign_again")});
}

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
    deleteTemporaryBillPdfs(signaturePadSharedFolder()); // deletes files that remained after a crash
    connect(this, &QObject::destroyed, [path = signaturePadSharedFolder()] { deleteTemporaryBillPdfs(path); });
    EventLocator::listen(EventTypes::CLIENT_SESSION_INVALID, this, [this] { closePdfView(); });
}

void ESignatureUtil::wacomSignature(const BillOrReportRequest &newBill, const SignaturePlaceholderParameters &newAnchor)
{
    if (!isSigning) {
        startSigning(newBill, newAnchor);
        return;
    }
    offerToSignAgain(Language::text("last_sign_finish"), {this, [=, this](bool signsAgain) {
                                                              if (signsAgain)
                                                                  startSigning(newBill, newAnchor);
                                                          }});
}

void ESignatureUtil::startSigning(const BillOrReportRequest &newBill, const SignaturePlaceholderParameters &newAnchor)
{
    isBillOnPad = isStoringSignature = false;
    billToSign = newBill;
    if (billToSign.language.isEmpty())
        billToSign.language = "C";
    signaturePlaceholderParameters = newAnchor;
    isSigning = true;
    signingCallbackContext = std::make_unique<QObject>();
    delete padChannel;
    padChannel = new DeviceChannel(
        IntSocketUtil::WACOM, this, [this](const DeviceReply &reply) { handleSignatureReply(reply); },
        [this](const QString &error) { endSigningWithError(error, Language::infoAlert()); });
    showBillOnPad(unsignedFileName, "10");
}

// Fetches the current bill and displays it on the pad.
void ESignatureUtil::showBillOnPad(const QString &fileName, const QString &command)
{
    const auto title = Language::infoAlert();
    const auto saveAndShowPdf = [=, this](const QByteArray &pdf) {
        const auto path = QDir(signaturePadSharedFolder()).absoluteFilePath(fileName);
        if (pdf.isEmpty())
            return endSigningWithError(Language::text("sign_pdf_damaged"), title);
        QSaveFile file(path);
        if (signaturePadSharedFolder().isEmpty() || !file.open(QFile::WriteOnly) || file.write(pdf) != pdf.size() ||
            !file.commit())
            return endSigningWithError(Language::text("sign_folder_missing"), title);
        isBillOnPad =
            padChannel->send(IntSocketUtil::wacomSignature(command, DeskDevices::currentWorkstationAndUser(), path));
        if (!isBillOnPad)
            endSigningWithError({}, {});
    };
    BillFacadeService::getPdfDataWacom(billToSign.printedRecordId, billToSign.code, billToSign.listMetaCode,
                                       billToSign.filterSql, billToSign.parameters, billToSign.language,
                                       {signingCallbackContext.get(), saveAndShowPdf},
                                       {signingCallbackContext.get(), [=, this](const Fault &) {
                                            endSigningWithError(Language::text("sign_pdf_failed"), title);
                                        }});
}

void ESignatureUtil::handleSignatureReply(const DeviceReply &reply)
{
    const bool isWithoutSignature = reply.isSuccess() && reply.field(3).isEmpty() && reply.field(4).isEmpty();
    if (!isSigning || isWithoutSignature)
        return;
    if (!reply.isSuccess())
        return endSigningWithError(reply.field(2), Language::text("sign_failed"));
    const auto signatureImage = signatureImageFromPadReply(reply);
    QFile::remove(signaturePadSharedFolder() + '/' + unsignedFileName);
    if (signatureImage.isEmpty())
        return endSigningWithError(Language::text("sign_photoSign_error"), Language::text("sign_failed"));
    isStoringSignature = true;
    const auto handleResult = [this, bill = billToSign, anchor = signaturePlaceholderParameters,
                               signing = QPointer(signingCallbackContext.get())](const QString &error,
                                                                                 const QString &title) {
        if (error.isEmpty())
            storeSignedBill(bill, anchor);
        if (!signing) // the user has started another signature meanwhile, so only an error still matters
            return showSigningError(bill, error, title);
        isStoringSignature = false;
        if (!error.isEmpty())
            return endSigningWithError(error, title);
        isSigning = false;
        Q_EMIT signatureStored();
        if (isBillOnPad)
            showBillOnPad(signedFileName, "20");
    };
    storeSignature(signatureImage, signaturePlaceholderParameters, {this, handleResult});
}

// If the signature was already stored, only its display on the pad has failed. The signing then counts as successful.
void ESignatureUtil::endSigningWithError(const QString &text, const QString &title)
{
    showSigningError(billToSign, text, title);
    QFile::remove(signaturePadSharedFolder() + '/' + unsignedFileName);
    if (std::exchange(isSigning, false) && isBillOnPad)
        Q_EMIT signingFailed();
}

void ESignatureUtil::closePdfView()
{
    deleteTemporaryBillPdfs(signaturePadSharedFolder());
    // Doesn't cancel the request that stores the guest's signature.
    if (!isStoringSignature) {
        isSigning = false;
        signingCallbackContext.reset();
    }
    if (std::exchange(isBillOnPad, false) && padChannel)
        padChannel->send(IntSocketUtil::wacomSignature("30", DeskDevices::currentWorkstationAndUser()));
}

// Stores the signed bill without waiting until the user closes it on the pad, because the user may log out before.
void ESignatureUtil::storeSignedBill(BillOrReportRequest bill, const SignaturePlaceholderParameters &anchor)
{
    if (anchor.extraFlagIndex() == 20 || anchor.extraFlagIndex() == 21)
        billType = anchor.extraFlagIndex() == 20 ? "register" : "account";
    if (!bill.parameters.isEmpty())
        bill.parameters["RC_BILL_TYPE"] = billType;
    const auto storeBillForStays = [bill](const QList<MasterBase> &stays) {
        QStringList ids;
        for (const auto &stay : stays)
            ids << stay.id.toString();
        for (const auto &id : ids.size() > 1 ? ids : QStringList{bill.printedRecordId})
            BillFacadeService::saveToHardDisk(id, bill.code, bill.listMetaCode, bill.filterSql, bill.parameters, 0, 0,
                                              bill.language);
    };
    GuestInfoFacadeService::findMasterBaseByLiveId(
        bill.printedRecordId, UserManager::getHotelGroupId().toString(), UserManager::getHotelId().toString(),
        {this, storeBillForStays}, {this, [storeBillForStays](const Fault &) { storeBillForStays({}); }});
}
