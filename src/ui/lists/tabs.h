#pragma once

#include <QStackedWidget>
#include <functional>

class SingleChoiceButtonBar;

// Several pages, such as similar lists, and a row of buttons to switch between them. A page is created when it is shown
// for the first time. If the current page has unsaved input, the user is asked before another one opens. For a screen
// that contains only tabs, use TabbedScreen (app/records/list_screen.h).
//
//     tabs = new Tabs({{"rented", [this] { return createList(Rented); }}, {"rental_articles", [this] { ... }}});
//     connect(tabs, &Tabs::opened, this, ...);
//     Column{Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
class Tabs : public QStackedWidget
{
    Q_OBJECT

public:
    struct Tab
    {
        QString caption;
        std::function<QWidget *()> createPage;
    };
    explicit Tabs(const QList<Tab> &tabs, QWidget *parent = nullptr);

    // The buttons that switch between the pages. Add them to the layout of the screen.
    SingleChoiceButtonBar *const buttons;
    // Opens a page without asking about unsaved input on the current one.
    void open(int tab);
    // Returns the page of a tab, or null if it hasn't been created yet.
    template <class Page>
    Page *page(int tab) const
    {
        return qobject_cast<Page *>(widget(tab));
    }
    template <class Page>
    Page *page() const
    {
        return page<Page>(currentIndex());
    }

Q_SIGNALS:
    void opened(int tab);

protected:
    void showEvent(QShowEvent *event) override;

private:
    const QList<Tab> tabDefinitions;
    QList<bool> isPageCreated;
};
