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
    , inputPage(new QLineEdit)
    , recordLabel(new ElidedLabel)
{
    grid->installEventFilter(this);
    const auto makePageButton = [this](std::function<int()> page) {
        auto *button = new QPushButton;
        setStyleClass(button, "page");
        connect(button, &QPushButton::clicked, this, [this, page = std::move(page)] { goToPage(page()); });
        return button;
    };
    firstPageButton = makePageButton([] { return 1; });
    previousPageButton = makePageButton([this] { return currentPage - 1; });
    nextButton = makePageButton([this] { return currentPage + 1; });
    lastPageButton = makePageButton([this] { return totalPage; });
    allowRepeatedClicks(previousPageButton);
    allowRepeatedClicks(nextButton);
    firstPageButton->setText(QStringLiteral("1"));
    previousPageButton->setIcon(icon("left"));
    nextButton->setIcon(icon("right"));

    Row row{noMargin, stretch, recordLabel, firstPageButton, previousPageButton};
    for (int i = 0; i < 4; ++i) {
        pageButtons.append(makePageButton([this, i] { return pageButtons[i]->text().toInt(); }));
        pageButtons[i]->setCheckable(true);
        row->addWidget(pageButtons[i]);
    }
    row->addWidget(nextButton);
    row->addWidget(lastPageButton);
    row->addWidget(inputPage);
    row.attachTo(this);

    setStyleClass(recordLabel, "muted");
    setPlaceholder(inputPage, "goto");
    inputPage->setFixedWidth(Theme::size(60));
    connect(inputPage, &QLineEdit::returnPressed, this, [this] {
        if (const auto page = parsePageNumber(inputPage->text(), totalPage))
            goToPage(*page);
        inputPage->clear();
    });
    updateButtons();
}

void PageBar::showTotalRecords(bool show) { recordLabel->setVisible(show); }

void PageBar::goToPage(int page)
{
    if (page > 0 && (totalPage <= 0 || page <= totalPage)) {
        onUserPageChange();
        isPageChangedByUser = true;
        fetchPage(page);
    } else
        updateButtons();
}

void PageBar::fetchPage(int page, bool areRowsOutdated)
{
    // The grid still shows the previous page until the reply arrives, so the button of that page has to stay checked.
    updateButtons();
    if (!fetchRows)
        return;
    areShownRowsOutdated |= areRowsOutdated;
    // Keys that are already queued for an earlier request wait for this one instead.
    const auto inputPause = std::make_shared<std::shared_ptr<void>>();
    if (const auto previousPause = inputPauseTokenDuringFetch.lock())
        inputPause->swap(*previousPause);
    inputPauseTokenDuringFetch = inputPause;
    fetchRows(page, pageSize, {this, latestRequest(releaseAfter(inputPause, [this, page](const Container &answer) {
                                   handlePageReply(page, answer);
                               }))});
}

void PageBar::queueAllKeysDuringFetch()
{
    const auto inputPause = inputPauseTokenDuringFetch.lock();
    if (!inputPause || *inputPause)
        return;
    *inputPause = TypeAhead::pauseInput(grid, TypeAhead::DiscardKeys);
    connect(qApp, &QApplication::focusChanged, this, createEarlyRelease(inputPause), Qt::SingleShotConnection);
}

// Queues keys for rows, such as Enter, while the rows for which they are meant are being fetched.
bool PageBar::eventFilter(QObject *object, QEvent *event)
{
    static constexpr int rowKeys[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Space,  Qt::Key_Up,      Qt::Key_Down,
                                      Qt::Key_Home,   Qt::Key_End,   Qt::Key_PageUp, Qt::Key_PageDown};
    const auto inputPause = inputPauseTokenDuringFetch.lock();
    if (inputPause && event->type() == QEvent::KeyPress && (areShownRowsOutdated || grid->rows().isEmpty())) {
        const auto &key = *static_cast<QKeyEvent *>(event);
        if (key.matches(QKeySequence::SelectAll) || std::ranges::find(rowKeys, key.key()) != std::end(rowKeys)) {
            *inputPause = TypeAhead::pauseInput(grid, key, TypeAhead::DiscardKeys);
            QTimer::singleShot(1000, this, &PageBar::blockWindowIfKeysWait);
            return true;
        }
    }
    return QFrame::eventFilter(object, event);
}

// Shows that the window is busy, and lets the user stop waiting for a slow server.
void PageBar::blockWindowIfKeysWait()
{
    const auto inputPause = inputPauseTokenDuringFetch.lock();
    if (inputPause && *inputPause && TypeAhead::isInputPaused())
        *inputPause = Service::createWindowBlockingToken({this, [this] {
                                                              if (const auto pause = inputPauseTokenDuringFetch.lock())
                                                                  pause->reset();
                                                          }});
}

void PageBar::clear()
{
    latestRequest.discardPending();
    currentPage = totalPage = totalRecords = 0;
    isPageChangedByUser = areShownRowsOutdated = false;
    recordLabel->clear();
    showRows({});
    updateButtons();
}

void PageBar::handlePageReply(int page, const Container &answer)
{
    totalRecords = answer.totalRows;
    totalPage = pageSize > 0 ? (answer.totalRows + pageSize - 1) / pageSize : 1;
    // The requested page doesn't exist any more, for example because its last row was deleted. So the last existing
    // page is fetched.
    if (page > totalPage && totalPage > 0) {
        fetchPage(totalPage);
        return;
    }
    recordLabel->setText(answer.totalRows > 0 ? Language::text("list_counted", answer.totalRows) : QString());
    areShownRowsOutdated = false;
    showRows(answer.results);
    if (std::exchange(currentPage, page) != page)
        grid->scrollToTop();
    const bool wasPageChangedByUser = std::exchange(isPageChangedByUser, false);
    if (wasPageChangedByUser && isAncestorOf(window()->focusWidget()))
        grid->setFocus(Qt::OtherFocusReason);
    updateButtons();
}

void PageBar::updateButtons()
{
    // If the grid is narrow, for example because a form is beside it, the buttons for the previous and the next page
    // are hidden.
    const bool isNarrow = grid->isVisible() && grid->width() < Theme::size(450);
    const auto window = computeVisiblePageButtons(currentPage, totalPage, isNarrow ? 3 : int(pageButtons.size()));
    for (int i = 0; i < pageButtons.size(); ++i) {
        const int page = window.first + i;
        pageButtons[i]->setText(QString::number(page));
        pageButtons[i]->setChecked(page == currentPage);
        pageButtons[i]->setVisible(page <= window.last);
    }
    lastPageButton->setText(QString::number(totalPage));
    firstPageButton->setVisible(window.begin);
    previousPageButton->setVisible(window.previous && !isNarrow);
    nextButton->setVisible(window.next && !isNarrow);
    lastPageButton->setVisible(window.end);
    inputPage->setVisible(totalPage > pageButtons.size());
}

VisiblePageButtons computeVisiblePageButtons(int currentPage, int totalPage, int showPages)
{
    if (totalPage == 1)
        return {.first = 1, .last = 0}; // no buttons, because there is only one page
    if (totalPage <= showPages)
        return {.first = 1, .last = totalPage};
    // The current page is in the middle of the shown ones, unless it is near the first or the last page.
    const double halfWindow = showPages / 2.0;
    int first = int(currentPage - halfWindow + 1);
    if (currentPage - halfWindow < 0)
        first = 1;
    else if (currentPage + halfWindow > totalPage)
        first = totalPage - showPages + 1;
    const int last = first + showPages - 1;
    return {first, last, first > 1, first > 2, last < totalPage - 1, last < totalPage};
}

std::optional<int> parsePageNumber(const QString &text, int totalPage)
{
    bool isNumber = false;
    const double page = text.toDouble(&isNumber);
    return isNumber && !std::isnan(page) ? std::optional(int(std::clamp(page, 1.0, double(std::max(1, totalPage)))))
                                         : std::nullopt;
}
