#pragma once

#include <QStackedWidget>
#include <functional>

class ButtonBar;

// Lists of one kind, or other pages, behind a row of buttons; each is made when it is first shown, and asked before it
// is left with something typed. A screen that is nothing else is a TabScreen (app/records/list_screen.h).
//
//     tabs = new Tabs({{"rented", [this] { return makeList(Rented); }}, {"rental_articles", [this] { ... }}});
//     connect(tabs, &Tabs::opened, this, ...);
//     Column{Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
class Tabs : public QStackedWidget
{
    Q_OBJECT

public:
    struct Tab
    {
        QString caption;
        std::function<QWidget *()> make;
    };
    explicit Tabs(const QList<Tab> &tabs, QWidget *parent = nullptr);

    // To be laid out beside it.
    ButtonBar *const buttons;
    void open(int tab);
    // The page of a tab, or none while nobody has seen it.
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
    const QList<Tab> tabs;
    QList<bool> isCreated;
};
