#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_time.h"

// The blocks of a reservation: rooms of one type for the same nights.

inline constexpr int maxBlocks = 9;

// Who was cancelled or didn't come has no room any more.
bool occupiesRoom(const QString &sta);
// Rooms that have a guest or a number already; the block's own count lacks them.
int arrangedRooms(const FMasterDto &reservation, const RsvSrc &block);
// Still has rooms to give, so that its days and rates must be right.
bool isOpen(const FMasterDto &reservation, const RsvSrc &block);

// One more like this one, of another room type.
RsvSrc copyAsNewBlock(const RsvSrc &block);

// The prices of the blocks, and the packages that come with them, as another copy of the reservation has them.
void copyPrices(FMasterDto &reservation, const FMasterDto &other);

// From the first arrival to the last departure of those who are still to come, or came; of all where nobody is left.
StayTime stayPeriodOf(const FMasterDto &reservation);
int totalRoomCount(const FMasterDto &reservation);
// Whether anybody came, or is still to come.
bool hasActiveRooms(const FMasterDto &reservation);
// A block begins at the reservation's own hour of arrival, also when that is changed, unless it has got another one.
bool hasOwnArrivalTime(const RsvSrc &block, const FMasterDto &reservation);
void setArrivalTime(FMasterDto &reservation, QTime hour);
// Rooms that are kept until some hour of the arrival's day, or of the night after it, are kept on another day then, and
// as much longer as their guest comes after that hour.
void moveArrival(MasterBase &base, const QDateTime &arrival);
// An hour of the night that follows the arrival is on the next day.
QDateTime roomHoldDeadline(const QDateTime &arrival, QTime hour);
// Who comes before the end of the night is expected on the evening before. A text for the user, or nothing for an hour
// that the hotel has taken already.
QString nightArrivalError(const QDateTime &arrival, const FMasterDto &loaded);
// The hotel keeps the first and the last day of a block besides, without an hour.
void syncBlockDates(RsvSrc &block);
// Arrival, departure and the number of rooms of the whole reservation, as its blocks have them.
void updateTotalsFromBlocks(FMasterDto &reservation);

// What an open block lacks before it can be saved: the name of the field, as the record has it, and a text or its key.
struct BlockError
{
    const char *field = nullptr;
    QString text;
};
// Days that the hotel has taken already stay, whatever it allows now.
BlockError validateBlock(const FMasterDto &reservation, int block, const FMasterDto &loaded = {});
// As many as the hotel allows, or has taken for this block.
int maxNights(const RsvSrc &block, const FMasterDto &loaded);
int maxRooms();
// Whether the hotel hasn't taken the block at this rate code, for this day, category and company yet.
bool isRatecodeNew(const FMasterDto &reservation, int block, const FMasterDto &loaded);

// The reservation with the days, room type and rate of one block as its own, for what works on a stay. Without a block
// the stay itself.
FMasterDto blockAsStay(const FMasterDto &reservation, int block);
// One of a block's rooms, before it has a guest or a number.
FMasterDto roomOf(const FMasterDto &reservation, int block);
