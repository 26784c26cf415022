#pragma once

#include "hotel/room/room.h"

// The states, icons and filters of the room overview, which shows a tile for each room.
namespace RoomBoard {

// The first six have the same order as the buttons of stateFilterButtonData().
enum RoomState { VacantClean, VacantDirty, OccupiedClean, OccupiedDirty, OutOfOrder, OutOfService, Inspected };
RoomState stateOf(const RealTimeRoomSta &room);
// Return the keys of two texts: the short name of the state, such as "VC", and its explanation.
const char *stateShortNameTextKey(RoomState state);
const char *stateDescriptionTextKey(RoomState state);

// A property of a room that can be shown as an icon and used as a filter. For example, its guest is a member.
struct RoomFlag
{
    const char *code; // code in the filter "room_status"
    const char *icon; // icon on the tile; null if the tile has none for this property
    bool (*isSet)(const RealTimeRoomSta &room);
};
const QList<RoomFlag> &allRoomFlags();
// Returns a bit for each property in allRoomFlags() that the room has. The lowest bit is for the first property.
quint32 flagBits(const RealTimeRoomSta &room);

// Returns the properties that the user can filter by, as maps with `code` and `descript`.
QVariantList filterableFlags();

// The buttons above the overview that filter the rooms by their state. `code` is the code of the RoomFlag to filter by.
// `text` is the key of the label, which is followed by the number of rooms.
struct StateFilterButtonData
{
    const char *code, *text;
};
const QList<StateFilterButtonData> &stateFilterButtonData();

// Returns the colour for a state as 0xRRGGBB, or nothing if the hotel hasn't configured one. A RoomStaClass contains
// the colours and sizes of the tiles.
std::optional<quint32> stateColour(const RoomStaClass &look, RoomState state);

struct FilterCriterion
{
    QString category, code;
    friend bool operator==(const FilterCriterion &, const FilterCriterion &) = default;
};

// The filter that the user has selected. A room matches if it has at least one of the selected codes in each category:
// for example, it is on one of the selected floors and has one of the selected types.
class Filter
{
public:
    static constexpr const char *Floor = "room_floor", *RoomType = "room_type", *Feature = "room_feature",
                                *CardLevel = "card_level", *RoomFlags = "room_status";

    const QList<FilterCriterion> &selectedItems() const { return selectedCriteria; }
    bool isSelected(const QString &category, const QString &code) const
    {
        return selectedCriteria.contains({category, code});
    }
    bool isSelected(const QString &category) const;
    void setSelected(const QString &category, const QString &code, bool on);
    void clearSelection(const QString &category);
    void clearSelection() { selectedCriteria.clear(); }

    // `flagsOfRoom` is the result of flagBits(), which callers store because they often filter the same rooms.
    bool matchesRoom(const RealTimeRoomSta &room, quint32 flagsOfRoom) const;

private:
    QList<FilterCriterion> selectedCriteria;
};

// Replaces sizes that the hotel has configured by defaults if they are unsuitable: a tile must not be smaller than its
// text, and the room number must be legible and fit into its row.
void replaceInvalidTileSizes(RoomStaClass &look);

} // namespace RoomBoard
