#include "hotel/bill/bill_pages.h"

#include "hotel/bill/bill_service.h"
#include "remote/compress.h"

void findBillPages(const BillView &bill, const ReportPages::Window &pages, const Reply<QString> &answer)
{
    BillFacadeService::getXmlFormat(bill.billDataId, bill.billCode, bill.listMetaCode, bill.filterSql, bill.parameters,
                                    pages.first, BillFacadeService::lastPage(pages.last), bill.laguage,
                                    {answer, [answer](ROResult result) {
                                         CompressedUtil::tryDecompressROResult(result);
                                         answer(result.result.toString());
                                     }});
}

Document asDocument(const BillView &bill)
{
    return {bill.billCode,   bill.billDataId, bill.listMetaCode, bill.filterSql,
            bill.parameters, bill.laguage,    bill.name};
}
