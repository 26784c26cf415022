#include "ui/fields/add_sub.h"

#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/input/double_click_filter.h"
#include "ui/theme/icon.h"

#include <QToolButton>

AddSub::AddSub(QWidget *parent)
    : QFrame(parent)
    , buttonBar(new ButtonBar)
{
    auto *addButton = new QToolButton, *subButton = new QToolButton;
    addButton->setIcon(icon("add"));
    subButton->setIcon(icon("remove"));
    DoubleClickFilter::allowRepeatedClicks(addButton);
    DoubleClickFilter::allowRepeatedClicks(subButton);
    connect(addButton, &QToolButton::clicked, this, &AddSub::add);
    connect(subButton, &QToolButton::clicked, this, &AddSub::removeSelected);
    connect(buttonBar, &ButtonBar::changed, this, &AddSub::changed);
    Row{noMargin, buttonBar, addButton, subButton, stretch}.attachTo(this);
}

int AddSub::selectedIndex() const { return buttonBar->selectedIndex(); }

void AddSub::add() { setItemCount(itemCount + 1, itemCount); }

void AddSub::removeSelected()
{
    if (itemCount > 0)
        setItemCount(itemCount - 1, std::min(selectedIndex(), itemCount - 2));
}

void AddSub::setItemCount(int count, int selected)
{
    itemCount = count;
    QStringList names;
    for (int i = 1; i <= count; ++i)
        names.append(QString::number(i));
    buttonBar->setTexts(names);
    buttonBar->setSelectedIndex(selected);
    Q_EMIT changed(selected);
}
