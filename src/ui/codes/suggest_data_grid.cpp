#include "ui/codes/suggest_data_grid.h"

#include "ui/forms/layout.h"
#include "ui/grids/grid.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

struct PreferredSizeGrid : Grid
{
    QSize preferredSize; // the size if there is enough space; otherwise, the list is smaller
    QSize sizeHint() const override
    {
        return {std::max(Grid::sizeHint().width(), preferredSize.width()), preferredSize.height()};
    }
};

SuggestDataGrid::SuggestDataGrid(const CodeListDefinition &list, QWidget *parent)
    : QFrame(parent)
    , list(list)
    , searchableRecords(list)
    , grid(new PreferredSizeGrid)
    , noRecordsLabel(new QLabel(grid->viewport()))
    , btnOk(new QPushButton(this))
    , btnReverse(new QPushButton(this))
{
    QList<GridColumn> columns;
    if (list.acceptsMultipleCodes)
        columns.append({{}, {}, 36, GridColumn::SelectionCheckBox});
    int width = list.acceptsMultipleCodes ? 36 : 0;
    for (const auto &column : list.columns) {
        if (!column.title)
            continue;
        GridColumn gridColumn{column.field, column.title, column.width};
        if (column.text)
            gridColumn.text = column.text;
        columns.append(gridColumn);
        width += column.width;
    }
    grid->setColumns(columns);
    grid->setTreeMode(list.hasCategories);
    grid->setRowIdentity(list.key);
    grid->setFrameShape(QFrame::NoFrame);
    grid->setContextMenuPolicy(Qt::NoContextMenu);
    grid->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    grid->preferredSize.setWidth(Theme::size(width + Theme::ScrollBar + 2));
    if (list.acceptsMultipleCodes)
        grid->setSelectionMode(QAbstractItemView::MultiSelection);
    connect(grid, &Grid::clicked, this, [this](const QModelIndex &cell) { handleClick(cell.row()); });

    setText(noRecordsLabel, "list_nothing_found");
    setStyleClass(noRecordsLabel, "muted");
    setText(btnOk, "okLabel");
    setText(btnReverse, "inverse_choose");
    if (!list.acceptsMultipleCodes)
        btnReverse->hide();
    if (!list.acceptsMultipleCodes && !list.needsOkButton)
        btnOk->hide();
    connect(btnOk, &QPushButton::clicked, this, [this] {
        isSelectedByUser = true;
        Q_EMIT selected();
    });
    connect(btnReverse, &QPushButton::clicked, this, [this] {
        isSelectedByUser = true;
        const auto *rows = grid->model();
        grid->selectionModel()->select({rows->index(0, 0), rows->index(rows->rowCount() - 1, rows->columnCount() - 1)},
                                       QItemSelectionModel::Toggle);
    });
    const int edge = Theme::size(1), controlsMargin = Theme::size(Theme::Gap);
    Column layout{grid};
    layout->setContentsMargins(edge, edge, edge, edge);
    if (list.createFilterControls) {
        Row filterControlsRow{list.createFilterControls(this), stretch};
        filterControlsRow->setContentsMargins(controlsMargin, controlsMargin, controlsMargin, 0);
        layout->insertLayout(0, filterControlsRow);
    }
    if (list.acceptsMultipleCodes || list.needsOkButton) {
        Row buttons{btnReverse, stretch, btnOk};
        buttons->setContentsMargins(controlsMargin, 0, controlsMargin, controlsMargin);
        layout->addLayout(buttons);
    }
    layout.attachTo(this);
}

void SuggestDataGrid::setSuggestedRecords(const SearchableCodeRecords &rows, bool newIsLoaded)
{
    searchableRecords = rows;
    areRecordsLoaded = newIsLoaded;
    showRowsPassingFilter();
}

void SuggestDataGrid::setRowFilter(std::function<bool(const QVariant &)> newFilter)
{
    filter = std::move(newFilter);
    showRowsPassingFilter();
}

void SuggestDataGrid::showRowsPassingFilter()
{
    auto rows = searchableRecords.topLevelRows();
    if (filter)
        rows.removeIf([this](const QVariant &row) { return !filter(row); });
    grid->setRows(rows);
    noRecordsLabel->setVisible(areRecordsLoaded && rows.isEmpty());
    btnOk->setEnabled(!rows.isEmpty());
    btnReverse->setEnabled(!rows.isEmpty());
    // The list is high enough for all rows, but for nine at most. It gets smaller if it would otherwise cover a button.
    const auto isCategory = [](const QVariant &row) { return !value(row, "children").toList().isEmpty(); };
    const bool hasCategories = list.hasCategories && std::ranges::any_of(rows, isCategory);
    const int visibleLines = std::clamp(int(rows.size()) + (hasCategories ? 3 : 0), 1, 9);
    const auto heightOf = [this, border = 2](int visibleLines) {
        return grid->horizontalHeader()->sizeHint().height() +
               visibleLines * grid->verticalHeader()->defaultSectionSize() + border;
    };
    grid->setMinimumHeight(heightOf(std::min(visibleLines, 3)));
    grid->preferredSize.setHeight(heightOf(visibleLines));
    grid->updateGeometry();
    noRecordsLabel->move(Theme::size(Theme::Gap),
                         (grid->verticalHeader()->defaultSectionSize() - noRecordsLabel->sizeHint().height()) / 2);
    // If the user has already selected a row, it stays selected when the rows are fetched again.
    if (!isSelectedByUser || selectedItems().isEmpty())
        highlightMatchingRow(text, isUserTyping);
}

void SuggestDataGrid::highlightMatchingRow(const QString &newText, bool newIsTyped)
{
    text = newText;
    isUserTyping = newIsTyped;
    isSelectedByUser = false;
    grid->selectionModel()->clear();
    QVariantList rows = searchableRecords.findAll(text);
    if (rows.isEmpty() && isUserTyping && !list.acceptsMultipleCodes)
        rows = {searchableRecords.findBestMatch(text, filter)};
    auto *records = grid->model();
    if (list.hasCategories && !isUserTyping)
        for (int row = records->rowCount() - 1; row >= 0; --row)
            grid->expandItem(row, false);
    int firstMatch = -1;
    for (const auto &row : std::as_const(rows)) {
        for (const auto &category : list.hasCategories ? searchableRecords.categoriesOfRow(row) : QVariantList())
            if (const int rowNumber = records->findRowWithSameKey(category); rowNumber >= 0)
                grid->expandItem(rowNumber);
        if (const int rowNumber = records->findRowWithSameKey(row); rowNumber >= 0) {
            // If the field accepts any text, Enter accepts the typed text and not a row. So no row must look selected.
            if (!list.acceptsAnyText || !isUserTyping)
                grid->selectionModel()->select(records->index(rowNumber, 0),
                                               QItemSelectionModel::Select | QItemSelectionModel::Rows);
            firstMatch = firstMatch < 0 ? rowNumber : std::min(firstMatch, rowNumber);
        }
    }
    if (firstMatch < 0) {
        grid->scrollToTop();
        return;
    }
    grid->selectionModel()->setCurrentIndex(records->index(firstMatch, 0), QItemSelectionModel::NoUpdate);
    grid->scrollTo(records->index(firstMatch, 0), QAbstractItemView::PositionAtTop);
}

QVariantList SuggestDataGrid::selectedItems() const { return grid->selectedItems(); }

QVariant SuggestDataGrid::unconfirmedRow(const QString &code) const
{
    const auto rows = selectedItems();
    return isSelectedByUser && list.isForMoneyPosting && joinCodes(list, rows) != code ? rows.value(0) : QVariant();
}

void SuggestDataGrid::handleClick(int row)
{
    isSelectedByUser = true;
    if (list.hasCategories && grid->model()->isBranch(row)) {
        if (!grid->wasCellControlClicked() && !list.needsOkButton)
            grid->expandItem(row, !grid->model()->isOpen(row));
        Q_EMIT categoryOpened();
    } else if (!list.acceptsMultipleCodes && !list.needsOkButton) {
        Q_EMIT selected();
    }
}

bool SuggestDataGrid::transfer_keyDownHandler(QKeyEvent *key)
{
    const int row = grid->currentIndex().row();
    switch (key->key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
        // After an arrow key, Space no longer belongs to the typed text, but toggles the current row.
        isUserTyping = isUserTyping && !list.acceptsMultipleCodes;
        isSelectedByUser = isSelectedByUser || (!list.acceptsMultipleCodes && grid->model()->rowCount() > 0);
        if (list.acceptsAnyText && row >= 0 && selectedItems().isEmpty()) {
            grid->selectRow(row);
            return true;
        }
        break;
    case Qt::Key_Space:
        if (!list.acceptsMultipleCodes || isUserTyping || row < 0)
            return false;
        isSelectedByUser = true;
        break;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (!list.hasCategories)
            return false;
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // On a category, Enter opens or closes it instead of accepting it. If the category was only highlighted because
        // of the typed text, Enter never closes it: it may already be open because it contains the previous code.
        if (!list.hasCategories || list.needsOkButton || row < 0 || !grid->model()->isBranch(row))
            return false;
        grid->expandItem(row, !isSelectedByUser || !grid->model()->isOpen(row));
        grid->doItemsLayout(); // lays out the new rows, so that scrollTo() can reveal them
        grid->scrollTo(grid->currentIndex(), QAbstractItemView::PositionAtTop);
        Q_EMIT categoryOpened();
        return true;
    case Qt::Key_F1:
        if (auto *line = findChild<QLineEdit *>())
            line->setFocus();
        return true;
    default:
        return false;
    }
    QKeyEvent copy(key->type(), key->key(), key->modifiers(), key->text());
    QCoreApplication::sendEvent(grid, &copy);
    return key->key() != Qt::Key_Left && key->key() != Qt::Key_Right;
}
