#pragma once

#include "base/callback.h"
#include "base/entity.h"

#include <QFrame>

class ElidedLabel;
class Grid;
class QLineEdit;
class QPushButton;

// Buttons to go to other pages of a grid whose rows are fetched page by page. The screen sets the function that fetches
// a page:
//
//     auto *pages = new PageBar(list, 20);
//     pages->fetchRows = [this](int page, int pageSize, auto show) { findCards(query(), page, pageSize, show); };
//     pages->fetchFirstPage();
//
// If the user requests another page before the reply arrives, that reply is ignored. Keys for rows, such as arrow keys,
// are queued until the request ends: until `show` has been called, or was destroyed because the request has failed.
class PageBar : public QFrame
{
    Q_OBJECT

public:
    // If `pageSize` is 0, all rows are on one page.
    explicit PageBar(Grid *grid, int pageSize = 20, QWidget *parent = nullptr);

    std::function<void(int page, int pageSize, Callback<Container> show)> fetchRows;
    // Called when the user has clicked a button for another page, before the page is fetched.
    std::function<void()> onUserPageChange = [] {};
    // Called with the rows of a page when they have arrived. The default function shows them in the grid.
    std::function<void(const QVariantList &rows)> showRows;

    void setPageSize(int size) { pageSize = size; }
    void fetchFirstPage() { fetchPage(1, WaitForNewRows); }
    // What happens to keys for rows, such as Enter, while a page is being fetched.
    enum KeysForRows { ApplyToShownRows, WaitForNewRows };
    // Fetches the shown page again.
    void reload(KeysForRows keys = ApplyToShownRows) { fetchPage(std::max(1, currentPage), keys); }
    // Queues all keys until the requested page arrives. Call this in fetchRows().
    void queueAllKeysDuringFetch();
    void clear();
    // Does the same as the buttons: calls onUserPageChange() and fetches the page. Does nothing if it doesn't exist.
    void goToPage(int page);

    int currentPageNumber() const { return currentPage; }
    int pageCount() const { return numberOfPages; }
    int totalRecordCount() const { return totalRecords; }
    void showTotalRecords(bool show); // the number of rows on all pages

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void fetchPage(int page, KeysForRows keys);
    void handlePageReply(int page, const Container &answer);
    void blockWindowIfKeysWait();
    void updateButtons();

    Grid *grid;
    int pageSize;
    int currentPage = 0;
    int numberOfPages = 0;
    int totalRecords = 0;
    // The user has clicked a page button, so the grid gets the focus when the page is shown.
    bool isPageChangedByUser = false;
    bool mustKeysWaitForNewRows = false;
    // The input is paused as long as this token exists. Null if no key has to wait.
    using InputPauseToken = std::shared_ptr<void>;
    // Belongs to the request for a page, and expires when the request ends.
    std::weak_ptr<InputPauseToken> inputPauseDuringFetch;
    StaleReplyFilter latestRequest;
    QPushButton *firstPageButton, *previousPageButton, *nextPageButton, *lastPageButton;
    QList<QPushButton *> numberedButtons; // for the current page and those near it
    QLineEdit *pageNumberField;           // the user types the number of a page here
    ElidedLabel *recordLabel;
};

// Which buttons a PageBar shows.
struct VisiblePageButtons
{
    int firstNumber, lastNumber; // the buttons with the numbers of these pages, and of those between them
    bool hasFirstPageButton = false;
    bool hasPreviousButton = false, hasNextButton = false;
    bool hasLastPageButton = false;
};
VisiblePageButtons computeVisiblePageButtons(int currentPage, int pageCount, int numberedButtonCount = 4);
// Returns the page number that the user has typed. A number that is too large or too small is replaced by the last or
// first page. Returns nothing if the text isn't a number.
std::optional<int> parsePageNumber(const QString &text, int pageCount);
