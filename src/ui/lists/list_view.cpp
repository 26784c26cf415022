#include "ui/lists/list_view.h"

#include "base/text/language.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "ui/forms/layout.h"
#include "ui/grids/page_bar.h"
#include "ui/input/queued_click.h"
#include "ui/input/type_ahead.h"
#include "ui/lists/list_search_bar.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"

#include <QLineEdit>

namespace {

constexpr int defaultExportLimit = 5000;

// The shares of the width that the list and the details beside it get.
constexpr int listShare = 3, detailLabelsShare = 1, detailListShare = 2;

constexpr auto statusSeparator = u"    ";

int maxExportedRows()
{
    const auto limit = SysOptionUtil::getSysOptionByCatalogItem("system", "worksheet_export_maxvalue").toDouble();
    constexpr double largestLimit = 1e9; // fits into an int
    return limit >= 1 ? int(std::min(limit, largestLimit)) : defaultExportLimit;
}

QString formatSummaryValue(const QVariant &value)
{
    return value.metaType() == QMetaType::fromType<Money>() ? value.value<Money>().toString() : value.toString();
}

QList<SearchFieldDefinition> allSearchFields(const ListView::Table &table)
{
    auto advancedFields = table.advancedSearch;
    for (auto &search : advancedFields)
        search.isAdvanced = true;
    return table.search + advancedFields;
}

} // namespace

ListSummaryDefinition createSumSummary(const QString &caption, std::function<Money(const QVariant &row)> amount)
{
    return {caption, [amount = std::move(amount)](const QVariantList &rows) {
                Money sum;
                for (const auto &row : rows)
                    sum += amount(row);
                return QVariant::fromValue(sum);
            }};
}

GridColumn createAmountColumn(const QByteArray &field, const QString &title, int width)
{
    return {.field = field, .title = title, .width = width, .text = [field](const QVariant &row) {
                const auto amount = value(row, field);
                const Money unset;
                return QVariant::fromValue(amount.toString().isEmpty() ? unset : Money(amount.toDouble()));
            }};
}

GridColumn createCodeDescriptionColumn(const QByteArray &field, const QString &title, int width,
                                       const QString &catalogue)
{
    return {.field = field, .title = title, .width = width, .text = [field, catalogue](const QVariant &row) {
                const auto code = value(row, field).toString();
                const auto description = MivoUtil::codeBaseCodeToDescript(catalogue, code);
                return description.isEmpty() ? code : description;
            }};
}

GridColumn createChoiceTextColumn(const QByteArray &field, const QString &title, int width,
                                  const ChoiceBox::Choices &choices)
{
    return {.field = field, .title = title, .width = width, .text = [=](const QVariant &row) -> QVariant {
                return ChoiceBox::text(choices, value(row, field).toString());
            }};
}

ListView::ListView(const Table &table, QWidget *parent)
    : OCContainer(parent)
    , grid(new Grid)
    , searchBar(table.search.isEmpty() ? nullptr : new ListSearchBar(allSearchFields(table)))
    , table(table)
    , pages(new PageBar(grid, table.pageSize))
    , statusLabel(new ElidedLabel)
{
    setUpGrid();
    setUpPageBar();
    if (searchBar)
        connectSearchBar();
    createLayout();
    setStyleClass(statusLabel, "muted");
    callNowAndOnLanguageChange(this, [this] { updateStatusText(); });
}

void ListView::setUpGrid()
{
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setColumns(table.columns);
    grid->setRowIdentity(table.identity);
    grid->setRowNameFields(table.rowNameFields);
    if (table.allowsMultiSelection)
        grid->setSelectionMode(QAbstractItemView::ExtendedSelection);
    grid->exportFunction = [this] { exportAll(); };
    connect(grid, &Grid::rowSelectionChanged, this, [this] {
        if (table.allowsMultiSelection || table.startsUnselected)
            updateStatusText(); // it can contain totals of the selected rows
    });
    if (table.sortsOnServer)
        connect(grid->horizontalHeader(), &QHeaderView::sortIndicatorChanged, this,
                [this](int column, Qt::SortOrder order) {
                    const bool isSorted = column >= 0;
                    requestedQuery.sortedBy = isSorted ? table.columns[column].field : QByteArray();
                    requestedQuery.descending = order == Qt::DescendingOrder;
                    reload();
                });
}

void ListView::setUpPageBar()
{
    pages->showRows = [this](const QVariantList &rows) { showRows(rows); };
    pages->fetchRows = [this](int page, int size, const Callback<Container> &show) {
        requestedQuery.page = page;
        requestedQuery.pageSize = size;
        // Keys that the user presses after starting a search are meant for its result, and not for the row that is
        // still selected.
        if (isSearchedByUser)
            pages->queueAllKeysDuringFetch();
        // If a search fails, the list keeps its rows. The status text then says that they aren't its result.
        const auto handleRequestEnded = [self = QPointer(this)](void *) {
            if (self && self->showsPreviousResult())
                self->updateStatusText();
        };
        const std::shared_ptr<void> requestToken(this, handleRequestEnded);
        table.source(requestedQuery, {show, releaseAfter(requestToken, show)});
    };
    pages->onUserPageChange = [this] {
        // The user wants another page of the rows that are displayed. So the page is requested with the query of these
        // rows, even if a newer search hasn't been answered yet.
        requestedQuery = loadedQuery;
        isAwaitingNewQueryRows = true;
        isSearchedByUser = false;
    };
    pages->showTotalRecords(false); // the status text contains the number
    if (table.pageSize <= 0)
        pages->hide();
}

void ListView::connectSearchBar()
{
    connect(searchBar, &ListSearchBar::searchRequested, this, &ListView::submitSearch);
    connect(searchBar, &ListSearchBar::automaticSearchRequested, this, qOverload<>(&ListView::search));
    connect(searchBar, &ListSearchBar::initialValuesChanged, this, [this](const ListQuery &before) {
        const bool isListOutdated = isRowsLoaded && requestedQuery.hasSameConditions(before);
        if (!isListOutdated)
            return;
        setConditionsOfNextRequest(typedQuery());
        needsReload = true; // the search bar opens before the list, so opened() follows
    });
    connect(searchBar, &ListSearchBar::filterChanged, this, [this] {
        refilterLoadedRows();
        selectInitialRow();
    });
}

void ListView::createLayout()
{
    Column column{noMargin};
    if (searchBar)
        column->addWidget(searchBar);
    setFocusProxy(searchBar ? table.search.first().field : grid);
    Row bodyRow{noMargin, {grid, listShare}};
    body = bodyRow.get();
    column->addLayout(bodyRow, 1);
    Row footerRow{noMargin, {statusLabel, 1}, pages};
    footer = footerRow.get();
    column->addLayout(footerRow);
    column.attachTo(this);
}

bool ListView::event(QEvent *event)
{
    // If there isn't enough space for the totals beside the page buttons, they are placed in a separate line.
    if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize) {
        const int requiredWidth = statusLabel->sizeHint().width() + footer->spacing() + pages->sizeHint().width();
        const bool fits = pages->isHidden() || requiredWidth <= width();
        footer->setDirection(fits ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    }
    return OCContainer::event(event);
}

void ListView::opened()
{
    if (needsReload || table.loadsWhenOpened) {
        needsReload = false;
        selectsNextRowIfRemoved = grid->selectedItem().isValid(); // it may have been removed meanwhile
        reload();
    }
    // Tells the user that nothing has been searched yet, because an empty list would look as if no record existed. This
    // is done later, because some screens start a search when they open.
    const auto showHint = [this] {
        const bool mustUserSearch = searchBar && searchBar->hasSearchButton && !isDetailList;
        const bool hasSearchStarted = isRowsLoaded || isAwaitingNewQueryRows;
        if (mustUserSearch && !hasSearchStarted)
            showTextBelowList(Language::text("list_not_searched"));
    };
    QMetaObject::invokeMethod(this, showHint, Qt::QueuedConnection);
}

void ListView::submitSearch()
{
    const auto startSearch = [this] {
        if (table.requiresCondition && !typedQuery().hasConditions()) {
            showFieldHint(table.search.first().field, Language::text("list_nothing_typed"));
            return;
        }
        isSearchedByUser = true;
        search();
    };
    if (searchBar)
        FieldTable::submit({searchBar->fields}, {this, startSearch});
    else
        startSearch();
}

ListQuery ListView::typedQuery() const { return searchBar ? searchBar->query() : ListQuery(); }

void ListView::search()
{
    const auto newQuery = typedQuery();
    if (!table.requiresCondition || newQuery.hasConditions())
        search(newQuery);
}

void ListView::search(const ListQuery &query)
{
    setConditionsOfNextRequest(query);
    pages->fetchFirstPage();
}

void ListView::setConditionsOfNextRequest(const ListQuery &query)
{
    requestedQuery.condition = query.condition;
    requestedQuery.fields = query.fields;
    isAwaitingNewQueryRows = true;
}

void ListView::reload()
{
    const bool isLatestQueryLoaded = isRowsLoaded && requestedQuery.hasSameConditions(loadedQuery);
    if (isLatestQueryLoaded) {
        // If the user presses Enter after an action on a row, they want to open the changed row, not the old one.
        pages->reload(isReloadingAfterChange ? PageBar::WaitForNewRows : PageBar::ApplyToShownRows);
        return;
    }
    if (requestedQuery.hasConditions()) {
        pages->fetchFirstPage(); // the first page hasn't arrived yet, or its request has failed
        return;
    }
    if (isDetailList) // the user hasn't selected a row in the other list yet
        return;
    if (table.firstLoadIgnoresSearch)
        search(ListQuery());
    else
        search();
}

void ListView::reloadAfterChange(RowChange change)
{
    selectsNextRowIfRemoved = selectsAddedRow = false;
    needsReload = !openFlag(); // opened() then reloads the list
    if (needsReload)
        return;
    // An added row may move the selected one to the next page, which doesn't mean that it was removed.
    selectsNextRowIfRemoved = change == RowChangedOrRemoved;
    selectsAddedRow = change == RowAdded && !table.startsUnselected;
    isReloadingAfterChange = true;
    reload();
}

void ListView::clear()
{
    requestedQuery.condition.clear();
    requestedQuery.fields.clear();
    isAwaitingNewQueryRows = isSearchedByUser = false;
    pages->clear();
    isRowsLoaded = false;
    showTextBelowList({});
}

void ListView::resetSearchAndRows()
{
    const bool hasSearchToReset = typedQuery().hasConditions() || requestedQuery.hasConditions();
    if (!searchBar || !hasSearchToReset)
        return;
    searchBar->reset(ListSearchBar::KeepFilters);
    clear();
}

void ListView::setPageSize(int rows)
{
    pages->setPageSize(rows);
    pages->setVisible(rows > 0);
}

void ListView::addDetailsPane(const QList<FormField> &labels)
{
    auto *details = new FieldTable(this, labels);
    auto *page = new QWidget;
    details->form().attachTo(page);
    body->addWidget(page, detailLabelsShare);
    connect(grid, &Grid::rowSelectionChanged, details, [this, details] { details->show(grid->selectedItem()); });
}

void ListView::addDetailsPane(ListView *details, const QString &condition, const QByteArray &field)
{
    body->addWidget(details, detailListShare);
    details->bindToOtherListSelection(this, condition, field);
}

void ListView::bindToOtherListSelection(ListView *list, const QString &condition, const QByteArray &field)
{
    isDetailList = true;
    connect(list->grid, &Grid::rowSelectionChanged, this, [=, this] {
        ListQuery query;
        addCondition(query, condition, value(list->selected().value(0), field));
        if (!query.hasConditions()) {
            clear();
            return;
        }
        const LookupScope background(this); // the user can go on to other rows without waiting for the details
        if (query.hasSameConditions(requestedQuery)) { // the same row is selected again, for example after a reload
            reload();
        } else {
            clear(); // so that the details of the previous row aren't shown beside the new one
            search(query);
        }
    });
}

void ListView::showRows(const QVariantList &rows)
{
    loadedRows = rows;
    isRowsLoaded = true;
    loadedQuery = requestedQuery; // the rows belong to the latest request, because PageBar ignores earlier replies
    setSortable(table.sortsOnServer || pages->pageCount() <= 1);
    const bool wasEmpty = grid->model()->rowCount() == 0;
    const bool needsNewSelection = isAwaitingNewQueryRows || wasEmpty;
    isAwaitingNewQueryRows = false;
    if (needsNewSelection && table.startsUnselected)
        grid->clearSelection();
    const auto keysBefore = grid->rowKeys();
    refilterLoadedRows(); // shows the new rows in the grid
    const bool isRowAdded = selectsAddedRow;
    selectsAddedRow = false;
    if (needsNewSelection)
        selectInitialRow();
    else if (isRowAdded && pages->currentPageNumber() > 1)
        // A row that wasn't on this page before isn't necessarily the added one. It may have moved there from the
        // previous page.
        grid->clearSelection();
    else if (isRowAdded)
        grid->selectAddedRow(keysBefore);
    const bool wasSearchedByUser = isSearchedByUser;
    isSearchedByUser = false;
    if (wasSearchedByUser)
        focusFoundRows();
}

// Moves the focus to the list. If it is empty, selects the text of the search field, so that typing replaces it.
void ListView::focusFoundRows()
{
    const bool isTypingNextSearch = !typedQuery().hasSameConditions(loadedQuery);
    if (isTypingNextSearch)
        return;
    if (grid->model()->rowCount() > 0)
        grid->setFocus(Qt::OtherFocusReason);
    else if (auto *line = searchBar ? qobject_cast<QLineEdit *>(table.search.first().field) : nullptr)
        line->selectAll();
}

// Selects the initial row, unless the user has already selected one.
void ListView::selectInitialRow()
{
    const auto rows = grid->rows();
    if (table.startsUnselected || grid->selectedItem().isValid() || rows.isEmpty())
        return;
    const auto initialRow = table.isInitialRow ? std::ranges::find_if(rows, table.isInitialRow) : rows.end();
    grid->selectRow(initialRow == rows.end() ? 0 : int(initialRow - rows.begin()));
}

// Allows or forbids sorting. It is forbidden if the grid would sort only one of several pages, because that would look
// as if all of them were sorted.
void ListView::setSortable(bool sortable)
{
    auto *header = grid->horizontalHeader();
    header->setSectionsClickable(sortable);
    if (!sortable && header->sortIndicatorSection() >= 0)
        header->setSortIndicator(-1, Qt::AscendingOrder); // -1: no column
}

QVariantList ListView::rowsPassingFilters(const QVariantList &rows) const
{
    return searchBar ? searchBar->filterRows(rows) : rows;
}

QVariantList ListView::computeDisplayedRows(const QVariantList &rows) const
{
    const auto filteredRows = rowsPassingFilters(rows);
    return table.filterOrSortRows ? table.filterOrSortRows(filteredRows) : filteredRows;
}

void ListView::refilterLoadedRows()
{
    grid->setRows(computeDisplayedRows(loadedRows));
    updateSelectionAndFocusAfterAction();
    updateStatusText();
    Q_EMIT displayedRowsChanged();
}

// If an action has removed the selected row, selects the next one. Moves the focus away from the action's button, which
// may be disabled now.
void ListView::updateSelectionAndFocusAfterAction()
{
    const auto currentCell = grid->currentIndex();
    const bool isSelectionLost = currentCell.isValid() && !grid->selectedItem().isValid();
    const bool selectsNextRow = isSelectionLost && selectsNextRowIfRemoved && !table.startsUnselected;
    const bool isAfterAction = isReloadingAfterChange;
    selectsNextRowIfRemoved = isReloadingAfterChange = false;
    auto *focused = window()->focusWidget();
    const bool isFocusOnGridOrButton = focused == grid || qobject_cast<QAbstractButton *>(focused);
    const bool isFocusOnOuterContainer = focused && focused->isAncestorOf(this);
    if (selectsNextRow && isAfterAction && isFocusOnGridOrButton) {
        grid->selectRowAfterRemoval(currentCell.row()); // the user's first arrow key then only confirms this row
        recordButtonChange(focused, ButtonChange::AppliesToOtherRow); // ignores a double click on the button
        focusAfterAction(grid);
    } else if (selectsNextRow) {
        grid->selectRow(currentCell.row());
    } else if (isAfterAction && isFocusOnOuterContainer) {
        // The button of the action is disabled now, so it has lost the focus. The user will probably search for the
        // next record, so the first search field gets the focus. If there is none, the grid gets it.
        setFocus(Qt::OtherFocusReason);
        focusAfterAction(window()->focusWidget());
    }
}

// Returns the number of records. In a tree, these are the children; the rows above them are only headings. The trees in
// lists have no further levels.
static int countLeafRows(const QVariantList &rows)
{
    int count = 0;
    for (const auto &row : rows)
        count += std::max(1, int(value(row, "children").toList().size()));
    return count;
}

bool ListView::showsPreviousResult() const { return isRowsLoaded && !requestedQuery.hasSameConditions(loadedQuery); }

void ListView::updateStatusText()
{
    const auto rows = grid->rows(), selectedRows = selected();
    QStringList statusTexts;
    if (showsPreviousResult())
        statusTexts << Language::text("list_previous_result");
    if (rows.isEmpty()) {
        if (isRowsLoaded)
            statusTexts << Language::text(table.emptyText);
        showTextBelowList(statusTexts.join(statusSeparator));
        return;
    }
    if (table.rowCountTextKey || pages->isVisibleTo(this)) {
        const char *countTextKey = table.rowCountTextKey ? table.rowCountTextKey : "list_counted";
        const int count = pages->pageCount() > 1 ? pages->totalRecordCount() : countLeafRows(rows);
        statusTexts << Language::text(countTextKey, count);
    }
    // By default, one row is always selected, so a single one doesn't mean that the user wants to know its totals.
    const bool summarizesSelection = selectedRows.size() > (table.startsUnselected ? 0 : 1);
    if (summarizesSelection)
        statusTexts << Language::text("list_selected", selectedRows.size());
    else if (pages->pageCount() > 1 && !table.summaries.isEmpty())
        statusTexts << Language::text("list_this_page");
    else if (table.firstLoadIgnoresSearch && !loadedQuery.hasConditions())
        statusTexts << Language::text("list_whole"); // "All entries:"
    for (const auto &[caption, compute] : table.summaries)
        statusTexts << Language::text(caption) + u' ' +
                           formatSummaryValue(compute(summarizesSelection ? selectedRows : rows));
    showTextBelowList(statusTexts.join(statusSeparator));
}

void ListView::showTextBelowList(const QString &text)
{
    statusLabel->setText(text);
    // Beside the page buttons, an empty label stays visible, because it takes the free space.
    statusLabel->setHidden(text.isEmpty() && !pages->isVisibleTo(this));
}

void ListView::exportAll()
{
    if (pages->pageCount() <= 1) {
        grid->exportFile();
        return;
    }
    const int limit = maxExportedRows();
    TheAlert::Options options;
    options.secondForCancel = 4; // seconds until the message closes by itself
    QWidget *const noParent = nullptr;
    const TheAlert::AnswerCallback noAnswerCallback;
    const auto limitNotice = Language::text("now_get_all_info_sys", limit); // "At most 5000 records are exported."
    TheAlert::show(limitNotice, Language::infoAlert(), TheAlert::OK, noParent, noAnswerCallback, options);
    auto exportQuery = loadedQuery;
    exportQuery.page = 1;
    exportQuery.pageSize = limit;
    if (!table.exportSortField.isEmpty()) {
        const bool isSameSortField = exportQuery.sortedBy == table.exportSortField;
        if (!isSameSortField)
            exportQuery.descending = false; // the user has chosen this order for another field
        exportQuery.sortedBy = table.exportSortField;
    }
    exportPagesFrom(exportQuery, {});
}

// Fetches the rows for an export, and appends them to `earlierRows`. Some lists return fewer rows than requested, so
// this is repeated with the next page until all rows have arrived.
void ListView::exportPagesFrom(const ListQuery &pageQuery, const QVariantList &earlierRows)
{
    const auto handlePage = [=, this](const Container &answer) {
        const auto rows = earlierRows + answer.results;
        const int expectedRows = std::min(pageQuery.pageSize, answer.totalRows); // the page size is the export limit
        const bool areRowsMissing = rows.size() < expectedRows;
        if (areRowsMissing && !answer.results.isEmpty()) {
            auto nextPage = pageQuery;
            ++nextPage.page;
            exportPagesFrom(nextPage, rows);
            return;
        }
        // If the server has sorted the rows, they keep their order. In such lists, filterOrSortRows only sorts.
        const bool isSortedByServer = !pageQuery.sortedBy.isEmpty();
        grid->exportFile(isSortedByServer ? rowsPassingFilters(rows) : computeDisplayedRows(rows));
    };
    table.source(pageQuery, {this, latestExportRequest(handlePage)});
}
