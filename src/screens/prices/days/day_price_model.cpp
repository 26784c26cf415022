#include "screens/prices/days/day_price_model.h"

#include "base/date_utils.h"
#include "ui/theme/theme.h"

#include <QBrush>

void DayPriceModel::setShownPriceSheet(const PriceSheet &sheet)
{
    beginResetModel();
    priceSheet = sheet;
    endResetModel();
    Q_EMIT priceSheetChanged();
}

void DayPriceModel::markSentPricesAsSaved(const CodeRatecodeDetailDtoS &request)
{
    priceSheet.markSaved(request);
    Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    Q_EMIT priceSheetChanged();
}

QVariant DayPriceModel::data(const QModelIndex &index, int role) const
{
    const int day = index.row(), rmtype = index.column();
    const auto price = priceSheet.price(day, rmtype);
    const bool isUnsaved = priceSheet.hasPriceChange(day, rmtype);
    switch (role) {
    case Qt::DisplayRole:
        return price.hasValue() ? Num(price.toDouble()).toString() : QString(); // a Num has no trailing zeros
    case Qt::EditRole:
        return price.hasValue() ? price.toDouble() : 0;
    case Qt::TextAlignmentRole:
        return int(Qt::AlignRight | Qt::AlignVCenter);
    case Qt::FontRole:
        return Theme::font(Theme::Secondary, isUnsaved); // unsaved prices are bold
    case Qt::BackgroundRole: {
        if (isUnsaved)
            return QBrush(Theme::colour(Theme::WarningPale));
        const int weekday = priceSheet.date(day).dayOfWeek();
        const bool isWeekendNight = weekday == Qt::Friday || weekday == Qt::Saturday;
        return QBrush(Theme::colour(isWeekendNight ? Theme::Window : Theme::Surface));
    }
    default:
        return {};
    }
}

QVariant DayPriceModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignVCenter | (orientation == Qt::Vertical ? Qt::AlignLeft : Qt::AlignRight));
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole)
        return {};
    if (orientation == Qt::Horizontal)
        return priceSheet.rmtypes().value(section);
    return DateUtils::format(priceSheet.date(section).startOfDay(),
                             role == Qt::DisplayRole ? "MM-DD EEE" : "YYYY-MM-DD EEE");
}

bool DayPriceModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (role != Qt::EditRole || !index.isValid() || value.toDouble() < 0)
        return false;
    priceSheet.setPrice(index.row(), index.column(), value.isValid() ? Money(value.toDouble()) : Money());
    Q_EMIT dataChanged(index, index);
    Q_EMIT priceSheetChanged();
    return true;
}
