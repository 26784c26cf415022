#pragma once

#include "ui/theme/theme.h"

#include <QHeaderView>
#include <QStyledItemDelegate>
#include <functional>
#include <optional>

class QAbstractItemView;
class QTableView;

// The look of a table. A Sheet has lower rows, and lines between the columns.
enum class TableDensity { Normal, Sheet };

// A function with which a screen chooses the colour of a row. `plain` is the alternating colour of
// rows without a colour of their own.
using RowColourFunction = std::function<QColor(const QVariant &record, const QColor &plain)>;

// Returns the background colour of a row, for Qt::BackgroundRole. A screen can pass a function that chooses it.
// Otherwise, the server can define it with a field such as "c_0xCC6666" whose value is "T". All other rows have one of
// two alternating colours, which depends on `rowNumber`.
QColor rowColour(const QVariant &record, int rowNumber, const RowColourFunction &chooseColour = {});

// Paints cells with the colour of their row. That stays visible even if the mouse is above the row, or if the row is
// selected.
class GridDelegate : public QStyledItemDelegate
{
public:
    explicit GridDelegate(QAbstractItemView *view, TableDensity density = TableDensity::Normal);
    void paint(QPainter *, const QStyleOptionViewItem &, const QModelIndex &) const override;
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override;
    // Fills the editor only when it opens. Qt would also do that when other cells of the row change, and overwrite the
    // typed text.
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;

protected:
    bool eventFilter(QObject *, QEvent *) override;

private:
    void paintLines(QPainter *painter, const QStyleOptionViewItem &cell, const QModelIndex &index) const;
    void paintContent(QPainter *painter, const QStyleOptionViewItem &cell, const QModelIndex &index,
                      const std::optional<QColor> &textColour) const;
    QColor fillColour(const QStyleOptionViewItem &option, const QModelIndex &index, const QColor &rowBackground,
                      bool hasOwnColour) const;
    bool filterViewportEvent(QEvent *event);
    bool filterEditorEvent(QWidget *editor, QEvent *event);
    void returnToInvalidCell();
    void setHoveredRow(int row);
    void repaintRow(int row);

    QAbstractItemView *view;
    QWidget *viewport;
    TableDensity density;
    int hoveredRow = -1; // the row below the mouse; -1 if there is none
};

// Draws the frame that marks the cell in which the user types.
void drawCurrentCellFrame(QPainter &painter, const QRect &cell, bool hasFocus);

// Whether a cell editor is open only because its text is invalid, while the focus is elsewhere. New rows may replace
// such a cell. In any other case, they have to wait until the user has finished typing.
bool isUnfocusedInvalidCellOpen(const QAbstractItemView *view);

// The header of a table. Aligns each caption like the cells below it. The arrow points up if the column is sorted in
// ascending order.
class GridHeader : public QHeaderView
{
public:
    explicit GridHeader(QWidget *parent = nullptr, TableDensity density = TableDensity::Normal);
    // Wraps long captions. No screen needs this yet. It is kept for lists with long captions and narrow columns.
    void setMaxDisplayedLines(int lines);
    // Returns the width that the caption needs without the sort arrow. sectionSizeHint() includes the arrow.
    int captionWidth(int section) const;

protected:
    void paintSection(QPainter *, const QRect &, int section) const override;
    QSize sectionSizeFromContents(int section) const override;

private:
    QColor captionColour(int section) const;
    int paintSortArrow(QPainter *painter, const QRect &captionArea) const;
    int horizontalAlignment(int section) const;

    TableDensity density;
    int maxDisplayedLines = 1;
};

// Gives the table a GridDelegate, a GridHeader and rows of the right height, and hides the row headers.
void applyGridStyle(QTableView *, TableDensity = TableDensity::Normal);
