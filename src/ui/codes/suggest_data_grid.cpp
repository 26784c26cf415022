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
    const bool hasOkButton = list.acceptsMultipleCodes || list.needsOkButton;
    QList<GridColumn> columns;
    if (list.acceptsMultipleCodes)
        columns.append({.width = 36, .kind = GridColumn::SelectionCheckBox});
    for (const auto &column : list.columns) {
        const bool isUnusedArrayElement = !column.title;
        if (isUnusedArrayElement)
            continue;
        GridColumn gridColumn{column.field, column.title, column.width};
        if (column.text)
            gridColumn.text = column.text;
        columns.append(gridColumn);
    }
    int totalWidth = 0;
    for (const auto &column : std::as_const(columns))
        totalWidth += column.width;
    grid->setColumns(columns);
    grid->setTreeMode(list.hasCategories);
    grid->setRowIdentity(list.key); // findRowWithSameKey() compares this field
    grid->setFrameShape(QFrame::NoFrame);
    grid->setContextMenuPolicy(Qt::NoContextMenu);
    grid->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    constexpr int borders = 2;
    grid->preferredSize.setWidth(Theme::size(totalWidth + Theme::ScrollBar + borders));
    if (list.acceptsMultipleCodes)
        grid->setSelectionMode(QAbstractItemView::MultiSelection);
    connect(grid, &Grid::clicked, this, [this](const QModelIndex &cell) { handleClick(cell.row()); });

    setText(noRecordsLabel, "list_nothing_found");
    setStyleClass(noRecordsLabel, "muted");
    setText(btnOk, "okLabel");
    setText(btnReverse, "inverse_choose"); // "Invert"
    if (!list.acceptsMultipleCodes)
        btnReverse->hide();
    if (!hasOkButton)
        btnOk->hide();
    connect(btnOk, &QPushButton::clicked, this, [this] {
        isSelectedByUser = true;
        Q_EMIT selected();
    });
    connect(btnReverse, &QPushButton::clicked, this, [this] {
        isSelectedByUser = true;
        const auto *model = grid->model();
        const auto lastCell = model->index(model->rowCount() - 1, model->columnCount() - 1);
        const QItemSelection allCells(model->index(0, 0), lastCell);
        grid->selectionModel()->select(allCells, QItemSelectionModel::Toggle);
    });
    const int frameWidth = Theme::size(1), controlsMargin = Theme::size(Theme::Gap);
    Column layout{grid};
    layout->setContentsMargins(frameWidth, frameWidth, frameWidth, frameWidth);
    if (list.createFilterControls) {
        Row filterControlsRow{list.createFilterControls(this), stretch};
        filterControlsRow->setContentsMargins(controlsMargin, controlsMargin, controlsMargin, 0);
        layout->insertLayout(0, filterControlsRow);
    }
    if (hasOkButton) {
        Row buttons{btnReverse, stretch, btnOk};
        buttons->setContentsMargins(controlsMargin, 0, controlsMargin, controlsMargin);
        layout->addLayout(buttons);
    }
    layout.attachTo(this);
}

void SuggestDataGrid::setSuggestedRecords(const SearchableCodeRecords &records, bool areLoaded)
{
    searchableRecords = records;
    areRecordsLoaded = areLoaded;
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
    fitHeightToRows(rows);
    const int lineHeight = grid->verticalHeader()->defaultSectionSize();
    const int topInFirstLine = (lineHeight - noRecordsLabel->sizeHint().height()) / 2;
    noRecordsLabel->move(Theme::size(Theme::Gap), topInFirstLine);
    const bool isUserSelectionStillShown = isSelectedByUser && !selectedItems().isEmpty();
    if (!isUserSelectionStillShown)
        highlightMatchingRow(fieldText, isUserTyping ? TypedText : CompleteCode);
}

// Makes the list high enough for all rows, up to a maximum. It gets smaller if it would otherwise cover a button.
void SuggestDataGrid::fitHeightToRows(const QVariantList &rows)
{
    constexpr int maxVisibleLines = 9, maxLinesIfSpaceIsShort = 3;
    const auto isCategory = [](const QVariant &row) { return !value(row, "children").toList().isEmpty(); };
    const bool canOpenCategory = list.hasCategories && std::ranges::any_of(rows, isCategory);
    const int linesForOpenCategory = canOpenCategory ? 3 : 0;
    const int visibleLines = std::clamp(int(rows.size()) + linesForOpenCategory, 1, maxVisibleLines);
    const auto heightOf = [this](int lines) {
        constexpr int border = 2;
        return grid->horizontalHeader()->sizeHint().height() + lines * grid->verticalHeader()->defaultSectionSize() +
               border;
    };
    grid->setMinimumHeight(heightOf(std::min(visibleLines, maxLinesIfSpaceIsShort)));
    grid->preferredSize.setHeight(heightOf(visibleLines));
    grid->updateGeometry();
}

void SuggestDataGrid::highlightMatchingRow(const QString &newText, SearchedText kind)
{
    fieldText = newText;
    isUserTyping = kind == TypedText;
    isSelectedByUser = false;
    grid->selectionModel()->clear();
    QVariantList matches = searchableRecords.findAll(fieldText);
    const bool mayBeBeginningOfCode = isUserTyping && !list.acceptsMultipleCodes;
    if (matches.isEmpty() && mayBeBeginningOfCode)
        matches = {searchableRecords.findBestMatch(fieldText, filter)}; // if invalid, no row is found for it below
    if (list.hasCategories && !isUserTyping)
        closeAllCategories();
    // If the field accepts any text, Enter accepts the typed text and not a row. So no row must look selected.
    const bool doesEnterAcceptRow = !list.acceptsAnyText || !isUserTyping;
    auto *records = grid->model();
    QList<int> matchingRowNumbers;
    for (const auto &row : std::as_const(matches)) {
        if (list.hasCategories)
            openCategoriesOfRow(row);
        const int rowNumber = records->findRowWithSameKey(row);
        if (rowNumber < 0)
            continue;
        if (doesEnterAcceptRow)
            grid->selectionModel()->select(records->index(rowNumber, 0),
                                           QItemSelectionModel::Select | QItemSelectionModel::Rows);
        matchingRowNumbers.append(rowNumber);
    }
    if (matchingRowNumbers.isEmpty()) {
        grid->scrollToTop();
        return;
    }
    const int firstMatch = std::ranges::min(matchingRowNumbers);
    // The arrow keys begin at this row. NoUpdate keeps the selection.
    grid->selectionModel()->setCurrentIndex(records->index(firstMatch, 0), QItemSelectionModel::NoUpdate);
    grid->scrollTo(records->index(firstMatch, 0), QAbstractItemView::PositionAtTop);
}

void SuggestDataGrid::closeAllCategories()
{
    // Begins with the last row, because closing a category removes the rows below it.
    for (int row = grid->model()->rowCount() - 1; row >= 0; --row) {
        constexpr bool open = false;
        grid->expandItem(row, open);
    }
}

void SuggestDataGrid::openCategoriesOfRow(const QVariant &row)
{
    const auto categories = searchableRecords.categoriesOfRow(row);
    for (const auto &category : categories)
        if (const int rowNumber = grid->model()->findRowWithSameKey(category); rowNumber >= 0)
            grid->expandItem(rowNumber);
}

QVariantList SuggestDataGrid::selectedItems() const { return grid->selectedItems(); }

QVariant SuggestDataGrid::unconfirmedRow(const QString &code) const
{
    if (!list.isForMoneyPosting || !isSelectedByUser)
        return {};
    const auto rows = selectedItems();
    const bool isAccepted = joinCodes(list, rows) == code;
    return isAccepted ? QVariant() : rows.value(0);
}

void SuggestDataGrid::handleClick(int row)
{
    isSelectedByUser = true;
    if (list.hasCategories && grid->model()->isBranch(row)) {
        const bool wasArrowClicked = !grid->wasRowClicked(); // the grid then opens or closes the category itself
        const bool canSelectCategory = list.needsOkButton;
        if (!wasArrowClicked && !canSelectCategory)
            grid->expandItem(row, !grid->model()->isOpen(row));
        Q_EMIT categoryActivated();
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
        if (list.acceptsMultipleCodes)
            isUserTyping = false; // from now on, Space toggles the current row instead of adding a blank to the text
        else if (grid->model()->rowCount() > 0)
            isSelectedByUser = true; // without checkboxes, the arrow key itself selects a row
        if (list.acceptsAnyText && row >= 0 && selectedItems().isEmpty()) {
            grid->selectRow(row); // the first arrow key selects the best match, which was only scrolled into view
            return true;
        }
        break;
    case Qt::Key_Space:
        if (!list.acceptsMultipleCodes || isUserTyping || row < 0)
            return false; // the field then adds a blank to its text
        isSelectedByUser = true;
        break;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (!list.hasCategories)
            return false;
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return toggleCurrentCategory();
    case Qt::Key_F1: // goes to the first field that filters the list
        if (auto *filterField = findChild<QLineEdit *>())
            filterField->setFocus();
        return true;
    default:
        return false;
    }
    // The grid gets a copy, because it marks the event as accepted or ignored.
    QKeyEvent copyForGrid(key->type(), key->key(), key->modifiers(), key->text());
    QCoreApplication::sendEvent(grid, &copyForGrid);
    // Left and Right open and close categories, but also move the cursor in the field. So the field handles them, too.
    return key->key() != Qt::Key_Left && key->key() != Qt::Key_Right;
}

// Opens or closes the current row if it is a category. Returns false if Enter accepts the row instead.
bool SuggestDataGrid::toggleCurrentCategory()
{
    const int row = grid->currentIndex().row();
    const bool isCategory = list.hasCategories && row >= 0 && grid->model()->isBranch(row);
    const bool canSelectCategory = list.needsOkButton;
    if (!isCategory || canSelectCategory)
        return false;
    // A user who has typed the name of the category wants to see its rows. So it stays open if it already is, because
    // it contains the previous code.
    const bool closes = isSelectedByUser && grid->model()->isOpen(row);
    grid->expandItem(row, !closes);
    grid->doItemsLayout(); // lays out the new rows, so that scrollTo() can reveal them
    grid->scrollTo(grid->currentIndex(), QAbstractItemView::PositionAtTop);
    Q_EMIT categoryActivated();
    return true;
}
