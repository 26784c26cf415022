#include "ui/lists/tabs.h"

#include "ui/forms/button_bar.h"
#include "ui/forms/unsaved_changes.h"

#include <QAbstractButton>
#include <QApplication>

Tabs::Tabs(const QList<Tab> &tabs, QWidget *parent)
    : QStackedWidget(parent)
    , buttons(new ButtonBar({}, 220))
    , tabs(tabs)
    , isCreated(tabs.size())
{
    QStringList captions;
    for (const auto &tab : tabs) {
        captions << tab.caption;
        addWidget(new QWidget);
    }
    buttons->setTexts(captions);
    connect(buttons, &ButtonBar::changed, this, [this](int tab) {
        buttons->setSelectedIndex(currentIndex()); // until what was typed there is settled
        UnsavedChanges::confirmLeave(currentWidget(), {this, [this, tab] { open(tab); }});
    });
    // Most pages say themselves where the typing starts, also for the second press of a double click.
    const auto begin = [this] {
        if (!currentWidget()->isAncestorOf(QApplication::focusWidget()))
            setFocus(Qt::OtherFocusReason);
    };
    connect(buttons, &ButtonBar::pressed, this, [this, begin](int tab) {
        if (tab == currentIndex())
            begin();
    });
    for (auto *button : buttons->findChildren<QAbstractButton *>())
        connect(button, &QAbstractButton::pressed, this, [button, begin] {
            if (button->isChecked())
                begin();
        });
}

void Tabs::open(int tab)
{
    if (!std::exchange(isCreated[tab], true)) {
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
    if (!isCreated[currentIndex()])
        open(currentIndex());
}
