#pragma once

#include "hotel/room/room_board.h"
#include "ui/input/queued_click.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>

// All rooms as tiles, floor by floor. One view paints them, so that a thousand rooms cost no more than the hundred that
// are in sight. A new answer changes only what differs: place, selection and the marked tile stay.
class ChartContainer : public QAbstractScrollArea, public ItemKeyProvider
{
    Q_OBJECT

public:
    explicit ChartContainer(QWidget *parent = nullptr);

    // The hotel's own, or that of the theme.
    static QColor stateColour(const RoomStaClass &look, RoomBoard::State state);

    void setRoomStaClass(const RoomStaClass &look);
    void setFloorNames(const QHash<QString, QString> &names);
    void setRooms(const QList<RealTimeRoomSta> &rooms);
    void setItemFilter(const RoomBoard::Filter &filter);
    // All rooms in sight at once, as tiles that are as small as it takes.
    void setOverview(bool on);
    // Such a tile tells by its shape what a large one says in letters: full while somebody lives there, with a dark
    // corner while it is dirty, hatched while it is out of use.
    static void paintOverviewTile(QPainter &painter, const QRect &place, RoomBoard::State state, const QColor &colour,
                                  const QString &text = {});
    // While it is on, each press picks one room more or takes it back; else the pressed one is the only one.
    void setMultiSelect(bool on);

    // Room numbers in the order in which they were picked.
    const QStringList &selectItems() const { return selection; }
    void select(const QStringList &rooms);
    void clearSelectRoomItem() { select({}); }

    const RealTimeRoomSta *room(const QString &rmno) const;
    QString itemKeyAt(QPoint place) const override;
    // Where its tile stands in the window of the view; empty while it is filtered out.
    QRect tileRect(const QString &rmno) const;
    // Marks the first room whose number begins so, and brings it into sight; none where there is no such room.
    void jumpToRoom(const QString &beginning);

Q_SIGNALS:
    // The user pressed a tile; the selection has followed.
    void roomPressed(const QString &rmno);
    // Enter, or a double click. While rooms are picked, Enter takes the one whose number was just typed, and then says
    // that they are all.
    void roomActivated(const QString &rmno);
    // The pointer came to a tile, or to none.
    void roomHovered(const QString &rmno);
    void scrolled();
    // How many rooms each toggle would find, and how many there are.
    void countsChanged(const QList<int> &counts, int all);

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
        quint32 flags;
        QRect rect{}; // empty while it is filtered out
    };
    struct FloorHeading
    {
        QString text;
        QRect rect;
    };

    void layoutTiles();
    int columnCount(int room, int gap) const;
    void layoutOverview();
    void updateScrollRange(int height);
    void updateCounts();
    void toggleTile(int tile);
    void setCurrent(int tile); // below 0 for none
    void rejectTypedNumber();
    int tileIndexAt(QPoint point) const;
    int adjacentTile(int key) const;
    int indexOf(const QString &rmno) const { return indexByNumber.value(rmno.toUpper(), -1); }
    void repaintTile(int tile);
    void paintTile(QPainter &painter, const Tile &tile, const QRect &place, bool isCurrent) const;

    RoomStaClass tileStyle;
    RoomBoard::Filter filter;
    QHash<QString, QString> floorNames;
    QList<Tile> tiles;
    QList<FloorHeading> headings;
    QHash<QString, int> indexByNumber;
    QStringList selection;
    QString currentRoom; // has the keys
    QString hoveredRoom;
    QString typedNumber; // a number, until something is done with it
    QElapsedTimer lastKeyTimer;
    bool multiSelect = false, isOverview = false;
};
