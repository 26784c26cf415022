#pragma once

#include "ui/tiles/tile.h"

#include <QTimer>
#include <QVariant>

class Grid;
class QPushButton;

// A tile for editing a list of records. While it is open, the list is shown in a panel beside it. The form in the tile
// shows the selected row. The user can edit that row or add a new one:
//
//     struct EditCardFreeze : TileWithList
//     {
//         EditCardFreeze() : TileWithList("card_freeze", new Grid({...})) { Form{...}.attachTo(content()); }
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

    // In "close mode", the user can only look at the rows and close the tile. Set this before the tile opens. It
    // becomes false again when the tile closes.
    bool isCloseMode = false;

    int Mode() const { return mode; }
    // The widget to which subclasses add the fields of the form.
    QWidget *content() const { return form; }

    void closed() override;

protected:
    // Shows the loaded rows in `datagrid` ("Dg"). If there are none, the form opens for a new row.
    void setDgDataProvider(const QVariantList &rows);
    // Shows or hides the panel with the list. Does nothing while the tile is closed, or if a subclass has placed the
    // list elsewhere.
    void setListVisible(bool show);
    // Switches between showing, adding and changing a row. Override this to show or lock further widgets.
    virtual void setMode(int mode);

    // Fetches the rows and passes them to setDgDataProvider(). Only subclasses call this.
    virtual void refresh() {}
    // Shows the selected row, the "VO" (value object), in the form.
    virtual void bindingVO() {}
    // Empties the form for a new row.
    virtual void reset() {}
    // Returns whether the input is valid. This class doesn't call it; a subclass can, before it saves the form.
    virtual bool check() { return true; }
    virtual void delButton_clickHandler() {}
    virtual void otherButton_clickHandler() {} // the additional action of a subclass, if it shows `otherBtn`
    bool focusNextPrevChild(bool next) override;
    void resizeEvent(QResizeEvent *event) override;

    Grid *const datagrid;
    QPushButton *cancelBtn, *okBtn, *addBtn, *modifyBtn, *delBtn, *otherBtn;

private:
    class ListPopup;
    void returnToListOrCancel();
    void focusFirstField();

    int mode = -1; // LIST_MODE, ADD_MODE or MODIFY_MODE; none of them before the first setMode()
    QWidget *form;
    ListPopup *panel;
    // Delays filling the form, so that it is filled only once after several changes of mode and selection.
    QTimer fillFormTimer;
};
