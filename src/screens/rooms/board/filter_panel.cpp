/*
 * Builds groups of check boxes that narrow down the rooms, and writes each choice into the filter
 * before filterChanged is emitted. The boxes hold no state of their own: fill() deletes and
 * recreates a group's boxes from its items, the filter and the folded flag. New rows, a changed
 * language, a new width and showing the panel all lead to fill(), so the ticks follow the filter
 * each time.
 */
#include "screens/rooms/board/filter_panel.h"

#include "base/text/language.h"
#include "ui/fields/check_box.h"
#include "ui/forms/layout.h"
#include "ui/grids/record_model.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QResizeEvent>

using RoomBoard::Filter;

namespace {
constexpr int captionWidth = 70, captionHeight = 24, linkWidth = 56; // in line with the first boxes
}

// The number in each group is the count of lines that stay visible while it is folded. With 99,
// the marks practically never need the button for more.
FilterPanel::FilterPanel(Filter &filter)
    : filter(filter)
    , groups{{Filter::Floor, "floor", 2},
             {Filter::Type, "room_type", 2},
             {Filter::Feature, "board_features", 4},
             {Filter::CardLevel, "board_card_levels", 2},
             {Filter::Status, "board_marks", 99, RoomBoard::marks()}}
{
    setLook(this, "card");
    auto *column = new QVBoxLayout(this);
    column->setSpacing(Theme::size(2));
    // The click handlers keep references to these elements, so groups must not grow or shrink
    // afterwards.
    for (auto &group : groups) {
        group.box = new QWidget;
        group.more = new QPushButton;
        group.clear = new QPushButton;
        group.grid = new QGridLayout;
        group.grid->setSpacing(0);
        auto *caption = new QLabel;
        setText(caption, group.caption);
        setLook(caption, "muted");
        setText(group.clear, "board_clear");
        for (auto *button : {group.more, group.clear}) {
            setLook(button, "link");
            button->setFixedWidth(Theme::size(linkWidth));
        }
        caption->setFixedSize(Theme::size(captionWidth), Theme::size(captionHeight));
        auto *row = new QHBoxLayout(group.box);
        row->setContentsMargins(0, 0, 0, 0);
        row->addWidget(caption, 0, Qt::AlignTop);
        row->addLayout(group.grid);
        row->addStretch();
        row->addWidget(group.clear, 0, Qt::AlignTop);
        row->addWidget(group.more, 0, Qt::AlignTop);
        column->addWidget(group.box);
        connect(group.more, &QPushButton::clicked, this, [this, &group] {
            group.folded = !group.folded;
            fill(group);
        });
        connect(group.clear, &QPushButton::clicked, this, [this, &group] {
            this->filter.clear(group.category);
            fill(group);
            Q_EMIT filterChanged();
        });
    }
    connect(Language::object(), &Language::changed, this, [this] {
        // Relies on the marks being the last group.
        groups.last().items = RoomBoard::marks();
        fillAll();
    });
}

void FilterPanel::setItems(const QString &category, const QVariantList &rows)
{
    for (auto &group : groups)
        if (group.category == category) {
            group.items = rows;
            fill(group);
        }
}

void FilterPanel::fill(Group &group)
{
    // The boxes are deleted at once, so a box's own click handler must not call fill().
    qDeleteAll(group.box->findChildren<QCheckBox *>(Qt::FindDirectChildrenOnly));
    group.box->setHidden(group.items.isEmpty());
    QList<QCheckBox *> boxes;
    // Starts at 1 so that the division below also works without items.
    int widest = 1;
    for (const auto &item : std::as_const(group.items)) {
        const auto code = value(item, "code").toString(), name = localValue(item, "descript|descriptEn").toString();
        auto *box = new QCheckBox(name.isEmpty() ? value(item, "descript").toString() : name, group.box);
        box->setChecked(filter.has(group.category, code));
        connect(box, &QCheckBox::clicked, this, [this, &group, box, code](bool on) {
            // A room bears several marks; one at a time is looked for.
            if (group.category == Filter::Status) {
                // Clearing first leaves at most one mark in the filter. The setChecked() calls
                // don't emit clicked, so this handler isn't entered again.
                filter.clear(group.category);
                for (auto *other : group.box->findChildren<QCheckBox *>(Qt::FindDirectChildrenOnly))
                    other->setChecked(on && other == box);
            }
            filter.set(group.category, code, on);
            group.clear->setVisible(filter.has(group.category));
            Q_EMIT filterChanged();
        });
        widest = std::max(widest, box->sizeHint().width() + Theme::size(Theme::Gap));
        boxes << box;
    }
    const int room = width() - Theme::size(captionWidth + 2 * linkWidth + 40);
    // For example, with 800 pixels of room and a widest box of 150, there are 5 columns, and 12
    // boxes need (12 + 4) / 5 = 3 lines. A group folded to 2 lines then shows the first 10. A
    // panel that is too narrow still gets one column.
    const int columns = std::max(1, room / widest), lines = int((boxes.size() + columns - 1) / columns);
    for (int i = 0; i < boxes.size(); ++i) {
        group.grid->addWidget(boxes[i], i / columns, i % columns);
        boxes[i]->setFixedWidth(widest);
        boxes[i]->setHidden(group.folded && i >= group.lines * columns);
    }
    group.more->setVisible(lines > group.lines);
    setText(group.more, group.folded ? "unfold_d" : "fold_u");
    group.clear->setVisible(filter.has(group.category));
}

void FilterPanel::fillAll()
{
    for (auto &group : groups)
        fill(group);
}

void FilterPanel::resizeEvent(QResizeEvent *event)
{
    // Only the width determines the columns. Folding changes the height, which must not rebuild
    // the boxes again.
    if (event->size().width() != event->oldSize().width())
        fillAll();
}

void FilterPanel::showEvent(QShowEvent *)
{
    for (auto &group : groups)
        group.folded = true;
    fillAll();
}
