#pragma once

#include <QFrame>

class SingleChoiceButtonBar;

// A row of buttons with the numbers 1, 2, 3 and so on, of which one is selected. Two more buttons add and remove a
// number.
class AddSub : public QFrame
{
    Q_OBJECT

public:
    explicit AddSub(QWidget *parent = nullptr);

    int count() const { return numberedButtonCount; }
    int selectedIndex() const; // returns an index that begins with 0, or -1 if there are no numbers

Q_SIGNALS:
    void selectedIndexChanged(int index);

public Q_SLOTS:
    void add();
    void removeSelectedNumber(); // the numbers after it move up, so that no number is missing

private:
    void rebuildNumberedButtons(int count, int selected);

    SingleChoiceButtonBar *buttonBar;
    int numberedButtonCount = 0;
};
