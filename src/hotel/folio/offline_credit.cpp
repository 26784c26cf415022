#include "hotel/folio/offline_credit.h"

#include "hotel/system/row_texts.h"

#include "moc_offline_credit.cpp"

RECORDS(OfflineCreditCreate, OfflineCreditCheck, OfflineCreditExtend, OfflineCreditSettle, OfflineCreditCancel,
        OfflineCreditMainDto, OfflineCreditExtendDto, OfflineCreditSettleFeeDto)

QString AbstractOfflineCredit::getErrorMsg() const { return MivoUtil::marketplaceFailure(errorMsg, errorSubMsg); }
