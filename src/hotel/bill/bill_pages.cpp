#include "hotel/bill/bill_pages.h"

#include "base/rows.h"
#include "hotel/bill/bill_service.h"
#include "hotel/calls/common_service.h"
#include "remote/compress.h"

void fetchBillPages(const BillView &bill, const ReportDocument::PageRange &pages, const Callback<QString> &answer)
{
    const auto passDecompressed = [answer](ROResult result) {
        CompressedUtil::tryDecompressROResult(result);
        answer(result.result.toString());
    };
    BillFacadeService::getXmlFormat(bill.billDataId, bill.billCode, bill.listMetaCode, bill.filterSql, bill.parameters,
                                    pages.first, BillFacadeService::pageNumberOrNull(pages.last), bill.laguage,
                                    {answer.owner(), passDecompressed});
}

static QVariantList addBillNames(QVariantList billKinds, const QVariantList &bills)
{
    for (auto &kind : billKinds) {
        const auto isSameBill = [&](const QVariant &bill) { return value(bill, "code") == value(kind, "billCode"); };
        const auto bill = filterRows(bills, isSameBill).value(0);
        for (const auto *nameField : {"descript", "descriptEn"})
            setValue(kind, nameField, value(bill, nameField));
    }
    return billKinds;
}

void fetchPrintableBillKinds(const QString &condition, const Callback<QVariantList> &found)
{
    const auto fetchNames = [found](const QVariantList &billKinds) {
        const auto passWithNames = [=](const QVariantList &bills) { found(addBillNames(billKinds, bills)); };
        constexpr auto listOfAllBills = "billCodeList";
        FCommonFacadeService::listBySyslistMeta(listOfAllBills, {}, {found.owner(), passWithNames});
    };
    constexpr auto listOfPrintableBills = "list_bill_sceneCode_yun";
    FCommonFacadeService::listBySyslistMeta(listOfPrintableBills, condition, {found.owner(), fetchNames});
}

QString billNameWithGuest(const QString &billName, const QVariantMap &parameters)
{
    QStringList parts{billName};
    // The parameters for the room and the guest have different names in registration forms, folio bills and group
    // bills.
    for (const auto *name : {"M_RMNO", "rmno", "M_NAME", "masterName", "GRP_NAME"})
        parts << valueToText(parameters.value(name));
    parts.removeAll(QString());
    return parts.join(u' ');
}

BillOrReportRequest createBillRequestForGateway(const BillView &bill)
{
    return {.code = bill.billCode,
            .printedRecordId = bill.billDataId,
            .listMetaCode = bill.listMetaCode,
            .filterSql = bill.filterSql,
            .parameters = bill.parameters,
            .language = bill.laguage,
            .name = bill.name};
}
