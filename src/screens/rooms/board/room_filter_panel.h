#pragma once

#include "hotel/room/room_board.h"

#include <QFrame>

class QCheckBox;
class QGridLayout;
class QPushButton;

// Filters the board by floor, room type, feature, level of the guest's member card, and mark, such as "VIP". Long
// groups can be collapsed.
class RoomFilterPanel : public QFrame
{
    Q_OBJECT

public:
    // `boardFilter` is a reference to the room board's filter, because buttons on the board change it, too.
    explicit RoomFilterPanel(RoomBoard::Filter &boardFilter);

    // `rows` contain `code`, `descript` and `descriptEn`.
    void setFilterOptions(const QString &category, const QVariantList &rows);

Q_SIGNALS:
    void filterChanged();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    struct FilterGroup
    {
        QString category;
        const char *caption;
        int collapsedLineCount; // lines of check boxes that are visible while the group is collapsed
        QVariantList options{};
        QWidget *checkBoxContainer = nullptr;
        QGridLayout *grid = nullptr;
        QPushButton *expandButton = nullptr, *clearButton = nullptr;
        bool isCollapsed = true;
    };
    void createFilterGroupRow(FilterGroup &group);
    void rebuildFilterGroup(FilterGroup &group);
    QCheckBox *createOptionCheckBox(FilterGroup &group, const QVariant &option);
    void rebuildFilterGroups();

    RoomBoard::Filter &roomBoardFilter;
    QList<FilterGroup> filterGroups;
};
