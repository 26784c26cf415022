#include "hotel/bill/signature.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/bill/bill_service.h"
#include "hotel/file/file_service.h"
#include "hotel/guest/guest_service.h"
#include "hotel/reservation/reservation.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"

const QString SignaturePlaceholderParameters::GUEST_SIGN = QStringLiteral("GUEST_SIGN");

namespace {

using SignatureResultCallback = Callback<QString, QString>;

void reportSignatureStored(const SignatureResultCallback &finished)
{
    const QString noErrorText, noErrorTitle;
    finished(noErrorText, noErrorTitle);
}
void reportSignatureError(const SignatureResultCallback &finished, const char *textKey = "sign_not_saved")
{
    finished(Language::text(textKey), Language::text("alert_error"));
}

const ReportPageItem *findSignaturePlaceholder(const ReportDocument &report)
{
    for (const auto &page : report.pages)
        for (const auto &item : page)
            if (item.hyperlinkAnchor == SignaturePlaceholderParameters::GUEST_SIGN)
                return &item;
    return nullptr;
}

// Saves the signature as a separate record, so that the signatures of registration forms and bills don't replace each
// other.
void saveSignatureRecord(Num picture, const SignaturePlaceholderParameters &placeholder,
                         const SignatureResultCallback &finished)
{
    auto bill = createRecordWithHotelIds<MasterBill>(); // its type stays empty for other kinds of bills
    bill.accnt = placeholder["serviceId"];
    if (placeholder.isOnRegistrationForm())
        bill.billType = "register_bill";
    else if (placeholder.isOnAccountBill())
        bill.billType = "account_bill";
    bill.photoSign = picture.toString(); // the id of the uploaded picture
    bill.createUser = bill.modifyUser = UserManager::getUserCode();
    bill.createDatetime = bill.modifyDatetime = DateUtils::serverTime();
    BillFacadeService::saveOrUpdatePhotoSign(
        bill, {UserManager::sessionContext(), [finished] { reportSignatureStored(finished); }},
        {UserManager::sessionContext(),
         [finished](const Fault &) { reportSignatureError(finished, "sign_not_listed"); }});
}

void markStayAsSigned(const SignaturePlaceholderParameters &placeholder, const SignatureResultCallback &finished)
{
    const bool isFlagMissing = placeholder.extraFlagIndex() <= 0; // the parameter isn't a number
    if (isFlagMissing)
        return reportSignatureError(finished, "sign_flag_missing");
    constexpr auto signedMark = "1";
    MasterFacadeService::updateMasterExtraFlag(
        signedMark, placeholder.extraFlagIndex(), placeholder["serviceId"].toDouble(),
        {UserManager::sessionContext(), [finished] { reportSignatureStored(finished); }},
        {UserManager::sessionContext(), [finished](const Fault &) { reportSignatureError(finished); }});
}

// Stores the signature with the guest, where it replaces an earlier one. Then marks the stay as signed.
void replaceGuestSignature(Num picture, const SignaturePlaceholderParameters &placeholder,
                           const SignatureResultCallback &finished)
{
    constexpr auto signaturePictureKind = "GUEST_SIG";
    GuestInfoFacadeService::updateGuestSignAndPic(
        placeholder["baseType"], placeholder["serviceId"], signaturePictureKind, picture.toString(),
        {UserManager::sessionContext(), [=] { markStayAsSigned(placeholder, finished); }},
        {UserManager::sessionContext(), [finished](const Fault &) { reportSignatureError(finished); }});
}

} // namespace

SignaturePlaceholderParameters SignaturePlaceholderParameters::fromXml(const QString &xml, const QString &serviceName)
{
    SignaturePlaceholderParameters placeholder;
    const auto setErrorForMissing = [&placeholder](const QString &name) {
        placeholder.error = Language::text("sign_anchor_missing") + u' ' + name;
    };
    const auto report = ReportDocument::fromXml(xml);
    const auto *item = report ? findSignaturePlaceholder(*report) : nullptr;
    if (!item) {
        setErrorForMissing(GUEST_SIGN);
        return placeholder;
    }
    for (const auto *name : requiredParameters) {
        const bool usesServiceNameOfCaller = name == QLatin1String("serviceName") && !serviceName.isEmpty();
        const auto value =
            usesServiceNameOfCaller ? serviceName : item->parameters.value(QLatin1String(name)).toString();
        if (value.isEmpty()) {
            setErrorForMissing(QLatin1String(name));
            return placeholder;
        }
        placeholder.parameters[QLatin1String(name)] = value;
    }
    return placeholder;
}

bool SignaturePlaceholderParameters::hasSignaturePlaceholder(const QString &xml)
{
    const auto report = ReportDocument::fromXml(xml);
    return report && findSignaturePlaceholder(*report);
}

void storeSignature(const QByteArray &picture, const SignaturePlaceholderParameters &placeholder,
                    const Callback<QString, QString> &finished)
{
    UploadFile file;
    file.serviceId = placeholder["serviceId"].toDouble();
    file.serviceName = placeholder["serviceName"];
    file.fileType = placeholder["fileType"];
    file.dirCode = "A"; // the server's folder for signatures
    file.realName = "sign.png";
    const auto linkUploadedPicture = [=](Num id) {
        const bool isUploaded = id > 0;
        if (!isUploaded)
            return reportSignatureError(finished);
        // In this option, "no_cover" means that a new signature doesn't replace an earlier one.
        const bool keepsEarlierSignatures =
            SysOptionUtil::getStringSysOptionByCatalogAndItem("interface", "wacom_sign_no_cover") != u"F";
        if (keepsEarlierSignatures)
            saveSignatureRecord(id, placeholder, finished);
        else
            replaceGuestSignature(id, placeholder, finished);
    };
    FileUtil::saveUploadFileForSingleByteArray(
        picture, file,
        {.done = {UserManager::sessionContext(), linkUploadedPicture},
         .failed = {UserManager::sessionContext(), [finished](const QString &) { reportSignatureError(finished); }}});
}
