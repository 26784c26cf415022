#pragma once

#include "ui/theme/theme.h"

#include <QHeaderView>
#include <QStyledItemDelegate>
#include <functional>

class QAbstractItemView;
class QTableView;

// How much room rows take: a plain grid, or a board with lines between its columns.
enum class Density { Normal, Board };

// A screen's own colour for a row: gets the record and the colour that the row would have.
using RowColour = std::function<QColor(const QVariant &record, const QColor &plain)>;

// The colour of a row: the screen's function decides alone where there is one; else a field such as "c_0xCC6666" that
// holds "T" marks the record; else rows alternate. Models answer it for Qt::BackgroundRole.
QColor rowColour(const QVariant &record, int row, const RowColour &function = {});

// Paints cells on their row's colour, which stays visible under the pointer and while selected.
class GridDelegate : public QStyledItemDelegate
{
public:
    explicit GridDelegate(QAbstractItemView *view, Density density = Density::Normal);
    void paint(QPainter *, const QStyleOptionViewItem &, const QModelIndex &) const override;
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override;
    // Once: what is being typed stays when the cell's neighbours change.
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;

protected:
    bool eventFilter(QObject *, QEvent *) override;

private:
    void hover(int row);

    QAbstractItemView *view;
    QWidget *viewport;
    Density density;
    int hoveredRow = -1;
};

// Rows that come wait for whoever types in a cell. A slip that was left there, which nobody can take, goes with its
// row.
bool isInvalidCellOpen(const QAbstractItemView *view);

// Captions stand like the cells below them; the arrow points up while the column ascends.
class GridHeader : public QHeaderView
{
public:
    explicit GridHeader(QWidget *parent = nullptr, Density density = Density::Normal);
    // The most lines that a caption takes, one at first.
    void setMaxDisplayedLines(int lines);
    // The section's size has room for the arrow of a sorted one besides.
    int captionWidth(int section) const;

protected:
    void paintSection(QPainter *, const QRect &, int section) const override;
    QSize sectionSizeFromContents(int section) const override;

private:
    Density density;
    int maxDisplayedLines = 1;
};

// Gives a table the program's look: delegate, header, row heights, selection by row.
void applyGridStyle(QTableView *, Density = Density::Normal);
