#pragma once

#include "ui/grids/grid.h"
#include "ui/lists/list_query.h"
#include "ui/panels/opened.h"

class ElidedLabel;
class PageBar;

// A figure below a list, worked out from the rows that it shows.
struct ListFigure
{
    QString caption;
    std::function<QVariant(const QVariantList &rows)> of;
};
ListFigure rowCount(const QString &caption);
ListFigure sumOf(const QString &caption, std::function<Money(const QVariant &row)> amount);

// Money, in whichever form the server sends it; what has none stays empty.
GridColumn amountColumn(const char *field, const char *title, int width);

// A list that is looked through, as a table: what can be searched for, where the rows come from, and the columns.
//
//     guests = new ListView({
//         .source = "list_guest_f",                       // or a function that calls a remote method
//         .columns = {{"name", "guest_name", 160}, {"mobile", "mobile", 110}},
//         .search = {{"guest_name", new QLineEdit, "name LIKE %?%"}, {"mobile", new QLineEdit, "mobile = ?"}},
//         .pageSize = 20,                                 // all rows at once, without it
//         .figures = {rowCount("total")},
//     });
//     connect(guests->grid, &Grid::picked, this, ...);
//     guests->search();                                   // loads it for the first time
//
// The search that was made stays in force while pages are turned and when the list is loaded again. What was selected
// stays selected by its identity, and answers to earlier questions are dropped. The export fetches all pages. What can
// be done with a row is a table as well (app/list_actions.h), and so is a form beside the list (app/record_form.h).
class ListView : public OCContainer
{
    Q_OBJECT

public:
    struct Table
    {
        ListSource source;
        QList<GridColumn> columns;
        QByteArray identity = "id";
        QList<SearchField> search{};
        bool searchedOnly = false; // nothing typed finds nothing, where all rows are too many
        int pageSize = 0;
        bool severalSelected = false;
        bool sortedByServer = false;                                  // so that all pages are in one order
        QByteArray exportedBy{};                                      // orders an export of all pages, if set
        std::function<QVariantList(const QVariantList &rows)> show{}; // the rows that are shown of those that came
        QList<ListFigure> figures{};
        const char *nothingFound = "list_nothing_found";
    };
    explicit ListView(const Table &table, QWidget *parent = nullptr);

    Grid *const grid;
    QVariantList selected() const { return grid->selectedItems(); }

    // What the search button does: the user goes on in the list.
    void find();
    // Asks for what stands in the search fields, from the first page on.
    void search();
    // Asks for what a window of its own found out.
    void search(const ListQuery &query);
    // The same rows again, as they are now.
    void reload();
    // Shows them anew, after a change of what `show` depends on.
    void refill();
    // Empties it; what is still under way is dropped.
    void clear();
    void exportAll();
    // A word below the list, until it is loaded again.
    void say(const QString &text);

    const ListQuery &query() const { return asked; }
    // As they came from the server.
    const QVariantList &rows() const { return loaded; }
    bool isLoaded() const { return hasRows; }

Q_SIGNALS:
    // Its rows are new, or others of them are shown.
    void filled();

private:
    QWidget *makeSearchBar();
    void fill(const QVariantList &rows);
    void showFigures();

    const Table table;
    PageBar *pages;
    ElidedLabel *note;
    ListQuery asked;
    QVariantList loaded;
    bool hasRows = false;
    bool isNew = false;  // the rows of a search, not of a page or a refresh
    bool byUser = false; // who goes on in the list
    Latest latestExport;
};
