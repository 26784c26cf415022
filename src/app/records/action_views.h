#pragma once

#include "app/records/actions.h"

#include <QFrame>

class CalloutPanel;
class QGridLayout;
class QPushButton;

// Shows actions as buttons. If a caption is too long, it is cut off, and the tooltip shows the whole text.
class ActionBar : public QFrame
{
    Q_OBJECT

public:
    static constexpr int singleRow = 0;
    // Arranges the buttons in several rows of `columns` buttons, or in a single row.
    explicit ActionBar(ActionList *actions, int columns = singleRow, QWidget *parent = nullptr);

private:
    QPushButton *createBarButton(const QString &caption);
    QPushButton *createActionButton(int actionIndex);
    void addMoreButton();
    void updateButtons();

    ActionList *const actions;
    const int columns;
    QGridLayout *const grid;
    CalloutPanel *morePanel = nullptr; // with the actions of the menu "More"; null if there are none
    QGridLayout *moreGrid = nullptr;
    QList<QPushButton *> buttons; // one for each action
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
    void openFormTile(int actionIndex);
    void updateTiles();

    ActionList *const actions;
    QList<Tile *> tiles; // one for each action
};
