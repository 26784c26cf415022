#pragma once

#include "base/reply.h"
#include "ui/panels/opened.h"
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
    using Answer = Reply<QString>; // the pages as XML
    using Ask = std::function<void(const ReportPages::Window &pages, const Answer &answer)>;

    // The buttons stand in the bar, behind the report's own ones. A guest only turns the pages.
    enum Bar { WholeBar, TurnsOnly };
    explicit ReportView(const QList<QWidget *> &buttons = {}, Bar bar = WholeBar, QWidget *parent = nullptr);

    void open(const Ask &ask, const PageZoom &start = {});
    // Asks for everything anew, from the page shown on.
    void reload();
    // Prints by the program itself all pages, also those that nobody looked at, or the shown one, and tells whether
    // that went well. Another report that is opened meanwhile ends it.
    enum Pages { AllPages, ShownPage };
    void print(const QString &jobName, int copies, const Reply<bool> &printed, Pages pages = AllPages);
    int shownPage() const { return shown; }

    // The latest answer; empty until there is one.
    const QString &xml() const { return latest; }
    // Shown in place of the pages, until the next report; paging and zoom rest meanwhile.
    void setEditor(QWidget *editor);

Q_SIGNALS:
    void arrived();
    void linkPressed(const QString &anchor);

protected:
    void opened() override;
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void show(int page);
    void fetch(const ReportPages::Window &pages, std::function<void()> then);
    void fetchAll(const std::function<void(bool isWhole)> &then);
    bool turnByKey(int key);
    void draw();

    Ask ask;
    ReportPages report;
    QString latest;
    int shown = 0;
    int opening = 0; // which report the answers belong to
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
