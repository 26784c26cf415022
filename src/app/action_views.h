#pragma once

#include "app/actions.h"

#include <QFrame>

// Actions as buttons in a row. What there is no room for ends with "..." and is shown whole as a tip.
class ActionBar : public QFrame
{
    Q_OBJECT

public:
    explicit ActionBar(ActionList *actions, QWidget *parent = nullptr);
};

// Actions as tiles, of which those with a form open in place.
class ActionBoard : public QFrame
{
    Q_OBJECT

public:
    explicit ActionBoard(ActionList *actions, QWidget *parent = nullptr);
    Tile *tile(const QString &caption) const;

private:
    ActionList *const actions;
    QList<Tile *> tiles;
};
