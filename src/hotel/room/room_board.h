#pragma once

#include "hotel/room/room.h"

// What the room board tells of a room: its state, the marks on its tile, and what the filters find. One table of facts
// serves them all.
namespace RoomBoard {

// In the order of the toggles.
enum State { VacantClean, VacantDirty, OccupiedClean, OccupiedDirty, OutOfOrder, OutOfService, Inspected };
State stateOf(const RealTimeRoomSta &room);
// The text keys of its short name, such as "VC", and of what that stands for.
const char *shortNameKey(State state);
const char *descriptionKey(State state);

// Something that is true of a room or isn't.
struct RoomFlag
{
    const char *code; // of the filter "room_status"
    const char *icon; // the mark on the tile; none for what the tile shows otherwise
    bool (*isSet)(const RealTimeRoomSta &room);
};
const QList<RoomFlag> &roomFlags();
// One bit for each fact.
quint32 flagBits(const RealTimeRoomSta &room);

// The marks that can be looked for, each with its `code` and `descript`.
QVariantList filterableFlags();

// The toggles above the board with the text before their count.
struct Toggle
{
    const char *code, *text;
};
const QList<Toggle> &toggles();

// The hotel's colour of a state as 0xRRGGBB, where it has one.
std::optional<quint32> colourOf(const RoomStaClass &look, State state);

// What the user narrows the board by.
struct FilterItem
{
    QString category, code;
    friend bool operator==(const FilterItem &, const FilterItem &) = default;
};

// Rooms with any of the codes of each category.
class Filter
{
public:
    static constexpr const char *Floor = "room_floor", *Type = "room_type", *Feature = "room_feature",
                                *CardLevel = "card_level", *Status = "room_status";

    const QList<FilterItem> &items() const { return entries; }
    bool has(const QString &category, const QString &code) const { return entries.contains({category, code}); }
    bool has(const QString &category) const;
    void set(const QString &category, const QString &code, bool on);
    void clear(const QString &category);
    void clear() { entries.clear(); }

    bool matches(const RealTimeRoomSta &room, quint32 roomFacts) const;

private:
    QList<FilterItem> entries;
};

// A tile can't be smaller than its text, and its number neither tiny nor larger than its row.
void clampTileSizes(RoomStaClass &look);

} // namespace RoomBoard
