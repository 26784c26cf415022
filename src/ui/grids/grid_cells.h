#pragma once

#include "ui/grids/grid_delegate.h"

class RecordModel;

// The cells of a grid: branches, boxes, several lines, formatted messages, fields to type in.
class GridCellDelegate : public GridDelegate
{
    Q_OBJECT

public:
    GridCellDelegate(QAbstractItemView *view, const RecordModel *records, Density density);

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                   const QModelIndex &index) override;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    // Merely opening a cell writes nothing, and nor does a text that is no number.
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

    // Whether a press at this point of the cell opens or closes its branch.
    bool isArrow(const QRect &cell, const QModelIndex &index, QPoint point) const;
    // The link of a message under this point.
    QString linkAt(const QRect &cell, const QModelIndex &index, QPoint point) const;
    // What a cell of this width needs for all its lines.
    int heightFor(const QModelIndex &index, int width) const;

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override;

private:
    QRect arrow(const QRect &cell, const QModelIndex &index) const;

    const RecordModel *records;
};

// The head of a grid. Over the boxes that select rows stands one that selects all.
class SelectAllHeader : public GridHeader
{
    Q_OBJECT

public:
    SelectAllHeader(QTableView *view, const RecordModel *records, Density density);

protected:
    void paintSection(QPainter *painter, const QRect &rect, int section) const override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QTableView *view;
    const RecordModel *records;
};
