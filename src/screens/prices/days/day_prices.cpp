#include "screens/prices/days/day_prices.h"

#include "base/date_utils.h"
#include "ui/theme/theme.h"

#include <QBrush>

void DayPrices::setSheet(const PriceSheet &sheet)
{
    beginResetModel();
    prices = sheet;
    endResetModel();
    Q_EMIT edited();
}

void DayPrices::saved(const CodeRatecodeDetailDtoS &request)
{
    prices.saved(request);
    Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    Q_EMIT edited();
}

QVariant DayPrices::data(const QModelIndex &index, int role) const
{
    const int day = index.row(), rmtype = index.column();
    const auto price = prices.price(day, rmtype);
    switch (role) {
    case Qt::DisplayRole:
        return price.isSet() ? Num(price.toDouble()).toString() : QString();
    case Qt::EditRole:
        return price.isSet() ? price.toDouble() : 0;
    case Qt::TextAlignmentRole:
        return int(Qt::AlignRight | Qt::AlignVCenter);
    case Qt::FontRole:
        return Theme::font(Theme::Secondary, prices.isChanged(day, rmtype));
    case Qt::BackgroundRole: {
        const int weekday = prices.date(day).dayOfWeek();
        return QBrush(Theme::colour(prices.isChanged(day, rmtype)  ? Theme::WarningPale
                                    : weekday == 5 || weekday == 6 ? Theme::Window
                                                                   : Theme::Surface));
    }
    default:
        return {};
    }
}

QVariant DayPrices::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignVCenter | (orientation == Qt::Vertical ? Qt::AlignLeft : Qt::AlignRight));
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole)
        return {};
    if (orientation == Qt::Horizontal)
        return prices.rmtypes().value(section);
    return DateUtils::format(prices.date(section).startOfDay(),
                             role == Qt::DisplayRole ? "MM-DD EEE" : "YYYY-MM-DD EEE");
}

bool DayPrices::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (role != Qt::EditRole || !index.isValid() || value.toDouble() < 0)
        return false;
    prices.set(index.row(), index.column(), value.isValid() ? Money(value.toDouble()) : Money());
    Q_EMIT dataChanged(index, index);
    Q_EMIT edited();
    return true;
}
