#include "hotel/room/room_inventory.h"

#include "moc_room_inventory.cpp"

RECORDS(RoomNoOthDto, MultiAddRoomNoDto)
