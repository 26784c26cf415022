#pragma once

#include "hotel/room/room_board.h"

#include <QFrame>

class QGridLayout;
class QPushButton;

// Narrows the board by floors, types, features, card levels and marks of rooms. A long group folds to two lines.
class RoomFilterPanel : public QFrame
{
    Q_OBJECT

public:
    // The board's own filter, which its toggles change too.
    explicit RoomFilterPanel(RoomBoard::Filter &filter);

    // Rows with `code`, `descript` and `descriptEn`.
    void setItems(const QString &category, const QVariantList &rows);

Q_SIGNALS:
    void filterChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    struct Group
    {
        QString category;
        const char *caption;
        int collapsedLineCount; // while it is folded
        QVariantList items{};
        QWidget *widget = nullptr;
        QGridLayout *grid = nullptr;
        QPushButton *expandButton = nullptr, *clearButton = nullptr;
        bool isCollapsed = true;
    };
    void rebuildGroup(Group &group);
    void rebuildGroups();

    RoomBoard::Filter &filter;
    QList<Group> groups;
};
