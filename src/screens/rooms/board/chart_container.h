#pragma once

#include "hotel/room/room_board.h"
#include "ui/input/queued_click.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>

// The chart on the room board: displays all rooms as tiles, grouped by floor. The tiles aren't separate widgets. This
// view paints only the visible ones, so that it remains fast in hotels with a thousand rooms. An update keeps the
// scroll position, the selection and the current tile.
class ChartContainer : public QAbstractScrollArea, public PaintedItemLocator
{
    Q_OBJECT

public:
    explicit ChartContainer(QWidget *parent = nullptr);

    // Returns the colour that the hotel has chosen for a room state or, by default, the theme's colour.
    static QColor roomStateColour(const RoomStaClass &style, RoomBoard::RoomState state);

    void setTileStyle(const RoomStaClass &style);
    void setFloorNames(const QHash<QString, QString> &names);
    void setRooms(const QList<RealTimeRoomSta> &rooms);
    void setRoomFilter(const RoomBoard::Filter &newFilter);
    // Makes the tiles so small that all rooms are visible at once.
    void setOverviewMode(bool on);
    // Paints a tile of the overview. It shows the state by its pattern instead of letters: filled if occupied, with a
    // dark corner if dirty, hatched if out of use.
    static void paintPatternedTile(QPainter &painter, const QRect &area, RoomBoard::RoomState state,
                                   const QColor &colour, const QString &text = {});
    // If on, pressing a room adds it to the selection or removes it. If off, pressing a room selects only this room.
    // Both begin without a selection.
    void setMultiSelect(bool on);

    // Returns the numbers of the selected rooms, in the order of selection.
    const QStringList &selectItems() const { return selectedRoomNumbers; }
    void selectRooms(const QStringList &rooms);
    void clearSelectRoomItem() { selectRooms({}); }

    const RealTimeRoomSta *findRoomByNumber(const QString &rmno) const;
    QString itemIdAt(QPoint position) const override; // returns the number of the room at this position
    // Returns the tile's position in the viewport, or an empty rectangle if a filter hides it.
    QRect tileRect(const QString &rmno) const;
    // Finds the first room whose number starts with `prefix`, scrolls to it and makes it the current room.
    void jumpToRoom(const QString &prefix);

Q_SIGNALS:
    // Emitted when the user has selected this room or removed it from the selection.
    void roomSelectionChanged(const QString &rmno);
    // Emitted when the user double-clicks a room, or presses Enter to open a room or to confirm the selected ones.
    void roomActivated(const QString &rmno);
    // The number is empty if the mouse has left the tiles.
    void hoveredRoomChanged(const QString &rmno);
    void scrolled();
    // `counts` contains the number of rooms that each filter button would show, and `all` the number of all rooms.
    void roomCountsChanged(const QList<int> &counts, int all);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    struct Tile
    {
        RealTimeRoomSta room;
        quint32 roomFlagBits; // a bit for each property of the room, such as "the guest is a member"
        QRect rect{};         // empty if a filter hides the room

        bool isHidden() const { return rect.isEmpty(); }
    };
    struct FloorHeading
    {
        QString text;
        QRect rect;
    };

    static constexpr int noTile = -1; // instead of an index of roomTiles

    void replaceAllTiles(const QList<RealTimeRoomSta> &rooms);
    void updateChangedTiles(const QList<RealTimeRoomSta> &rooms);
    void layOutTiles();
    int tileColumnCount(int availableWidth, int gap) const;
    bool matchesFilter(const Tile &tile) const { return roomFilter.matchesRoom(tile.room, tile.roomFlagBits); }
    bool isGroupedByFloor() const { return tileStyle.isFloor == u"T"; }
    void layOutOverviewTiles();
    void updateScrollRange(int contentHeight);
    void updateRoomCounts();
    void toggleTileSelection(int tile);
    void setCurrentTile(int tile); // noTile if no room is current any more
    void rejectTypedRoomNumber();
    void handleEnterKey(int currentTile);
    int findFirstTile(const std::function<bool(const Tile &tile)> &matches) const;
    int findTileAt(QPoint point) const;
    int findAdjacentTile(int key) const;
    // `step` is 1 to search forwards, and -1 to search backwards.
    int findNextVisibleTile(int startTile, int step) const;
    int findNearestTileOfNextLine(int startTile, int step) const;
    int findTileOfRoom(const QString &rmno) const { return tileIndexByRoomNumber.value(rmno.toUpper(), noTile); }
    int findVisibleTileOfRoom(const QString &rmno) const;
    void repaintTile(int tile);
    void paintTileInOverview(QPainter &painter, const Tile &tile, bool isCurrent) const;
    void paintTile(QPainter &painter, const Tile &tile, bool isCurrent) const;
    void paintTileBackground(QPainter &painter, const Tile &tile, bool isCurrent) const;
    static void paintStateBadge(QPainter &painter, const QRect &badge, const QString &stateLetters,
                                const QColor &colour);
    void paintRoomFlagIcons(QPainter &painter, quint32 roomFlagBits, const QRect &line) const;

    RoomStaClass tileStyle;
    RoomBoard::Filter roomFilter;
    QHash<QString, QString> floorNames;
    QList<Tile> roomTiles;
    QList<FloorHeading> floorHeadings;
    QHash<QString, int> tileIndexByRoomNumber;
    QStringList selectedRoomNumbers;
    QString currentRoomNumber; // the room with the keyboard focus, which may differ from the selected ones
    QString hoveredRoomNumber;
    QString typedRoomNumber; // the digits of a room number that the user has entered so far
    QElapsedTimer timeSinceLastKey;
    bool allowsMultiSelection = false, isOverview = false;
};
