#include "ui/tiles/tile_with_list.h"

#include "base/callback.h"
#include "ui/forms/layout.h"
#include "ui/forms/step_form.h"
#include "ui/grids/grid.h"
#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QPushButton>

// The panel with the list. It is placed to the left of the step that contains the tile. If there isn't enough space, it
// is placed to the right.
class TileWithList::ListPopup : public Popup
{
public:
    explicit ListPopup(TileWithList *tile)
        : Popup(tile)
        , tile(tile)
    {
        setStyleClass(this, "card");
        setFocusPolicy(Qt::NoFocus);
        Column{noMargin, {tile->datagrid, 1}}.attachTo(this);
    }
    void open() { popUp(tile, KeepsFocusOutside); }
    void close() { closePopup(); }

    QSize sizeHint() const override { return {Theme::size(330), Theme::size(439)}; }
    void updatePosition() override
    {
        const auto *stepOrTile = findStepOrTile();
        const auto *window = parentWidget();
        const QRect stepRect(stepOrTile->mapTo(window, QPoint()), stepOrTile->size());
        const QSize fullSize = sizeHint();
        const int maxTop = std::max(0, window->height() - fullSize.height()); // so that the list ends inside the window
        const int top = std::clamp(stepRect.top(), 0, maxTop);
        const int leftOfStep = stepRect.left() - fullSize.width();
        const bool fitsOnLeft = leftOfStep >= 0;
        if (fitsOnLeft) {
            setGeometry({QPoint(leftOfStep, top), fullSize});
            return;
        }
        const auto [x, width] = horizontalPlaceOnRight(stepRect);
        // The list is as high as the whole StepContainer, so that it completely covers the panels on that side.
        if (const auto *steps = StepContainer::findContaining(stepOrTile))
            setGeometry(x, steps->mapTo(window, QPoint()).y(), width, steps->height());
        else
            setGeometry(x, top, width, fullSize.height());
    }

protected:
    void handleCloseRequest() override { tile->closeApp(); }
    bool focusNextPrevChild(bool next) override
    {
        if (auto *field = findNextFocusableWidget(tile, tile, next))
            field->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }

private:
    // Returns the tile itself if it isn't part of a step.
    const QWidget *findStepOrTile() const
    {
        for (const QWidget *widget = tile; widget; widget = widget->parentWidget())
            if (qobject_cast<const Step *>(widget))
                return widget;
        return tile;
    }

    struct HorizontalPlace
    {
        int x, width;
    };
    // If there isn't enough space to the right of the step, the list gets up to a quarter narrower. If it still doesn't
    // fit, it covers a part of the step.
    HorizontalPlace horizontalPlaceOnRight(const QRect &stepRect) const
    {
        const int gap = Theme::size(Theme::Gap), rightEdge = parentWidget()->width() - 2 * gap;
        const int rightOfStep = stepRect.right() + 1 + gap;
        const int fullWidth = sizeHint().width(), minWidth = fullWidth * 3 / 4;
        const int width = std::clamp(rightEdge - rightOfStep, minWidth, fullWidth);
        return {std::min(rightOfStep, rightEdge - width), width};
    }

    TileWithList *const tile;
};

TileWithList::TileWithList(const QString &textKey, Grid *datagrid, const QIcon &image, const QKeySequence &keys,
                           QWidget *parent)
    : Tile(textKey, image, keys, parent)
    , datagrid(datagrid)
    , form(new QWidget)
{
    cancelBtn = createPushButton("cancelLabel", this, [this] { returnToListOrCancel(); });
    okBtn = createPushButton("okLabel", this, [this] { doOk(); });
    addBtn = createPushButton("basic:add_label", this, [this] { setMode(ADD_MODE); });
    addBtn->setProperty("opensFormForText", true); // text typed on this button goes to the form that it opens
    modifyBtn = createPushButton("modify_label", this, [this] {
        if (this->datagrid->selectedItem().isValid())
            setMode(MODIFY_MODE);
    });
    delBtn = createPushButton("delete_label", this, [this] { delButton_clickHandler(); });
    otherBtn = createPushButton("other_lable", this, [this] { otherButton_clickHandler(); });
    // `otherBtn` isn't at the end, because it would then appear where OK was, and a double click on OK would press it,
    // too. Its action, which a subclass defines, starts at once.
    setFormButtons({addBtn, otherBtn, modifyBtn, delBtn, okBtn, cancelBtn}, okBtn);
    for (auto *initiallyHiddenButton : {addBtn, modifyBtn, delBtn, otherBtn})
        initiallyHiddenButton->hide();

    panel = new ListPopup(this);
    Column{noMargin, {form, 1}}.attachTo(Tile::content());

    fillFormTimer.setSingleShot(true);
    connect(&fillFormTimer, &QTimer::timeout, this, [this] {
        runCatchingErrors([this] {
            if (mode == ADD_MODE)
                reset(); // empties the form for a new row
            else
                bindingVO(); // shows the selected row in the form
        });
    });
    connect(datagrid, &Grid::rowSelectionChanged, this, [this] {
        if (mode == LIST_MODE)
            fillFormTimer.start(0);
    });
}

void TileWithList::setDgDataProvider(const QVariantList &rows)
{
    const auto keysBefore = datagrid->rowKeys();
    datagrid->setRows(rows);
    // Also true when the tile has just been opened, because closed() sets ADD_MODE. Of the rows that weren't in the
    // list before, the newest is then selected.
    const bool mayHaveAddedRow = mode == ADD_MODE && !rows.isEmpty();
    if (mayHaveAddedRow)
        datagrid->selectAddedRow(keysBefore);
    setListVisible(!rows.isEmpty());
    setMode(rows.isEmpty() ? ADD_MODE : LIST_MODE);
    if (mayHaveAddedRow && appOpened())
        OCContainer::focusAfterAction(datagrid, addBtn);
}

void TileWithList::setListVisible(bool show)
{
    const bool isListInPanel = panel->isAncestorOf(datagrid); // a subclass may have placed it elsewhere
    if (show && appOpened() && isListInPanel)
        panel->open();
    else
        panel->close();
}

void TileWithList::setMode(int newMode)
{
    mode = newMode;
    const bool isListMode = mode == LIST_MODE;
    const bool isReadOnly = isCloseMode; // the user can only look at the rows and close the tile
    const bool isEditing = !isListMode && !isReadOnly;
    okBtn->setVisible(isEditing);
    for (auto *button : {addBtn, modifyBtn, delBtn})
        button->setVisible(isListMode && !isReadOnly);
    datagrid->setEnabled(!isEditing);
    form->setEnabled(isEditing);
    setText(cancelBtn, isEditing ? "cancelLabel" : "back_label");
    if (mode == ADD_MODE) {
        datagrid->clearSelection();
    } else if (isListMode) {
        if (!datagrid->selectedItem().isValid())
            datagrid->selectRow(std::max(0, datagrid->currentIndex().row())); // -1 if there is no current row
        if (appOpened())
            datagrid->setFocus();
    }
    if (!isListMode && appOpened())
        focusFirstField();
    fillFormTimer.start(0);
}

void TileWithList::focusFirstField()
{
    if (auto *field = findFirstFocusableWidget(form))
        field->setFocus(Qt::TabFocusReason);
}

void TileWithList::returnToListOrCancel()
{
    continueScreenSave = {}; // if the user was saving the whole screen, that ends here
    const bool isEditing = !isCloseMode && mode != LIST_MODE;
    if (isEditing && !datagrid->rows().isEmpty())
        setMode(LIST_MODE); // the tile stays open
    else
        doCancel();
}

void TileWithList::closed()
{
    isCloseMode = false;
    if (panel->isAncestorOf(window()->focusWidget()))
        setFocus();
    setListVisible(false);
    datagrid->scrollToTop();
    setMode(ADD_MODE); // clears the selection and the form
}

// Lets Tab also reach the list, which is in another panel: after the last field of the tile, and before the first one.
bool TileWithList::focusNextPrevChild(bool next)
{
    const bool canFocusList = panel->isOpen() && datagrid->isEnabled();
    if (!canFocusList)
        return Tile::focusNextPrevChild(next);
    // After the last field, the first one would follow again. With Shift+Tab, it is the other way round.
    const auto *nextField = findNextFocusableWidget(this, focusWidget(), next);
    const auto *firstField = findNextFocusableWidget(this, this, next);
    const bool isLeavingTile = nextField == firstField;
    if (!isLeavingTile)
        return Tile::focusNextPrevChild(next);
    datagrid->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}

void TileWithList::resizeEvent(QResizeEvent *event)
{
    Tile::resizeEvent(event);
    if (panel->isOpen())
        panel->updatePosition();
}
