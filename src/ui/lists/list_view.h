#pragma once

#include "ui/fields/choice_box.h"
#include "ui/grids/grid.h"
#include "ui/lists/list_query.h"
#include "ui/panels/oc_container.h"

class ElidedLabel;
class ListSearch;
class PageBar;
class QBoxLayout;

// A figure below a list, worked out from the rows that it shows, or from those that are selected.
struct ListSummary
{
    QString caption;
    std::function<QVariant(const QVariantList &rows)> compute;
};
ListSummary sumOf(const QString &caption, std::function<Money(const QVariant &row)> amount);

// Money, in whichever form the server sends it; what has none stays empty.
GridColumn amountColumn(const QByteArray &field, const QString &title, int width);
// What a code means: codeColumn("market", "market", 90, StaticConst::MARKET). An unknown one stands for itself.
GridColumn codeColumn(const QByteArray &field, const QString &title, int width, const QString &catalogue);
// The text of one of a few fixed values; an unknown one stands for itself.
GridColumn choiceColumn(const QByteArray &field, const QString &title, int width, const ChoiceBox::Choices &choices);
inline constexpr auto dayFormat = "YYYY-MM-DD";

// A list that is looked through, as a table: what can be searched for, where the rows come from, and the columns.
//
//     guests = new ListView({
//         .source = "list_guest_f",                       // or a function that calls a remote method
//         .columns = {{"name", "guest_name", 160}, codeColumn("vip", "vip", 80, "vip"), {"mobile", "mobile", 110}},
//         .search = {{"guest_name", new QLineEdit, "name LIKE %?%"},
//                    {"arr_date", from, "arr >= ?", {.check = required("begin_date_not_null")}},
//                    {"to", to, "arr < ? + interval 1 day", {.beside = true}},
//                    {.caption = "status", .field = status, .keeps = isInState}}, // a filter of the rows that came
//         .pageSize = 20,                                 // all rows at once, without it
//         .counted = "guests_counted",                    // "1 guest|{0} guests"
//         .figures = {sumOf("balance", balanceOf)},
//         .opensLoaded = true,
//     });
//
// The search that was made stays in force while pages are turned and when the list is loaded again. What was selected
// stays selected by its identity, and answers to earlier questions are dropped. The export fetches all pages.
//
// The rows that belong to the selected one stand in a list of their own, here at the right of the guests:
//     guests->addDetails(new ListView({...}), "m.guest_id = ?");
//
// What can be done with rows is a table as well (app/records/list_actions.h), and so is a form beside the list
// (app/records/record_form.h). Lists of one kind stand behind tabs (ui/lists/tabs.h).
class ListView : public OCContainer
{
    Q_OBJECT

public:
    struct Table
    {
        ListSource source;
        QList<GridColumn> columns;
        RowIdentity identity{};
        QByteArray nameFields{}; // the fields by which a question names the selected rows: "rmno username"
        QList<SearchField> search{};
        bool requiresCondition = false; // nothing typed finds nothing, where all rows are too many
        bool loadsWhenOpened = false;   // is read by itself whenever it comes in front of the user
        bool startsWithAllRows = false; // what the search fields offer counts only once it is searched for
        int pageSize = 0;
        bool allowsMultiSelection = false;
        bool startsUnselected = false;                           // where lines are money, the user chooses them
        std::function<bool(const QVariant &row)> isInitialRow{}; // the row that is selected in place of the first
        bool sortedByServer = false;                             // so that all pages are in one order
        QByteArray exportOrder{};                                // orders an export of all pages, if set
        std::function<QVariantList(const QVariantList &rows)>
            arrangeRows{};               // the rows that are shown of those that came
        const char *countText = nullptr; // what the rows are: "1 room|{0} rooms"
        QList<ListSummary> summaries{};
        const char *emptyText = "list_nothing_found";
    };
    explicit ListView(const Table &table, QWidget *parent = nullptr);

    Grid *const grid;
    // The fields above the list, if it has any.
    ListSearch *const searchBar;
    QVariantList selected() const { return grid->selectedItems(); }

    // What the search button does: the fields are checked, and the user goes on in the list.
    void submitSearch();
    // Asks for what stands in the search fields, from the first page on.
    void search();
    // Asks for what a window of its own found out.
    void search(const ListQuery &query);
    // The same rows again, as they are now; those of the search fields, while there are none.
    void reload();
    // The same after something was done with them: the row after one that is gone is selected, unless nobody knows that
    // it was done, and might do it once more; or the one that was added. A hidden list is read when it is shown again.
    void reloadAfterChange(bool isKnown = true, bool isAdded = false);
    // Shows them anew, after a change of what `show` depends on.
    void updateRows();
    // Empties it; what is still under way is dropped.
    void clear();
    // Ends the search, if there is one, and takes away what it found. The filters stay.
    void clearSearch();
    void exportAll();
    // A word below the list, until it is loaded again.
    void showStatus(const QString &text);
    // Where the hotel defines it.
    void setPageSize(int rows);
    // What else is known of the selected row, to be read beside the list.
    void addDetails(const QList<FormField> &labels);
    // Puts a list beside this one that shows what belongs to the selected row.
    void addDetails(ListView *details, const QString &condition, const QByteArray &field = "id");
    // The same for one that stands elsewhere: its condition is asked with a field of the row.
    void showDetailsOf(ListView *list, const QString &condition, const QByteArray &field = "id");

    // What the shown rows were asked with.
    const ListQuery &query() const { return loadedQuery; }
    // As they came from the server.
    const QVariantList &rows() const { return loaded; }
    bool isLoaded() const { return isRowsLoaded; }

    void opened() override;

Q_SIGNALS:
    // The list's rows are new, or others of them are shown.
    void filled();

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // What stands in the search fields that can be seen.
    ListQuery typedQuery() const;
    // What is asked for next is another search.
    void setQuery(const ListQuery &query);
    void fill(const QVariantList &rows);
    void selectFirst();
    QWidget *focusedActionWidget() const;
    void exportPagesFrom(const ListQuery &page, const QVariantList &before);
    QVariantList visibleRows(const QVariantList &rows, bool inOurOrder = true) const;
    void showSummaries();
    void setSortable(bool sortable);

    const Table table;
    PageBar *pages;
    ElidedLabel *statusLabel;
    QBoxLayout *body, *footer;
    ListQuery requestedQuery, loadedQuery; // last, and with an answer
    QVariantList loaded;
    bool isRowsLoaded = false;
    bool isStale = false;                  // since it was hidden
    bool isChangedByAction = false;        // by what was done with its rows
    bool isRowAdded = false;               // one of them
    bool isChangedByFocusedButton = false; // and that was just done
    bool isNewResult = false;              // the rows of a search or of another page, not of a refresh
    bool isSearchedByUser = false;         // who goes on in the list
    bool isDetailList = false;             // of another list, which says what is asked for
    // While one is still to come
    std::weak_ptr<std::shared_ptr<void>> keysForReply;
    StaleReplyFilter latestExport;
};
