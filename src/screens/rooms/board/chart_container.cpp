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

constexpr Theme::Colour defaultStateColours[] = {Theme::Green, Theme::Warning,   Theme::Accent,  Theme::ReservationItem,
                                                 Theme::Error, Theme::TextMuted, Theme::StayItem};

QColor blendColours(const QColor &colour, const QColor &background, double share)
{
    const auto blend = [share](int a, int b) { return int(a * share + b * (1 - share)); };
    return {blend(colour.red(), background.red()), blend(colour.green(), background.green()),
            blend(colour.blue(), background.blue())};
}

QPixmap flagPixmap(const char *name, int size, qreal ratio)
{
    const auto key = QStringLiteral("board %1 %2 %3").arg(QLatin1String(name)).arg(size).arg(ratio);
    QPixmap picture;
    if (!QPixmapCache::find(key, &picture)) {
        picture = icon(name, Theme::Text).pixmap(QSize(size, size), ratio);
        QPixmapCache::insert(key, picture);
    }
    return picture;
}

} // namespace

QColor ChartContainer::stateColour(const RoomStaClass &style, State state)
{
    const auto hotelColour = colourOf(style, state);
    return hotelColour ? QColor::fromRgb(*hotelColour) : Theme::colour(defaultStateColours[state]);
}

ChartContainer::ChartContainer(QWidget *parent)
    : QAbstractScrollArea(parent)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setMouseTracking(true);
    verticalScrollBar()->setSingleStep(Theme::size(49) / 3); // one step of the mouse wheel scrolls three times as far
    connect(Language::instance(), &Language::changed, viewport(), qOverload<>(&QWidget::update));
}

void ChartContainer::setRoomStaClass(const RoomStaClass &newStyle)
{
    tileStyle = newStyle;
    layoutTiles();
}

void ChartContainer::setFloorNames(const QHash<QString, QString> &names)
{
    floorNames = names;
    layoutTiles();
}

void ChartContainer::setRooms(const QList<RealTimeRoomSta> &rooms)
{
    const bool hasSameRooms =
        std::equal(rooms.begin(), rooms.end(), tiles.begin(), tiles.end(),
                   [](const RealTimeRoomSta &room, const Tile &tile) { return room.rmno == tile.room.rmno; });
    if (!hasSameRooms) {
        tiles.clear();
        indexByNumber.clear();
        for (const auto &room : rooms) {
            indexByNumber.insert(room.rmno.toUpper(), int(tiles.size()));
            tiles.append({room, flagBits(room)});
        }
        selection.removeIf([this](const QString &rmno) { return indexOf(rmno) < 0; });
        layoutTiles();
        return updateCounts();
    }
    bool isVisibilityChanged = false;
    for (int i = 0; i < rooms.size(); ++i) {
        auto &tile = tiles[i];
        const auto newFlags = flagBits(rooms[i]);
        if (newFlags == tile.flags && rooms[i] == tile.room)
            continue;
        tile.room = rooms[i];
        tile.flags = newFlags;
        isVisibilityChanged |= filter.matches(tile.room, newFlags) == tile.rect.isEmpty();
        repaintTile(i);
    }
    if (isVisibilityChanged)
        layoutTiles();
    updateCounts();
}

void ChartContainer::setItemFilter(const Filter &newFilter)
{
    filter = newFilter;
    layoutTiles();
}

void ChartContainer::updateCounts()
{
    QList<int> counts;
    for (const auto &toggle : toggles()) {
        const auto flag = std::find_if(roomFlags().begin(), roomFlags().end(), [&](const RoomFlag &flag) {
            return QLatin1String(flag.code) == QLatin1String(toggle.code);
        });
        const auto bit = quint32(1) << (flag - roomFlags().begin());
        counts << int(std::count_if(tiles.begin(), tiles.end(), [bit](const Tile &tile) { return tile.flags & bit; }));
    }
    Q_EMIT countsChanged(counts, int(tiles.size()));
}

void ChartContainer::setOverview(bool on)
{
    isOverview = on;
    layoutTiles();
}

void ChartContainer::updateScrollRange(int height)
{
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setRange(0, std::max(0, height - viewport()->height()));
    viewport()->update();
}

// Gives the tiles the largest size at which all rooms fit, but keeps them readable.
void ChartContainer::layoutOverview()
{
    const int gap = 2, availableWidth = viewport()->width() - gap, minHeight = Theme::size(16);
    const auto count = std::count_if(tiles.begin(), tiles.end(),
                                     [this](const Tile &tile) { return filter.matches(tile.room, tile.flags); });
    int height = Theme::size(34), columns = 1;
    for (;; --height) {
        columns = std::max(1, availableWidth / (height * 2 + gap));
        if (height <= minHeight || (count + columns - 1) / columns * (height + gap) <= viewport()->height())
            break;
    }
    const int width = availableWidth / columns - gap;
    int index = 0;
    for (auto &tile : tiles) {
        tile.rect = {};
        if (!filter.matches(tile.room, tile.flags))
            continue;
        tile.rect = {gap + index % columns * (width + gap), gap + index / columns * (height + gap), width, height};
        ++index;
    }
    updateScrollRange(int((count + columns - 1) / columns) * (height + gap) + gap);
}

// Returns as many columns as fit, but not more than the longest floor needs, because wider tiles can display longer
// names.
int ChartContainer::columnCount(int availableWidth, int gap) const
{
    const int minWidth = Theme::size(tileStyle.width) + gap;
    QHash<QString, int> floors;
    int longest = 1;
    for (const auto &tile : tiles)
        longest = std::max(longest, ++floors[tileStyle.isFloor == u"T" ? tile.room.floor : QString()]);
    const int maxColumns = std::max(1, (availableWidth + gap) / std::max(1, minWidth));
    return std::clamp(longest, (maxColumns + 1) / 2, maxColumns);
}

// All tiles have the same width. Each floor starts a new line with a heading.
void ChartContainer::layoutTiles()
{
    headings.clear();
    if (isOverview)
        return layoutOverview();
    const int gap = Theme::size(Theme::Gap) / 2, availableWidth = viewport()->width() - 2 * gap;
    const int height = Theme::size(tileStyle.height), columns = columnCount(availableWidth, gap);
    const int width = (availableWidth + gap) / columns - gap;
    const bool byFloor = tileStyle.isFloor == u"T";
    const int headingHeight = Theme::size(Theme::Row) * 3 / 4;
    int y = gap, column = 0;
    QString floor;
    bool hasVisibleTiles = false;
    for (auto &tile : tiles) {
        if (!filter.matches(tile.room, tile.flags)) {
            tile.rect = {};
            continue;
        }
        const auto tileFloor = tile.room.floor;
        if (byFloor && (!hasVisibleTiles || tileFloor != floor)) {
            if (hasVisibleTiles)
                y += height + gap + Theme::size(tileStyle.floorVgap);
            headings.append(
                {floorNames.value(tile.room.floor, tile.room.floor), {gap, y, availableWidth, headingHeight}});
            y += headingHeight;
            column = 0;
            floor = tileFloor;
        } else if (column == columns) {
            y += height + gap;
            column = 0;
        }
        hasVisibleTiles = true;
        tile.rect = {gap + column++ * (width + gap), y, width, height};
    }
    updateScrollRange(hasVisibleTiles ? y + height + gap : 0);
}

void ChartContainer::paintOverviewTile(QPainter &painter, const QRect &area, State state, const QColor &colour,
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
    const auto colour = stateColour(tileStyle, state);
    const bool isSelected = selection.contains(room.rmno);
    if (isOverview) {
        // A selected tile is filled like an occupied one, but in the colour of the selection.
        isSelected ? paintOverviewTile(painter, area, OccupiedClean, Theme::colour(Theme::Accent), room.rmno)
                   : paintOverviewTile(painter, area, state, colour, room.rmno);
        if (isCurrent && hasFocus()) {
            painter.setPen(QPen(Theme::colour(isSelected ? Theme::Text : Theme::Accent), Theme::size(2)));
            painter.drawRect(area);
        }
        return;
    }
    const int pad = Theme::size(6), radius = Theme::size(Theme::Radius);

    QPainterPath shape;
    shape.addRoundedRect(QRectF(area).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.fillPath(shape, isSelected ? blendColours(Theme::colour(Theme::Accent), Qt::white, 0.45)
                                       : blendColours(colour, Qt::white, 0.16));
    // Rooms out of use also have a pattern.
    if (state == OutOfOrder || state == OutOfService)
        painter.fillPath(shape, QBrush(blendColours(colour, Qt::white, 0.35), Qt::BDiagPattern));
    painter.save();
    painter.setClipPath(shape);
    painter.fillRect(area.x(), area.y(), Theme::size(4), area.height(), colour);
    painter.restore();
    const bool isMarked = isSelected || (isCurrent && hasFocus());
    painter.setPen(QPen(Theme::colour(isMarked ? Theme::Accent : Theme::Outline), isMarked ? Theme::size(2) : 1));
    painter.drawPath(shape);

    const QRect content = area.adjusted(Theme::size(4) + pad, Theme::size(3), -pad, -Theme::size(3));
    auto numberFont = Theme::font(Theme::Body, true);
    numberFont.setPixelSize(Theme::size(std::clamp(tileStyle.lLblSize.toInt(), 13, 16)));
    painter.setFont(numberFont);
    painter.setPen(Theme::colour(Theme::Text));
    const int firstLineHeight = painter.fontMetrics().height(),
              numberWidth = painter.fontMetrics().horizontalAdvance(room.rmno);
    painter.drawText(content, Qt::AlignLeft | Qt::AlignTop, room.rmno);

    // Letters show the state to users who can't distinguish the colours.
    const auto small = Theme::font(Theme::Secondary, true);
    painter.setFont(small);
    const auto letters = Language::text(shortNameKey(state));
    const int badgeWidth = painter.fontMetrics().horizontalAdvance(letters) + pad;
    const int size = Theme::size(13);
    QRect badge(content.right() - badgeWidth + 1, content.y() + Theme::size(1), badgeWidth,
                firstLineHeight - Theme::size(2));
    // If the room number is too long, the badge doesn't fit beside it and is moved below.
    const bool isBelow = numberWidth + badgeWidth >= content.width();
    if (isBelow)
        badge.setRect(badge.x(), content.bottom() - size, badgeWidth, size + Theme::size(2));
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawRoundedRect(badge, radius / 2.0, radius / 2.0);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(Theme::textColourOn(colour));
    painter.drawText(badge, Qt::AlignCenter, letters);

    painter.setFont(Theme::font(Theme::Secondary));
    painter.setPen(Theme::colour(Theme::Text));
    const auto lineHeight = painter.fontMetrics().height();
    const bool hasGuest = tileStyle.isName == u"T" && !room.names.isEmpty();
    const auto text = hasGuest ? room.names : room.abbreviated.isEmpty() ? room.rmtype : room.abbreviated;
    painter.drawText(QRect(content.x(), content.y() + firstLineHeight, content.width(), lineHeight),
                     Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, content.width()));

    const int iconSize = std::min(size, content.bottom() - content.y() - firstLineHeight - lineHeight + 1);
    const int iconsEnd = isBelow ? badge.x() : content.right() + 1;
    int x = content.x();
    quint32 bit = 1;
    for (const auto &flag : roomFlags()) {
        if (tile.flags & bit && flag.icon && iconSize > 6 && x + iconSize <= iconsEnd) {
            painter.drawPixmap(x, content.bottom() - iconSize + 1,
                               flagPixmap(flag.icon, iconSize, devicePixelRatioF()));
            x += iconSize + Theme::size(3);
        }
        bit <<= 1;
    }
}

void ChartContainer::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    const int scrollOffset = verticalScrollBar()->value();
    // Updates may concern single tiles anywhere on the board.
    const auto updatedRegion = event->region().translated(0, scrollOffset);
    painter.translate(0, -scrollOffset);
    painter.setFont(Theme::font(Theme::Secondary, true));
    painter.setPen(Theme::colour(Theme::TextMuted));
    for (const auto &heading : std::as_const(headings))
        if (updatedRegion.intersects(heading.rect))
            painter.drawText(heading.rect, Qt::AlignLeft | Qt::AlignVCenter, heading.text);
    bool isEmpty = true;
    for (const auto &tile : std::as_const(tiles)) {
        isEmpty &= tile.rect.isEmpty();
        if (!tile.rect.isEmpty() && updatedRegion.intersects(tile.rect))
            paintTile(painter, tile, tile.rect, tile.room.rmno == currentRoom);
    }
    if (isEmpty && !tiles.isEmpty())
        painter.drawText(viewport()->rect().translated(0, scrollOffset), Qt::AlignCenter,
                         Language::text("board_nothing_found"));
}

void ChartContainer::resizeEvent(QResizeEvent *) { layoutTiles(); }

void ChartContainer::scrollContentsBy(int, int)
{
    viewport()->update();
    Q_EMIT scrolled();
}

int ChartContainer::tileIndexAt(QPoint point) const
{
    const auto position = point + QPoint(0, verticalScrollBar()->value());
    const auto found =
        std::find_if(tiles.begin(), tiles.end(), [position](const Tile &tile) { return tile.rect.contains(position); });
    return found == tiles.end() ? -1 : int(found - tiles.begin());
}

QString ChartContainer::itemKeyAt(QPoint position) const
{
    const int tile = tileIndexAt(position);
    return tile < 0 ? QString() : tiles[tile].room.rmno;
}

void ChartContainer::repaintTile(int tile)
{
    if (tile >= 0 && tile < tiles.size())
        viewport()->update(tiles[tile].rect.translated(0, -verticalScrollBar()->value()));
}

void ChartContainer::setMultiSelect(bool on)
{
    multiSelect = on;
    clearSelectRoomItem();
}

void ChartContainer::select(const QStringList &rooms)
{
    for (const auto &rmno : selection + rooms)
        repaintTile(indexOf(rmno));
    selection = rooms;
}

const RealTimeRoomSta *ChartContainer::room(const QString &rmno) const
{
    const int tile = indexOf(rmno);
    return tile < 0 ? nullptr : &tiles[tile].room;
}

QRect ChartContainer::tileRect(const QString &rmno) const
{
    const int tile = indexOf(rmno);
    return tile < 0 || tiles[tile].rect.isEmpty() ? QRect()
                                                  : tiles[tile].rect.translated(0, -verticalScrollBar()->value());
}

void ChartContainer::setCurrentTile(int tile)
{
    repaintTile(indexOf(currentRoom));
    currentRoom = tile < 0 ? QString() : tiles[tile].room.rmno;
    if (tile < 0)
        return;
    OCContainer::stopIgnoringEnter(this);
    repaintTile(tile);
    const auto &rect = tiles[tile].rect;
    auto *bar = verticalScrollBar();
    if (rect.top() < bar->value())
        bar->setValue(rect.top() - Theme::size(Theme::Row));
    else if (rect.bottom() > bar->value() + viewport()->height())
        bar->setValue(rect.bottom() - viewport()->height() + Theme::size(Theme::Gap));
}

void ChartContainer::jumpToRoom(const QString &prefix)
{
    if (prefix.isEmpty())
        return;
    // If the text is a complete room number, only this room is meant, even if a filter hides it.
    int found = indexOf(prefix);
    for (int i = 0; found < 0 && i < tiles.size(); ++i)
        if (!tiles[i].rect.isEmpty() && tiles[i].room.rmno.startsWith(prefix, Qt::CaseInsensitive))
            found = i;
    setCurrentTile(found < 0 || tiles[found].rect.isEmpty() ? -1 : found);
}

void ChartContainer::toggleTile(int tile)
{
    const auto rmno = tiles[tile].room.rmno;
    setCurrentTile(tile);
    auto rooms = multiSelect ? selection : QStringList();
    if (!multiSelect || !rooms.removeOne(rmno))
        rooms.append(rmno);
    select(rooms);
    Q_EMIT roomPressed(rmno);
}

void ChartContainer::mousePressEvent(QMouseEvent *event)
{
    const int tile = tileIndexAt(event->pos());
    typedNumber.clear();
    if (event->button() == Qt::LeftButton && tile >= 0)
        toggleTile(tile);
}

void ChartContainer::mouseDoubleClickEvent(QMouseEvent *event)
{
    const int tile = tileIndexAt(event->pos());
    if (tile < 0 || event->button() != Qt::LeftButton)
        return;
    if (!multiSelect)
        Q_EMIT roomActivated(tiles[tile].room.rmno);
    else if (tile != indexOf(currentRoom)) // the first press has selected it
        toggleTile(tile);
}

void ChartContainer::mouseMoveEvent(QMouseEvent *event)
{
    const int tile = tileIndexAt(event->pos());
    const auto rmno = tile < 0 ? QString() : tiles[tile].room.rmno;
    if (rmno != hoveredRoom)
        Q_EMIT roomHovered(hoveredRoom = rmno);
}

void ChartContainer::leaveEvent(QEvent *)
{
    if (!hoveredRoom.isEmpty())
        Q_EMIT roomHovered(hoveredRoom = QString());
}

// Up and down move to the nearest tile of the next line.
int ChartContainer::adjacentTile(int key) const
{
    const int current = indexOf(currentRoom);
    const bool isBackwards = key == Qt::Key_Left || key == Qt::Key_Up;
    const int step = isBackwards ? -1 : 1;
    if (current < 0 || tiles[current].rect.isEmpty()) {
        const auto first =
            std::find_if(tiles.begin(), tiles.end(), [](const Tile &tile) { return tile.rect.isValid(); });
        return first == tiles.end() ? -1 : int(first - tiles.begin());
    }
    const auto currentCenter = tiles[current].rect.center();
    int nearest = -1;
    for (int i = current + step; i >= 0 && i < tiles.size(); i += step) {
        const auto &rect = tiles[i].rect;
        if (rect.isEmpty())
            continue;
        if (key == Qt::Key_Left || key == Qt::Key_Right)
            return i;
        if (rect.contains(rect.center().x(), currentCenter.y()))
            continue; // in the same line
        if (nearest >= 0 && rect.y() != tiles[nearest].rect.y())
            break;
        if (nearest < 0 || std::abs(rect.center().x() - currentCenter.x()) <
                               std::abs(tiles[nearest].rect.center().x() - currentCenter.x()))
            nearest = i;
    }
    return nearest;
}

void ChartContainer::rejectTypedNumber()
{
    const auto number = std::exchange(typedNumber, {});
    const auto *reason = indexOf(number) < 0 ? "room_unknown" : "board_nothing_found";
    if (!number.isEmpty())
        TypeAhead::ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text(reason), number));
}

void ChartContainer::keyPressEvent(QKeyEvent *event)
{
    const auto text = event->text();
    const int currentTile = tileRect(currentRoom).isEmpty() ? -1 : indexOf(currentRoom);
    switch (text == u" " ? int(Qt::Key_Space) : event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Up:
    case Qt::Key_Down:
        typedNumber.clear();
        if (const int next = adjacentTile(event->key()); next >= 0)
            setCurrentTile(next);
        return;
    case Qt::Key_Space:
        if (currentTile < 0)
            return rejectTypedNumber();
        typedNumber.clear();
        return toggleTile(currentTile);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (OCContainer::isEnterIgnored(this))
            return;
        if (currentTile < 0 && !typedNumber.isEmpty())
            return rejectTypedNumber();
        // Enter after typing a number adds that room.
        const bool hasTypedNumber = !std::exchange(typedNumber, {}).isEmpty();
        if (currentTile >= 0 && multiSelect &&
            (selection.isEmpty() || (hasTypedNumber && !selection.contains(currentRoom))))
            toggleTile(currentTile);
        else if (currentTile >= 0 || (multiSelect && !selection.isEmpty()))
            Q_EMIT roomActivated(currentRoom);
        return;
    }
    const bool isRoomNumberCharacter = !text.isEmpty() && (text[0].isLetterOrNumber() || text[0] == u'-');
    if (!isRoomNumberCharacter || event->modifiers() & (Qt::ControlModifier | Qt::AltModifier))
        return QAbstractScrollArea::keyPressEvent(event);
    // After a pause, typing starts a new number.
    if (!lastKeyTimer.isValid() || lastKeyTimer.elapsed() > 1500)
        typedNumber.clear();
    lastKeyTimer.start();
    jumpToRoom(typedNumber += text);
}

void ChartContainer::focusInEvent(QFocusEvent *) { repaintTile(indexOf(currentRoom)); }

void ChartContainer::focusOutEvent(QFocusEvent *) { repaintTile(indexOf(currentRoom)); }
