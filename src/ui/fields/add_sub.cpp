#include "ui/fields/add_sub.h"

#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/queued_click.h"
#include "ui/theme/icon.h"

#include <QToolButton>

// A row of buttons with the numbers 1, 2, 3 and so on, and two buttons that add and remove a number.
AddSub::AddSub(QWidget *parent)
    : QFrame(parent)
    , buttonBar(new SingleChoiceButtonBar)
{
    auto *addNumberButton = new QToolButton, *removeNumberButton = new QToolButton;
    addNumberButton->setIcon(icon("add"));
    removeNumberButton->setIcon(icon("remove"));
    allowRepeatedClicks(addNumberButton);
    allowRepeatedClicks(removeNumberButton);
    connect(addNumberButton, &QToolButton::clicked, this, &AddSub::add);
    connect(removeNumberButton, &QToolButton::clicked, this, &AddSub::removeSelectedNumber);
    connect(buttonBar, &SingleChoiceButtonBar::changedByUser, this, &AddSub::selectedIndexChanged);
    Row{noMargin, buttonBar, addNumberButton, removeNumberButton, stretch}.attachTo(this);
}

int AddSub::selectedIndex() const { return buttonBar->selectedIndex(); }

void AddSub::add()
{
    const int indexOfNewNumber = numberedButtonCount;
    rebuildNumberedButtons(numberedButtonCount + 1, indexOfNewNumber);
}

void AddSub::removeSelectedNumber()
{
    if (numberedButtonCount == 0)
        return;
    const int newCount = numberedButtonCount - 1, newLastIndex = newCount - 1;
    rebuildNumberedButtons(newCount, std::min(selectedIndex(), newLastIndex));
}

void AddSub::rebuildNumberedButtons(int count, int selected)
{
    numberedButtonCount = count;
    QStringList names;
    for (int i = 1; i <= count; ++i)
        names.append(QString::number(i));
    buttonBar->setTexts(names);
    buttonBar->setSelectedIndex(selected);
    Q_EMIT selectedIndexChanged(selected); // after a removal, the same index may stand for the next item
}
