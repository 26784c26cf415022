#include "hotel/room/room_inventory.h"

#include "moc_room_inventory.cpp"

RECORDS(RoomNoOthDto, MultiAddRoomNoDto)

QStringList roomNumbers(const MultiAddRoomNoDto &many)
{
    bool begins, ends;
    const int first = many.rmnoBegin.toInt(&begins), last = many.rmnoEnd.toInt(&ends);
    QStringList numbers;
    for (int number = first; begins && ends && first >= 0 && number <= std::min(last, first + 999); ++number) {
        const auto digits = QString::number(number).rightJustified(many.rmnoBegin.size(), u'0');
        if (!many.rmnoFilter.contains(digits.back()))
            numbers << digits;
    }
    return numbers;
}
