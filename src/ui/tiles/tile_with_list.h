#pragma once

#include "ui/tiles/tile.h"

#include <QTimer>
#include <QVariant>

class Grid;
class QPushButton;

// A tile that edits the rows of a list. The list stands beside the step that the tile is in; the tile's form shows the
// selected row, takes a new one or changes the selected one:
//
//     struct EditCardFreeze : TileWithList
//     {
//         EditCardFreeze() : TileWithList("card_freeze", new Grid(columns)) { Form{...}.attachTo(content()); }
//         void opened() override { refresh(); }
//         void refresh() override { ... setDgDataProvider(rows); }
//         void bindingVO() override { amount->setText(... datagrid->selectedItem() ...); }
//     };
class TileWithList : public Tile
{
    Q_OBJECT

public:
    enum { LIST_MODE = 0, ADD_MODE = 1, MODIFY_MODE = 2 };

    TileWithList(const QString &textKey, Grid *datagrid, const QIcon &image = {}, const QKeySequence &keys = {},
                 QWidget *parent = nullptr);

    // Set before opening, the tile only shows the list; until it closes.
    bool isCloseMode = false;

    int Mode() const { return mode; }
    // The form's place.
    QWidget *content() const { return form; }

    void closed() override;

protected:
    // Shows a list that was loaded; an empty one asks for its first row.
    void setDgDataProvider(const QVariantList &rows);
    // Only while the tile is open, and not for a tile that lays the list out itself.
    void showList(bool show);
    // To be extended by tiles that have more to show or lock.
    virtual void setMode(int mode);

    virtual void refresh() {}
    // Shows the selected row in the form.
    virtual void bindingVO() {}
    // Empties the form for a new row.
    virtual void reset() {}
    // Whether the form can be saved.
    virtual bool check() { return true; }
    virtual void delButton_clickHandler() {}
    virtual void otherButton_clickHandler() {}
    bool focusNextPrevChild(bool next) override;
    void resizeEvent(QResizeEvent *event) override;

    Grid *const datagrid;
    QPushButton *cancelBtn, *okBtn, *addBtn, *modifyBtn, *delBtn, *otherBtn;

private:
    class ListPanel;
    void back();

    int mode = -1;
    QWidget *form;
    ListPanel *panel;
    QTimer fillTimer; // once, after all that one change of mode or selection brings
};
