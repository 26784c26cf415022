#include "screens/rooms/board/room_filter_panel.h"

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
constexpr int captionWidth = 70, captionHeight = 24; // as high as a check box
constexpr int linkButtonWidth = 56;                  // of the buttons "Clear" and "More"
constexpr int neverCollapsed = 99;                   // more lines than a group can have
} // namespace

RoomFilterPanel::RoomFilterPanel(Filter &boardFilter)
    : roomBoardFilter(boardFilter)
    , filterGroups{{.category = Filter::Floor, .caption = "floor", .collapsedLineCount = 2},
                   {.category = Filter::RoomType, .caption = "room_type", .collapsedLineCount = 2},
                   {.category = Filter::Feature, .caption = "board_features", .collapsedLineCount = 4},
                   {.category = Filter::CardLevel, .caption = "board_card_levels", .collapsedLineCount = 2},
                   {.category = Filter::RoomFlags,
                    .caption = "board_marks",
                    .collapsedLineCount = neverCollapsed,
                    .options = RoomBoard::filterableFlags()}}
{
    setStyleClass(this, "card");
    auto *column = new QVBoxLayout(this);
    column->setSpacing(Theme::size(2));
    for (auto &group : filterGroups) {
        createFilterGroupRow(group);
        column->addWidget(group.checkBoxContainer);
    }
    connect(Language::instance(), &Language::textsChanged, this, [this] {
        auto &roomFlags = filterGroups.last();            // the marks
        roomFlags.options = RoomBoard::filterableFlags(); // their names are only in the current language
        rebuildFilterGroups();
    });
}

// The buttons keep a reference to `group`. It stays valid, because filterGroups never changes its size.
void RoomFilterPanel::createFilterGroupRow(FilterGroup &group)
{
    group.checkBoxContainer = new QWidget;
    group.expandButton = new QPushButton;
    group.clearButton = new QPushButton;
    group.grid = new QGridLayout;
    group.grid->setSpacing(0);
    auto *filterGroupCaption = new QLabel;
    setText(filterGroupCaption, group.caption);
    setStyleClass(filterGroupCaption, "muted");
    setText(group.clearButton, "board_clear");
    for (auto *button : {group.expandButton, group.clearButton}) {
        setStyleClass(button, "link");
        button->setFixedWidth(Theme::size(linkButtonWidth));
    }
    filterGroupCaption->setFixedSize(Theme::size(captionWidth), Theme::size(captionHeight));
    auto *row = new QHBoxLayout(group.checkBoxContainer);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(filterGroupCaption, 0, Qt::AlignTop);
    row->addLayout(group.grid);
    row->addStretch();
    row->addWidget(group.clearButton, 0, Qt::AlignTop);
    row->addWidget(group.expandButton, 0, Qt::AlignTop);
    connect(group.expandButton, &QPushButton::clicked, this, [this, &group] {
        group.isCollapsed = !group.isCollapsed;
        rebuildFilterGroup(group);
    });
    connect(group.clearButton, &QPushButton::clicked, this, [this, &group] {
        roomBoardFilter.clearSelection(group.category);
        rebuildFilterGroup(group);
        Q_EMIT filterChanged();
    });
}

void RoomFilterPanel::setFilterOptions(const QString &category, const QVariantList &rows)
{
    for (auto &group : filterGroups)
        if (group.category == category) {
            group.options = rows;
            rebuildFilterGroup(group);
        }
}

void RoomFilterPanel::rebuildFilterGroup(FilterGroup &group)
{
    qDeleteAll(group.checkBoxContainer->findChildren<QCheckBox *>(Qt::FindDirectChildrenOnly));
    group.checkBoxContainer->setHidden(group.options.isEmpty());
    QList<QCheckBox *> boxes;
    int widestBoxWidth = 1; // not 0, because the width is divided by it
    for (const auto &option : std::as_const(group.options)) {
        auto *box = createOptionCheckBox(group, option);
        widestBoxWidth = std::max(widestBoxWidth, box->sizeHint().width() + Theme::size(Theme::Gap));
        boxes << box;
    }
    constexpr int marginsAndGaps = 40; // an estimate for the panel and the row of the group
    const int availableWidth = width() - Theme::size(captionWidth + 2 * linkButtonWidth + marginsAndGaps);
    const int boxColumns = std::max(1, availableWidth / widestBoxWidth);
    const int boxLines = int((boxes.size() + boxColumns - 1) / boxColumns); // rounded up
    for (int i = 0; i < boxes.size(); ++i) {
        group.grid->addWidget(boxes[i], i / boxColumns, i % boxColumns);
        boxes[i]->setFixedWidth(widestBoxWidth);
        boxes[i]->setHidden(group.isCollapsed && i >= group.collapsedLineCount * boxColumns);
    }
    group.expandButton->setVisible(boxLines > group.collapsedLineCount);
    setText(group.expandButton, group.isCollapsed ? "unfold_d" : "fold_u"); // "More" or "Less"
    group.clearButton->setVisible(roomBoardFilter.isSelected(group.category));
}

QCheckBox *RoomFilterPanel::createOptionCheckBox(FilterGroup &group, const QVariant &option)
{
    const auto code = value(option, "code").toString();
    const auto chineseName = value(option, "descript").toString();
    const auto localizedName = localizedValue(option, "descript|descriptEn").toString();
    auto *box = new QCheckBox(localizedName.isEmpty() ? chineseName : localizedName, group.checkBoxContainer);
    box->setChecked(roomBoardFilter.isSelected(group.category, code));
    connect(box, &QCheckBox::clicked, this, [this, &group, box, code](bool on) {
        // The marks share their category with the board's buttons for room states. It contains at most one code, so a
        // mark replaces the filter for a state. The button for the state stays pressed.
        if (group.category == Filter::RoomFlags) {
            roomBoardFilter.clearSelection(group.category);
            for (auto *otherBox : group.checkBoxContainer->findChildren<QCheckBox *>(Qt::FindDirectChildrenOnly))
                if (otherBox != box)
                    otherBox->setChecked(false);
        }
        roomBoardFilter.setSelected(group.category, code, on);
        group.clearButton->setVisible(roomBoardFilter.isSelected(group.category));
        Q_EMIT filterChanged();
    });
    return box;
}

void RoomFilterPanel::rebuildFilterGroups()
{
    for (auto &group : filterGroups)
        rebuildFilterGroup(group);
}

void RoomFilterPanel::resizeEvent(QResizeEvent *event)
{
    if (event->size().width() != event->oldSize().width())
        rebuildFilterGroups();
}

void RoomFilterPanel::showEvent(QShowEvent *)
{
    for (auto &group : filterGroups)
        group.isCollapsed = true;
    rebuildFilterGroups();
}
