#include "hotel/room/room_board.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/stay/stay_parts.h"

namespace {

using Room = RealTimeRoomSta;

bool isTrueFlag(const QString &flag) { return flag == u"T"; }

bool isHourRoom(const Room &room) { return room.reserType == StayClass::DAY_USE; } // rented by the hour

template <RoomBoard::RoomState state>
bool isInState(const Room &room)
{
    return RoomBoard::stateOf(room) == state;
}

// Whether the guest has booked the room by the hour, and the time is over. `expand` contains the end of the stay.
bool isHourRoomOverdue(const Room &room)
{
    const auto end = QTime::fromString(room.expand, "HH:mm");
    return isHourRoom(room) && end.isValid() && end < DateUtils::serverTime().time();
}

// Whether the guest is a member. If so, `isMember` contains the level of the member's card, or "T".
bool isMember(const Room &room) { return !room.isMember.isEmpty() && room.isMember != u"F"; }

// In the order of RoomBoard::RoomState. A tile has only one colour: the lower one of the configured gradient. The
// server calls rooms that are out of order `maintenance`, those out of service `lock`, and inspected ones `select`.
const struct
{
    const char *name, *description;
    QString RoomStaClass::*colourField;
} roomStateTextsAndColours[] = {
    {"cleanName", "board_legend_0", &RoomStaClass::cleanBottom},
    {"dirtyName", "board_legend_1", &RoomStaClass::dirtyBottom},
    {"inCleanName", "board_legend_2", &RoomStaClass::inCleanRoomBottom},
    {"inDirtyName", "board_legend_3", &RoomStaClass::inDirtyBottom},
    {"maintenanceName", "board_legend_4", &RoomStaClass::maintenanceBottom},
    {"lockName", "board_legend_5", &RoomStaClass::lockBottom},
    {"selectName", "board_legend_6", &RoomStaClass::selectBottom},
};

} // namespace

RoomBoard::RoomState RoomBoard::stateOf(const Room &room)
{
    if (room.roomSta == RoomSta::OUT_OF_ORDER)
        return OutOfOrder;
    if (room.roomSta == RoomSta::OUT_OF_SERVICE)
        return OutOfService;
    const bool isDirty = room.roomSta == RoomSta::DIRTY;
    if (room.isOccupied())
        return isDirty ? OccupiedDirty : OccupiedClean;
    if (room.roomSta == RoomSta::INSPECTED)
        return Inspected;
    return isDirty ? VacantDirty : VacantClean;
}

const char *RoomBoard::stateShortNameTextKey(RoomState state) { return roomStateTextsAndColours[state].name; }

const char *RoomBoard::stateDescriptionTextKey(RoomState state) { return roomStateTextsAndColours[state].description; }

const QList<RoomBoard::RoomFlag> &RoomBoard::allRoomFlags()
{
    static const QList<RoomFlag> flags{
        // For the buttons of stateFilterButtonData().
        {"cleanRm", nullptr,
         [](const Room &room) { return isInState<VacantClean>(room) || isInState<Inspected>(room); }},
        {"dirtyRm", nullptr, isInState<VacantDirty>},
        {"inCleanRm", nullptr, isInState<OccupiedClean>},
        {"inDirtyRm", nullptr, isInState<OccupiedDirty>},
        {"ooRm", nullptr, isInState<OutOfOrder>},
        {"osRm", nullptr, isInState<OutOfService>},
        {"jArr", "arrival", [](const Room &room) { return isTrueFlag(room.isArr); }},
        {"jDep", "departure", [](const Room &room) { return isTrueFlag(room.isDep); }},
        {"rclock", nullptr, isHourRoom},
        // For the list of filterableFlags(). "zd" and "zdcs" abbreviate the Chinese words for rooms by the hour, like
        // "rclock" above, and for those that are overdue.
        {"msg", "message", [](const Room &room) { return isTrueFlag(room.isMessage); }},
        {"limit", "warning", [](const Room &room) { return isTrueFlag(room.isExceedLimit); }},
        {"vip", "star", [](const Room &room) { return isTrueFlag(room.isVip); }},
        {"tmp", "pin", [](const Room &room) { return isTrueFlag(room.isTmp); }},
        {"zd", "clock", isHourRoom},
        {"zdcs", "alarm", isHourRoomOverdue},
        {"secrecy", "lock", [](const Room &room) { return isTrueFlag(room.isSecret); }},
        {"grp", "group", [](const Room &room) { return room.grpAccnt > 0; }},
        {"linkRoom", "move", [](const Room &room) { return isTrueFlag(room.isUnion) || room.linkId > 0; }},
        {"mem", "member", isMember},
        {"com", "gift", [](const Room &room) { return isTrueFlag(room.isFree); }},
        {"foreign", "online", [](const Room &room) { return isTrueFlag(room.isForeign); }}, // the icon is a globe
        {"long", "calendar", [](const Room &room) { return room.reserType == StayClass::LONG_STAY; }},
        {"hse", "home", [](const Room &room) { return room.reserType == StayClass::HOUSE_ACCOUNT; }},
    };
    return flags;
}

quint32 RoomBoard::flagBits(const Room &room)
{
    quint32 bits = 0, bit = 1;
    for (const auto &flag : allRoomFlags()) {
        if (flag.isSet(room))
            bits |= bit;
        bit <<= 1;
    }
    return bits;
}

QVariantList RoomBoard::filterableFlags()
{
    const auto translatedFlags = Language::itemsOfListText("room_status_arr");
    if (!translatedFlags.isEmpty())
        return translatedFlags;
    QVariantList flags; // with Chinese names, if the texts of the language lack the list
    for (const auto &[code, name] : std::initializer_list<std::pair<const char *, const char *>>{{"grp", "团体"},
                                                                                                 {"zd", "钟点"},
                                                                                                 {"zdcs", "钟点超时"},
                                                                                                 {"vip", "VIP"},
                                                                                                 {"mem", "会员"},
                                                                                                 {"msg", "留言"},
                                                                                                 {"secrecy", "保密"},
                                                                                                 {"com", "免费"},
                                                                                                 {"long", "长包"},
                                                                                                 {"hse", "自用"},
                                                                                                 {"foreign", "外宾"},
                                                                                                 {"linkRoom", "联房"},
                                                                                                 {"limit", "超限"},
                                                                                                 {"tmp", "临时态"}})
        flags << QVariantMap{{"code", code}, {"descript", QString::fromUtf8(name)}};
    return flags;
}

const QList<RoomBoard::StateFilterButtonData> &RoomBoard::stateFilterButtonData()
{
    static const QList<StateFilterButtonData> filterButtons{
        {"cleanRm", "cleanName"},     {"dirtyRm", "dirtyName"},    {"inCleanRm", "inCleanName"},
        {"inDirtyRm", "inDirtyName"}, {"ooRm", "maintenanceName"}, {"osRm", "lockName"},
        {"jArr", "will_arrive"},      {"jDep", "will_leave"},      {"rclock", "hour_dot"},
    };
    return filterButtons;
}

std::optional<quint32> RoomBoard::stateColour(const RoomStaClass &look, RoomState state)
{
    return StringUtils::parseColour(look.*roomStateTextsAndColours[state].colourField);
}

bool RoomBoard::Filter::isSelected(const QString &category) const
{
    return std::any_of(selectedCriteria.begin(), selectedCriteria.end(),
                       [&](const FilterCriterion &criterion) { return criterion.category == category; });
}

void RoomBoard::Filter::setSelected(const QString &category, const QString &code, bool on)
{
    selectedCriteria.removeAll({category, code});
    if (on)
        selectedCriteria.append({category, code});
}

void RoomBoard::Filter::clearSelection(const QString &category)
{
    selectedCriteria.removeIf([&](const FilterCriterion &criterion) { return criterion.category == category; });
}

bool RoomBoard::Filter::matchesRoom(const Room &room, quint32 flagsOfRoom) const
{
    const auto isMatch = [&](const FilterCriterion &criterion) {
        if (criterion.category == Floor)
            return room.floor == criterion.code;
        if (criterion.category == RoomType)
            return room.rmtype == criterion.code;
        if (criterion.category == Feature)
            return room.feature.split(u',').contains(criterion.code);
        if (criterion.category == CardLevel)
            return room.isMember == criterion.code; // contains the level of the guest's member card
        // The remaining category is RoomFlags.
        for (qsizetype i = 0; i < allRoomFlags().size(); ++i)
            if (criterion.code == QLatin1String(allRoomFlags()[i].code)) {
                const quint32 bit = 1u << i;
                return (flagsOfRoom & bit) != 0;
            }
        return false;
    };
    // In each category with selected codes, one of them has to match.
    return std::all_of(selectedCriteria.begin(), selectedCriteria.end(), [&](const FilterCriterion &selected) {
        return std::any_of(selectedCriteria.begin(), selectedCriteria.end(), [&](const FilterCriterion &alternative) {
            return alternative.category == selected.category && isMatch(alternative);
        });
    });
}

void RoomBoard::replaceInvalidTileSizes(RoomStaClass &look)
{
    constexpr int minWidth = 75, defaultWidth = 80, minHeight = 52, defaultHeight = 56;
    if (look.width < minWidth)
        look.width = defaultWidth;
    if (look.height < minHeight)
        look.height = defaultHeight;
    constexpr int minLabelSize = 13, maxLabelSize = 16;
    const int labelSize = look.lLblSize.toDouble(); // the left label is the room number
    if (labelSize < minLabelSize || labelSize > maxLabelSize)
        look.lLblSize = QString::number(minLabelSize);
}
