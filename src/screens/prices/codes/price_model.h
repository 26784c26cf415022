#pragma once

#include "hotel/rate/room_prices.h"

#include <QAbstractTableModel>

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
    QString ratecode(int column) const { return rateColumns.value(column - roomColumns).code; }
    // The first one of the rate code where it has none for this room type; none where it isn't listed itself.
    QModelIndex findCell(const QString &ratecode, const QString &roomType) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(lines.size()); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() || lines.isEmpty() ? 0 : roomColumns + int(rateColumns.size());
    }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    QList<RoomPriceVO> lines;
    QList<PriceColumn> rateColumns;
};
