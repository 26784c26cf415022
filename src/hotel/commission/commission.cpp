#include "hotel/commission/commission.h"

#include "base/date_utils.h"

#include "moc_commission.cpp"

RECORDS(CodeCms, CodeCmsDetail, CmsList, CmsPay)

CodeCms CodeCms::createDefault()
{
    CodeCms code;
    code.periodMode = Month;
    code.isHalt = code.isNego = "F";
    code.dateBegin = DateUtils::serverTime();
    code.dateEnd = code.dateBegin.addDays(365);
    return code;
}

CodeCms CodeCms::criteriaForAllCodes()
{
    CodeCms code;
    code.listOrder = Num(); // the default, 0, would only match codes with this order
    return code;
}
