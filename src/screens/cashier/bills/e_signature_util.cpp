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
// Fields of the pad's reply. The picture of the signature is either in the reply (as Base64), or in a file.
constexpr int errorField = 2, pictureField = 3, pictureFileField = 4;

QString signaturePadSharedFolder()
{
    const QString notConfigured;
    return SysOptionUtil::getStringSysOptionByCatalogAndItem("interface", "wacom_share_path", notConfigured);
}

void deleteTemporaryBillPdfs(const QString &path)
{
    for (const auto &name : {unsignedFileName, signedFileName})
        QFile::remove(path + '/' + name);
}

// Whether the file from the pad's reply may be read and deleted. It must be a picture in the shared folder that is
// newer than the bill. The server sets this folder, and could name one with the user's own pictures or private keys.
bool isPictureOfSignature(const QFileInfo &file)
{
    const QDir sharedFolder(signaturePadSharedFolder());
    const bool isInSharedFolder =
        !signaturePadSharedFolder().isEmpty() && file.dir().canonicalPath() == sharedFolder.canonicalPath();
    if (!isInSharedFolder || !file.isFile() || file.isSymLink() || file.size() > maxSignatureFileSize)
        return false;
    const QFileInfo bill(signaturePadSharedFolder() + '/' + unsignedFileName);
    const bool isOlderThanBill = file.lastModified() < bill.lastModified();
    return !isOlderThanBill && !QImage(file.filePath()).isNull();
}

QByteArray signatureImageFromPadReply(const DeviceReply &reply)
{
    auto content = QByteArray::fromBase64(reply.field(pictureField).toLatin1());
    const QFileInfo file(reply.field(pictureFileField));
    if (!isPictureOfSignature(file)) // the reply names no file, or one that must not be read
        return content;
    QFile picture(file.filePath());
    if (content.isEmpty() && picture.open(QFile::ReadOnly))
        content = picture.readAll();
    picture.remove(); // even if the reply already contains the picture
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
    constexpr auto signAgain = TheAlert::YES;
    const auto handleAnswer = [answered](TheAlert::Button pressed) { answered(pressed == signAgain); };
    return TheAlert::ask(message, TheAlert::OK | signAgain, {answered, handleAnswer},
                         {.yesLabel = Language::text("sign_again")});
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

void ESignatureUtil::wacomSignature(const BillOrReportRequest &newBill,
                                    const SignaturePlaceholderParameters &newPlaceholder)
{
    if (!isSigning)
        return startSigning(newBill, newPlaceholder);
    const auto handleAnswer = [=, this](bool startsAgainWithNewBill) {
        if (startsAgainWithNewBill)
            startSigning(newBill, newPlaceholder);
    };
    offerToSignAgain(Language::text("last_sign_finish"), {this, handleAnswer});
}

void ESignatureUtil::startSigning(const BillOrReportRequest &newBill,
                                  const SignaturePlaceholderParameters &newPlaceholder)
{
    isBillOnPad = isStoringSignature = false;
    billToSign = newBill;
    if (billToSign.language.isEmpty())
        billToSign.language = chineseBillLanguage;
    signaturePlaceholderParameters = newPlaceholder;
    isSigning = true;
    signingCallbackContext = std::make_unique<QObject>();
    const auto handleReply = [this](const DeviceReply &reply) { handleSignatureReply(reply); };
    const auto handleError = [this](const QString &error) { endSigningWithError(error, Language::infoAlert()); };
    delete padChannel; // so that no reply about the previous bill arrives
    padChannel = new DeviceChannel(IntSocketUtil::WACOM, this, handleReply, handleError);
    fetchBillAndSendToPad(unsignedFileName, SignaturePadOperation::CaptureSignature);
}

// Fetches the current bill, saves it under this name in the shared folder, and displays it on the pad. The `operation`
// determines whether the guest signs it.
void ESignatureUtil::fetchBillAndSendToPad(const QString &fileName, const QString &operation)
{
    const auto title = Language::infoAlert();
    const auto saveAndShowPdf = [=, this](const QByteArray &pdf) {
        if (pdf.isEmpty())
            return endSigningWithError(Language::text("sign_pdf_damaged"), title);
        const auto path = QDir(signaturePadSharedFolder()).absoluteFilePath(fileName);
        QSaveFile file(path);
        const bool isSaved = !signaturePadSharedFolder().isEmpty() && file.open(QFile::WriteOnly) &&
                             file.write(pdf) == pdf.size() && file.commit();
        if (!isSaved)
            return endSigningWithError(Language::text("sign_folder_missing"), title);
        isBillOnPad =
            padChannel->send(IntSocketUtil::wacomSignature(operation, DeskDevices::currentWorkstationAndUser(), path));
        const QString noText; // the channel reports the error itself
        if (!isBillOnPad)
            endSigningWithError(noText, noText);
    };
    const auto handleFault = [=, this](const Fault &) {
        endSigningWithError(Language::text("sign_pdf_failed"), title);
    };
    BillFacadeService::getPdfDataWacom(billToSign.printedRecordId, billToSign.code, billToSign.listMetaCode,
                                       billToSign.filterSql, billToSign.parameters, billToSign.language,
                                       {signingCallbackContext.get(), saveAndShowPdf},
                                       {signingCallbackContext.get(), handleFault});
}

void ESignatureUtil::handleSignatureReply(const DeviceReply &reply)
{
    const bool hasPicture = !reply.field(pictureField).isEmpty() || !reply.field(pictureFileField).isEmpty();
    const bool isReplyToOtherCommand = reply.isSuccess() && !hasPicture; // such as closing a bill on the pad
    if (!isSigning || isReplyToOtherCommand)
        return;
    if (!reply.isSuccess())
        return endSigningWithError(reply.field(errorField), Language::text("sign_failed"));
    const auto signatureImage = signatureImageFromPadReply(reply);
    QFile::remove(signaturePadSharedFolder() + '/' + unsignedFileName);
    if (signatureImage.isEmpty())
        return endSigningWithError(Language::text("sign_photoSign_error"), Language::text("sign_failed"));
    storeSignatureImage(signatureImage);
}

void ESignatureUtil::storeSignatureImage(const QByteArray &signatureImage)
{
    isStoringSignature = true;
    const auto bill = billToSign;
    const auto placeholder = signaturePlaceholderParameters;
    const QPointer<QObject> ownSigning = signingCallbackContext.get(); // null after another signature was started
    const auto handleResult = [=, this](const QString &error, const QString &title) {
        const bool isStored = error.isEmpty();
        if (isStored) // even if the pad is already used for another bill
            storeSignedBill(bill, placeholder);
        const bool isPadUsedForOtherBill = !ownSigning;
        if (isPadUsedForOtherBill)
            return showSigningError(bill, error, title); // shows nothing if the signature was stored
        isStoringSignature = false;
        if (isStored)
            finishSigning();
        else
            endSigningWithError(error, title);
    };
    storeSignature(signatureImage, placeholder, {this, handleResult});
}

void ESignatureUtil::finishSigning()
{
    isSigning = false;
    Q_EMIT signatureStored();
    if (isBillOnPad)
        fetchBillAndSendToPad(signedFileName, SignaturePadOperation::ShowSigned);
}

void ESignatureUtil::endSigningWithError(const QString &text, const QString &title)
{
    showSigningError(billToSign, text, title);
    QFile::remove(signaturePadSharedFolder() + '/' + unsignedFileName);
    const bool wasSigning = isSigning; // false if the guest has signed, and only the signed bill can't be displayed
    isSigning = false;
    if (wasSigning && isBillOnPad)
        Q_EMIT signingFailed(); // the user can then remove the bill from the pad
}

void ESignatureUtil::closePdfView()
{
    deleteTemporaryBillPdfs(signaturePadSharedFolder());
    // Doesn't cancel the request that stores the guest's signature.
    if (!isStoringSignature) {
        isSigning = false;
        signingCallbackContext.reset();
    }
    const bool wasBillOnPad = isBillOnPad;
    isBillOnPad = false;
    if (wasBillOnPad && padChannel)
        padChannel->send(
            IntSocketUtil::wacomSignature(SignaturePadOperation::Close, DeskDevices::currentWorkstationAndUser()));
}

// Stores the signed bill without waiting until the user closes it on the pad, because the user may log out before.
void ESignatureUtil::storeSignedBill(BillOrReportRequest bill, const SignaturePlaceholderParameters &placeholder)
{
    // Other bills don't have a type of their own, and keep the previous one.
    if (placeholder.isOnRegistrationForm())
        billType = "register";
    else if (placeholder.isOnAccountBill())
        billType = "account";
    if (!bill.parameters.isEmpty()) // without parameters, the server gets no type
        bill.parameters["RC_BILL_TYPE"] = billType;
    // The bill is stored for each guest of the room.
    const auto storeBillForStays = [bill](const QList<MasterBase> &staysInRoom) {
        QStringList ids{bill.printedRecordId};
        if (staysInRoom.size() > 1) {
            ids.clear();
            for (const auto &stay : staysInRoom)
                ids << stay.id.toString();
        }
        constexpr int unused = 0;
        for (const auto &id : std::as_const(ids))
            BillFacadeService::saveToHardDisk(id, bill.code, bill.listMetaCode, bill.filterSql, bill.parameters, unused,
                                              unused, bill.language);
    };
    const auto storeBillForOneStay = [storeBillForStays](const Fault &) { storeBillForStays({}); };
    GuestInfoFacadeService::findMasterBaseByLiveId(bill.printedRecordId, UserManager::getHotelGroupId().toString(),
                                                   UserManager::getHotelId().toString(), {this, storeBillForStays},
                                                   {this, storeBillForOneStay});
}
