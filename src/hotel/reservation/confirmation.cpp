#include "hotel/reservation/confirmation.h"

#include "hotel/reservation/blocks.h"

FMasterDto withRoomDataIfSingleRoom(const FMasterDto &reservation)
{
    const auto &sta = reservation.masterBase.sta;
    const bool isCancelled = !doesStayStatusOccupyRoom(sta);
    QList<const FMasterDto *> rooms;
    for (const auto &stay : reservation.masterLinkList) {
        const auto &roomSta = stay.masterBase.sta;
        // If the reservation was cancelled, only the rooms that were cancelled with it count.
        const bool isCounted = isCancelled ? roomSta == sta : doesStayStatusOccupyRoom(roomSta);
        if (isCounted)
            rooms << &stay;
    }
    if (rooms.size() != 1 || std::ranges::any_of(reservation.rsvSrcList, [](auto &block) { return block.rmnum > 0; }))
        return reservation;
    auto reservationWithRoomData = reservation;
    const auto &room = *rooms[0];
    if (!room.masterGuest.name.isEmpty())
        reservationWithRoomData.masterGuest.name = room.masterGuest.name;
    const auto dates = [](auto &stay) { return std::tie(stay.masterBase.arr, stay.masterBase.dep); };
    const auto company = [](auto &stay) {
        auto &base = stay.masterBase;
        return std::tie(base.companyId, base.agentId, base.sourceId, base.salesman, stay.masterDes, stay.companyDes);
    };
    dates(reservationWithRoomData) = dates(room);
    // The user may have entered the reservation's company after the room's record was created. So it is only replaced
    // if the room has a company itself, or another rate category.
    if (const auto &base = room.masterBase;
        base.companyId.orZero() + base.agentId.orZero() + base.sourceId.orZero() > 0 ||
        base.ratecodeCategory != reservation.masterBase.ratecodeCategory)
        company(reservationWithRoomData) = company(room);
    return reservationWithRoomData;
}

QVariantMap confirmationBillTemplateValues(const FMasterDto &reservation)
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

QVariantMap tourGroupBillTemplateValues(const FMasterDto &reservation)
{
    const auto &base = reservation.masterBase;
    return {{"BEGIN_DATE", base.arr},
            {"END_DATE", base.dep},
            {"GRP_NAME", reservation.masterGuest.name},
            {"BILL_TYPE", "GRP"}};
}
