#include "hotel/invoice/invoice.h"

#include "hotel/system/row_texts.h"

#include "moc_invoice.cpp"

RECORDS(InvoceDto, TaobaoInvoice, DaBenInvoiceQueryDto, DaBengInvoiceInfo, DaBengBusinessItemDto,
        DabengInvoiceSettlementLog, DaBenEleInvoiceResponseSubData)

QString TaobaoInvoice::getErrorMsg() const { return MivoUtil::marketplaceFailure(errorMsg, errorSubMsg); }
