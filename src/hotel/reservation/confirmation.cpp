#include "hotel/reservation/confirmation.h"

#include "hotel/reservation/blocks.h"

// Returns the stay of the reservation's only room, or null if it has several rooms or none.
static const FMasterDto *findOnlyRoom(const FMasterDto &reservation)
{
    const bool hasRoomWithoutGuest =
        std::ranges::any_of(reservation.rsvSrcList, [](const RsvSrc &block) { return block.rmnum > 0; });
    if (hasRoomWithoutGuest)
        return nullptr;
    const auto &reservationSta = reservation.masterBase.sta;
    const bool isReservationCancelled = !isUncancelledStayStatus(reservationSta);
    QList<const FMasterDto *> rooms;
    for (const auto &stay : reservation.masterLinkList) {
        const auto &roomSta = stay.masterBase.sta;
        // For a cancelled reservation, the rooms that were cancelled with it count.
        const bool isCounted = isReservationCancelled ? roomSta == reservationSta : isUncancelledStayStatus(roomSta);
        if (isCounted)
            rooms << &stay;
    }
    return rooms.size() == 1 ? rooms[0] : nullptr;
}

FMasterDto withRoomDataIfSingleRoom(const FMasterDto &reservation)
{
    const auto *room = findOnlyRoom(reservation);
    if (!room)
        return reservation;
    const auto &roomBase = room->masterBase;
    auto reservationWithRoomData = reservation;
    auto &base = reservationWithRoomData.masterBase;
    if (!room->masterGuest.name.isEmpty())
        reservationWithRoomData.masterGuest.name = room->masterGuest.name;
    base.arr = roomBase.arr;
    base.dep = roomBase.dep;
    // The user may have entered the reservation's company after the room's record was created. So it is only replaced
    // if the room has a company itself, or another rate category.
    const bool hasRoomCompany = roomBase.companyId > 0 || roomBase.agentId > 0 || roomBase.sourceId > 0;
    if (hasRoomCompany || roomBase.ratecodeCategory != base.ratecodeCategory) {
        base.companyId = roomBase.companyId;
        base.agentId = roomBase.agentId;
        base.sourceId = roomBase.sourceId;
        base.salesman = roomBase.salesman;
        // Descriptions of the codes. translatePageValues() takes the salesperson's name from them.
        reservationWithRoomData.masterDes = room->masterDes;
        reservationWithRoomData.companyDes = room->companyDes; // name of the company
    }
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
