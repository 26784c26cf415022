#include "ui/lists/tabs.h"

#include "ui/forms/button_bar.h"
#include "ui/forms/draft.h"

#include <QApplication>

Tabs::Tabs(const QList<Tab> &tabs, QWidget *parent)
    : QStackedWidget(parent)
    , buttons(new ButtonBar({}, 220))
    , tabs(tabs)
    , made(tabs.size())
{
    QStringList captions;
    for (const auto &tab : tabs) {
        captions << tab.caption;
        addWidget(new QWidget);
    }
    buttons->setTexts(captions);
    connect(buttons, &ButtonBar::changed, this, [this](int tab) {
        buttons->setSelectedIndex(currentIndex()); // until what was typed there is settled
        Draft::leave(currentWidget(), {this, [this, tab] { open(tab); }});
    });
    connect(buttons, &ButtonBar::pressed, this, [this](int tab) {
        // Most pages say themselves where the typing starts.
        if (tab == currentIndex() && !currentWidget()->isAncestorOf(QApplication::focusWidget()))
            setFocus(Qt::OtherFocusReason);
    });
}

void Tabs::open(int tab)
{
    if (!std::exchange(made[tab], true)) {
        auto *place = widget(tab), *page = tabs[tab].make();
        // The screen around it has a margin already.
        if (page->layout())
            page->layout()->setContentsMargins({});
        insertWidget(tab, page);
        delete place;
    }
    buttons->setSelectedIndex(tab);
    setCurrentIndex(tab);
    setFocusProxy(currentWidget());
    Q_EMIT opened(tab);
}

void Tabs::showEvent(QShowEvent *event)
{
    QStackedWidget::showEvent(event);
    if (!made[currentIndex()])
        open(currentIndex());
}
