#pragma once

#include <QFrame>
#include <QPointer>

class QPushButton;

// Buttons in a row, of which one is selected. Tab goes to the selected button, the arrow keys select its neighbours. A
// long caption is elided and shown in full as a tooltip. If a text key stands for a list of texts, each text gets its
// own button. A single text of such a list is written "arr_rel_det_acc[0]".
class SingleChoiceButtonBar : public QFrame
{
    Q_OBJECT
    Q_PROPERTY(int selectedIndex READ selectedIndex WRITE setSelectedIndex USER true)

public:
    // `maxButtonWidth` is in points, which grow with the window.
    explicit SingleChoiceButtonBar(const QStringList &textKeys = {}, int maxButtonWidth = 150,
                                   QWidget *parent = nullptr);

    // Replaces the captions. The selected index stays the same if it still exists. Otherwise, the last button is
    // selected; if none was selected, the first one.
    void setTexts(const QStringList &textKeys);
    // -1 if no button is selected.
    int selectedIndex() const;
    void setSelectedIndex(int index);
    QPushButton *button(int index) const { return buttons.value(index); }

Q_SIGNALS:
    // The user selected another button.
    void changedByUser(int index);
    // The user clicked a button or pressed Space, so the choice is final and the focus may move to the next field. Not
    // emitted when the arrow keys select a button, because the user may still move on to another one.
    void selectionFinished(int index);

private:
    void addButton();
    void handleSelectedButton(QPushButton *button, int index);

    int maxButtonWidth;
    QList<QPushButton *> buttons;
    QPointer<QPushButton> tabStopButton;
    bool wasSelectedBeforePress = false; // whether the button that was pressed last had been selected before
};
