#include "hotel/reservation/confirmation.h"

#include "hotel/reservation/blocks.h"

// Into a single room somebody else may come than was named with the reservation.
static QString whoComes(const FMasterDto &reservation)
{
    const auto &sta = reservation.masterBase.sta;
    QStringList guests;
    for (const auto &line : reservation.masterLinkList)
        if (const auto &own = line.masterBase.sta; takesRoom(sta) ? takesRoom(own) : own == sta) // went with it
            guests << line.masterGuest.name;
    const bool isSingle =
        guests.size() == 1 && !guests[0].isEmpty() &&
        std::ranges::all_of(reservation.rsvSrcList, [](const RsvSrc &block) { return block.rmnum == 0; });
    return isSingle ? guests[0] : reservation.masterGuest.name;
}

QVariantMap confirmation(const FMasterDto &reservation)
{
    const auto &base = reservation.masterBase;
    const auto &guest = reservation.masterGuest;
    return {{"LINK_ID", base.linkId.toDouble()},
            {"RESRV_ID", base.id.toDouble()},
            {"RESRV_NO", base.rsvNo},
            {"NAME", whoComes(reservation)},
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
