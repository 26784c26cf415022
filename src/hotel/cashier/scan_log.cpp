#include "hotel/cashier/scan_log.h"

#include "base/text/language.h"
#include "hotel/cashier/accredit.h"
#include "hotel/folio/folio_service.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/staff/session.h"
#include "local/codes/payment_kind.h"

namespace {

// Values of `logType` for a transaction that isn't posted to an account. `status` says whether it has succeeded.
constexpr QLatin1String unpostedPayment{"NOT_IN_PMS"}, unpostedRefund{"REFUND_NOT_IN_PMS"};
constexpr QLatin1String unpostedHold{"FREEZE"}, unpostedHoldRelease{"UNFREEZE"};

// A row is a payment by phone. `hotelOutId` is its number, and `masterId` the account that it pays.
QString fieldText(const QVariant &row, const char *field) { return value(row, field).toString(); }
Num fieldNumber(const QVariant &row, const char *field) { return value(row, field).toDouble(); }

using TextKeysByCode = QHash<QString, const char *>;
QString localizedTextForCode(const TextKeysByCode &textKeys, const QString &code)
{
    const auto *key = textKeys.value(code);
    return key ? Language::text(key) : QString();
}

HotelIds hotelIds(const QVariant &row) { return {fieldNumber(row, "hotelGroupId"), fieldNumber(row, "hotelId")}; }

// Makes the server check a refund, and post it if it is missing. The request needs the id of the account line with the
// original payment, so `findLines` fetches this line first.
template <class Line, class Ids>
void requestRefundCheck(const QVariant &row, const Remote<QList<Line>(Ids, QString)> &findLines,
                        const Remote<QVariantMap(HotelIds, Num)> &checkRefund, const Callback<QString> &answered,
                        const Callback<Fault> &failed)
{
    const auto hotel = hotelIds(row);
    const auto reportResult = [answered](const QVariantMap &result) {
        if (result.isEmpty())
            answered(Language::text("scan_log_no_answer"));
        else if (result["status"] == "SUCCESS")
            answered({}); // no error
        else
            answered(result["errorInfo"].toString());
    };
    // `checkRefund` is a global constant, so the lambda may refer to it.
    const auto checkFirstLine = [=, &checkRefund](const QList<Line> &lines) {
        if (lines.isEmpty())
            answered(Language::text("scan_log_no_line"));
        else
            checkRefund.forHotel(hotel)(lines.first().id, {UserManager::sessionContext(), reportResult}, failed);
    };
    findLines.forHotel(hotel)(fieldText(row, "hotelOutId"), {UserManager::sessionContext(), checkFirstLine}, failed);
}

} // namespace

QString ScanLog::periodError(const QDate &from, const QDate &to)
{
    if (!from.isValid() || !to.isValid() || from > to)
        return Language::text("scan_log_order"); // "The first day must not be after the last one."
    // The period can have eight days, because the first and the last one are included.
    constexpr int maxDaysBetween = 7;
    return from.daysTo(to) > maxDaysBetween ? Language::text("scan_log_days") : QString();
}

QString ScanLog::paymentChannelText(const QVariant &row)
{
    for (const auto &provider : ScanPayUtils::providers)
        if (fieldText(row, "scanChannel") == QLatin1String(provider.code))
            return Language::text(provider.scanLogTextKey);
    return {};
}

QString ScanLog::statusText(const QVariant &row)
{
    // The keys are the `status` alone, or followed by the `logType` if that has a text of its own.
    // With "WAIT", the payment is in progress. With "USERPAYING", the guest still has to confirm it.
    static const TextKeysByCode textKeys{
        {"SUCCESS", "scan_log_paid"},         {"SUCCESS REFUND", "scan_log_refunded"},
        {"SUCCESS FREEZE", "scan_log_held"},  {"SUCCESS UNFREEZE", "scan_log_released"},
        {"WAIT", "scan_log_paying"},          {"USERPAYING", "scan_log_waiting"},
        {"INIT", "scan_log_begun"},           {"FAIL", "scan_log_failed"},
        {"FAIL FREEZE", "scan_log_not_held"}, {"FAIL UNFREEZE", "scan_log_not_released"}};
    const auto status = fieldText(row, "status");
    const auto textForLogType = localizedTextForCode(textKeys, status + u' ' + fieldText(row, "logType"));
    return textForLogType.isEmpty() ? localizedTextForCode(textKeys, status) : textForLogType;
}

QString ScanLog::transactionTypeText(const QVariant &row)
{
    constexpr QLatin1String payment{"SUCCESS"}; // the same text as a `status`, but here it is a `logType`
    static const TextKeysByCode textKeys{{payment, "scan_log_paid"},
                                         {unpostedPayment, "scan_log_not_posted"},
                                         {"REFUND", "scan_log_refund"},
                                         {unpostedRefund, "scan_log_refund_not_posted"},
                                         {unpostedHold, "scan_log_hold_not_posted"},
                                         {unpostedHoldRelease, "scan_log_release_not_posted"}};
    return localizedTextForCode(textKeys, fieldText(row, "logType"));
}

QString ScanLog::accountTypeText(const QVariant &row)
{
    static const TextKeysByCode textKeys{{AccntType::Folio, "scan_log_desk"},
                                         {AccntType::Receivable, "scan_log_receivable"}};
    return localizedTextForCode(textKeys, fieldText(row, "accntType"));
}

QString ScanLog::permissionToPostMissingPhoneTransaction(const QVariant &row)
{
    static const QHash<QString, QString> rights{{unpostedPayment, "act!scanpay!inaccountcheck"},
                                                {unpostedRefund, "act!scanpay!refundcheck"},
                                                {unpostedHold, "act!accredit!check"},
                                                {unpostedHoldRelease, "act!accredit!check"}};
    return rights.value(fieldText(row, "logType"));
}

QString ScanLog::postingResultText(const QVariant &row, const QVariantList &logAfterPosting)
{
    const bool isStillListed = std::ranges::any_of(logAfterPosting, [&](const QVariant &other) {
        return fieldText(other, "hotelOutId") == fieldText(row, "hotelOutId");
    });
    // "It has been posted." or "It has been fixed."
    const auto *successTextKey = fieldText(row, "logType") == unpostedPayment ? "scan_log_posted" : "scan_log_mended";
    return Language::text(isStillListed ? "scan_log_still_there" : successTextKey);
}

void ScanLog::postMissingPhoneTransaction(const QVariant &row, const Callback<QString> &answered,
                                          const Callback<Fault> &failed)
{
    const auto kind = fieldText(row, "logType");
    const bool isGuestAccount = fieldText(row, "accntType") == AccntType::Folio;
    if (kind == unpostedPayment) {
        // Despite its name, this request makes the server post a missing payment. It can't name the payment of this
        // row. So postingResultText() finds out whether that one was posted.
        const auto &getLastScan = isGuestAccount ? AccountFacadeService::getLastScan : ArAccountFacade::getLastScan;
        const auto account = fieldNumber(row, "masterId");
        const QString noError;
        getLastScan(account, {UserManager::sessionContext(), [=](const QVariant &) { answered(noError); }}, failed);
    } else if (kind == unpostedRefund) {
        if (isGuestAccount)
            requestRefundCheck(row, AccountFacadeService::findAccountByHotelOutId,
                               AccountFacadeService::scanPayRefundCheck, answered, failed);
        else
            requestRefundCheck(row, ArAccountFacade::findArAccountByHotelOutId, ArAccountFacade::scanPayRefundCheck,
                               answered, failed);
    } else { // an unposted hold, or its release
        const auto reportResult = [answered](const QString &result) {
            answered(result == u"SUCCESS" ? QString() : result);
        };
        AccreditFacadeService::checkAlipayAccredit.forHotel(hotelIds(row))(
            fieldNumber(row, "masterId").toString(), fieldText(row, "hotelOutId"), kind,
            {UserManager::sessionContext(), reportResult}, failed);
    }
}
