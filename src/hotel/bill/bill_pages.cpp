#include "hotel/bill/bill_pages.h"

#include "base/rows.h"
#include "hotel/bill/bill_service.h"
#include "hotel/calls/common_service.h"
#include "remote/compress.h"

void fetchBillPages(const BillView &bill, const ReportDocument::PageRange &pages, const Callback<QString> &answer)
{
    BillFacadeService::getXmlFormat(bill.billDataId, bill.billCode, bill.listMetaCode, bill.filterSql, bill.parameters,
                                    pages.first, BillFacadeService::pageNumberOrNull(pages.last), bill.laguage,
                                    {answer, [answer](ROResult result) {
                                         CompressedUtil::tryDecompressROResult(result);
                                         answer(result.result.toString());
                                     }});
}

void fetchPrintableBillKinds(const QString &condition, const Callback<QVariantList> &links)
{
    const auto passWithDescriptions = [links](QVariantList found, const QVariantList &bills) {
        for (auto &link : found) {
            const auto isSameBill = [&](const QVariant &bill) {
                return value(bill, "code") == value(link, "billCode");
            };
            const auto bill = filterRows(bills, isSameBill).value(0);
            for (const auto *text : {"descript", "descriptEn"})
                setValue(link, text, value(bill, text));
        }
        links(found);
    };
    const auto fetchNames = [=](const QVariantList &found) {
        FCommonFacadeService::listBySyslistMeta(
            "billCodeList", {}, {links, [=](const QVariantList &bills) { passWithDescriptions(found, bills); }});
    };
    FCommonFacadeService::listBySyslistMeta("list_bill_sceneCode_yun", condition, {links, fetchNames});
}

QString billNameWithGuest(const QString &billName, const QVariantMap &parameters)
{
    QStringList parts{billName};
    // Registration forms, folio bills and group bills have different parameters.
    for (const auto *name : {"M_RMNO", "rmno", "M_NAME", "masterName", "GRP_NAME"})
        parts << valueToText(parameters.value(name));
    parts.removeAll(QString());
    return parts.join(u' ');
}

BillOrReportRequest createBillRequestForGateway(const BillView &bill)
{
    return {bill.billCode,   bill.billDataId, bill.listMetaCode, bill.filterSql,
            bill.parameters, bill.laguage,    bill.name};
}
