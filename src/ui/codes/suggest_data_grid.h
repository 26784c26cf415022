#pragma once

#include "ui/codes/code_list_definition.h"

#include <QFrame>

struct PreferredSizeGrid;
class QLabel;
class QPushButton;

// The list below a code field. Typing doesn't shorten the list, but highlights the best match.
class SuggestDataGrid : public QFrame
{
    Q_OBJECT

public:
    explicit SuggestDataGrid(const CodeListDefinition &list, QWidget *parent = nullptr);

    // Replaces the rows. If there are none, a message says so, unless `areLoaded` is false because the reply is still
    // pending.
    void setSuggestedRecords(const SearchableCodeRecords &records, bool areLoaded = true);
    // Highlights the record with this code. For a TypedText, which the user may still continue, also accepts a record
    // whose code or description begins with it. For a CompleteCode, closes all categories except that of the record.
    enum SearchedText { CompleteCode, TypedText };
    void highlightMatchingRow(const QString &text, SearchedText kind);

    QVariantList selectedItems() const;
    // Whether the user has selected a row with the mouse or the arrow keys. False if a row is only highlighted because
    // it matches the typed text.
    bool hasUserSelection() const { return isSelectedByUser; }
    // For codes under which money is entered in an account: returns the row that the user has selected but not
    // accepted, if it isn't the row of `code`. It may be a category. Returns an invalid value if there is no such row,
    // and for all other kinds of codes.
    QVariant unconfirmedRow(const QString &code) const;
    // Handles a key press that the field passes on to the list. Returns false if the field has to handle it.
    bool transfer_keyDownHandler(QKeyEvent *key);

    // Called by the controls above the list. Shows only the rows for which the function returns true.
    void setRowFilter(std::function<bool(const QVariant &row)> filter);

Q_SIGNALS:
    // The user has accepted the selected rows, for example with a click.
    void selected();
    // The user has clicked a category, or opened or closed it with Enter. The field then selects its text, so that the
    // user can type a code of this category.
    void categoryActivated();
    void closed(); // emitted by the field when it closes the list

private:
    void showRowsPassingFilter();
    void fitHeightToRows(const QVariantList &rows);
    void closeAllCategories();
    void openCategoriesOfRow(const QVariant &row);
    bool toggleCurrentCategory();
    void handleClick(int row);

    const CodeListDefinition list;
    SearchableCodeRecords searchableRecords;
    std::function<bool(const QVariant &)> filter;
    PreferredSizeGrid *grid;
    QLabel *noRecordsLabel;
    QPushButton *btnOk, *btnReverse; // btnReverse inverts the selection
    QString fieldText;               // the text of the code field
    bool areRecordsLoaded = false;
    bool isUserTyping = false;
    bool isSelectedByUser = false; // see hasUserSelection()
};
