#include "screens/prices/sheet_table.h"

#include "base/date_utils.h"
#include "ui/fields/amount_inputs.h"
#include "ui/grids/grid_delegate.h"

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>

namespace {

class PriceCells : public GridDelegate
{
public:
    PriceCells(QAbstractItemView *view, const QModelIndexList &targets)
        : GridDelegate(view, Density::Board)
        , targets(targets)
    {}
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        auto *input = new NumericTextinput({}, parent);
        input->setFrame(false);
        return input;
    }
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &) const override
    {
        const auto *input = static_cast<NumericTextinput *>(editor);
        if (input->isModified() && input->value() >= 0)
            for (const auto &cell : targets)
                model->setData(cell, input->text().isEmpty() ? QVariant() : input->value());
    }

private:
    const QModelIndexList &targets;
};

} // namespace

void SheetModel::setSheet(const PriceSheet &sheet)
{
    beginResetModel();
    prices = sheet;
    endResetModel();
    Q_EMIT edited();
}

void SheetModel::saved(const CodeRatecodeDetailDtoS &request)
{
    prices.saved(request);
    Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    Q_EMIT edited();
}

QVariant SheetModel::data(const QModelIndex &index, int role) const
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

QVariant SheetModel::headerData(int section, Qt::Orientation orientation, int role) const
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

bool SheetModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (role != Qt::EditRole || !index.isValid())
        return false;
    prices.set(index.row(), index.column(), value.isValid() ? Money(value.toDouble()) : Money());
    Q_EMIT dataChanged(index, index);
    Q_EMIT edited();
    return true;
}

SheetTable::SheetTable()
    : sheet(new SheetModel(this))
{
    dressGrid(this, Density::Board);
    setHorizontalHeader(new GridHeader(this));
    setItemDelegate(new PriceCells(this, targets));
    setModel(sheet);
    verticalHeader()->show();
    verticalHeader()->setFont(Theme::font(Theme::Secondary));
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    horizontalHeader()->setStretchLastSection(false);
    horizontalHeader()->setDefaultSectionSize(Theme::size(64));
    setSelectionBehavior(SelectItems);
    setSelectionMode(ContiguousSelection);
    setEditTriggers(AnyKeyPressed | EditKeyPressed | DoubleClicked);
    setVerticalScrollMode(ScrollPerPixel);
}

void SheetTable::selectDays(int from, int to)
{
    const auto selected = selectionModel()->selection();
    if (!currentIndex().isValid())
        return;
    int left = currentIndex().column(), right = left;
    for (const auto &range : selected) {
        left = std::min(left, range.left());
        right = std::max(right, range.right());
    }
    selectionModel()->select(
        {sheet->index(std::max(0, from), left), sheet->index(std::min(sheet->rowCount() - 1, to), right)},
        QItemSelectionModel::ClearAndSelect);
    setFocus();
}

void SheetTable::selectWeek()
{
    const int day = currentIndex().row(), first = day - sheet->sheet().date(day).dayOfWeek() % 7;
    selectDays(first, first + 6);
}

void SheetTable::selectMonth()
{
    const int day = currentIndex().row();
    const auto date = sheet->sheet().date(day);
    selectDays(day - date.day() + 1, day - date.day() + date.daysInMonth());
}

void SheetTable::copyDown()
{
    const auto selection = selectionModel()->selection();
    if (selection.isEmpty())
        return;
    const auto &range = selection.first();
    const int from = range.height() == 1 ? range.top() - 1 : range.top();
    if (from < 0)
        return;
    for (int column = range.left(); column <= range.right(); ++column)
        if (const auto price = sheet->sheet().price(from, column); price.isSet())
            for (int row = from + 1; row <= range.bottom(); ++row)
                sheet->setData(sheet->index(row, column), price.toDouble());
}

void SheetTable::copy() const
{
    QString text;
    const auto selection = selectionModel()->selection();
    for (const auto &range : selection)
        for (int row = range.top(); row <= range.bottom(); ++row) {
            QStringList line;
            for (int column = range.left(); column <= range.right(); ++column)
                line += sheet->index(row, column).data().toString();
            text += line.join(u'\t') + u'\n';
        }
    QApplication::clipboard()->setText(text);
}

// From the cursor on; what is no amount is left out.
void SheetTable::paste()
{
    const auto lines = QApplication::clipboard()->text().split(u'\n', Qt::SkipEmptyParts);
    for (int row = 0; row < lines.size(); ++row) {
        const auto cells = lines[row].trimmed().split(u'\t');
        for (int column = 0; column < cells.size(); ++column) {
            bool isNumber = false;
            const double price = cells[column].toDouble(&isNumber);
            if (isNumber && price >= 0)
                sheet->setData(sheet->index(currentIndex().row() + row, currentIndex().column() + column), price);
        }
    }
}

bool SheetTable::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    const auto selected = selectedIndexes();
    const bool begins = QTableView::edit(index, trigger, event);
    if (begins && state() == EditingState) {
        editedCell = index;
        targets = selected.contains(index) ? selected : QModelIndexList{index};
    }
    return begins;
}

// Enter goes on to the next day, unless it filled several.
void SheetTable::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    QTableView::closeEditor(editor, hint);
    if (hint == QAbstractItemDelegate::SubmitModelCache && currentIndex() == editedCell && targets.size() == 1)
        setCurrentIndex(moveCursor(MoveDown, {}));
}

void SheetTable::keyPressEvent(QKeyEvent *event)
{
    if (event->matches(QKeySequence::Copy))
        return copy();
    if (event->matches(QKeySequence::Paste))
        return paste();
    if (event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace) {
        const auto selected = selectedIndexes();
        for (const auto &cell : selected)
            sheet->setData(cell, {});
        return;
    }
    if (state() != EditingState && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        return setCurrentIndex(moveCursor(MoveDown, {}));
    QTableView::keyPressEvent(event);
}
