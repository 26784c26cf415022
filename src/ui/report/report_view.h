#pragma once

#include "base/callback.h"
#include "ui/panels/oc_container.h"
#include "ui/report/page_box.h"
#include "ui/report/page_zoom.h"

class ButtonBar;
class QComboBox;
class QScrollArea;
class CusNumericStepper;

// Pages of the server to look through and to print, whatever they say. Those that were shown once are kept.
//
//     view = new ReportView({printBtn, signBtn});
//     view->open([bill](const ReportPages::Window &pages, const ReportView::Answer &show) { ... });
class ReportView : public OCContainer
{
    Q_OBJECT

public:
    using PagesCallback = Callback<QString>; // the pages as XML
    using FetchPages = std::function<void(const ReportPages::PageRange &pages, const PagesCallback &answer)>;

    // The buttons stand in the bar, behind the report's own ones. A guest only turns the pages.
    enum Toolbar { FullToolbar, PagingOnly };
    explicit ReportView(const QList<QWidget *> &buttons = {}, Toolbar bar = FullToolbar, QWidget *parent = nullptr);

    void open(const FetchPages &ask, const PageZoom &start = {});
    // Asks for everything anew, from the page shown on.
    void reload();
    // Prints by the program itself all pages, also those that nobody looked at, or the shown one, and tells whether
    // that went well. Another report that is opened meanwhile ends it.
    enum Pages { AllPages, ShownPage };
    void print(const QString &jobName, int copies, const Callback<bool> &printed, Pages pages = AllPages);
    int shownPage() const { return shown; }

    // The latest answer; empty until there is one.
    const QString &xml() const { return latestXml; }
    // Shown in place of the pages, until the next report; paging and zoom rest meanwhile.
    void setEditor(QWidget *editor);

Q_SIGNALS:
    void pagesLoaded();
    void linkPressed(const QString &anchor);

protected:
    void opened() override;
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void show(int page);
    void fetch(const ReportPages::PageRange &pages, std::function<void()> then);
    void fetchAll(const std::function<void(bool isWhole)> &then);
    bool turnByKey(int key);
    void draw();

    FetchPages fetchPages;
    ReportPages report;
    QString latestXml;
    int shown = 0;
    int reportNumber = 0; // which report the answers belong to
    bool hasPageBox = true;
    bool isStale = false; // what is shown goes when the next pages come
    PageZoom zoom;

    QPushButton *firstBtn, *previousBtn, *nextBtn, *lastBtn, *zoomInBtn, *zoomOutBtn;
    ButtonBar *fitBar;
    QComboBox *zoomBox;
    CusNumericStepper *pageBox;
    QScrollArea *area;
    PageBox *page;
    QWidget *editor = nullptr;
};
