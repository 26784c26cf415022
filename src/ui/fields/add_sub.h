#pragma once

#include <QFrame>

class ButtonBar;

// Numbered buttons, one to add the next and one to remove the chosen number.
class AddSub : public QFrame
{
    Q_OBJECT

public:
    explicit AddSub(QWidget *parent = nullptr);

    int count() const { return number; }
    int selectedIndex() const; // from 0; -1 without numbers

Q_SIGNALS:
    void changed(int index);

public Q_SLOTS:
    void add();
    void removeSelected();

private:
    void setNumbers(int count, int selected);

    ButtonBar *bar;
    int number = 0;
};
