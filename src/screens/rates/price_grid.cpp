/*
 * Shows room prices as a table with a row for each price line and a column for each rate code.
 * setLines replaces the data and resets the model, upon which the attached grids set up their
 * columns again. Two grids can share one model: each hides the columns that the other shows, and
 * scrollWith ties their vertical positions together.
 */
#include "screens/rates/price_grid.h"

#include "base/language.h"
#include "base/string_utils.h"
#include "local/language_util.h"
#include "ui/grids/grid_delegate.h"

#include <QMouseEvent>
#include <QScrollBar>

void PriceModel::setLines(const QList<RoomPriceVO> &newLines)
{
    beginResetModel();
    lines = newLines;
    // The columns are derived from the lines, so both must change within one reset; otherwise a
    // view could ask for columns that no longer fit.
    codes = priceColumns(lines);
    endResetModel();
}

QStringList PriceModel::roomTypes() const
{
    QStringList types;
    for (const auto &line : lines)
        types += line.roomType;
    return types;
}

QVariant PriceModel::data(const QModelIndex &index, int role) const
{
    const auto &line = lines[index.row()];
    // For the two room columns the index into codes is negative, which QList::value answers with a
    // blank entry, so the lookup does no harm there.
    const auto price = line.prices.value(ratecode(index.column()));
    if (role == Qt::DisplayRole || role == Qt::ToolTipRole)
        return index.column() == 0   ? line.roomType
               : index.column() == 1 ? LanguageUtil::localName(line.roomDesc, line.roomDescEn)
                                     : price.price();
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignVCenter | (index.column() >= roomColumns           ? Qt::AlignRight
                                       : StringUtils::isNumeric(line.roomType) ? Qt::AlignHCenter
                                                                               : Qt::AlignLeft));
    if (role == Qt::ForegroundRole && index.column() >= roomColumns)
        if (const auto rgb = StringUtils::colour(price.priceColor()))
            return QColor::fromRgb(*rgb);
    return {};
}

QVariant PriceModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal)
        return {};
    if (role == Qt::DisplayRole)
        return section == 0 ? QStringLiteral("+") : ratecode(section);
    if (role == Qt::ToolTipRole)
        return section == 0 ? Language::text("add_rate_code") : ratecode(section);
    return {};
}

CusDataGrid::CusDataGrid(PriceModel *prices, Columns columns)
    : columns(columns)
{
    dressGrid(this);
    setModel(prices);
    setSelectionBehavior(SelectItems);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    setVerticalScrollMode(ScrollPerPixel);
    horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    horizontalHeader()->setStretchLastSection(columns == RoomTypes);
    connect(prices, &PriceModel::modelReset, this, &CusDataGrid::showColumns);
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, &CusDataGrid::headPicked);
    connect(horizontalHeader(), &QHeaderView::sectionPressed, this, &CusDataGrid::pressed);
}

void CusDataGrid::showColumns()
{
    for (int column = 0; column < model()->columnCount(); ++column) {
        // Hides a column if it is of the other kind. With RoomTypes, column 0 gives true != true
        // and stays, while column 2 gives false != true and is hidden; with Prices it is the
        // reverse.
        setColumnHidden(column, (column < PriceModel::roomColumns) != (columns == RoomTypes));
        setColumnWidth(column, column == 0 ? Theme::size(48)
                                           : std::max(Theme::size(64), horizontalHeader()->sectionSizeHint(column)));
    }
}

void CusDataGrid::scrollWith(CusDataGrid *other)
{
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The two connections do not call each other forever, because a scroll bar emits valueChanged
    // only when its value really changes.
    connect(verticalScrollBar(), &QScrollBar::valueChanged, other->verticalScrollBar(), &QScrollBar::setValue);
    connect(other->verticalScrollBar(), &QScrollBar::valueChanged, verticalScrollBar(), &QScrollBar::setValue);
}

void CusDataGrid::selectFirst()
{
    // An empty model has no columns, so this also makes sure that row 0 exists. Moving the current
    // cell runs currentChanged and so emits cellPicked.
    if (model()->columnCount() > PriceModel::roomColumns)
        setCurrentIndex(model()->index(0, PriceModel::roomColumns));
}

void CusDataGrid::mousePressEvent(QMouseEvent *event)
{
    Q_EMIT pressed();
    // A press on the cell that is already current does not run currentChanged, so it is reported
    // here. The cell is remembered before the base class moves it; a press on another cell is thus
    // reported once, by currentChanged.
    const auto before = currentIndex();
    QTableView::mousePressEvent(event);
    if (before.isValid() && indexAt(event->position().toPoint()) == before)
        Q_EMIT cellPicked(before);
}

void CusDataGrid::currentChanged(const QModelIndex &now, const QModelIndex &before)
{
    QTableView::currentChanged(now, before);
    if (now.isValid())
        Q_EMIT cellPicked(now);
}
