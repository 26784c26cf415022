#include "app/records/action_views.h"

#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/shortcut.h"
#include "ui/panels/callout_panel.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"
#include "ui/tiles/tile.h"

#include <QGridLayout>
#include <QPushButton>
#include <QStyleOptionButton>
#include <QStylePainter>

namespace {

class ActionButton : public QPushButton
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

// What ended in a window of its own gives the keyboard back to the button that began it, and another Enter may be on
// its way.
static void parkFocusWhenDone(ActionList *actions, QWidget *view)
{
    QObject::connect(actions, &ActionList::done, view, [view] {
        auto *place = OCContainer::containerOf(view);
        if (auto *pressed = view->window()->focusWidget(); place && view->isAncestorOf(pressed))
            place->parkFocusOn(pressed);
    });
}

ActionBar::ActionBar(ActionList *actions, int columns, QWidget *parent)
    : QFrame(parent)
{
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(Theme::size(6));
    const auto &faces = actions->entries();
    const bool hasRare =
        std::any_of(faces.begin(), faces.end(), [](const ActionList::Entry &face) { return face.isInMoreMenu; });
    auto *rare = hasRare ? new CalloutPanel("more", this) : nullptr;
    auto *rareGrid = hasRare ? new QGridLayout(rare->content()) : nullptr;
    const auto addButton = [this, columns](const QString &caption) {
        auto *button = new ActionButton;
        setText(button, caption);
        if (columns) {
            setLook(button, "narrow");
            button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        }
        button->setParent(this);
        return button;
    };
    QList<QPushButton *> buttons;
    int daily = 0;
    for (int i = 0; i < faces.size(); ++i) {
        const auto &face = faces[i];
        const auto keys = withAlt(face.keys);
        QPushButton *button = face.isInMoreMenu
                                  ? rare->makeActionButton(face.caption, [actions, i] { actions->trigger(i); })
                                  : addButton(face.caption);
        if (face.icon)
            button->setIcon(icon(face.icon));
        if (!face.isInMoreMenu)
            connect(button, &QPushButton::clicked, actions, [actions, i] { actions->trigger(i); });
        if (!keys.isEmpty() && face.isInMoreMenu)
            bindShortcut(this, keys, [actions, i] { actions->trigger(i); });
        else if (!keys.isEmpty())
            bindShortcut(button, keys);
        followLanguage(button, [button, keys] {
            button->setToolTip(
                QStringList{button->text(), keys.toString(QKeySequence::NativeText)}.join(u' ').trimmed());
        });
        daily += !face.isInMoreMenu;
        buttons << button;
    }
    for (int column = 0; column < columns; ++column)
        grid->setColumnStretch(column, 1);
    if (!columns)
        grid->setColumnStretch(int(buttons.size()) + hasRare, 1);
    const auto show = [actions, buttons, grid, rareGrid, columns] {
        constexpr int rareColumns = 3;
        int place = 0, rarePlace = 0;
        for (int i = 0; i < buttons.size(); ++i) {
            const bool shown = actions->state(i).shown;
            // Hidden ones leave no gap, unless all have their places.
            if (actions->entries()[i].isInMoreMenu) {
                if (shown)
                    rareGrid->addWidget(buttons[i], rarePlace / rareColumns, rarePlace % rareColumns);
                rarePlace += shown;
            } else if (columns && (shown || rareGrid)) {
                grid->addWidget(buttons[i], place / columns, place % columns);
                ++place;
            } else if (!columns && grid->indexOf(buttons[i]) < 0)
                grid->addWidget(buttons[i], 0, i);
            buttons[i]->setVisible(actions->state(i).shown);
            buttons[i]->setEnabled(actions->state(i).enabled);
        }
    };
    connect(actions, &ActionList::refreshed, this, show);
    parkFocusWhenDone(actions, this);
    actions->refresh();
    if (hasRare) { // last, also for Tab
        auto *more = addButton("more");
        more->setIcon(icon("more"));
        grid->addWidget(more, columns ? daily / columns : 0, columns ? daily % columns : int(buttons.size()));
        rareGrid->setSpacing(Theme::size(6));
        rare->arrowStyle = "bottom";
        connect(more, &QPushButton::clicked, this, [rare, more] { rare->open(more); });
    }
}

ActionBoard::ActionBoard(ActionList *actions, int columns, QWidget *parent)
    : QFrame(parent)
    , actions(actions)
{
    for (int i = 0; i < actions->entries().size(); ++i) {
        const auto &face = actions->entries()[i];
        auto *tile = face.makeForm ? face.makeForm() : new Tile;
        tile->setFace(face.caption, face.icon ? icon(face.icon) : QIcon(), face.keys);
        tile->wide = face.isWide;
        tile->autoOpen = false;
        connect(tile, &Tile::faceClick, actions, [actions, i] { actions->trigger(i); });
        tiles << tile;
    }
    auto *layout = new TileLayout(tiles);
    layout->columns = columns;
    setLayout(layout);
    // By its short key another one would open behind the form that is there.
    connect(actions, &ActionList::formRequested, this, [this](int action) {
        if (tiles[action]->appOpened())
            return;
        UnsavedChanges::confirmLeave(this, {this, [this, action] {
                                                closeTiles();
                                                tiles[action]->openApp();
                                            }});
    });
    connect(actions, &ActionList::refreshed, this, [this] {
        const auto isUsable = [this](int i) { return this->actions->state(i) == ActionState(); };
        const auto *focus = window()->focusWidget();
        for (int i = 0; i < tiles.size(); ++i) {
            if (!isUsable(i)) {
                if (auto *place = tiles[i]->isAncestorOf(focus) ? OCContainer::containerOf(this) : nullptr)
                    place->parkFocus();
                tiles[i]->closeApp();
            }
            tiles[i]->setVisible(this->actions->state(i).shown);
            tiles[i]->setEnabled(this->actions->state(i).enabled);
        }
    });
    parkFocusWhenDone(actions, this);
    actions->refresh();
}

Tile *ActionBoard::tile(const QString &caption) const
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
