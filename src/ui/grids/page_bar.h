#pragma once

#include "base/callback.h"
#include "base/entity.h"

#include <QFrame>

class ElidedLabel;
class Grid;
class QLineEdit;
class QPushButton;

// Below a grid whose rows the server hands out by pages. The screen says how a page is asked for:
//
//     auto *pages = new PageBar(list, 20);
//     pages->fetch = [this](int page, int size, auto show) { findCards({}, query(), page, size, show); };
//     pages->restart();
//
// An answer that comes after another page was asked for is dropped.
class PageBar : public QFrame
{
    Q_OBJECT

public:
    // All rows are one page, with a size of 0.
    explicit PageBar(Grid *grid, int pageSize = 20, QWidget *parent = nullptr);

    std::function<void(int page, int pageSize, Callback<Container> show)> fetch;
    // Another page of what stands in the grid is asked for.
    std::function<void()> beforePageChange = [] {};
    // Puts the rows of a page into the grid, unless a list has more to do with them.
    std::function<void(const QVariantList &rows)> show;

    void setPageSize(int size) { pageSize = size; }
    // Page 1, for a new question.
    void restart() { fetchPage(1); }
    void reload() { fetchPage(std::max(1, currentPage)); }
    // No pages; answers that are still out are dropped.
    void clear();
    // Nothing happens for a page that isn't there.
    void goToPage(int page);

    int getCurrentPage() const { return currentPage; }
    int getTotalPage() const { return totalPage; }
    int getTotalRecords() const { return totalRecords; }
    void showTotalRecords(bool show);

private:
    void fetchPage(int page);
    void showPage(int page, const Container &answer);
    void showButtons();

    Grid *grid;
    int pageSize;
    int currentPage = 0, totalPage = 0, totalRecords = 0;
    bool isPageChangedByUser = false; // by the user, who goes on in the grid
    StaleReplyFilter latest;
    QPushButton *beginButton, *previousButton, *nextButton, *endButton;
    QList<QPushButton *> pageButtons;
    QLineEdit *inputPage;
    ElidedLabel *recordLabel;
};

// The numbered buttons of a list of pages, and which of the others have something to lead to.
struct PageWindow
{
    int first, last;
    bool begin, previous, next, end;
};
PageWindow pageWindow(int currentPage, int totalPage, int showPages = 4);
// The page that a typed text asks for; none for an empty text or one that is no number.
std::optional<int> parsePageNumber(const QString &text, int totalPage);
