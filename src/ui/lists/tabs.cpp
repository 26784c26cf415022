#include "ui/lists/tabs.h"

#include "ui/forms/single_choice_button_bar.h"
#include "ui/forms/unsaved_changes.h"

#include <QAbstractButton>
#include <QApplication>

static constexpr int maxTabButtonWidth = 220;

Tabs::Tabs(const QList<Tab> &tabs, QWidget *parent)
    : QStackedWidget(parent)
    , buttons(new SingleChoiceButtonBar({}, maxTabButtonWidth))
    , tabDefinitions(tabs)
    , isPageCreated(tabs.size())
{
    QStringList captions;
    for (const auto &tab : tabs) {
        captions << tab.caption;
        addWidget(new QWidget);
    }
    buttons->setTexts(captions);
    connect(buttons, &SingleChoiceButtonBar::changedByUser, this, [this](int tab) {
        // The current button stays selected until the user has agreed to leave the page.
        buttons->setSelectedIndex(currentIndex());
        UnsavedChanges::confirmLeave(currentWidget(), {this, [this, tab] { open(tab); }});
    });
    // Moves the focus to the page, unless the page has already set it.
    const auto focusCurrentPage = [this] {
        if (!currentWidget()->isAncestorOf(QApplication::focusWidget()))
            setFocus(Qt::OtherFocusReason);
    };
    // A click on the button of the current page moves the focus there, too.
    connect(buttons, &SingleChoiceButtonBar::selectionFinished, this, [this, focusCurrentPage](int tab) {
        if (tab == currentIndex())
            focusCurrentPage();
    });
    // After a double click on a button, the first click has opened the page. The second press already moves the focus,
    // so that keys typed at once reach the page.
    for (auto *button : buttons->findChildren<QAbstractButton *>())
        connect(button, &QAbstractButton::pressed, this, [button, focusCurrentPage] {
            const bool isPageOpen = button->isChecked();
            if (isPageOpen)
                focusCurrentPage();
        });
}

void Tabs::open(int tab)
{
    if (!isPageCreated[tab]) {
        isPageCreated[tab] = true;
        auto *placeholder = widget(tab), *page = tabDefinitions[tab].createPage();
        // The page needs no margins, because the screen around it already has some.
        if (page->layout())
            page->layout()->setContentsMargins({});
        insertWidget(tab, page);
        delete placeholder;
    }
    buttons->setSelectedIndex(tab);
    setCurrentIndex(tab);
    setFocusProxy(currentWidget());
    Q_EMIT opened(tab);
}

void Tabs::showEvent(QShowEvent *event)
{
    QStackedWidget::showEvent(event);
    if (!isPageCreated[currentIndex()]) // the tabs are shown for the first time
        open(currentIndex());
}
