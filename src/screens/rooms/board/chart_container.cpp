#include "screens/rooms/board/chart_container.h"

#include "base/text/language.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/oc_container.h"
#include "ui/theme/icon.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPainterPath>
#include <QPixmapCache>
#include <QScrollBar>

using namespace RoomBoard;

namespace {

constexpr Theme::Colour defaultRoomStateColours[] = {
    Theme::Green,           // VacantClean
    Theme::Warning,         // VacantDirty
    Theme::Accent,          // OccupiedClean
    Theme::ReservationItem, // OccupiedDirty
    Theme::Error,           // OutOfOrder
    Theme::TextMuted,       // OutOfService
    Theme::StayItem,        // Inspected
};
constexpr bool boldFont = true;
constexpr int stateStripeWidth = 4; // of the stripe at the left edge of a tile, which has the colour of the state
constexpr int tilePadding = 6;
constexpr int maxMsBetweenKeys = 1500; // after a longer pause, typing starts a new room number

// Mixes a colour with white. With a `colourShare` of 1, the colour doesn't change, and with 0, it becomes white.
QColor mixWithWhite(const QColor &colour, double colourShare)
{
    const auto mix = [colourShare](int component) { return int(component * colourShare + 255 * (1 - colourShare)); };
    return {mix(colour.red()), mix(colour.green()), mix(colour.blue())};
}

// Returns the bit that stands for this flag in Tile::roomFlagBits.
quint32 bitOfRoomFlag(const char *code)
{
    const auto &flags = allRoomFlags();
    const auto flag = std::find_if(flags.begin(), flags.end(), [code](const RoomFlag &flag) {
        return QLatin1String(flag.code) == QLatin1String(code);
    });
    return quint32(1) << (flag - flags.begin());
}

QPixmap cachedRoomFlagIcon(const char *name, int size, qreal ratio)
{
    const auto key = QStringLiteral("board %1 %2 %3").arg(QLatin1String(name)).arg(size).arg(ratio);
    QPixmap flagPicture;
    if (!QPixmapCache::find(key, &flagPicture)) {
        flagPicture = icon(name, Theme::Text).pixmap(QSize(size, size), ratio);
        QPixmapCache::insert(key, flagPicture);
    }
    return flagPicture;
}

} // namespace

QColor ChartContainer::roomStateColour(const RoomStaClass &style, RoomState state)
{
    const auto hotelColour = RoomBoard::stateColour(style, state);
    return hotelColour ? QColor::fromRgb(*hotelColour) : Theme::colour(defaultRoomStateColours[state]);
}

ChartContainer::ChartContainer(QWidget *parent)
    : QAbstractScrollArea(parent)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setMouseTracking(true);
    const int wheelStep = Theme::size(49);
    verticalScrollBar()->setSingleStep(wheelStep / 3); // a step of the mouse wheel scrolls by three single steps
    connect(Language::instance(), &Language::textsChanged, viewport(), qOverload<>(&QWidget::update));
}

void ChartContainer::setTileStyle(const RoomStaClass &newStyle)
{
    tileStyle = newStyle;
    layOutTiles();
}

void ChartContainer::setFloorNames(const QHash<QString, QString> &names)
{
    floorNames = names;
    layOutTiles();
}

// If only the states of the rooms have changed, paints only the changed tiles again.
void ChartContainer::setRooms(const QList<RealTimeRoomSta> &rooms)
{
    const bool hasSameRooms =
        std::equal(rooms.begin(), rooms.end(), roomTiles.begin(), roomTiles.end(),
                   [](const RealTimeRoomSta &room, const Tile &tile) { return room.rmno == tile.room.rmno; });
    if (hasSameRooms)
        updateChangedTiles(rooms);
    else
        replaceAllTiles(rooms);
    updateRoomCounts();
}

void ChartContainer::replaceAllTiles(const QList<RealTimeRoomSta> &rooms)
{
    roomTiles.clear();
    tileIndexByRoomNumber.clear();
    for (const auto &room : rooms) {
        tileIndexByRoomNumber.insert(room.rmno.toUpper(), int(roomTiles.size()));
        roomTiles.append({room, flagBits(room)});
    }
    selectedRoomNumbers.removeIf([this](const QString &rmno) { return findTileOfRoom(rmno) == noTile; });
    layOutTiles();
}

void ChartContainer::updateChangedTiles(const QList<RealTimeRoomSta> &rooms)
{
    bool isTileVisibilityChanged = false;
    for (int i = 0; i < rooms.size(); ++i) {
        auto &tile = roomTiles[i];
        const auto newFlags = flagBits(rooms[i]);
        if (newFlags == tile.roomFlagBits && rooms[i] == tile.room)
            continue;
        tile.room = rooms[i];
        tile.roomFlagBits = newFlags;
        const bool wasVisible = !tile.isHidden(), isVisible = matchesFilter(tile);
        isTileVisibilityChanged |= isVisible != wasVisible;
        repaintTile(i);
    }
    if (isTileVisibilityChanged)
        layOutTiles();
}

void ChartContainer::setRoomFilter(const Filter &newFilter)
{
    roomFilter = newFilter;
    layOutTiles();
}

void ChartContainer::updateRoomCounts()
{
    QList<int> counts;
    for (const auto &filterButton : stateFilterButtonData()) {
        const auto bit = bitOfRoomFlag(filterButton.code);
        counts << int(std::count_if(roomTiles.begin(), roomTiles.end(),
                                    [bit](const Tile &tile) { return tile.roomFlagBits & bit; }));
    }
    Q_EMIT roomCountsChanged(counts, int(roomTiles.size()));
}

void ChartContainer::setOverviewMode(bool on)
{
    isOverview = on;
    layOutTiles();
}

void ChartContainer::updateScrollRange(int contentHeight)
{
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setRange(0, std::max(0, contentHeight - viewport()->height()));
    viewport()->update();
}

// Gives the tiles the largest size at which all rooms fit, but keeps them readable.
void ChartContainer::layOutOverviewTiles()
{
    const int gap = 2, availableWidth = viewport()->width() - gap;
    const int minHeight = Theme::size(16), maxHeight = Theme::size(34);
    const auto visibleTileCount =
        std::count_if(roomTiles.begin(), roomTiles.end(), [this](const Tile &tile) { return matchesFilter(tile); });
    const auto columnCount = [=](int tileHeight) {
        const int minWidth = tileHeight * 2; // wide enough for a room number
        return std::max(1, availableWidth / (minWidth + gap));
    };
    const auto contentHeight = [=](int tileHeight) {
        const int columns = columnCount(tileHeight);
        const int lines = int((visibleTileCount + columns - 1) / columns); // rounded up
        return lines * (tileHeight + gap);
    };
    int height = maxHeight;
    while (height > minHeight && contentHeight(height) > viewport()->height())
        --height;
    const int columns = columnCount(height);
    const int width = availableWidth / columns - gap;
    int index = 0;
    for (auto &tile : roomTiles) {
        tile.rect = {};
        if (!matchesFilter(tile))
            continue;
        const int column = index % columns, line = index / columns;
        tile.rect = {gap + column * (width + gap), gap + line * (height + gap), width, height};
        ++index;
    }
    updateScrollRange(contentHeight(height) + gap);
}

// Returns how many tiles are placed side by side. If every floor has fewer rooms than would fit, the tiles become wider
// instead, so that they can display longer names.
int ChartContainer::tileColumnCount(int availableWidth, int gap) const
{
    QHash<QString, int> roomCountByFloor;
    int mostRoomsPerFloor = 1;
    // Also counts the rooms that a filter hides, so that the width of the tiles doesn't depend on the filter.
    for (const auto &tile : roomTiles) {
        const auto floor = isGroupedByFloor() ? tile.room.floor : QString(); // otherwise, all rooms are in one group
        auto &roomCount = roomCountByFloor[floor];
        ++roomCount;
        mostRoomsPerFloor = std::max(mostRoomsPerFloor, roomCount);
    }
    const int minWidthWithGap = std::max(1, Theme::size(tileStyle.width) + gap);
    const int maxColumns = std::max(1, (availableWidth + gap) / minWidthWithGap); // the last tile needs no gap
    const int minColumns = (maxColumns + 1) / 2; // so that the tiles become at most twice as wide
    return std::clamp(mostRoomsPerFloor, minColumns, maxColumns);
}

// All tiles have the same width. Each floor starts a new line with a heading.
void ChartContainer::layOutTiles()
{
    floorHeadings.clear();
    if (isOverview)
        return layOutOverviewTiles();
    const int gap = Theme::size(Theme::Gap) / 2, availableWidth = viewport()->width() - 2 * gap;
    const int height = Theme::size(tileStyle.height), columns = tileColumnCount(availableWidth, gap);
    const int width = (availableWidth + gap) / columns - gap;
    const int headingHeight = Theme::size(Theme::RowHeight) * 3 / 4;
    int lineTop = gap, column = 0;
    QString currentFloor;
    bool hasVisibleTiles = false;
    for (auto &tile : roomTiles) {
        if (!matchesFilter(tile)) {
            tile.rect = {};
            continue;
        }
        const auto tileFloor = tile.room.floor;
        const bool startsNewFloor = isGroupedByFloor() && (!hasVisibleTiles || tileFloor != currentFloor);
        if (startsNewFloor) {
            if (hasVisibleTiles)
                lineTop += height + gap + Theme::size(tileStyle.floorVgap);
            floorHeadings.append(
                {floorNames.value(tileFloor, tileFloor), {gap, lineTop, availableWidth, headingHeight}});
            lineTop += headingHeight;
            column = 0;
            currentFloor = tileFloor;
        } else if (column == columns) {
            lineTop += height + gap;
            column = 0;
        }
        hasVisibleTiles = true;
        tile.rect = {gap + column * (width + gap), lineTop, width, height};
        ++column;
    }
    updateScrollRange(hasVisibleTiles ? lineTop + height + gap : 0);
}

void ChartContainer::paintPatternedTile(QPainter &painter, const QRect &area, RoomState state, const QColor &colour,
                                        const QString &text)
{
    const bool isOccupied = state == OccupiedClean || state == OccupiedDirty;
    const auto background = isOccupied ? colour : mixWithWhite(colour, 0.3);
    painter.fillRect(area, background);
    if (state == OutOfOrder || state == OutOfService)
        painter.fillRect(
            area, QBrush(mixWithWhite(colour, 0.55), state == OutOfOrder ? Qt::BDiagPattern : Qt::DiagCrossPattern));
    if (state == VacantDirty || state == OccupiedDirty) {
        const int cornerSize = area.height() * 2 / 5;
        const QPoint corner = area.bottomRight() + QPoint(1, 1); // bottomRight() is the last pixel within the area
        painter.setPen(Qt::NoPen);
        painter.setBrush(Theme::colour(Theme::Text));
        painter.drawPolygon(QPolygon{corner, corner - QPoint(cornerSize, 0), corner - QPoint(0, cornerSize)});
        painter.setBrush(Qt::NoBrush);
    }
    if (text.isEmpty())
        return;
    auto font = Theme::font(Theme::Secondary, boldFont);
    const int characterCount = std::max(5, int(text.size())); // short room numbers don't get a larger font
    // A digit is about two thirds as wide as the font size.
    const int sizeForHeight = area.height() * 2 / 3, sizeForWidth = area.width() * 3 / 2 / characterCount;
    font.setPixelSize(std::min(sizeForHeight, sizeForWidth));
    painter.setFont(font);
    painter.setPen(Theme::textColourOn(background));
    painter.drawText(area, Qt::AlignCenter, text);
}

void ChartContainer::paintTileInOverview(QPainter &painter, const Tile &tile, bool isCurrent) const
{
    const auto &room = tile.room;
    const auto state = stateOf(room);
    const bool isSelected = selectedRoomNumbers.contains(room.rmno);
    // A selected tile is filled like an occupied one, but in the colour of the selection.
    if (isSelected)
        paintPatternedTile(painter, tile.rect, OccupiedClean, Theme::colour(Theme::Accent), room.rmno);
    else
        paintPatternedTile(painter, tile.rect, state, roomStateColour(tileStyle, state), room.rmno);
    if (isCurrent && hasFocus()) {
        painter.setPen(QPen(Theme::colour(isSelected ? Theme::Text : Theme::Accent), Theme::size(2)));
        painter.drawRect(tile.rect);
    }
}

// Paints three lines: the room number with the letters of the state, the guest or the room type, and the icons.
void ChartContainer::paintTile(QPainter &painter, const Tile &tile, bool isCurrent) const
{
    paintTileBackground(painter, tile, isCurrent);

    const auto &room = tile.room;
    const int padding = Theme::size(tilePadding);
    const QRect content =
        tile.rect.adjusted(Theme::size(stateStripeWidth) + padding, Theme::size(3), -padding, -Theme::size(3));
    auto numberFont = Theme::font(Theme::Body, boldFont);
    const int configuredFontSize = tileStyle.lLblSize.toInt(); // of the label at the left
    constexpr int minFontSize = 13, maxFontSize = 16;          // legible, and fits into the first line
    numberFont.setPixelSize(Theme::size(std::clamp(configuredFontSize, minFontSize, maxFontSize)));
    painter.setFont(numberFont);
    painter.setPen(Theme::colour(Theme::Text));
    const int firstLineHeight = painter.fontMetrics().height(),
              numberWidth = painter.fontMetrics().horizontalAdvance(room.rmno);
    painter.drawText(content, Qt::AlignLeft | Qt::AlignTop, room.rmno);

    // Letters show the state to users who can't distinguish the colours.
    painter.setFont(Theme::font(Theme::Secondary, boldFont));
    const auto stateLetters = Language::text(stateShortNameTextKey(stateOf(room)));
    const int badgeWidth = painter.fontMetrics().horizontalAdvance(stateLetters) + padding;
    const int iconLineHeight = Theme::size(13);
    QRect badge(content.right() - badgeWidth + 1, content.y() + Theme::size(1), badgeWidth,
                firstLineHeight - Theme::size(2));
    // If the room number is too long, the badge doesn't fit beside it and is moved below, into the line of the icons.
    const bool isBadgeBelowNumber = numberWidth + badgeWidth >= content.width();
    if (isBadgeBelowNumber)
        badge.setRect(badge.x(), content.bottom() - iconLineHeight, badgeWidth, iconLineHeight + Theme::size(2));
    paintStateBadge(painter, badge, stateLetters, roomStateColour(tileStyle, stateOf(room)));

    painter.setFont(Theme::font(Theme::Secondary));
    painter.setPen(Theme::colour(Theme::Text));
    const auto secondLineHeight = painter.fontMetrics().height();
    const bool showsGuestName = tileStyle.isName == u"T" && !room.names.isEmpty();
    const auto shortDescription = room.abbreviated.isEmpty() ? room.rmtype : room.abbreviated;
    const auto secondLine = showsGuestName ? room.names : shortDescription;
    painter.drawText(QRect(content.x(), content.y() + firstLineHeight, content.width(), secondLineHeight),
                     Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(secondLine, Qt::ElideRight, content.width()));

    const int remainingHeight = content.bottom() - content.y() - firstLineHeight - secondLineHeight + 1;
    const int iconSize = std::min(iconLineHeight, remainingHeight);
    const int iconsEnd = isBadgeBelowNumber ? badge.x() : content.right() + 1;
    paintRoomFlagIcons(painter, tile.roomFlagBits,
                       QRect(content.x(), content.bottom() - iconSize + 1, iconsEnd - content.x(), iconSize));
}

void ChartContainer::paintTileBackground(QPainter &painter, const Tile &tile, bool isCurrent) const
{
    const QRect &area = tile.rect;
    const auto state = stateOf(tile.room);
    const auto colour = roomStateColour(tileStyle, state);
    const bool isSelected = selectedRoomNumbers.contains(tile.room.rmno);
    const int radius = Theme::size(Theme::Radius);
    QPainterPath tileShape; // half a pixel smaller, so that the border is sharp
    tileShape.addRoundedRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.fillPath(tileShape,
                     isSelected ? mixWithWhite(Theme::colour(Theme::Accent), 0.45) : mixWithWhite(colour, 0.16));
    // Rooms out of use also have a pattern.
    if (state == OutOfOrder || state == OutOfService)
        painter.fillPath(tileShape, QBrush(mixWithWhite(colour, 0.35), Qt::BDiagPattern));
    painter.save();
    painter.setClipPath(tileShape);
    painter.fillRect(area.x(), area.y(), Theme::size(stateStripeWidth), area.height(), colour);
    painter.restore();
    const bool hasThickBorder = isSelected || (isCurrent && hasFocus());
    painter.setPen(
        QPen(Theme::colour(hasThickBorder ? Theme::Accent : Theme::Outline), hasThickBorder ? Theme::size(2) : 1));
    painter.drawPath(tileShape);
}

void ChartContainer::paintStateBadge(QPainter &painter, const QRect &badge, const QString &stateLetters,
                                     const QColor &colour)
{
    const double radius = Theme::size(Theme::Radius) / 2.0;
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(badge, radius, radius);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(Theme::textColourOn(colour));
    painter.drawText(badge, Qt::AlignCenter, stateLetters);
}

// Paints as many icons as fit into the line.
void ChartContainer::paintRoomFlagIcons(QPainter &painter, quint32 roomFlagBits, const QRect &line) const
{
    const int iconSize = line.height(), minIconSize = 7;
    int x = line.x();
    quint32 bitOfFlag = 1;
    for (const auto &flag : allRoomFlags()) {
        const bool isSet = roomFlagBits & bitOfFlag;
        const bool hasSpace = iconSize >= minIconSize && x + iconSize <= line.x() + line.width();
        if (isSet && flag.icon && hasSpace) {
            painter.drawPixmap(x, line.y(), cachedRoomFlagIcon(flag.icon, iconSize, devicePixelRatioF()));
            x += iconSize + Theme::size(3);
        }
        bitOfFlag <<= 1;
    }
}

void ChartContainer::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    const int scrollOffset = verticalScrollBar()->value();
    // The part of the board that has to be painted again. It may contain only a single tile.
    const auto updatedRegion = event->region().translated(0, scrollOffset);
    painter.translate(0, -scrollOffset);
    painter.setFont(Theme::font(Theme::Secondary, boldFont));
    painter.setPen(Theme::colour(Theme::TextMuted));
    for (const auto &heading : std::as_const(floorHeadings))
        if (updatedRegion.intersects(heading.rect))
            painter.drawText(heading.rect, Qt::AlignLeft | Qt::AlignVCenter, heading.text);
    bool hasVisibleTiles = false;
    for (const auto &tile : std::as_const(roomTiles)) {
        if (tile.isHidden())
            continue;
        hasVisibleTiles = true;
        if (!updatedRegion.intersects(tile.rect))
            continue;
        const bool isCurrent = tile.room.rmno == currentRoomNumber;
        if (isOverview)
            paintTileInOverview(painter, tile, isCurrent);
        else
            paintTile(painter, tile, isCurrent);
    }
    if (!hasVisibleTiles && !roomTiles.isEmpty())
        painter.drawText(viewport()->rect().translated(0, scrollOffset), Qt::AlignCenter,
                         Language::text("board_nothing_found"));
}

void ChartContainer::resizeEvent(QResizeEvent *) { layOutTiles(); }

void ChartContainer::scrollContentsBy(int, int)
{
    viewport()->update();
    Q_EMIT scrolled();
}

int ChartContainer::findFirstTile(const std::function<bool(const Tile &tile)> &matches) const
{
    const auto found = std::find_if(roomTiles.begin(), roomTiles.end(), matches);
    return found == roomTiles.end() ? noTile : int(found - roomTiles.begin());
}

// Returns noTile if there is no such room, or if a filter hides it.
int ChartContainer::findVisibleTileOfRoom(const QString &rmno) const
{
    const int tile = findTileOfRoom(rmno);
    return tile != noTile && !roomTiles[tile].isHidden() ? tile : noTile;
}

int ChartContainer::findTileAt(QPoint point) const
{
    const auto position = point + QPoint(0, verticalScrollBar()->value());
    return findFirstTile([position](const Tile &tile) { return tile.rect.contains(position); });
}

QString ChartContainer::itemIdAt(QPoint position) const
{
    const int tile = findTileAt(position);
    return tile == noTile ? QString() : roomTiles[tile].room.rmno;
}

void ChartContainer::repaintTile(int tile)
{
    if (tile != noTile)
        viewport()->update(roomTiles[tile].rect.translated(0, -verticalScrollBar()->value()));
}

void ChartContainer::setMultiSelect(bool on)
{
    allowsMultiSelection = on;
    clearSelectRoomItem();
}

void ChartContainer::selectRooms(const QStringList &rooms)
{
    for (const auto &rmno : selectedRoomNumbers + rooms)
        repaintTile(findTileOfRoom(rmno));
    selectedRoomNumbers = rooms;
}

const RealTimeRoomSta *ChartContainer::findRoomByNumber(const QString &rmno) const
{
    const int tile = findTileOfRoom(rmno);
    return tile == noTile ? nullptr : &roomTiles[tile].room;
}

QRect ChartContainer::tileRect(const QString &rmno) const
{
    const int tile = findVisibleTileOfRoom(rmno);
    if (tile == noTile)
        return {};
    return roomTiles[tile].rect.translated(0, -verticalScrollBar()->value());
}

void ChartContainer::setCurrentTile(int tile)
{
    repaintTile(findTileOfRoom(currentRoomNumber));
    currentRoomNumber = tile == noTile ? QString() : roomTiles[tile].room.rmno;
    if (tile == noTile)
        return;
    repaintTile(tile);
    const auto &rect = roomTiles[tile].rect;
    auto *bar = verticalScrollBar();
    if (rect.top() < bar->value())
        bar->setValue(rect.top() - Theme::size(Theme::RowHeight)); // also shows the heading of the floor
    else if (rect.bottom() > bar->value() + viewport()->height())
        bar->setValue(rect.bottom() - viewport()->height() + Theme::size(Theme::Gap));
}

void ChartContainer::jumpToRoom(const QString &prefix)
{
    if (prefix.isEmpty())
        return;
    // If the text is a complete room number, only this room is meant. If a filter hides it, no room becomes current.
    if (findTileOfRoom(prefix) != noTile)
        return setCurrentTile(findVisibleTileOfRoom(prefix));
    setCurrentTile(findFirstTile(
        [&](const Tile &tile) { return !tile.isHidden() && tile.room.rmno.startsWith(prefix, Qt::CaseInsensitive); }));
}

void ChartContainer::toggleTileSelection(int tile)
{
    const auto rmno = roomTiles[tile].room.rmno;
    setCurrentTile(tile);
    auto rooms = allowsMultiSelection ? selectedRoomNumbers : QStringList();
    const bool wasSelected = rooms.removeOne(rmno);
    if (!wasSelected)
        rooms.append(rmno);
    selectRooms(rooms);
    Q_EMIT roomSelectionChanged(rmno);
}

void ChartContainer::mousePressEvent(QMouseEvent *event)
{
    const int tile = findTileAt(event->pos());
    typedRoomNumber.clear();
    if (event->button() == Qt::LeftButton && tile != noTile)
        toggleTileSelection(tile);
}

void ChartContainer::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int tile = findTileAt(event->pos());
    if (tile == noTile || event->button() != Qt::LeftButton)
        return;
    // The first press has already selected its room. The second one may have hit another room.
    const bool isOtherRoomPressed = tile != findTileOfRoom(currentRoomNumber);
    if (!allowsMultiSelection)
        Q_EMIT roomActivated(roomTiles[tile].room.rmno);
    else if (isOtherRoomPressed)
        toggleTileSelection(tile);
}

void ChartContainer::mouseMoveEvent(QMouseEvent *event)
{
    const int tile = findTileAt(event->pos());
    const auto rmno = tile == noTile ? QString() : roomTiles[tile].room.rmno;
    if (rmno == hoveredRoomNumber)
        return;
    hoveredRoomNumber = rmno;
    Q_EMIT hoveredRoomChanged(rmno);
}

void ChartContainer::leaveEvent(QEvent *)
{
    if (hoveredRoomNumber.isEmpty())
        return;
    hoveredRoomNumber.clear();
    Q_EMIT hoveredRoomChanged({});
}

// Returns the tile that an arrow key moves to.
int ChartContainer::findAdjacentTile(int key) const
{
    const int currentTile = findVisibleTileOfRoom(currentRoomNumber);
    if (currentTile == noTile)
        return findFirstTile([](const Tile &tile) { return !tile.isHidden(); });
    const bool isBackwards = key == Qt::Key_Left || key == Qt::Key_Up;
    const int step = isBackwards ? -1 : 1;
    if (key == Qt::Key_Left || key == Qt::Key_Right)
        return findNextVisibleTile(currentTile, step);
    return findNearestTileOfNextLine(currentTile, step);
}

int ChartContainer::findNextVisibleTile(int startTile, int step) const
{
    for (int i = startTile + step; i >= 0 && i < roomTiles.size(); i += step)
        if (!roomTiles[i].isHidden())
            return i;
    return noTile;
}

int ChartContainer::findNearestTileOfNextLine(int startTile, int step) const
{
    const auto &startRect = roomTiles[startTile].rect;
    const auto horizontalDistance = [&](int tile) {
        return std::abs(roomTiles[tile].rect.center().x() - startRect.center().x());
    };
    int nearestTile = noTile;
    for (int i = findNextVisibleTile(startTile, step); i != noTile; i = findNextVisibleTile(i, step)) {
        const int lineTop = roomTiles[i].rect.y();
        const bool isInStartLine = lineTop == startRect.y();
        if (isInStartLine)
            continue;
        const bool isAfterNextLine = nearestTile != noTile && lineTop != roomTiles[nearestTile].rect.y();
        if (isAfterNextLine)
            break;
        if (nearestTile == noTile || horizontalDistance(i) < horizontalDistance(nearestTile))
            nearestTile = i;
    }
    return nearestTile;
}

// Tells the user that the typed room number doesn't exist, or that a filter hides the room.
void ChartContainer::rejectTypedRoomNumber()
{
    const auto number = typedRoomNumber;
    typedRoomNumber.clear();
    if (number.isEmpty())
        return;
    const auto *rejectionReason = findTileOfRoom(number) == noTile ? "room_unknown" : "board_nothing_found";
    // Also shows this text.
    TypeAhead::ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text(rejectionReason), number));
}

void ChartContainer::handleEnterKey(int currentTile)
{
    const bool isRoomNumberTyped = !typedRoomNumber.isEmpty();
    if (currentTile == noTile && isRoomNumberTyped)
        return rejectTypedRoomNumber();
    typedRoomNumber.clear();
    if (!allowsMultiSelection) {
        if (currentTile != noTile)
            Q_EMIT roomActivated(currentRoomNumber);
        return;
    }
    const bool hasSelection = !selectedRoomNumbers.isEmpty();
    const bool isNewRoomTyped = isRoomNumberTyped && !selectedRoomNumbers.contains(currentRoomNumber);
    // After the arrow keys, Enter confirms the selected rooms. To add the current room, the user presses the space key.
    const bool addsCurrentRoom = !hasSelection || isNewRoomTyped;
    if (currentTile != noTile && addsCurrentRoom)
        toggleTileSelection(currentTile); // the next Enter confirms the selection
    else if (hasSelection)
        Q_EMIT roomActivated(currentRoomNumber); // confirms all selected rooms
}

void ChartContainer::keyPressEvent(QKeyEvent *event)
{
    const auto typedText = event->text();
    const int currentTile = findVisibleTileOfRoom(currentRoomNumber);
    // A typed blank counts as the space key, whichever key the event reports.
    const int key = typedText == u" " ? int(Qt::Key_Space) : event->key();
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
        typedRoomNumber.clear();
        if (const int next = findAdjacentTile(key); next != noTile)
            setCurrentTile(next);
        return;
    case Qt::Key_Space:
        if (currentTile == noTile)
            return rejectTypedRoomNumber();
        typedRoomNumber.clear();
        return toggleTileSelection(currentTile);
    case Qt::Key_Backspace:
        if (typedRoomNumber.isEmpty())
            break; // there is nothing to delete, so the key is passed on below
        typedRoomNumber.chop(1);
        timeSinceLastKey.start();
        if (typedRoomNumber.isEmpty())
            return setCurrentTile(noTile); // jumpToRoom() ignores an empty text
        return jumpToRoom(typedRoomNumber);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return handleEnterKey(currentTile);
    }
    const bool isRoomNumberCharacter =
        !typedText.isEmpty() && (typedText[0].isLetterOrNumber() || typedText[0] == u'-');
    if (!isRoomNumberCharacter || event->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return QAbstractScrollArea::keyPressEvent(event);
    if (!timeSinceLastKey.isValid() || timeSinceLastKey.elapsed() > maxMsBetweenKeys)
        typedRoomNumber.clear();
    timeSinceLastKey.start();
    typedRoomNumber += typedText;
    jumpToRoom(typedRoomNumber);
}

void ChartContainer::focusInEvent(QFocusEvent *) { repaintTile(findTileOfRoom(currentRoomNumber)); }

void ChartContainer::focusOutEvent(QFocusEvent *) { repaintTile(findTileOfRoom(currentRoomNumber)); }
