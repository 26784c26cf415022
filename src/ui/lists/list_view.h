#pragma once

#include "ui/fields/choice_box.h"
#include "ui/grids/grid.h"
#include "ui/lists/list_query.h"
#include "ui/panels/oc_container.h"

class ElidedLabel;
class ListSearchBar;
class PageBar;
class QBoxLayout;

// A value below a list, such as a total. It is computed from the selected rows if there are several, otherwise from all
// shown rows.
struct ListSummaryDefinition
{
    QString caption;
    std::function<QVariant(const QVariantList &rows)> compute;
};
ListSummaryDefinition createSumSummary(const QString &caption, std::function<Money(const QVariant &row)> amount);

// Returns a column that shows amounts. The server may send them as numbers or texts. If a row has no amount, its cell
// is empty.
GridColumn createAmountColumn(const QByteArray &field, const QString &title, int width);
// Returns a column that shows the descriptions of codes from a list such as StaticConst::MARKET. For an unknown code,
// the code itself is shown.
GridColumn createCodeDescriptionColumn(const QByteArray &field, const QString &title, int width,
                                       const QString &catalogue);
// Returns a column that shows a text for each of a few fixed values. For an unknown value, the value itself is shown.
GridColumn createChoiceTextColumn(const QByteArray &field, const QString &title, int width,
                                  const ChoiceBox::Choices &choices);
inline constexpr auto isoDateFormat = "YYYY-MM-DD"; // for DateUtils::format()

// A list, described by its source, its columns and its search fields:
//
//     guests = new ListView({
//         .source = "list_guest_profile_f", // or a function that calls a remote method
//         .columns = {{"name", "guest_name", 160}, createCodeDescriptionColumn("vip", "vip", 80, "vip")},
//         .search = {{"guest_name", new QLineEdit, "name LIKE %?%"},
//                    {"arr_date", from, "arr >= ?", {.check = required("begin_date_not_null")}},
//                    {"to", to, "arr < ? + interval 1 day", {.isBesidePreviousField = true}},
//                    {.caption = "status", .field = status, .matches = isInState}}, // filters the loaded rows
//         .loadsWhenOpened = true,
//         .pageSize = 20,                // without it, all rows are loaded at once
//         .rowCountTextKey = "guests_counted", // "1 guest|{0} guests"
//         .summaries = {createSumSummary("balance", balanceOf)},
//     });
//
// If the user goes to another page or reloads the list, the conditions of the last search are used again, not edits
// made in the search fields since then. After a reload, the same records are selected as before. An export contains all
// pages.
//
// A second list can show the records of the selected row, here to the right of the guests:
//     guests->addDetailsPane(new ListView({...}), "guest_id = ?");
//
// See also: buttons for actions on rows (app/records/selected_row_actions.h), a form beside the list
// (app/records/record_form.h), and tabs with several lists (ui/lists/tabs.h).
class ListView : public OCContainer // which calls opened() each time the list is shown
{
    Q_OBJECT

public:
    struct Table
    {
        ListSource source;
        QList<GridColumn> columns;
        // Returns a text that identifies a row, to find it again after a reload. By default, that is its "id".
        RowIdentityFunction identity{};
        QByteArray rowNameFields{}; // the fields that identify a row in questions to the user, such as "rmno username"
        QList<SearchFieldDefinition> search{};
        QList<SearchFieldDefinition> advancedSearch{}; // search fields that are hidden until the user clicks "More"
        // A search without any condition does nothing, because it would find too many rows.
        bool requiresCondition = false;
        bool loadsWhenOpened = false;        // loads its rows each time it is shown
        bool firstLoadIgnoresSearch = false; // the first load ignores the initial values of the search fields
        int pageSize = 0;                    // rows per page; 0: all rows are on one page
        bool allowsMultiSelection = false;
        bool startsUnselected = false; // selects no row after loading, so that the user has to choose one
        // The row to select after a search, instead of the top one.
        std::function<bool(const QVariant &row)> isInitialRow{};
        bool sortsOnServer = false;   // sorting a column sorts the rows of all pages, not only those of the shown page
        QByteArray exportSortField{}; // the field by which an export of all pages is sorted
        // Returns the loaded rows to show, in their order. Called after the filters of the search fields.
        std::function<QVariantList(const QVariantList &rows)> filterOrSortRows{};
        // Language key of the text that tells the number of rows, such as "1 room|{0} rooms".
        const char *rowCountTextKey = nullptr;
        QList<ListSummaryDefinition> summaries{};
        const char *emptyText = "list_nothing_found"; // language key of the text for an empty list
    };
    explicit ListView(const Table &table, QWidget *parent = nullptr);

    Grid *const grid;
    // The search fields; null if the list has none.
    ListSearchBar *const searchBar;
    QVariantList selected() const { return grid->selectedItems(); }

    // Validates the search fields, searches, and moves the focus to the list. Called by the search button.
    void submitSearch();
    // Fetches the first page for the current values of the search fields.
    void search();
    // Fetches the first page for this query instead of the values of the search fields.
    void search(const ListQuery &query);
    // Fetches the shown page again. If no page has been loaded yet, does the same as search().
    void reload();
    // What an action has done, which determines the row to select afterwards:
    // - RowChangedOrRemoved: the same row or, if it doesn't exist any more, the next one.
    // - RowAdded: the new row.
    // - PossiblyFailed: the same row or none. The user might repeat the action, and must not do that on another row.
    enum RowChange { RowChangedOrRemoved, RowAdded, PossiblyFailed };
    // Reloads the list after an action on its rows. If the list is hidden, it is reloaded when it is shown again.
    void reloadAfterChange(RowChange change = RowChangedOrRemoved);
    // Calls `filterOrSortRows` again and shows the result, without a request to the server.
    void refilterLoadedRows();
    // Removes all rows and ignores replies that haven't arrived yet.
    void clear();
    // Resets the search fields and removes all rows. Fields that only filter the loaded rows keep their values.
    void resetSearchAndRows();
    void exportAll();
    // Shows a text below the list. It disappears when the list is loaded again.
    void showTextBelowList(const QString &text);
    // Sets the number of rows per page. Used for lists whose page size is a setting of the hotel.
    void setPageSize(int rows);
    // Adds labels beside the list that show more fields of the selected row.
    void addDetailsPane(const QList<FormField> &labels);
    // Adds a second list beside this one. It shows the records that belong to the selected row: see
    // bindToOtherListSelection().
    void addDetailsPane(ListView *details, const QString &condition, const QByteArray &field = "id");
    // Makes this list show the records that belong to the selected row of another `list`. `condition` is an SQL
    // condition in which "?" stands for the value of `field` in that row.
    void bindToOtherListSelection(ListView *list, const QString &condition, const QByteArray &field = "id");

    // The query that returned the shown rows.
    const ListQuery &query() const { return loadedQuery; }
    // The rows as the server sent them.
    const QVariantList &fetchedRows() const { return loadedRows; }
    bool isLoaded() const { return isRowsLoaded; }

    void opened() override;

Q_SIGNALS:
    // The shown rows have changed, because new ones were loaded or a filter has changed.
    void displayedRowsChanged();

protected:
    bool event(QEvent *event) override;

private:
    void setUpGrid();
    void setUpPageBar();
    void connectSearchBar();
    void createLayout();
    // Returns the query for the current values of the search fields, which may have been edited since the last search.
    ListQuery typedQuery() const;
    void setConditionsOfNextRequest(const ListQuery &query);
    void showRows(const QVariantList &rows);
    void focusFoundRows();
    void selectInitialRow();
    void updateSelectionAndFocusAfterAction();
    void exportPagesFrom(const ListQuery &pageQuery, const QVariantList &earlierRows);
    QVariantList rowsPassingFilters(const QVariantList &rows) const;
    QVariantList computeDisplayedRows(const QVariantList &rows) const;
    // Whether a newer search is pending or has failed, so that the list still shows the rows of the previous one.
    bool showsPreviousResult() const;
    void updateStatusText();
    void setSortable(bool sortable);

    const Table table;
    PageBar *pages;
    ElidedLabel *statusLabel;
    QBoxLayout *body;                      // the grid, and the details beside it
    QBoxLayout *footer;                    // the status text and the page buttons
    ListQuery requestedQuery, loadedQuery; // the query of the last request, and that of the last reply
    QVariantList loadedRows;
    bool isRowsLoaded = false;
    bool needsReload = false; // opened() has to reload the list
    // How to treat the next rows. After an action, isReloadingAfterChange is set, and at most one of the first two
    // flags. After a search by the user, the last two are set.
    bool selectsNextRowIfRemoved = false; // the selected row may have been removed
    bool selectsAddedRow = false;         // an action on this list has added a row, which will be selected
    bool isReloadingAfterChange = false;  // an action has changed the rows; keys wait until the new ones are loaded
    bool isAwaitingNewQueryRows = false;  // the next rows are those of a search or of another page, not of a reload
    bool isSearchedByUser = false; // the user has started the search, so the list gets the focus when the rows arrive

    bool isDetailList = false; // shows the records that belong to the selected row of another list
    StaleReplyFilter latestExportRequest;
};
