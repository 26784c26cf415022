#include "hotel/room/room_inventory.h"

#include "moc_room_inventory.cpp"

RECORDS(RoomNoOthDto, MultiAddRoomNoDto)

QStringList generateRoomNumbersInRange(const MultiAddRoomNoDto &request)
{
    bool isFirstValid, isLastValid;
    const int first = request.rmnoBegin.toInt(&isFirstValid), last = request.rmnoEnd.toInt(&isLastValid);
    QStringList numbers;
    for (int number = first; isFirstValid && isLastValid && first >= 0 && number <= std::min(last, first + 999);
         ++number) {
        const auto digits = QString::number(number).rightJustified(request.rmnoBegin.size(), u'0');
        if (!request.rmnoFilter.contains(digits.back()))
            numbers << digits;
    }
    return numbers;
}
