#include "hotel/reservation/confirmation.h"

QVariantMap confirmation(const FMasterDto &reservation)
{
    const auto &base = reservation.masterBase;
    const auto &guest = reservation.masterGuest;
    return {{"LINK_ID", base.linkId.toDouble()},
            {"RESRV_ID", base.id.toDouble()},
            {"RESRV_NO", base.rsvNo},
            {"NAME", guest.name},
            {"PHONE", guest.phone},
            {"MOBILE", guest.mobile},
            {"RMNUM", base.rmnum},
            {"COM", reservation.companyDes},
            {"SALESMAN", reservation.salemanDes},
            {"ARR", base.arr},
            {"DEP", base.dep},
            {"CREATEDATE", base.createDatetime},
            {"REMARK", base.remark}};
}

QVariantMap groupBill(const FMasterDto &reservation)
{
    const auto &base = reservation.masterBase;
    return {{"BEGIN_DATE", base.arr},
            {"END_DATE", base.dep},
            {"GRP_NAME", reservation.masterGuest.name},
            {"BILL_TYPE", "GRP"}};
}
