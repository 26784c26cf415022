#pragma once

#include "app/records/actions.h"

#include <QFrame>

// Actions as buttons in a row, or in several with so many in each. What there is no room for ends with "..." and is
// shown whole as a tip.
class ActionBar : public QFrame
{
    Q_OBJECT

public:
    explicit ActionBar(ActionList *actions, int columns = 0, QWidget *parent = nullptr);
};

// Actions as tiles, of which those with a form open in place.
class ActionBoard : public QFrame
{
    Q_OBJECT

public:
    explicit ActionBoard(ActionList *actions, int columns = 4, QWidget *parent = nullptr);
    Tile *tile(const QString &caption) const;
    void closeTiles();

private:
    ActionList *const actions;
    QList<Tile *> tiles;
};
