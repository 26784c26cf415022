#pragma once

#include "hotel/rate/room_prices.h"

#include <QAbstractTableModel>
#include <QTableView>

// Room types against rate codes: what each costs on a day. The first two columns are the room type.
class PriceModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    static constexpr int roomColumns = 2;
    void setLines(const QList<RoomPriceVO> &lines);
    const RoomPriceVO &line(int row) const { return lines[row]; }
    QStringList roomTypes() const;
    QString ratecode(int column) const { return codes.value(column - roomColumns).code; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(lines.size()); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() || lines.isEmpty() ? 0 : roomColumns + int(codes.size());
    }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    QList<RoomPriceVO> lines;
    QList<PriceColumn> codes;
};

// Some columns of the prices. Two of them beside each other scroll as one, the first with the room types.
class CusDataGrid : public QTableView
{
    Q_OBJECT

public:
    enum Columns { RoomTypes, Prices };
    CusDataGrid(PriceModel *prices, Columns columns);

    void scrollWith(CusDataGrid *other);
    // The top left price.
    void selectFirst();

Q_SIGNALS:
    // By the user, with the mouse or the keys.
    void cellPicked(const QModelIndex &cell);
    void headPicked(int column);
    void pressed();

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void currentChanged(const QModelIndex &now, const QModelIndex &before) override;

private:
    void showColumns();

    const Columns columns;
};
