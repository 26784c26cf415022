#include "hotel/reservation/blocks.h"

int arrangedRooms(const FMasterDto &reservation, const RsvSrc &block)
{
    QSet<QString> rooms;
    for (const auto &line : reservation.masterLinkList)
        if (!block.isNew() && line.masterBase.masterRsvSrcId == block.id && line.masterBase.sta != StaySta::CANCELLED)
            rooms.insert(line.masterBase.rmno);
    return int(rooms.size());
}
