/*
 * Shows a grid of rows next to a form, and switches both between listing, adding and modifying.
 * setDgDataProvider() supplies the rows and picks the first mode. After that, the buttons call
 * setMode(), which adapts the buttons, the grid and the form. The form's content follows a moment
 * later through the `fill` timer, which both setMode() and a new selection in the list start.
 */
#include "ui/forms/tile_with_list.h"

#include "base/reply.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/theme/theme.h"

#include <QPushButton>

TileWithList::TileWithList(const QString &textKey, Grid *datagrid, const QIcon &image, const QKeySequence &keys,
                           QWidget *parent)
    : Tile(textKey, image, keys, parent)
    , datagrid(datagrid)
    , form(new QWidget)
{
    const auto button = [this](const char *text, auto press) {
        auto *button = new QPushButton;
        setText(button, text);
        connect(button, &QPushButton::clicked, this, [=] { guarded(press); });
        return button;
    };
    cancelBtn = button("cancelLabel", [this] { back(); });
    okBtn = button("okLabel", [this] { doOk(); });
    addBtn = button("basic:add_label", [this] { setMode(ADD_MODE); });
    modifyBtn = button("modify_label", [this] {
        if (this->datagrid->selectedItem().isValid())
            setMode(MODIFY_MODE);
    });
    delBtn = button("delete_label", [this] { delButton_clickHandler(); });
    otherBtn = button("other_lable", [this] { otherButton_clickHandler(); });
    setControls({cancelBtn, okBtn, addBtn, modifyBtn, delBtn, otherBtn}, okBtn);
    for (auto *later : {addBtn, modifyBtn, delBtn, otherBtn})
        later->hide();

    datagrid->setMinimumSize(Theme::size(330), Theme::size(200));
    datagrid->hide();
    Row{noMargin, {datagrid, 1}, {form, 1}}.attachTo(Tile::content());

    // Several starts before the event loop runs again cause a single fill, which uses the mode of
    // that moment. For example, selectRow(0) and the end of setMode() can both start it.
    fill.setSingleShot(true);
    connect(&fill, &QTimer::timeout, this, [this] { guarded([this] { mode == ADD_MODE ? reset() : bindingVO(); }); });
    connect(datagrid, &Grid::rowsSelected, this, [this] {
        if (mode == LIST_MODE)
            fill.start(0);
    });
}

void TileWithList::setDgDataProvider(const QVariantList &rows)
{
    datagrid->setRows(rows);
    datagrid->setHidden(rows.isEmpty());
    setMode(rows.isEmpty() ? ADD_MODE : LIST_MODE);
}

void TileWithList::setMode(int newMode)
{
    // Set first, because changing the selection below can run the rowsSelected handler, which
    // reads it.
    mode = newMode;
    const bool list = mode == LIST_MODE;
    okBtn->setVisible(!isCloseMode && !list);
    for (auto *button : {addBtn, modifyBtn, delBtn})
        button->setVisible(!isCloseMode && list);
    datagrid->setEnabled(isCloseMode || list);
    form->setEnabled(!isCloseMode && !list);
    setText(cancelBtn, list ? "back_label" : "cancelLabel");
    if (mode == ADD_MODE) {
        datagrid->clearSelection();
    } else if (list) {
        datagrid->selectRow(0);
        if (appOpened())
            datagrid->setFocus();
    }
    // This has to come after the form is enabled, as a disabled widget can't take the focus.
    if (auto *first = !list && appOpened() ? nextField(form, form) : nullptr)
        first->setFocus(Qt::TabFocusReason);
    fill.start(0);
}

// Without rows there is no list to return to, so the button then cancels the tile even in add
// mode.
void TileWithList::back()
{
    if (!isCloseMode && mode != LIST_MODE && !datagrid->rows().isEmpty())
        setMode(LIST_MODE);
    else
        doCancel();
}

void TileWithList::closed()
{
    // Reset before setMode(), which reads it to decide what is visible and enabled.
    isCloseMode = false;
    datagrid->hide();
    datagrid->scrollToTop();
    setMode(ADD_MODE);
}
