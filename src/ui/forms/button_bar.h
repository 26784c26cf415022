#pragma once

#include <QFrame>
#include <QPointer>

class QPushButton;

// Buttons in a row, of which one is selected. Tab goes to that one, and arrows select its neighbours. A long caption
// ends with "..." and is then shown whole as a tip. A text that holds a list makes a button of each item; some of them
// are named like "arr_rel_det_acc[0]".
class ButtonBar : public QFrame
{
    Q_OBJECT
    Q_PROPERTY(int selectedIndex READ selectedIndex WRITE setSelectedIndex USER true)

public:
    // No button grows beyond the widest, given in design points; 90 suits a narrow bar.
    explicit ButtonBar(const QStringList &textKeys = {}, int widest = 150, QWidget *parent = nullptr);

    // The same place stays selected.
    void setTexts(const QStringList &textKeys);
    // -1 while none is selected.
    int selectedIndex() const;
    void setSelectedIndex(int index);
    QPushButton *button(int index) const { return buttons.value(index); }

Q_SIGNALS:
    // The user chose another button.
    void changed(int index);
    // At once, so that the focus may go on: arrow keys come by others on their way.
    void pressed(int index);

private:
    void addButton();

    int widest;
    QList<QPushButton *> buttons;
    QPointer<QPushButton> tabStop;
    bool wasSelected = false; // the button that is being pressed
};
