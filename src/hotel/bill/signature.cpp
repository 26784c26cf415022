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

void passSignatureErrorToCallback(const SignatureResultCallback &stored, const char *textKey = "sign_not_saved")
{
    stored(Language::text(textKey), Language::text("alert_error"));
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
void saveSignatureRecord(Num picture, const SignaturePlaceholderParameters &anchor,
                         const SignatureResultCallback &stored)
{
    auto bill = createRecordWithHotelIds<MasterBill>();
    bill.accnt = anchor["serviceId"];
    bill.billType = anchor.extraFlagIndex() == 20   ? "register_bill"
                    : anchor.extraFlagIndex() == 21 ? "account_bill"
                                                    : QString();
    bill.photoSign = picture.toString();
    bill.createUser = bill.modifyUser = UserManager::getUserCode();
    bill.createDatetime = bill.modifyDatetime = DateUtils::serverTime();
    BillFacadeService::saveOrUpdatePhotoSign(bill, {UserManager::sessionContext(), [stored] { stored({}, {}); }},
                                             {UserManager::sessionContext(), [stored](const Fault &) {
                                                  passSignatureErrorToCallback(stored, "sign_not_listed");
                                              }});
}

void linkSignatureWithGuest(Num picture, const SignaturePlaceholderParameters &anchor,
                            const SignatureResultCallback &stored)
{
    const Callback<Fault> fault{UserManager::sessionContext(),
                                [stored](const Fault &) { passSignatureErrorToCallback(stored); }};
    const auto markStayAsSigned = [=] {
        if (anchor.extraFlagIndex() <= 0)
            passSignatureErrorToCallback(stored, "sign_flag_missing");
        else
            MasterFacadeService::updateMasterExtraFlag("1", anchor.extraFlagIndex(), anchor["serviceId"].toDouble(), {},
                                                       {UserManager::sessionContext(), [stored] { stored({}, {}); }},
                                                       fault);
    };
    GuestInfoFacadeService::updateGuestSignAndPic(anchor["baseType"], anchor["serviceId"], "GUEST_SIG",
                                                  picture.toString(), {},
                                                  {UserManager::sessionContext(), markStayAsSigned}, fault);
}

} // namespace

SignaturePlaceholderParameters SignaturePlaceholderParameters::fromXml(const QString &xml, const QString &serviceName)
{
    SignaturePlaceholderParameters anchor;
    const auto anchorWithError = [&anchor](const QString &name) {
        anchor.error = Language::text("sign_anchor_missing") + u' ' + name;
        return anchor;
    };
    const auto report = ReportDocument::fromXml(xml);
    const auto *item = report ? findSignaturePlaceholder(*report) : nullptr;
    if (!item)
        return anchorWithError(GUEST_SIGN);
    for (const auto *name : requiredParameters) {
        const bool isNameGivenByCaller = !serviceName.isEmpty() && name == QLatin1String("serviceName");
        const auto value = isNameGivenByCaller ? serviceName : item->parameters.value(QLatin1String(name)).toString();
        if (value.isEmpty())
            return anchorWithError(QLatin1String(name));
        anchor.parameters[QLatin1String(name)] = value;
    }
    return anchor;
}

bool SignaturePlaceholderParameters::hasSignatureAnchor(const QString &xml)
{
    const auto report = ReportDocument::fromXml(xml);
    return report && findSignaturePlaceholder(*report);
}

void storeSignature(const QByteArray &picture, const SignaturePlaceholderParameters &anchor,
                    const Callback<QString, QString> &stored)
{
    UploadFile file;
    file.serviceId = anchor["serviceId"].toDouble();
    file.serviceName = anchor["serviceName"];
    file.fileType = anchor["fileType"];
    file.dirCode = "A";
    file.realName = "sign.png";
    const auto linkUploadedPicture = [=](Num id) {
        if (id.orZero() <= 0)
            passSignatureErrorToCallback(stored);
        else if (SysOptionUtil::getStringSysOptionByCatalogAndItem("interface", "wacom_sign_no_cover") == u"F")
            linkSignatureWithGuest(id, anchor, stored);
        else
            saveSignatureRecord(id, anchor, stored);
    };
    FileUtil::saveUploadFileForSingleByteArray(picture, file,
                                               {.done = {UserManager::sessionContext(), linkUploadedPicture},
                                                .failed = {UserManager::sessionContext(), [stored](const QString &) {
                                                               passSignatureErrorToCallback(stored);
                                                           }}});
}
