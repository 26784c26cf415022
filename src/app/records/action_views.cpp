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
        if (width() < sizeHint().width())
            option.text = fontMetrics().elidedText(
                text(), Qt::ElideRight, width() - (sizeHint().width() - fontMetrics().horizontalAdvance(text())));
        painter.drawControl(QStyle::CE_PushButton, option);
    }
};

} // namespace

// Runs the action that the user has clicked in `view`. The same click may have ended the edit of a table cell. If the
// cell is still being saved, waits for that, because the action could use or overwrite the former value. If the edit
// has opened a question, ignores the click.
static void runClickedAction(ActionList *actions, int action, const QWidget *view)
{
    if (Popup::isCoveredByModalPopup(view))
        return;
    const Callback<> run{actions, [=] { actions->runIfEnabled(action); }};
    if (TypeAhead::isInputPaused())
        TypeAhead::runAfterQueuedInput(run);
    else
        run();
}

// Moves the focus from the button to the list after an action without a form or question. Otherwise, the action would
// run again if the user has pressed Enter twice by accident.
static void leaveButtonAfterImmediateAction(ActionList *actions, QWidget *view)
{
    QObject::connect(actions, &ActionList::actionFinished, view, [actions, view] {
        if (!actions->hasActedAtOnce() || !view->isAncestorOf(view->window()->focusWidget()))
            return;
        if (auto *grid = actions->visibleGrid())
            OCContainer::focusAfterAction(grid);
        else if (auto *container = OCContainer::containerOf(view))
            container->moveFocusToContainer();
    });
}

ActionBar::ActionBar(ActionList *actions, int columns, QWidget *parent)
    : QFrame(parent)
{
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(Theme::size(6));
    const auto &actionEntries = actions->entries();
    const bool hasMoreMenu = std::any_of(actionEntries.begin(), actionEntries.end(),
                                         [](const ActionList::Entry &entry) { return entry.isInMoreMenu; });
    auto *morePanel = hasMoreMenu ? new CalloutPanel("more", this) : nullptr;
    auto *moreGrid = hasMoreMenu ? new QGridLayout(morePanel->content()) : nullptr;
    const auto addButton = [this, columns](const QString &caption) {
        auto *button = new ButtonWithElidedText;
        setText(button, caption);
        if (columns) {
            setStyleClass(button, "narrow");
            button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        }
        button->setParent(this);
        return button;
    };
    QList<QPushButton *> buttons;
    int barButtonCount = 0;
    for (int i = 0; i < actionEntries.size(); ++i) {
        const auto &currentEntry = actionEntries[i];
        const auto shortcutWithAlt = addAltToCharacterKey(currentEntry.shortcut);
        QPushButton *button = currentEntry.isInMoreMenu
                                  ? morePanel->createMenuItemButton(currentEntry.caption,
                                                                    [=, this] { runClickedAction(actions, i, this); })
                                  : addButton(currentEntry.caption);
        if (currentEntry.caption == "add_label") {
            button->setProperty("opensFormForText", true);
            connect(actions, &ActionList::recordAdded, button,
                    [button] { OCContainer::focusAfterAction(QApplication::focusWidget(), button); });
        }
        if (currentEntry.icon)
            button->setIcon(icon(currentEntry.icon));
        if (!currentEntry.isInMoreMenu)
            connect(button, &QPushButton::clicked, actions, [=, this] { runClickedAction(actions, i, this); });
        if (!shortcutWithAlt.isEmpty() && currentEntry.isInMoreMenu)
            bindShortcut(this, shortcutWithAlt, [=, this] { runClickedAction(actions, i, this); });
        else if (!shortcutWithAlt.isEmpty())
            bindShortcut(button, shortcutWithAlt);
        callNowAndOnLanguageChange(button, [button, shortcutWithAlt] {
            button->setToolTip(
                QStringList{button->text(), shortcutWithAlt.toString(QKeySequence::NativeText)}.join(u' ').trimmed());
        });
        barButtonCount += !currentEntry.isInMoreMenu;
        buttons << button;
    }
    for (int column = 0; column < columns; ++column)
        grid->setColumnStretch(column, 1);
    if (!columns)
        grid->setColumnStretch(int(buttons.size()) + hasMoreMenu, 1);
    const auto updateButtons = [actions, buttons, grid, moreGrid, columns] {
        constexpr int moreColumns = 3;
        int position = 0, morePosition = 0;
        for (int i = 0; i < buttons.size(); ++i) {
            const bool isShown = actions->state(i).shown;
            // In a bar with a "More" menu, the other buttons keep their place if one is hidden. In all other bars, they
            // move up.
            if (actions->entries()[i].isInMoreMenu) {
                if (isShown)
                    moreGrid->addWidget(buttons[i], morePosition / moreColumns, morePosition % moreColumns);
                morePosition += isShown;
            } else if (columns && (isShown || moreGrid)) {
                grid->addWidget(buttons[i], position / columns, position % columns);
                ++position;
            } else if (!columns && grid->indexOf(buttons[i]) < 0)
                grid->addWidget(buttons[i], 0, i);
            buttons[i]->setVisible(actions->state(i).shown);
            buttons[i]->setEnabled(actions->state(i).enabled);
        }
    };
    connect(actions, &ActionList::statesUpdated, this, updateButtons);
    leaveButtonAfterImmediateAction(actions, this);
    actions->refresh();
    if (hasMoreMenu) { // created after all others, so that it comes last in the tab order
        auto *moreButton = addButton("more");
        moreButton->setIcon(icon("more"));
        grid->addWidget(moreButton, columns ? barButtonCount / columns : 0,
                        columns ? barButtonCount % columns : int(buttons.size()));
        moreGrid->setSpacing(Theme::size(6));
        morePanel->arrowStyle = "bottom";
        connect(moreButton, &QPushButton::clicked, this, [morePanel, moreButton] { morePanel->open(moreButton); });
    }
}

ActionBoard::ActionBoard(ActionList *actions, int columns, QWidget *parent)
    : QFrame(parent)
    , actions(actions)
{
    for (int i = 0; i < actions->entries().size(); ++i) {
        const auto &currentEntry = actions->entries()[i];
        auto *actionTile = currentEntry.makeFormTile ? currentEntry.makeFormTile() : new Tile;
        actionTile->setTextAndIcon(currentEntry.caption, currentEntry.icon ? icon(currentEntry.icon) : QIcon(),
                                   currentEntry.shortcut);
        actionTile->isDoubleWidth = currentEntry.hasWideTile;
        actionTile->autoOpen = false;
        connect(actionTile, &Tile::faceClick, actions, [=, this] { runClickedAction(actions, i, this); });
        tiles << actionTile;
    }
    auto *layout = new TileLayout(tiles);
    layout->columns = columns;
    setLayout(layout);
    // Closes the current form first. Otherwise, a keyboard shortcut could open a second form behind it.
    connect(actions, &ActionList::formTileRequested, this, [this](int action) {
        if (tiles[action]->appOpened())
            return;
        UnsavedChanges::confirmLeave(this, {this, [this, action] {
                                                closeTiles();
                                                tiles[action]->openApp();
                                            }});
    });
    connect(actions, &ActionList::statesUpdated, this, [this] {
        const auto *focusedWidget = window()->focusWidget();
        for (int i = 0; i < tiles.size(); ++i) {
            if (!this->actions->state(i).isUsable()) {
                if (auto *container = tiles[i]->isAncestorOf(focusedWidget) ? OCContainer::containerOf(this) : nullptr)
                    container->moveFocusToContainer();
                tiles[i]->closeApp();
            }
            tiles[i]->setVisible(this->actions->state(i).shown);
            tiles[i]->setEnabled(this->actions->state(i).enabled);
        }
    });
    leaveButtonAfterImmediateAction(actions, this);
    actions->refresh();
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
