#include "hotel/room/room_inventory.h"

#include "moc_room_inventory.cpp"

RECORDS(RoomNoOthDto, MultiAddRoomNoDto)

QStringList generateRoomNumbersInRange(const MultiAddRoomNoDto &request)
{
    constexpr int maxNumbers = 1000;
    bool isFirstValid, isLastValid;
    const int first = request.rmnoBegin.toInt(&isFirstValid), last = request.rmnoEnd.toInt(&isLastValid);
    if (!isFirstValid || !isLastValid || first < 0)
        return {};
    QStringList numbers;
    const int lastAllowed = std::min(last, first + maxNumbers - 1);
    for (int number = first; number <= lastAllowed; ++number) {
        const auto digits = QString::number(number).rightJustified(request.rmnoBegin.size(), u'0');
        const auto &excludedLastDigits = request.rmnoFilter;
        if (!excludedLastDigits.contains(digits.back()))
            numbers << digits;
    }
    return numbers;
}
