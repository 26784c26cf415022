#include "ui/grids/page_bar.h"

#include "base/text/language.h"
#include "remote/service.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/queued_click.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>
#include <cmath>

PageBar::PageBar(Grid *grid, int pageSize, QWidget *parent)
    : QFrame(parent)
    , showRows([grid](const QVariantList &rows) { grid->setRows(rows); })
    , grid(grid)
    , pageSize(pageSize)
    , pageNumberField(new QLineEdit)
    , recordLabel(new ElidedLabel)
{
    grid->installEventFilter(this);
    const auto makePageButton = [this](std::function<int()> pageToOpen) {
        auto *button = new QPushButton;
        setStyleClass(button, "page");
        connect(button, &QPushButton::clicked, this,
                [this, pageToOpen = std::move(pageToOpen)] { goToPage(pageToOpen()); });
        return button;
    };
    firstPageButton = makePageButton([] { return 1; });
    previousPageButton = makePageButton([this] { return currentPage - 1; });
    nextPageButton = makePageButton([this] { return currentPage + 1; });
    lastPageButton = makePageButton([this] { return numberOfPages; });
    allowRepeatedClicks(previousPageButton);
    allowRepeatedClicks(nextPageButton);
    firstPageButton->setText(QStringLiteral("1"));
    previousPageButton->setIcon(icon("left"));
    nextPageButton->setIcon(icon("right"));

    Row row{noMargin, stretch, recordLabel, firstPageButton, previousPageButton};
    constexpr int numberedButtonCount = 4;
    for (int i = 0; i < numberedButtonCount; ++i) {
        numberedButtons.append(makePageButton([this, i] { return numberedButtons[i]->text().toInt(); }));
        numberedButtons[i]->setCheckable(true);
        row->addWidget(numberedButtons[i]);
    }
    row->addWidget(nextPageButton);
    row->addWidget(lastPageButton);
    row->addWidget(pageNumberField);
    row.attachTo(this);

    setStyleClass(recordLabel, "muted");
    setPlaceholder(pageNumberField, "goto");
    pageNumberField->setFixedWidth(Theme::size(60));
    connect(pageNumberField, &QLineEdit::returnPressed, this, [this] {
        if (const auto page = parsePageNumber(pageNumberField->text(), numberOfPages))
            goToPage(*page);
        pageNumberField->clear();
    });
    updateButtons();
}

void PageBar::showTotalRecords(bool show) { recordLabel->setVisible(show); }

void PageBar::goToPage(int page)
{
    const bool isPageCountKnown = numberOfPages > 0;
    if (page <= 0 || (isPageCountKnown && page > numberOfPages)) {
        updateButtons(); // the clicked button must not stay checked
        return;
    }
    onUserPageChange();
    isPageChangedByUser = true;
    fetchPage(page, WaitForNewRows);
}

void PageBar::fetchPage(int page, KeysForRows keys)
{
    // The grid still shows the previous page until the reply arrives, so the button of that page has to stay checked.
    updateButtons();
    if (!fetchRows)
        return;
    if (keys == WaitForNewRows)
        mustKeysWaitForNewRows = true;
    const auto inputPause = std::make_shared<InputPauseToken>();
    // If keys are queued until the reply to an earlier request, they wait for this one instead.
    if (const auto previousPause = inputPauseDuringFetch.lock())
        *inputPause = std::move(*previousPause);
    inputPauseDuringFetch = inputPause;
    const auto handleReply = [this, page](const Container &answer) { handlePageReply(page, answer); };
    const auto handleReplyAndEndPause = releaseAfter(inputPause, handleReply);
    fetchRows(page, pageSize, {this, latestRequest(handleReplyAndEndPause)});
}

void PageBar::queueAllKeysDuringFetch()
{
    const auto inputPause = inputPauseDuringFetch.lock();
    const bool isFetching = inputPause != nullptr;
    const bool isInputAlreadyPaused = isFetching && *inputPause;
    if (!isFetching || isInputAlreadyPaused)
        return;
    *inputPause = TypeAhead::pauseInput(grid, TypeAhead::DiscardKeys); // a click discards the queued keys
    // If the user goes on elsewhere, their keys needn't wait. So the pause ends before the reply.
    connect(qApp, &QApplication::focusChanged, this, createEarlyRelease(inputPause), Qt::SingleShotConnection);
}

// Queues keys for rows, such as Enter, while the rows for which they are meant are being fetched.
bool PageBar::eventFilter(QObject *object, QEvent *event)
{
    static constexpr int rowKeys[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space,  Qt::Key_Up,      Qt::Key_Down,
                                      Qt::Key_Home,   Qt::Key_End,   Qt::Key_PageUp, Qt::Key_PageDown};
    const auto inputPause = inputPauseDuringFetch.lock();
    const bool isFetching = inputPause != nullptr;
    if (event->type() != QEvent::KeyPress || !isFetching)
        return QFrame::eventFilter(object, event);
    const auto &key = *static_cast<QKeyEvent *>(event);
    const bool isRowKey =
        key.matches(QKeySequence::SelectAll) || std::ranges::find(rowKeys, key.key()) != std::end(rowKeys);
    const bool mustKeyWait = isRowKey && (mustKeysWaitForNewRows || grid->rows().isEmpty());
    if (!mustKeyWait)
        return QFrame::eventFilter(object, event);
    // Only the first key arrives here, because the next ones are queued before they reach the grid. A click discards
    // them.
    *inputPause = TypeAhead::pauseInput(grid, key, TypeAhead::DiscardKeys);
    constexpr int slowReplyMs = 1000;
    QTimer::singleShot(slowReplyMs, this, &PageBar::blockWindowIfKeysWait);
    return true;
}

// Shows that the window is busy, and lets the user stop waiting for a slow server.
void PageBar::blockWindowIfKeysWait()
{
    const auto inputPause = inputPauseDuringFetch.lock();
    const bool areKeysWaiting = inputPause && *inputPause && TypeAhead::isInputPaused();
    if (!areKeysWaiting)
        return;
    const auto stopWaiting = [this] {
        if (const auto pause = inputPauseDuringFetch.lock())
            pause->reset();
    };
    *inputPause = Service::createWindowBlockingToken({this, stopWaiting}); // also queues the keys, like the old token
}

void PageBar::clear()
{
    latestRequest.discardPending();
    currentPage = numberOfPages = totalRecords = 0;
    isPageChangedByUser = mustKeysWaitForNewRows = false;
    recordLabel->clear();
    showRows({});
    updateButtons();
}

void PageBar::handlePageReply(int page, const Container &answer)
{
    totalRecords = answer.totalRows;
    const bool hasPages = pageSize > 0;
    numberOfPages = hasPages ? (answer.totalRows + pageSize - 1) / pageSize : 1; // rounded up
    // The requested page doesn't exist any more, for example because its last row was deleted. So the last existing
    // page is fetched.
    if (page > numberOfPages && numberOfPages > 0) {
        fetchPage(numberOfPages, WaitForNewRows);
        return;
    }
    recordLabel->setText(answer.totalRows > 0 ? Language::text("list_counted", answer.totalRows) : QString());
    mustKeysWaitForNewRows = false;
    showRows(answer.results);
    const bool isOtherPage = page != currentPage;
    currentPage = page;
    if (isOtherPage)
        grid->scrollToTop();
    const bool wasPageChangedByUser = std::exchange(isPageChangedByUser, false);
    const bool isFocusOnPageButton = isAncestorOf(window()->focusWidget()); // otherwise, the user has gone on elsewhere
    if (wasPageChangedByUser && isFocusOnPageButton)
        grid->setFocus(Qt::OtherFocusReason);
    updateButtons();
}

void PageBar::updateButtons()
{
    // If the grid is narrow, for example because a form is beside it, the buttons for the previous and the next page
    // are hidden.
    const bool isNarrow = grid->isVisible() && grid->width() < Theme::size(450);
    constexpr int numberedButtonsIfNarrow = 3;
    const int maxNumberedButtons = isNarrow ? numberedButtonsIfNarrow : int(numberedButtons.size());
    const auto visible = computeVisiblePageButtons(currentPage, numberOfPages, maxNumberedButtons);
    for (int i = 0; i < numberedButtons.size(); ++i) {
        const int page = visible.firstNumber + i;
        numberedButtons[i]->setText(QString::number(page));
        numberedButtons[i]->setChecked(page == currentPage);
        numberedButtons[i]->setVisible(page <= visible.lastNumber);
    }
    lastPageButton->setText(QString::number(numberOfPages));
    firstPageButton->setVisible(visible.hasFirstPageButton);
    previousPageButton->setVisible(visible.hasPreviousButton && !isNarrow);
    nextPageButton->setVisible(visible.hasNextButton && !isNarrow);
    lastPageButton->setVisible(visible.hasLastPageButton);
    pageNumberField->setVisible(numberOfPages > numberedButtons.size());
}

VisiblePageButtons computeVisiblePageButtons(int currentPage, int pageCount, int numberedButtonCount)
{
    if (pageCount == 1)
        return {.firstNumber = 1, .lastNumber = 0}; // no buttons, because there is only one page
    if (pageCount <= numberedButtonCount)
        return {.firstNumber = 1, .lastNumber = pageCount};
    // The current page is in the middle of the shown ones, unless it is near the first or the last page. For example,
    // page 5 of 9 is shown among 4, 5, 6 and 7.
    const int firstIfCentred = int(currentPage - numberedButtonCount / 2.0 + 1);
    const int first = std::clamp(firstIfCentred, 1, pageCount - numberedButtonCount + 1);
    const int last = first + numberedButtonCount - 1;
    return {.firstNumber = first,
            .lastNumber = last,
            .hasFirstPageButton = first > 1,
            .hasPreviousButton = first > 2, // if only page 1 isn't shown, the button for the first page is sufficient
            .hasNextButton = last < pageCount - 1,
            .hasLastPageButton = last < pageCount};
}

std::optional<int> parsePageNumber(const QString &text, int pageCount)
{
    bool isNumber = false;
    const double page = text.toDouble(&isNumber); // toInt() would refuse "3.7" and very large numbers
    if (!isNumber || std::isnan(page))
        return {};
    const double lastPage = std::max(1, pageCount);
    return int(std::clamp(page, 1.0, lastPage));
}
