#include "practice_hotel.h"

#include "hotel/folio/folio.h"

// For payments by phone, the guest or the hotel scans a code. The table scan_log contains those that were completed
// while the hotel's server was offline.

namespace {

// Returns the payments that the payment channel has completed, but that aren't posted to any folio yet.
// Pre-authorisations have another `logType` than payments.
QVariantList listUnpostedPayments(Call &call, const QDateTime &from, const QDateTime &to, const QString &logType,
                                  const QString &account, const QString &channel = "", const QString &accountType = "")
{
    return call.database.queryRowsWithFieldNames(
        "select * from scan_log "
        "where posted = 0 and log_type = :log_type and create_datetime >= :from and create_datetime < :to and "
        "    (:channel = '' or scan_channel = :channel) and (:account_type = '' or accnt_type = :account_type) and "
        "    (coalesce(:account, '') = '' or accnt = :account) "
        "order by create_datetime",
        {logType, from, to, channel, accountType, account});
}

void postUnpostedPhonePayments(Call &call, Ignored, Ignored, double account)
{
    constexpr auto payment = "NOT_IN_PMS"; // refunds and pre-authorisations have other types
    constexpr auto folio = "FO";
    for (const auto &scan : call.database.queryRowsWithFieldNames(
             "select * from scan_log where posted = 0 and log_type = ? and accnt_type = ? and master_id = ?",
             {payment, folio, account})) {
        postFolioLine(call, {{"accnt", account},
                             {"taCode", phonePaymentTransactionCode(call, scan)},
                             {"pay", value(scan, "totalFee")},
                             {"taRemark", value(scan, "hotelOutId")},
                             {"genDate", value(scan, "createDatetime")}});
        call.database.run("update scan_log set posted = 1 where id = ?", {value(scan, "id")});
    }
}

} // namespace

QString phonePaymentTransactionCode(Call &call, const QVariant &scan)
{
    const bool isAlipay = value(scan, "scanChannel") == QVariant("ALIPAY");
    return readHotelOption(call, "scanpay", isAlipay ? "alipay_pay_code" : "wx_pay_code");
}

CallHandlers phonePaymentCallHandlers()
{
    return {
        {"scanPayFacadeService.isConfigured", [](Call &) { return true; }},
        {"scanPayFacadeService.listScanPayLogDto",
         [](Call &call, Ignored, Ignored, const QDateTime &from, const QDateTime &to, const QString &channel,
            const QString &logType, const TextOrNull &account, const QString &accountType) {
             return listUnpostedPayments(call, from, to, logType, account, channel, accountType);
         }},
        {"accreditFacadeService.findAlipayAuthLog",
         [](Call &call, Ignored, Ignored, const QDateTime &from, const QDateTime &to, const QString &status,
            const TextOrNull &account) {
             // The log contains "FREEZE_NOT_IN_PMS" as "FREEZE".
             return listUnpostedPayments(call, from, to, status.section('_', 0, 0), account);
         }},
        // Posts a pre-authorisation or its release. The practice hotel only marks it as posted.
        {"accreditFacadeService.checkAlipayAccredit",
         [](Call &call, Ignored, Ignored, Ignored, const QString &number) {
             call.database.run("update scan_log set posted = 1 where hotel_out_id = ?", {number});
             return QString("SUCCESS");
         }},
        {"fAccountFacade.getLastScan", postUnpostedPhonePayments},
        // Finds the folio line of a payment by the number of its refund. The log entry of the refund contains the id of
        // this line.
        {"fAccountFacade.findAccountByHotelOutId",
         [](Call &call, Ignored, Ignored, const QString &number) {
             return call.database.find<Account>("id in (select account_id from scan_log where hotel_out_id = ?)",
                                                {number});
         }},
        {"fAccountFacade.scanPayRefundCheck",
         [](Call &call, Ignored, Ignored, double line) {
             call.database.run("update scan_log set posted = 1 where account_id = ?", {line});
             return QVariantMap{{"status", "SUCCESS"}};
         }},
    };
}
