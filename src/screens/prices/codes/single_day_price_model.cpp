#include "screens/prices/codes/single_day_price_model.h"

#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "local/language_util.h"

void SingleDayPriceModel::setRoomTypePrices(const QList<RoomPriceVO> &newLines)
{
    beginResetModel();
    roomTypePrices = newLines;
    rateCodeColumns = createRatecodePriceColumns(roomTypePrices);
    endResetModel();
}

QStringList SingleDayPriceModel::roomTypes() const
{
    QStringList types;
    for (const auto &line : roomTypePrices)
        types += line.roomType;
    return types;
}

QModelIndex SingleDayPriceModel::findCell(const QString &ratecode, const QString &roomType) const
{
    const auto rateCodeColumn = std::ranges::find(rateCodeColumns, ratecode, &RatecodePriceColumn::code);
    if (rateCodeColumn == rateCodeColumns.end())
        return {};
    const int row = std::max(0, int(roomTypes().indexOf(roomType)));
    return index(row, roomTypeDescriptionColumnCount + int(rateCodeColumn - rateCodeColumns.begin()));
}

QVariant SingleDayPriceModel::data(const QModelIndex &index, int role) const
{
    const auto &line = roomTypePrices[index.row()];
    const bool isPrice = index.column() >= roomTypeDescriptionColumnCount;
    const auto price = line.pricesByRatecode.value(ratecode(index.column())); // empty if the column isn't a rate code
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole) {
        if (isPrice)
            return price.price();
        return index.column() == 0 ? line.roomType : LanguageUtil::localizedName(line.roomDesc, line.roomDescEn);
    }
    if (role == Qt::TextAlignmentRole) {
        if (isPrice)
            return int(Qt::AlignVCenter | Qt::AlignRight);
        // If the room types are numbers, they are centred, and so are their names.
        return int(Qt::AlignVCenter | (StringUtils::isNumeric(line.roomType) ? Qt::AlignHCenter : Qt::AlignLeft));
    }
    if (role == Qt::ForegroundRole && isPrice) {
        const auto rgb = StringUtils::parseColour(price.priceColor());
        return rgb ? QColor::fromRgb(*rgb) : QVariant();
    }
    return {};
}

QVariant SingleDayPriceModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal)
        return {};
    if (role == Qt::DisplayRole)
        return section == 0 ? QStringLiteral("+") : ratecode(section);
    if (role == Qt::ToolTipRole)
        return section == 0 ? Language::text("add_rate_code") : ratecode(section);
    return {};
}
