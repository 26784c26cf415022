#pragma once

#include "ui/panels/oc_container.h"

// A panel above everything else in its window. It stands inside the window instead of being one, so the focus moves at
// once: no key press is lost while it opens, whatever the desktop does with windows.
//
// Esc closes the innermost panel.
class Popup : public OCContainer
{
    Q_OBJECT

public:
    // The panel goes when its owner does, and can be opened again and again. Without one it goes when it closes.
    explicit Popup(QWidget *owner = nullptr);
    ~Popup() override;

    bool isOpen() const { return shown; }
    // Whether a modal panel lies over this widget, which then takes neither mouse nor keys.
    static bool covers(const QWidget *widget);
    // Nothing lies over it, and no panel closes with it.
    static bool isReachable(const QWidget *widget);
    // A screen below a panel may set the focus when an answer arrives: it gets it when the panel closes.
    static void focusAfterClose(QWidget *below);
    // How long the panel with the focus stands there, if it didn't open within a key or click and nobody has read it.
    static std::optional<std::chrono::milliseconds> unreadDuration();
    // Such a panel, beside which this was pressed.
    static bool isOutsideUnreadPanel(const QWidget *pressed);
    static void markRead();
    // Nobody types a text into a question. One that can wait gives way to it.
    static void deferQuestion();
    // Puts a note about this widget above everything but such a panel.
    static void raiseNote(QWidget *note, const QWidget *about);
    // Runs the function each time a panel opened or closed.
    static void onPanelsChanged(QObject *owner, std::function<void()> function);
    // Those that were opened on this screen, and aren't modal, go with it as by a press outside.
    static void closePanelsOf(const QWidget *screen);
    // Takes all of them away without an answer.
    static void closeAll();
    // The window that panels without an owner open in; none before the first one shows.
    static QWidget *applicationWindow();

    // Moves the panel as far as its window has room.
    void dragTo(QPoint corner);

protected:
    enum Mode { Modal, Modeless, KeepsFocusOutside };
    // Shows the panel in the window of the widget, in the middle of it unless place() says otherwise.
    void popUp(QWidget *over, Mode mode);
    // Closes it and gives the focus back. Nothing happens while it is closed.
    void closePopup();

    // Esc.
    virtual void closeRequested() { closePopup(); }
    // A press or a turn of the wheel anywhere else, while the panel isn't modal.
    virtual void pressedOutside() {}
    // A text is typed while the panel has the focus.
    virtual void defer() {}
    // Where the typing starts unless opened() chose a field; by default the first one.
    virtual void setInitialFocus();
    virtual void place();

    QWidget *anchor() const { return anchorWidget; }
    // The lock, below which everything else opens.
    bool staysOnTop = false;
    bool event(QEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    friend class PopupStack;
    static Popup *panelOf(const QWidget *widget);
    bool contains(const QWidget *widget) const;
    void fit();

    bool shown = false;
    bool dragged = false;
    bool deletesOnClose = false;
    Mode mode = Modal;
    QPointer<QWidget> anchorWidget;
    QPointer<QWidget> backdrop;
    QPointer<QWidget> focusBefore;
    QElapsedTimer unreadTimer;
};

// Where a dragged panel may stand in a window of this size: ten points from its upper and lower edge.
QPoint clampToWindow(QRect panel, QSize window);
