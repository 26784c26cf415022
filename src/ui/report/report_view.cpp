#include "ui/report/report_view.h"

#include "base/text/language.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/queued_click.h"
#include "ui/panels/the_alert.h"
#include "ui/report/printer_util.h"
#include "ui/theme/icon.h"
#include "ui/theme/texts.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpressionValidator>
#include <QScrollArea>
#include <QScrollBar>

namespace {

constexpr int spaceAroundPage = 20, maxFitButtonWidth = 110, firstPageNumber = 1;
constexpr int pagesPerFetch = 50; // the number of pages that are fetched at once for printing

QPushButton *iconButton(const char *name, const char *tip)
{
    auto *button = new QPushButton(icon(name), {});
    setStyleClass(button, "page");
    setTip(button, tip);
    return button;
}

} // namespace

ReportView::ReportView(const QList<QWidget *> &buttons, Toolbar kind, QWidget *parent)
    : OCContainer(parent)
    , firstBtn(iconButton("first", "page_first"))
    , previousBtn(iconButton("left", "page_previous"))
    , nextBtn(iconButton("right", "page_next"))
    , lastBtn(iconButton("last", "page_last"))
    , zoomInBtn(iconButton("add", "zoom_in"))
    , zoomOutBtn(iconButton("remove", "zoom_out"))
    , fitBar(new SingleChoiceButtonBar({"fit_actual_size", "fit_page", "fit_width"}, maxFitButtonWidth))
    , zoomBox(new QComboBox)
    , pageNumberBox(new CusNumericStepper(firstPageNumber))
    , scrollArea(new QScrollArea)
    , page(new ReportPageWidget)
{
    setUpPageButtons();
    setUpZoomControls();
    for (auto *button : {previousBtn, nextBtn, zoomInBtn, zoomOutBtn})
        allowRepeatedClicks(button);

    pageNumberBox->installEventFilter(this);
    setTip(pageNumberBox, "page_go");
    pageNumberBox->setButtonSymbols(QSpinBox::NoButtons);
    pageNumberBox->setAlignment(Qt::AlignCenter);
    pageNumberBox->setFixedWidth(Theme::size(85));
    pageNumberBox->hide();

    connect(page, &ReportPageWidget::linkPressed, this, &ReportView::linkPressed);
    scrollArea->setWidget(page);
    scrollArea->setAlignment(Qt::AlignCenter);
    scrollArea->setFrameShape(QFrame::NoFrame);
    scrollArea->installEventFilter(this);
    setFocusProxy(scrollArea);
    page->hide();

    Row bar{noMargin, firstBtn,  previousBtn, pageNumberBox, nextBtn, lastBtn,
            fitBar,   zoomInBtn, zoomOutBtn,  zoomBox,       stretch};
    for (auto *button : buttons)
        bar->addWidget(button);
    bar->setSpacing(Theme::size(6));
    if (kind == PagingOnly)
        for (QWidget *zoomControl : std::initializer_list<QWidget *>{fitBar, zoomInBtn, zoomOutBtn, zoomBox})
            zoomControl->hide();
    showsPageNumberBox = kind == FullToolbar;
    Column{bar, {scrollArea, 1}}.attachTo(this);
}

void ReportView::setUpPageButtons()
{
    for (auto *button : {firstBtn, previousBtn, nextBtn, lastBtn})
        button->setEnabled(false); // until the first pages have arrived
    connect(firstBtn, &QPushButton::clicked, this, [this] { showPage(0); });
    connect(previousBtn, &QPushButton::clicked, this, [this] { showPage(pageIndex - 1); });
    connect(nextBtn, &QPushButton::clicked, this, [this] { showPage(pageIndex + 1); });
    connect(lastBtn, &QPushButton::clicked, this, [this] { showPage(report.pageCount - 1); });
}

void ReportView::setUpZoomControls()
{
    connect(zoomInBtn, &QPushButton::clicked, this, [this] {
        zoom.zoomIn();
        updatePageView();
    });
    connect(zoomOutBtn, &QPushButton::clicked, this, [this] {
        zoom.zoomOut();
        updatePageView();
    });
    connect(fitBar, &SingleChoiceButtonBar::changedByUser, this, [this](int buttonIndex) {
        zoom.fit = PageZoom::Fit(buttonIndex); // the buttons have the order of PageZoom::Fit
        updatePageView();
    });

    for (const auto step : PageZoom::steps)
        zoomBox->addItem(QString::number(step * 100) + u'%', step);
    zoomBox->setEditable(true);
    zoomBox->setInsertPolicy(QComboBox::NoInsert);
    zoomBox->setMaxVisibleItems(20);
    zoomBox->setFixedWidth(Theme::size(100));
    zoomBox->lineEdit()->setValidator(new QRegularExpressionValidator(QRegularExpression("[\\d.]*%?"), zoomBox));
    zoomBox->lineEdit()->installEventFilter(this);
    connect(zoomBox, &QComboBox::activated, this, [this](int step) {
        zoom = {PageZoom::None, zoomBox->itemData(step).toDouble()};
        updatePageView();
    });
}

void ReportView::open(const FetchPages &source, const PageZoom &initialZoom)
{
    setReplacementWidget(nullptr);
    fetchPagesCallback = source;
    zoom = initialZoom;
    fitBar->setSelectedIndex(zoom.fit); // the buttons have the order of PageZoom::Fit
    report = {};
    latestReplyXml.clear();
    page->hide();
    pageNumberBox->hide();
    for (auto *button : {firstBtn, previousBtn, nextBtn, lastBtn})
        button->setEnabled(false);
    pageIndex = 0;
    reload();
}

void ReportView::reload()
{
    ++reportLoadCounter;
    nextReplyReplacesPages = true;
    constexpr int chosenByServer = 0; // the other pages are fetched when the user opens them
    fetchPageRange({.first = pageIndex, .last = chosenByServer}, [this] {
        const bool isPageGone = pageIndex >= report.pageCount; // the report has fewer pages than before
        if (isPageGone)
            showPage(0);
    });
}

// Fetches pages, adds them to the report, and then calls `then`. If the server returns no valid pages, `then` isn't
// called.
void ReportView::fetchPageRange(const ReportDocument::PageRange &pages, std::function<void()> then)
{
    const auto handleReply = [this, then = std::move(then), requestedReport = reportLoadCounter](const QString &xml) {
        const bool isReplyOutdated = requestedReport != reportLoadCounter;
        if (isReplyOutdated)
            return;
        const bool areValid = addFetchedPages(xml);
        if (!areValid)
            return;
        then();
        Q_EMIT pageRangeLoaded();
    };
    fetchPagesCallback(pages, {this, handleReply});
}

bool ReportView::addFetchedPages(const QString &xml)
{
    const auto fetchedPages = ReportDocument::fromXml(xml);
    if (!fetchedPages) {
        TheAlert::show(Language::text("data_exception_quit")); // "The data is damaged. ..."
        return false;
    }
    if (nextReplyReplacesPages)
        report = {};
    nextReplyReplacesPages = false;
    latestReplyXml = xml;
    report.addPages(*fetchedPages);
    updatePageView();
    return true;
}

// The pages get the focus, and not the first button of the toolbar. Otherwise, a key that the user presses before the
// pages arrive might press that button.
void ReportView::opened() { scrollArea->setFocus(Qt::OtherFocusReason); }

// Shows a page, and fetches it first if necessary. If that fails, the current page stays.
void ReportView::showPage(int newIndex)
{
    const auto showFetchedPage = [this, newIndex] {
        pageIndex = newIndex;
        scrollArea->verticalScrollBar()->setValue(0);
        updatePageView();
    };
    if (const auto missingPages = report.pageRangeToLoad(newIndex))
        fetchPageRange(*missingPages, showFetchedPage);
    else if (newIndex >= 0 && newIndex < report.pageCount)
        showFetchedPage();
}

// Fetches the missing pages in several steps, and then calls `then`.
void ReportView::fetchAllPages(const std::function<void(bool areAllFetched)> &then)
{
    const int firstMissingPage = report.firstMissingPage();
    if (firstMissingPage >= report.pageCount) {
        then(true);
        return;
    }
    const int lastPageToFetch = std::min(firstMissingPage + pagesPerFetch, report.pageCount) - 1;
    fetchPageRange({firstMissingPage, lastPageToFetch}, [=, this] {
        const bool isStillMissing = report.firstMissingPage() == firstMissingPage; // the reply didn't contain it
        if (isStillMissing)
            then(false);
        else
            fetchAllPages(then);
    });
}

void ReportView::print(const QString &jobName, int copies, const Callback<bool> &printed, PagesToPrint pages)
{
    const bool isPageShown = report.pages.contains(pageIndex);
    if (!isPageShown)
        return;
    if (pages == ShownPage) {
        auto singlePage = report;
        singlePage.pages = {{pageIndex, report.pages[pageIndex]}};
        printed(PrinterUtil::print(singlePage, jobName, copies));
        return;
    }
    fetchAllPages(
        [=, this](bool areAllFetched) { printed(areAllFetched && PrinterUtil::print(report, jobName, copies)); });
}

void ReportView::updatePageView()
{
    if (replacementWidget || !report.pages.contains(pageIndex))
        return;
    const int margins = 2 * spaceAroundPage;
    zoom.fitTo({report.pageWidth, report.pageHeight}, scrollArea->size() - QSize(margins, margins));
    page->showPage(report, pageIndex, zoom.factor);
    page->show();

    for (auto *button : {firstBtn, previousBtn})
        button->setEnabled(pageIndex > 0);
    for (auto *button : {nextBtn, lastBtn})
        button->setEnabled(pageIndex < report.pageCount - 1);
    pageNumberBox->setVisible(showsPageNumberBox && report.pageCount > 1);
    pageNumberBox->setMaximum(std::max(1, report.pageCount));
    pageNumberBox->setSuffix(QStringLiteral(" / %1").arg(report.pageCount));
    pageNumberBox->setValue(pageIndex + 1);
    zoomInBtn->setEnabled(zoom.factor < *std::rbegin(PageZoom::steps));
    zoomOutBtn->setEnabled(zoom.factor > *std::begin(PageZoom::steps));
    fitBar->setSelectedIndex(zoom.fit);
    zoomBox->setCurrentIndex(zoomBox->findData(zoom.factor));
    zoomBox->setEditText(zoom.text());
    zoomBox->lineEdit()->setCursorPosition(0);
}

void ReportView::setReplacementWidget(QWidget *widget)
{
    delete replacementWidget;
    replacementWidget = widget;
    const bool isReportLoaded = !latestReplyXml.isEmpty();
    page->setVisible(isReportLoaded && !replacementWidget);
    if (replacementWidget) {
        static_cast<QBoxLayout *>(layout())->addWidget(replacementWidget, 1);
        replacementWidget->show(); // a hidden widget can't get the focus
    }
    scrollArea->setVisible(!replacementWidget);
    for (QWidget *control : std::initializer_list<QWidget *>{firstBtn, previousBtn, pageNumberBox, nextBtn, lastBtn,
                                                             zoomInBtn, zoomOutBtn, fitBar, zoomBox})
        control->setEnabled(!replacementWidget);
    updatePageView();
}

void ReportView::resizeEvent(QResizeEvent *event)
{
    OCContainer::resizeEvent(event);
    updatePageView();
}

// At the end of a page, PageDown opens the next page; at its start, PageUp opens the previous one.
bool ReportView::changePageByKey(int key)
{
    const auto *scrollBar = scrollArea->verticalScrollBar();
    const bool isAtEnd = scrollBar->value() == scrollBar->maximum();
    const bool isAtStart = scrollBar->value() == scrollBar->minimum();
    if (key == Qt::Key_PageDown && isAtEnd && pageIndex < report.pageCount - 1) {
        showPage(pageIndex + 1);
        return true;
    }
    if (key == Qt::Key_PageUp && isAtStart && pageIndex > 0) {
        showPage(pageIndex - 1);
        return true;
    }
    return false;
}

// Handles the keys for the pages and for the fields with the zoom and the page number. Enter must not reach the screen
// around this view, because it might press a button there.
bool ReportView::eventFilter(QObject *object, QEvent *event)
{
    // If the user leaves the field without Enter, it shows the number of the current page again.
    if (event->type() == QEvent::FocusOut && object == pageNumberBox)
        pageNumberBox->setValue(pageIndex + 1);
    if (event->type() != QEvent::KeyPress)
        return OCContainer::eventFilter(object, event);
    const auto key = static_cast<QKeyEvent *>(event)->key();
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (!isEnter) {
        const bool hasChangedPage = object == scrollArea && changePageByKey(key);
        return hasChangedPage || OCContainer::eventFilter(object, event);
    }
    if (object == pageNumberBox) {
        pageNumberBox->interpretText();
        showPage(pageNumberBox->value() - 1);
    } else if (object == zoomBox->lineEdit()) {
        zoom.setFromText(zoomBox->currentText());
        updatePageView();
    }
    return true;
}
