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
    auto *addNumberButton = new QToolButton, *removeNumberButton = new QToolButton;
    addNumberButton->setIcon(icon("add"));
    removeNumberButton->setIcon(icon("remove"));
    DoubleClickFilter::allowRepeatedClicks(addNumberButton);
    DoubleClickFilter::allowRepeatedClicks(removeNumberButton);
    connect(addNumberButton, &QToolButton::clicked, this, &AddSub::add);
    connect(removeNumberButton, &QToolButton::clicked, this, &AddSub::removeSelectedNumber);
    connect(buttonBar, &ButtonBar::changed, this, &AddSub::changed);
    Row{noMargin, buttonBar, addNumberButton, removeNumberButton, stretch}.attachTo(this);
}

int AddSub::selectedIndex() const { return buttonBar->selectedIndex(); }

void AddSub::add() { rebuildNumberButtons(numberButtonCount + 1, numberButtonCount); }

void AddSub::removeSelectedNumber()
{
    if (numberButtonCount > 0)
        rebuildNumberButtons(numberButtonCount - 1, std::min(selectedIndex(), numberButtonCount - 2));
}

void AddSub::rebuildNumberButtons(int count, int selected)
{
    numberButtonCount = count;
    QStringList names;
    for (int i = 1; i <= count; ++i)
        names.append(QString::number(i));
    buttonBar->setTexts(names);
    buttonBar->setSelectedIndex(selected);
    Q_EMIT changed(selected);
}
