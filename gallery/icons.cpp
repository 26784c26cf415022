/*
 * Shows each icon from iconNames() above its name, so an icon added to that list appears here
 * without a change.
 */
#include "pages.h"
#include "ui/theme/icon.h"

#include <QGridLayout>
#include <QToolButton>

QWidget *createIconsPage()
{
    auto *grid = new QGridLayout;
    const auto names = iconNames();
    for (int i = 0; i < names.size(); ++i) {
        auto *button = new QToolButton;
        button->setIcon(icon(names[i]));
        button->setText(names[i]);
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setAutoRaise(true);
        // Fills rows of twelve: icon 25 goes to row 2, column 1.
        grid->addWidget(button, i / 12, i % 12, Qt::AlignCenter);
    }
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(createTitledFrame("Icons", grid));
    return page;
}
