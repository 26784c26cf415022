#pragma once

#include "ui/grids/grid_delegate.h"

class RecordModel;

// Paints and edits the cells of a Grid, including the arrows of tree branches, checkboxes, texts with several lines and
// formatted messages.
class GridCellDelegate : public GridDelegate
{
    Q_OBJECT

public:
    GridCellDelegate(QAbstractItemView *view, const RecordModel *records, TableDensity density);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                   const QModelIndex &index) override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    // Writes the editor's value to the model if the user has changed it. An invalid text is written, too, but not an
    // invalid date or number.
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

    // Whether the arrow that opens and closes a branch is at this point of the cell.
    bool isOnBranchArrow(const QRect &cell, const QModelIndex &index, QPoint point) const;
    QString linkAt(const QRect &cell, const QModelIndex &index, QPoint point) const;
    // Returns the height that the content of a cell needs if it can have several lines, otherwise 0.
    int heightFor(const QModelIndex &index, int width) const;

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override;

private:
    void paintRichText(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const;
    static void paintRedDot(QPainter *painter, const QRect &cell);
    void paintBranchArrow(QPainter *painter, const QRect &cell, const QModelIndex &index) const;
    bool hasBranchArrow(const QModelIndex &index) const;
    QRect branchArrowRect(const QRect &cell, const QModelIndex &index) const;

    const RecordModel *recordModel;
};

// The header of a Grid. If a column has a checkbox in each row to select it, the header has one that selects all rows.
class SelectAllHeader : public GridHeader
{
    Q_OBJECT

public:
    SelectAllHeader(QTableView *view, const RecordModel *records, TableDensity density);

protected:
    void paintSection(QPainter *painter, const QRect &rect, int section) const override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    bool areAllRowsSelected() const;

    QTableView *view;
    const RecordModel *recordModel;
};
