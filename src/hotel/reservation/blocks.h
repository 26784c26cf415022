#pragma once

#include "hotel/stay/stay.h"
#include "hotel/stay/stay_period.h"

// The blocks of a reservation: rooms of one type for the same nights.

inline constexpr int maxBlocks = 9; // in a reservation

// Returns false for cancelled and deleted stays and for no-shows, and true for all others, even after the departure.
bool isUncancelledStayStatus(const QString &sta);
// Counts the rooms of the block that already have a guest or a room number. The block's `rmnum` only counts its other
// rooms.
int countBlockRoomsWithGuestOrNumber(const FMasterDto &reservation, const RsvSrc &block);
// Whether the block's dates and rates can still be edited: none of its rooms has a guest or a room number yet. Returns
// false if all its rooms were cancelled.
bool isBlockEditable(const FMasterDto &reservation, const RsvSrc &block);

// Returns an unsaved block with the same dates and rate code, for another room type.
RsvSrc copyAsNewBlock(const RsvSrc &block);

// Copies the prices from another version of the same reservation. Its blocks must be in the same order.
void copyPricesOfAllBlocks(FMasterDto &reservation, const FMasterDto &otherVersion);

// Returns the time from the first arrival to the last departure. Ignores blocks whose rooms were all cancelled. But if
// all blocks are like that, none is ignored.
StayPeriod periodOfAllBlocks(const FMasterDto &reservation);
int reservationRoomCount(const FMasterDto &reservation); // rooms with and without a guest
// Whether this is a new reservation for rooms that the user has selected on the room board. Its `value` contains them.
bool isNewWithRoomsFromBoard(const FMasterDto &reservation);
bool hasUncancelledRooms(const FMasterDto &reservation);
// Whether the block has another time of arrival than the reservation. setReservationArrivalTime() doesn't change the
// time of such a block.
bool hasBlockOwnArrivalTime(const RsvSrc &block, const FMasterDto &reservation);
void setReservationArrivalTime(FMasterDto &reservation, QTime time);
// Sets the arrival. Also moves `cutoffDate`, which is the time until which the hotel holds the room for the guest.
void setArrivalAndHoldDeadline(MasterBase &base, const QDateTime &arrival);
// Returns the date and time until which the hotel holds the room for the guest: `time` on the day of the arrival, or on
// the next day if `time` is in the night after the arrival.
QDateTime roomHoldDeadline(const QDateTime &arrival, QTime time);
// Returns an error text if the arrival is between midnight and the end of the night, because such guests have to be
// booked for the previous evening. Accepts a time that was already saved.
QString nightArrivalError(const QDateTime &arrival, const FMasterDto &loaded);
// Copies the days of `rsvArrDate` and `rsvDepDate` into `arrDate` and `depDate`, because the server needs both.
void updateDuplicateDateFields(RsvSrc &block);
// Sets the reservation's arrival, departure and number of rooms to those of all its blocks.
void updateReservationFromBlocks(FMasterDto &reservation);

// The first field of a block that is missing or invalid.
struct BlockError
{
    const char *field = nullptr; // null if the block is valid
    QString text;                // error text or its key; rejectField() accepts both
};
// `loaded` is the reservation as it was saved: its dates are accepted, even if the hotel's rules have changed.
BlockError validateBlock(const FMasterDto &reservation, int index, const FMasterDto &loaded = {});
// Returns the hotel's limit, or the saved number of nights if it is higher.
int maxNights(const RsvSrc &block, const FMasterDto &loaded);
int maxRoomsPerBlock();
// Whether the rate code, category, arrival or payer of the block has changed since it was saved.
bool haveBlockRateFieldsChanged(const FMasterDto &reservation, int index, const FMasterDto &loaded);

// Returns the whole reservation, but with the dates, room type and rate of one block. For functions that need a stay to
// query prices. If there is no such block, returns an unchanged copy.
FMasterDto blockAsStay(const FMasterDto &reservation, int index);
// Returns a new stay to save for one room of the block. The user then enters its guest or room number.
FMasterDto createRoomStay(const FMasterDto &reservation, int index);
