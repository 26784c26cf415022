#pragma once

#include "base/callback.h"
#include "ui/panels/oc_container.h"
#include "ui/report/page_zoom.h"
#include "ui/report/report_page_widget.h"

class SingleChoiceButtonBar;
class QComboBox;
class QScrollArea;
class CusNumericStepper;

// Shows and prints a report, such as a bill, whose pages the server has laid out. Each page is fetched only once, when
// it is needed.
//
//     view = new ReportView({printBtn, signBtn});
//     view->open([bill](const ReportDocument::PageRange &pages, const ReportView::PagesXmlCallback &show) { ... });
class ReportView : public OCContainer
{
    Q_OBJECT

public:
    using PagesXmlCallback = Callback<QString>; // gets the pages as XML
    // Fetches the pages from `first` to `last`. If `last` is 0, the server decides how many pages it sends.
    using FetchPages = std::function<void(const ReportDocument::PageRange &pages, const PagesXmlCallback &answer)>;

    // `buttons` are added at the end of the toolbar. PagingOnly hides the controls for the zoom, for a view that guests
    // use.
    enum Toolbar { FullToolbar, PagingOnly };
    explicit ReportView(const QList<QWidget *> &buttons = {}, Toolbar kind = FullToolbar, QWidget *parent = nullptr);

    void open(const FetchPages &source, const PageZoom &initialZoom = {});
    // Discards the fetched pages, because the report has changed, and fetches the shown page again.
    void reload();
    // Prints all pages or only the shown one with PrinterUtil. Then calls `printed` with true if that succeeded. Prints
    // nothing and doesn't call `printed` if no page has arrived yet, or if another report is opened before all pages
    // have been fetched.
    enum PagesToPrint { AllPages, ShownPage };
    void print(const QString &jobName, int copies, const Callback<bool> &printed, PagesToPrint pages = AllPages);
    int currentPageIndex() const { return pageIndex; }

    // Returns the latest reply of the server; empty if there was none yet.
    const QString &xml() const { return latestReplyXml; }
    // Shows a widget instead of the pages, until another report is opened or null is passed. Until then, the buttons
    // for paging and zoom are disabled.
    void setReplacementWidget(QWidget *widget);

Q_SIGNALS:
    void pageRangeLoaded(); // some or all pages have arrived
    void linkPressed(const QString &anchor);

protected:
    void opened() override;
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void setUpPageButtons();
    void setUpZoomControls();
    void showPage(int newIndex);
    void fetchPageRange(const ReportDocument::PageRange &pages, std::function<void()> then);
    bool addFetchedPages(const QString &xml);
    void fetchAllPages(const std::function<void(bool areAllFetched)> &then);
    bool changePageByKey(int key);
    void updatePageView();

    FetchPages fetchPagesCallback;
    ReportDocument report;
    QString latestReplyXml;
    int pageIndex = 0;
    int reportLoadCounter = 0; // counts the reports, so that replies for an earlier one are ignored
    bool showsPageNumberBox = true;
    bool nextReplyReplacesPages = false; // reload() was called, so the next reply replaces all pages
    PageZoom zoom;

    QPushButton *firstBtn, *previousBtn, *nextBtn, *lastBtn, *zoomInBtn, *zoomOutBtn;
    SingleChoiceButtonBar *fitBar;
    QComboBox *zoomBox;
    CusNumericStepper *pageNumberBox;
    QScrollArea *scrollArea;
    ReportPageWidget *page;
    QWidget *replacementWidget = nullptr;
};
