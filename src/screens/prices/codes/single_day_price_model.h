#pragma once

#include "hotel/rate/room_prices.h"

#include <QAbstractTableModel>

// The prices of one day. Each row is a room type. The first two columns describe it, and each of the others is a rate
// code.
class SingleDayPriceModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    static constexpr int roomTypeDescriptionColumnCount = 2;
    void setRoomTypePrices(const QList<RoomPriceVO> &lines); // a line for each room type
    const RoomPriceVO &line(int row) const { return roomTypePrices[row]; }
    QStringList roomTypes() const;
    QString ratecode(int column) const { return rateCodeColumns.value(column - roomTypeDescriptionColumnCount).code; }
    // Returns the cell of a price. If the room type isn't listed, returns the first row. If the rate code isn't
    // listed, returns an invalid index.
    QModelIndex findCell(const QString &ratecode, const QString &roomType) const;

    int rowCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(roomTypePrices.size());
    }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        // The first columns stay while the prices are loading, so that the user can already click the "+" in their
        // header, which adds a rate code.
        return parent.isValid() ? 0 : roomTypeDescriptionColumnCount + int(rateCodeColumns.size());
    }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    QList<RoomPriceVO> roomTypePrices;
    QList<RatecodePriceColumn> rateCodeColumns;
};
