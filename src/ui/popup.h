#pragma once

#include <QFrame>
#include <QPointer>

class QAbstractButton;
class QLabel;
class QPushButton;
class QToolButton;

// A panel above everything else in its window. It stands inside the window instead of being one, so the focus moves at
// once: no key press is lost while it opens, whatever the desktop does with windows.
//
// Esc closes the innermost panel. Enter goes on to the next field, and presses the default button after the last one.
class Popup : public QFrame
{
    Q_OBJECT

public:
    // The panel goes when its owner does. Without one it belongs to the application's window.
    explicit Popup(QWidget *owner = nullptr);
    ~Popup() override;

    bool isOpen() const { return open; }
    // Whether a modal panel lies over this widget, which then takes neither mouse nor keys.
    static bool covers(const QWidget *widget);
    // The window that panels without an owner open in; none before the first one shows.
    static QWidget *applicationWindow();

    QPushButton *defaultButton() const { return standard; }
    void setDefaultButton(QPushButton *button);

protected:
    // Shows the panel in the window of the widget, in the middle of it unless the caller moves it.
    void popUp(QWidget *over, bool modal);
    // Closes it and gives the focus back. Nothing happens while it is closed.
    void takeAway();
    // Esc, or a closing cross.
    virtual void closeRequested() { takeAway(); }
    // A press or a turn of the wheel anywhere else, while the panel isn't modal.
    virtual void pressedOutside() {}
    // Where the typing starts; by default the first field.
    virtual void focusStart();

    void centre();
    // Moves the panel as far as its window has room.
    void dragTo(QPoint corner);
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    friend class PopupStack;
    friend class TitleBar;
    bool contains(const QWidget *widget) const;
    QWidget *neighbour(QWidget *from, bool next) const;

    bool open = false;
    bool modal = false;
    QPointer<QWidget> owner;
    QPointer<QWidget> over;
    QPointer<QWidget> shade;
    QPointer<QWidget> focusBefore;
    QPointer<QPushButton> standard;
};

// Title and closing cross of a panel, which is dragged by it.
class TitleBar : public QWidget
{
    Q_OBJECT

public:
    explicit TitleBar(Popup *panel);
    QLabel *const titleDisplay;
    QToolButton *const closeButton;

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    Popup *panel;
    QPoint grip;
};

// Puts a panel under its field, or above it where there is no room, and moves it as far as needed to stay in the
// window.
void placePopup(QWidget *panel, const QWidget *field);

// Where a panel may stand in a window of this size: ten points from its upper and lower edge.
QPoint keptInside(QRect panel, QSize window);

// Presses the key's button or runs the handler while the widget can be seen and no modal panel lies over it.
void shortcut(QWidget *where, const QKeySequence &keys, std::function<void()> handler);
void shortcut(QAbstractButton *button, const QKeySequence &keys);
