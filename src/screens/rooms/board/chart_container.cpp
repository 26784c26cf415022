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

constexpr Theme::Colour defaultRoomStateColours[] = {Theme::Green,           Theme::Warning, Theme::Accent,
                                                     Theme::ReservationItem, Theme::Error,   Theme::TextMuted,
                                                     Theme::StayItem};

QColor blendColours(const QColor &colour, const QColor &background, double share)
{
    const auto blend = [share](int a, int b) { return int(a * share + b * (1 - share)); };
    return {blend(colour.red(), background.red()), blend(colour.green(), background.green()),
            blend(colour.blue(), background.blue())};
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
    verticalScrollBar()->setSingleStep(Theme::size(49) / 3); // one step of the mouse wheel scrolls three times as far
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

void ChartContainer::setRooms(const QList<RealTimeRoomSta> &rooms)
{
    const bool hasSameRooms =
        std::equal(rooms.begin(), rooms.end(), roomTiles.begin(), roomTiles.end(),
                   [](const RealTimeRoomSta &room, const Tile &tile) { return room.rmno == tile.room.rmno; });
    if (!hasSameRooms) {
        roomTiles.clear();
        tileIndexByRoomNumber.clear();
        for (const auto &room : rooms) {
            tileIndexByRoomNumber.insert(room.rmno.toUpper(), int(roomTiles.size()));
            roomTiles.append({room, flagBits(room)});
        }
        selectedRoomNumbers.removeIf([this](const QString &rmno) { return findTileOfRoom(rmno) < 0; });
        layOutTiles();
        return updateRoomCounts();
    }
    bool isTileVisibilityChanged = false;
    for (int i = 0; i < rooms.size(); ++i) {
        auto &tile = roomTiles[i];
        const auto newFlags = flagBits(rooms[i]);
        if (newFlags == tile.roomFlagBits && rooms[i] == tile.room)
            continue;
        tile.room = rooms[i];
        tile.roomFlagBits = newFlags;
        const bool wasHidden = tile.rect.isEmpty(), isHidden = !roomFilter.matchesRoom(tile.room, newFlags);
        isTileVisibilityChanged |= isHidden != wasHidden;
        repaintTile(i);
    }
    if (isTileVisibilityChanged)
        layOutTiles();
    updateRoomCounts();
}

void ChartContainer::setRoomFilter(const Filter &newFilter)
{
    roomFilter = newFilter;
    layOutTiles();
}

void ChartContainer::updateRoomCounts()
{
    QList<int> counts;
    for (const auto &toggle : stateFilterButtonData()) {
        const auto flag = std::find_if(allRoomFlags().begin(), allRoomFlags().end(), [&](const RoomFlag &flag) {
            return QLatin1String(flag.code) == QLatin1String(toggle.code);
        });
        const auto bit = quint32(1) << (flag - allRoomFlags().begin());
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
    const int gap = 2, availableWidth = viewport()->width() - gap, minHeight = Theme::size(16);
    const auto visibleTileCount = std::count_if(roomTiles.begin(), roomTiles.end(), [this](const Tile &tile) {
        return roomFilter.matchesRoom(tile.room, tile.roomFlagBits);
    });
    int height = Theme::size(34), columns = 1;
    const auto contentHeight = [&] { return int((visibleTileCount + columns - 1) / columns) * (height + gap); };
    for (;; --height) {
        columns = std::max(1, availableWidth / (height * 2 + gap)); // a tile is at least twice as wide as high
        if (height <= minHeight || contentHeight() <= viewport()->height())
            break;
    }
    const int width = availableWidth / columns - gap;
    int index = 0;
    for (auto &tile : roomTiles) {
        tile.rect = {};
        if (!roomFilter.matchesRoom(tile.room, tile.roomFlagBits))
            continue;
        tile.rect = {gap + index % columns * (width + gap), gap + index / columns * (height + gap), width, height};
        ++index;
    }
    updateScrollRange(contentHeight() + gap);
}

// Returns how many tiles are placed side by side. If every floor has fewer rooms than would fit, the tiles become wider
// instead, so that they can display longer names.
int ChartContainer::tileColumnCount(int availableWidth, int gap) const
{
    const int minWidth = Theme::size(tileStyle.width) + gap;
    QHash<QString, int> floors;
    int mostRoomsPerFloor = 1;
    for (const auto &tile : roomTiles)
        mostRoomsPerFloor =
            std::max(mostRoomsPerFloor, ++floors[tileStyle.isFloor == u"T" ? tile.room.floor : QString()]);
    const int maxColumns = std::max(1, (availableWidth + gap) / std::max(1, minWidth));
    return std::clamp(mostRoomsPerFloor, (maxColumns + 1) / 2, maxColumns);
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
    const bool isGroupedByFloor = tileStyle.isFloor == u"T";
    const int headingHeight = Theme::size(Theme::RowHeight) * 3 / 4;
    int y = gap, column = 0;
    QString currentFloor;
    bool hasVisibleTiles = false;
    for (auto &tile : roomTiles) {
        if (!roomFilter.matchesRoom(tile.room, tile.roomFlagBits)) {
            tile.rect = {};
            continue;
        }
        const auto tileFloor = tile.room.floor;
        if (isGroupedByFloor && (!hasVisibleTiles || tileFloor != currentFloor)) {
            if (hasVisibleTiles)
                y += height + gap + Theme::size(tileStyle.floorVgap);
            floorHeadings.append(
                {floorNames.value(tile.room.floor, tile.room.floor), {gap, y, availableWidth, headingHeight}});
            y += headingHeight;
            column = 0;
            currentFloor = tileFloor;
        } else if (column == columns) {
            y += height + gap;
            column = 0;
        }
        hasVisibleTiles = true;
        tile.rect = {gap + column++ * (width + gap), y, width, height};
    }
    updateScrollRange(hasVisibleTiles ? y + height + gap : 0);
}

void ChartContainer::paintOverviewTile(QPainter &painter, const QRect &area, RoomState state, const QColor &colour,
                                       const QString &text)
{
    const bool isOccupied = state == OccupiedClean || state == OccupiedDirty;
    const auto background = isOccupied ? colour : blendColours(colour, Qt::white, 0.3);
    painter.fillRect(area, background);
    if (state == OutOfOrder || state == OutOfService)
        painter.fillRect(area, QBrush(blendColours(colour, Qt::white, 0.55),
                                      state == OutOfOrder ? Qt::BDiagPattern : Qt::DiagCrossPattern));
    if (state == VacantDirty || state == OccupiedDirty) {
        const int size = area.height() * 2 / 5;
        const QPoint corner = area.bottomRight() + QPoint(1, 1);
        painter.setPen(Qt::NoPen);
        painter.setBrush(Theme::colour(Theme::Text));
        painter.drawPolygon(QPolygon{corner, corner - QPoint(size, 0), corner - QPoint(0, size)});
        painter.setBrush(Qt::NoBrush);
    }
    if (text.isEmpty())
        return;
    auto font = Theme::font(Theme::Secondary, true);
    font.setPixelSize(std::min(area.height() * 2 / 3, area.width() * 3 / 2 / std::max(5, int(text.size()))));
    painter.setFont(font);
    painter.setPen(Theme::textColourOn(background));
    painter.drawText(area, Qt::AlignCenter, text);
}

void ChartContainer::paintTile(QPainter &painter, const Tile &tile, const QRect &area, bool isCurrent) const
{
    const auto &room = tile.room;
    const auto state = stateOf(room);
    const auto colour = roomStateColour(tileStyle, state);
    const bool isSelected = selectedRoomNumbers.contains(room.rmno);
    if (isOverview) {
        // A selected tile is filled like an occupied one, but in the colour of the selection.
        if (isSelected)
            paintOverviewTile(painter, area, OccupiedClean, Theme::colour(Theme::Accent), room.rmno);
        else
            paintOverviewTile(painter, area, state, colour, room.rmno);
        if (isCurrent && hasFocus()) {
            painter.setPen(QPen(Theme::colour(isSelected ? Theme::Text : Theme::Accent), Theme::size(2)));
            painter.drawRect(area);
        }
        return;
    }
    const int padding = Theme::size(6), radius = Theme::size(Theme::Radius);

    QPainterPath tileShape;
    tileShape.addRoundedRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.fillPath(tileShape, isSelected ? blendColours(Theme::colour(Theme::Accent), Qt::white, 0.45)
                                           : blendColours(colour, Qt::white, 0.16));
    // Rooms out of use also have a pattern.
    if (state == OutOfOrder || state == OutOfService)
        painter.fillPath(tileShape, QBrush(blendColours(colour, Qt::white, 0.35), Qt::BDiagPattern));
    painter.save();
    painter.setClipPath(tileShape);
    painter.fillRect(area.x(), area.y(), Theme::size(4), area.height(), colour);
    painter.restore();
    const bool hasThickBorder = isSelected || (isCurrent && hasFocus());
    painter.setPen(
        QPen(Theme::colour(hasThickBorder ? Theme::Accent : Theme::Outline), hasThickBorder ? Theme::size(2) : 1));
    painter.drawPath(tileShape);

    const QRect content = area.adjusted(Theme::size(4) + padding, Theme::size(3), -padding, -Theme::size(3));
    auto numberFont = Theme::font(Theme::Body, true);
    numberFont.setPixelSize(Theme::size(std::clamp(tileStyle.lLblSize.toInt(), 13, 16)));
    painter.setFont(numberFont);
    painter.setPen(Theme::colour(Theme::Text));
    const int firstLineHeight = painter.fontMetrics().height(),
              numberWidth = painter.fontMetrics().horizontalAdvance(room.rmno);
    painter.drawText(content, Qt::AlignLeft | Qt::AlignTop, room.rmno);

    // Letters show the state to users who can't distinguish the colours.
    const auto badgeFont = Theme::font(Theme::Secondary, true);
    painter.setFont(badgeFont);
    const auto stateLetters = Language::text(stateShortNameTextKey(state));
    const int badgeWidth = painter.fontMetrics().horizontalAdvance(stateLetters) + padding;
    const int size = Theme::size(13);
    QRect badge(content.right() - badgeWidth + 1, content.y() + Theme::size(1), badgeWidth,
                firstLineHeight - Theme::size(2));
    // If the room number is too long, the badge doesn't fit beside it and is moved below.
    const bool isBadgeBelowNumber = numberWidth + badgeWidth >= content.width();
    if (isBadgeBelowNumber)
        badge.setRect(badge.x(), content.bottom() - size, badgeWidth, size + Theme::size(2));
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(badge, radius / 2.0, radius / 2.0);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(Theme::textColourOn(colour));
    painter.drawText(badge, Qt::AlignCenter, stateLetters);

    painter.setFont(Theme::font(Theme::Secondary));
    painter.setPen(Theme::colour(Theme::Text));
    const auto lineHeight = painter.fontMetrics().height();
    const bool showsGuestName = tileStyle.isName == u"T" && !room.names.isEmpty();
    const auto shortDescription = room.abbreviated.isEmpty() ? room.rmtype : room.abbreviated;
    const auto text = showsGuestName ? room.names : shortDescription;
    painter.drawText(QRect(content.x(), content.y() + firstLineHeight, content.width(), lineHeight),
                     Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, content.width()));

    const int flagIconSize = std::min(size, content.bottom() - content.y() - firstLineHeight - lineHeight + 1);
    const int iconsEnd = isBadgeBelowNumber ? badge.x() : content.right() + 1;
    int x = content.x();
    quint32 bit = 1;
    for (const auto &flag : allRoomFlags()) {
        const bool hasSpace = flagIconSize > 6 && x + flagIconSize <= iconsEnd;
        if (tile.roomFlagBits & bit && flag.icon && hasSpace) {
            painter.drawPixmap(x, content.bottom() - flagIconSize + 1,
                               cachedRoomFlagIcon(flag.icon, flagIconSize, devicePixelRatioF()));
            x += flagIconSize + Theme::size(3);
        }
        bit <<= 1;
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
    painter.setFont(Theme::font(Theme::Secondary, true));
    painter.setPen(Theme::colour(Theme::TextMuted));
    for (const auto &heading : std::as_const(floorHeadings))
        if (updatedRegion.intersects(heading.rect))
            painter.drawText(heading.rect, Qt::AlignLeft | Qt::AlignVCenter, heading.text);
    bool hasNoVisibleTiles = true;
    for (const auto &tile : std::as_const(roomTiles)) {
        hasNoVisibleTiles &= tile.rect.isEmpty();
        if (!tile.rect.isEmpty() && updatedRegion.intersects(tile.rect))
            paintTile(painter, tile, tile.rect, tile.room.rmno == focusedRoomNumber);
    }
    if (hasNoVisibleTiles && !roomTiles.isEmpty())
        painter.drawText(viewport()->rect().translated(0, scrollOffset), Qt::AlignCenter,
                         Language::text("board_nothing_found"));
}

void ChartContainer::resizeEvent(QResizeEvent *) { layOutTiles(); }

void ChartContainer::scrollContentsBy(int, int)
{
    viewport()->update();
    Q_EMIT scrolled();
}

int ChartContainer::findTileAt(QPoint point) const
{
    const auto position = point + QPoint(0, verticalScrollBar()->value());
    const auto found = std::find_if(roomTiles.begin(), roomTiles.end(),
                                    [position](const Tile &tile) { return tile.rect.contains(position); });
    return found == roomTiles.end() ? -1 : int(found - roomTiles.begin());
}

QString ChartContainer::itemIdAt(QPoint position) const
{
    const int tile = findTileAt(position);
    return tile < 0 ? QString() : roomTiles[tile].room.rmno;
}

void ChartContainer::repaintTile(int tile)
{
    if (tile >= 0 && tile < roomTiles.size())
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
    return tile < 0 ? nullptr : &roomTiles[tile].room;
}

QRect ChartContainer::tileRect(const QString &rmno) const
{
    const int tile = findTileOfRoom(rmno);
    return tile < 0 || roomTiles[tile].rect.isEmpty()
               ? QRect()
               : roomTiles[tile].rect.translated(0, -verticalScrollBar()->value());
}

void ChartContainer::setCurrentTile(int tile)
{
    repaintTile(findTileOfRoom(focusedRoomNumber));
    focusedRoomNumber = tile < 0 ? QString() : roomTiles[tile].room.rmno;
    if (tile < 0)
        return;
    repaintTile(tile);
    const auto &rect = roomTiles[tile].rect;
    auto *bar = verticalScrollBar();
    if (rect.top() < bar->value())
        bar->setValue(rect.top() - Theme::size(Theme::RowHeight));
    else if (rect.bottom() > bar->value() + viewport()->height())
        bar->setValue(rect.bottom() - viewport()->height() + Theme::size(Theme::Gap));
}

void ChartContainer::jumpToRoom(const QString &prefix)
{
    if (prefix.isEmpty())
        return;
    // If the text is a complete room number, only this room is meant, even if a filter hides it.
    int found = findTileOfRoom(prefix);
    for (int i = 0; found < 0 && i < roomTiles.size(); ++i)
        if (!roomTiles[i].rect.isEmpty() && roomTiles[i].room.rmno.startsWith(prefix, Qt::CaseInsensitive))
            found = i;
    setCurrentTile(found < 0 || roomTiles[found].rect.isEmpty() ? -1 : found);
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
    if (event->button() == Qt::LeftButton && tile >= 0)
        toggleTileSelection(tile);
}

void ChartContainer::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int tile = findTileAt(event->pos());
    if (tile < 0 || event->button() != Qt::LeftButton)
        return;
    if (!allowsMultiSelection)
        Q_EMIT roomActivated(roomTiles[tile].room.rmno);
    else if (tile != findTileOfRoom(focusedRoomNumber)) // on the same tile, the first press was enough
        toggleTileSelection(tile);
}

void ChartContainer::mouseMoveEvent(QMouseEvent *event)
{
    const int tile = findTileAt(event->pos());
    const auto rmno = tile < 0 ? QString() : roomTiles[tile].room.rmno;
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

// Up and down move to the nearest tile of the next line.
int ChartContainer::findAdjacentTile(int key) const
{
    const int currentTile = findTileOfRoom(focusedRoomNumber);
    const bool isBackwards = key == Qt::Key_Left || key == Qt::Key_Up;
    const int step = isBackwards ? -1 : 1;
    if (currentTile < 0 || roomTiles[currentTile].rect.isEmpty()) {
        const auto firstVisibleTile =
            std::find_if(roomTiles.begin(), roomTiles.end(), [](const Tile &tile) { return tile.rect.isValid(); });
        return firstVisibleTile == roomTiles.end() ? -1 : int(firstVisibleTile - roomTiles.begin());
    }
    const auto currentCenter = roomTiles[currentTile].rect.center();
    int nearestTile = -1;
    for (int i = currentTile + step; i >= 0 && i < roomTiles.size(); i += step) {
        const auto &rect = roomTiles[i].rect;
        if (rect.isEmpty())
            continue;
        if (key == Qt::Key_Left || key == Qt::Key_Right)
            return i;
        if (rect.contains(rect.center().x(), currentCenter.y()))
            continue; // in the same line
        if (nearestTile >= 0 && rect.y() != roomTiles[nearestTile].rect.y())
            break;
        if (nearestTile < 0 || std::abs(rect.center().x() - currentCenter.x()) <
                                   std::abs(roomTiles[nearestTile].rect.center().x() - currentCenter.x()))
            nearestTile = i;
    }
    return nearestTile;
}

void ChartContainer::rejectTypedRoomNumber()
{
    const auto number = std::exchange(typedRoomNumber, {});
    const auto *rejectionReason = findTileOfRoom(number) < 0 ? "room_unknown" : "board_nothing_found";
    if (!number.isEmpty())
        TypeAhead::ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text(rejectionReason), number));
}

void ChartContainer::keyPressEvent(QKeyEvent *event)
{
    const auto typedText = event->text();
    const int currentTile = tileRect(focusedRoomNumber).isEmpty() ? -1 : findTileOfRoom(focusedRoomNumber);
    switch (typedText == u" " ? int(Qt::Key_Space) : event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
        typedRoomNumber.clear();
        if (const int next = findAdjacentTile(event->key()); next >= 0)
            setCurrentTile(next);
        return;
    case Qt::Key_Space:
        if (currentTile < 0)
            return rejectTypedRoomNumber();
        typedRoomNumber.clear();
        return toggleTileSelection(currentTile);
    case Qt::Key_Backspace:
        if (typedRoomNumber.isEmpty())
            break;
        typedRoomNumber.chop(1);
        timeSinceLastKey.start();
        if (typedRoomNumber.isEmpty())
            return setCurrentTile(-1);
        return jumpToRoom(typedRoomNumber);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (currentTile < 0 && !typedRoomNumber.isEmpty())
            return rejectTypedRoomNumber();
        // If the user has typed a room number, Enter adds this room to the selection.
        const bool isNewRoomTyped = !typedRoomNumber.isEmpty() && !selectedRoomNumbers.contains(focusedRoomNumber);
        typedRoomNumber.clear();
        if (currentTile >= 0 && allowsMultiSelection && (selectedRoomNumbers.isEmpty() || isNewRoomTyped))
            toggleTileSelection(currentTile);
        else if (currentTile >= 0 || (allowsMultiSelection && !selectedRoomNumbers.isEmpty()))
            Q_EMIT roomActivated(focusedRoomNumber);
        return;
    }
    const bool isRoomNumberCharacter =
        !typedText.isEmpty() && (typedText[0].isLetterOrNumber() || typedText[0] == u'-');
    if (!isRoomNumberCharacter || event->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return QAbstractScrollArea::keyPressEvent(event);
    // After a pause, typing starts a new number.
    if (!timeSinceLastKey.isValid() || timeSinceLastKey.elapsed() > 1500)
        typedRoomNumber.clear();
    timeSinceLastKey.start();
    jumpToRoom(typedRoomNumber += typedText);
}

void ChartContainer::focusInEvent(QFocusEvent *) { repaintTile(findTileOfRoom(focusedRoomNumber)); }

void ChartContainer::focusOutEvent(QFocusEvent *) { repaintTile(findTileOfRoom(focusedRoomNumber)); }
