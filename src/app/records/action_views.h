#pragma once

#include "app/records/actions.h"

#include <QFrame>

// Shows actions as buttons, either all in one row or in several rows of `columns` buttons. If a caption is too long, it
// is cut off, and the tooltip shows the whole text.
class ActionBar : public QFrame
{
    Q_OBJECT

public:
    explicit ActionBar(ActionList *actions, int columns = 0, QWidget *parent = nullptr);
};

// Shows actions as tiles. If an action has a form, it opens in the tile.
class ActionBoard : public QFrame
{
    Q_OBJECT

public:
    explicit ActionBoard(ActionList *actions, int columns = 4, QWidget *parent = nullptr);
    Tile *findTile(const QString &caption) const;
    void closeTiles();

private:
    ActionList *const actions;
    QList<Tile *> tiles;
};
