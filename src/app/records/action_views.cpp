#include "app/records/action_views.h"

#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/grids/grid.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/callout_panel.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"
#include "ui/tiles/tile.h"

#include <QApplication>
#include <QGridLayout>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>

namespace {

class ButtonWithElidedText : public QPushButton
{
public:
    QSize minimumSizeHint() const override { return {Theme::size(Theme::Tile), sizeHint().height()}; }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QStylePainter painter(this);
        QStyleOptionButton option;
        initStyleOption(&option);
        if (width() < sizeHint().width()) {
            const int widthWithoutText = sizeHint().width() - fontMetrics().horizontalAdvance(text());
            option.text = fontMetrics().elidedText(text(), Qt::ElideRight, width() - widthWithoutText);
        }
        painter.drawControl(QStyle::CE_PushButton, option);
    }
};

} // namespace

// Runs the action that the user has clicked in `view`. The same click may have ended the edit of a table cell.
static void runClickedAction(ActionList *actions, int actionIndex, const QWidget *view)
{
    if (Popup::isCoveredByModalPopup(view))
        return; // the edit has opened a question; after answering it, the user can click again
    const Callback<> run{actions, [=] { actions->runIfEnabled(actionIndex); }};
    if (TypeAhead::isInputPaused())
        TypeAhead::runAfterQueuedInput(run); // the cell is still being saved, and the action may need its new value
    else
        run();
}

// Moves the focus from the button to the list after an action without a form or question. Otherwise, the action would
// run again if the user has pressed Enter twice by accident.
static void leaveButtonAfterImmediateAction(ActionList *actions, QWidget *view)
{
    QObject::connect(actions, &ActionList::actionFinished, view, [actions, view] {
        if (!actions->wasLastActionImmediate() || !view->isAncestorOf(view->window()->focusWidget()))
            return;
        if (auto *grid = actions->visibleGrid())
            OCContainer::focusAfterAction(grid);
        else if (auto *container = OCContainer::containerOf(view))
            container->moveFocusToContainer();
    });
}

ActionBar::ActionBar(ActionList *actions, int columns, QWidget *parent)
    : QFrame(parent)
    , actions(actions)
    , columns(columns)
    , grid(new QGridLayout(this))
{
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(Theme::size(6));
    const bool hasMoreMenu = std::ranges::any_of(actions->entries(), &ActionList::Entry::isInMoreMenu);
    if (hasMoreMenu) {
        morePanel = new CalloutPanel("more", this);
        moreGrid = new QGridLayout(morePanel->content());
    }
    for (int i = 0; i < actions->entries().size(); ++i)
        buttons << createActionButton(i);
    if (columns == singleRow) {
        const int firstEmptyColumn = int(buttons.size()) + (hasMoreMenu ? 1 : 0);
        grid->setColumnStretch(firstEmptyColumn, 1); // takes the remaining space
    } else {
        for (int column = 0; column < columns; ++column)
            grid->setColumnStretch(column, 1);
    }
    connect(actions, &ActionList::statesUpdated, this, &ActionBar::updateButtons);
    leaveButtonAfterImmediateAction(actions, this);
    actions->refresh();
    if (hasMoreMenu)
        addMoreButton(); // created after all others, so that it comes last in the tab order
}

QPushButton *ActionBar::createBarButton(const QString &caption)
{
    auto *button = new ButtonWithElidedText;
    setText(button, caption);
    if (columns != singleRow) {
        setStyleClass(button, "narrow");
        button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    }
    button->setParent(this);
    return button;
}

QPushButton *ActionBar::createActionButton(int actionIndex)
{
    const auto &entry = actions->entries()[actionIndex];
    const auto run = [this, actionIndex] { runClickedAction(actions, actionIndex, this); };
    QPushButton *button = nullptr;
    if (entry.isInMoreMenu) {
        button = morePanel->createMenuItemButton(entry.caption, run);
    } else {
        button = createBarButton(entry.caption);
        connect(button, &QPushButton::clicked, actions, run);
    }
    const bool addsRecord = entry.caption == "add_label"; // actions are identified by their captions
    if (addsRecord) {
        // If the user types text while this button has the focus, a new record opens and gets the text. After adding a
        // record, they can therefore type the next one at once.
        button->setProperty("opensFormForText", true);
        connect(actions, &ActionList::recordAdded, button, [button] {
            // The list keeps the focus, and passes typed text to the button.
            auto *focusedList = QApplication::focusWidget();
            OCContainer::focusAfterAction(focusedList, button);
        });
    }
    if (entry.icon)
        button->setIcon(icon(entry.icon));
    const auto shortcut = addAltToCharacterKey(entry.shortcut);
    if (!shortcut.isEmpty() && entry.isInMoreMenu)
        bindShortcut(this, shortcut, run); // the button is only visible while the menu is open
    else if (!shortcut.isEmpty())
        bindShortcut(button, shortcut);
    callNowAndOnLanguageChange(button, [button, shortcut] {
        button->setToolTip(
            QStringList{button->text(), shortcut.toString(QKeySequence::NativeText)}.join(u' ').trimmed());
    });
    return button;
}

void ActionBar::addMoreButton()
{
    auto *moreButton = createBarButton("more");
    moreButton->setIcon(icon("more"));
    if (columns == singleRow) {
        grid->addWidget(moreButton, 0, int(buttons.size()));
    } else {
        const auto isInBar = [](const ActionList::Entry &entry) { return !entry.isInMoreMenu; };
        const auto positionAfterOthers = int(std::ranges::count_if(actions->entries(), isInBar));
        grid->addWidget(moreButton, positionAfterOthers / columns, positionAfterOthers % columns);
    }
    moreGrid->setSpacing(Theme::size(6));
    morePanel->arrowStyle = "bottom";
    connect(moreButton, &QPushButton::clicked, this, [this, moreButton] { morePanel->open(moreButton); });
}

void ActionBar::updateButtons()
{
    constexpr int moreColumns = 3;
    // In a bar with a "More" menu, the other buttons keep their place if one is hidden. In all other bars, they move
    // up.
    const bool keepsPlaceOfHiddenButtons = morePanel != nullptr;
    int position = 0, morePosition = 0;
    for (int i = 0; i < buttons.size(); ++i) {
        auto *button = buttons[i];
        const bool isShown = actions->state(i).shown;
        const bool isInMoreMenu = actions->entries()[i].isInMoreMenu;
        if (isInMoreMenu) {
            if (isShown) {
                moreGrid->addWidget(button, morePosition / moreColumns, morePosition % moreColumns);
                ++morePosition;
            }
        } else if (columns == singleRow) {
            const bool isInGrid = grid->indexOf(button) >= 0;
            if (!isInGrid)
                grid->addWidget(button, 0, i);
        } else if (isShown || keepsPlaceOfHiddenButtons) {
            grid->addWidget(button, position / columns, position % columns);
            ++position;
        }
        button->setVisible(isShown);
        button->setEnabled(actions->state(i).enabled);
    }
}

ActionBoard::ActionBoard(ActionList *actions, int columns, QWidget *parent)
    : QFrame(parent)
    , actions(actions)
{
    for (int i = 0; i < actions->entries().size(); ++i) {
        const auto &entry = actions->entries()[i];
        auto *actionTile = entry.makeFormTile ? entry.makeFormTile() : new Tile;
        actionTile->setTextAndIcon(entry.caption, entry.icon ? icon(entry.icon) : QIcon(), entry.shortcut);
        actionTile->isDoubleWidth = entry.hasWideTile;
        actionTile->autoOpen = false; // openFormTile() opens it when the action's checks have passed
        connect(actionTile, &Tile::faceClick, actions, [=, this] { runClickedAction(actions, i, this); });
        tiles << actionTile;
    }
    auto *layout = new TileLayout(tiles);
    layout->columns = columns;
    setLayout(layout);
    connect(actions, &ActionList::formTileRequested, this, &ActionBoard::openFormTile);
    connect(actions, &ActionList::statesUpdated, this, &ActionBoard::updateTiles);
    leaveButtonAfterImmediateAction(actions, this);
    actions->refresh();
}

// Closes the current form first. Otherwise, a keyboard shortcut could open a second form behind it.
void ActionBoard::openFormTile(int actionIndex)
{
    auto *tile = tiles[actionIndex];
    const bool isFormOpen = tile->appOpened();
    if (isFormOpen)
        return;
    UnsavedChanges::confirmLeave(this, {this, [this, tile] {
                                            closeTiles();
                                            tile->openApp();
                                        }});
}

void ActionBoard::updateTiles()
{
    const auto *focusedWidget = window()->focusWidget();
    for (int i = 0; i < tiles.size(); ++i) {
        auto *tile = tiles[i];
        if (!actions->state(i).isUsable()) {
            auto *container = OCContainer::containerOf(this);
            if (container && tile->isAncestorOf(focusedWidget))
                container->moveFocusToContainer(); // Qt would move it to an arbitrary widget
            tile->closeApp();
        }
        tile->setVisible(actions->state(i).shown);
        tile->setEnabled(actions->state(i).enabled);
    }
}

Tile *ActionBoard::findTile(const QString &caption) const
{
    for (int i = 0; i < tiles.size(); ++i)
        if (actions->entries()[i].caption == caption)
            return tiles[i];
    return nullptr;
}

void ActionBoard::closeTiles()
{
    for (auto *tile : std::as_const(tiles))
        tile->closeApp();
}
