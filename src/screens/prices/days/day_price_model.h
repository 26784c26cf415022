#pragma once

#include "hotel/price/price_sheet.h"

#include <QAbstractTableModel>

// The prices of a rate code, with a row for each day and a column for each room type. Unsaved prices are highlighted.
class DayPriceModel : public QAbstractTableModel
{
    Q_OBJECT

public:
    using QAbstractTableModel::QAbstractTableModel;

    void setShownPriceSheet(const PriceSheet &sheet);
    const PriceSheet &shownPriceSheet() const { return priceSheet; }
    void markSentPricesAsSaved(const CodeRatecodeDetailDtoS &request);

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : priceSheet.days(); }
    int columnCount(const QModelIndex &parent = {}) const override
    {
        return parent.isValid() ? 0 : int(priceSheet.rmtypes().size());
    }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override
    {
        return QAbstractTableModel::flags(index) | Qt::ItemIsEditable;
    }
    // An invalid `value` discards the price that the user has entered.
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;

Q_SIGNALS:
    void priceSheetChanged();

private:
    PriceSheet priceSheet;
};
