#pragma once

#include "ui/panels/oc_container.h"

struct SavedTextSelection;

// Base class of dialogs, message boxes and drop-down lists. A popup is a child widget on top of the others in its
// window, not a window of its own. So it gets the focus immediately, and no key press is lost while the desktop opens
// and activates a new window.
//
// Esc closes the popup that was opened last.
class Popup : public OCContainer
{
    Q_OBJECT

public:
    // With an owner, the popup can be opened many times, and is deleted together with the owner. Without an owner, it
    // is deleted when it closes.
    explicit Popup(QWidget *owner = nullptr);
    ~Popup() override;

    bool isOpen() const { return isShown; }
    // Whether a modal popup is open above this widget, so that the user can't use it.
    static bool isCoveredByModalPopup(const QWidget *widget);
    // Whether the user can use this widget. False if a modal popup covers it, or if it is part of a closed popup.
    static bool canUserReach(const QWidget *widget);
    // Whether this widget is the dimmed background of a modal popup.
    static bool isDimmedBackground(const QWidget *widget);
    // Sets the focus to this widget when the modal popup above it closes. Called if the program has tried to focus the
    // widget before that, for example after a reply.
    static void setFocusAfterClose(QWidget *coveredWidget);
    // Called when the user types a text while a question is open. A text is no answer, so the user hasn't noticed the
    // question. If the question can be asked later, closes it and returns true.
    static bool closeFocusedPostponableQuestion();
    // Moves the message of a field in front of all other widgets, except for a modal popup that covers the field.
    static void raiseFieldMessageBelowModalPopups(QWidget *message, const QWidget *field);
    // Records that the user has to read what the popup of this widget shows now. If another popup covers it, they have
    // to read it when that one closes.
    static void markUnread(const QWidget *widget);
    // Calls the function each time a popup opens or closes.
    static void connectToPopupChanges(QObject *owner, std::function<void()> function);
    // Closes the popups of this screen that aren't modal, as a click outside of them would do.
    static void closeModelessPopupsOfScreen(const QWidget *screen);
    // Closes all popups. Questions are closed without an answer.
    static void closeAllPopups();
    // Returns the window in which popups open if they belong to no particular widget; null before the first window is
    // shown.
    static QWidget *applicationWindow();

    // Moves the popup to this position, or as far as possible without leaving the window.
    void dragTo(QPoint corner);

protected:
    enum Mode { Modal, Modeless, KeepsFocusOutside };
    // Shows the popup. By default, it has the same centre as its anchor, or as the window if the anchor is null.
    // Subclasses may show it elsewhere. In the mode KeepsFocusOutside, the focus doesn't move to the popup.
    void popUp(QWidget *newAnchor, Mode mode);
    // Closes the popup, and returns the focus to the widget that had it before.
    void closePopup();

    // Called when the user presses Esc.
    virtual void handleCloseRequest() { closePopup(); }
    // Called when the user clicks or turns the mouse wheel outside of the popup, unless it is modal.
    virtual void handleOutsideClick() {}
    // Closes the popup and returns true if it is a question that can be asked later.
    virtual bool closePostponableQuestion() { return false; }
    // Called when the popup has opened. Returns whether it may receive what the user has typed already. Otherwise, they
    // have to read it first. By default, these popups are unexpected:
    // - a popup that opens after a reply. A form that the user has requested should override this, and return whether
    //   the reply belongs to their last action
    // - a question that opens from a button or after another popup
    virtual bool isExpectedByUser() const;
    // Focuses the first field. Not called if opened() has already set the focus.
    virtual void setInitialFocus();
    // Moves the popup to its position in the window. Called when it opens, and when its size or the window changes.
    virtual void updatePosition();

    QWidget *anchor() const { return anchorWidget; }
    // Other popups open below this one. Used by the lock window.
    bool staysAboveOtherPopups = false;
    bool event(QEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    friend class PopupStack;
    static Popup *findContainingPopup(const QWidget *widget);
    bool contains(const QWidget *widget) const;
    void rememberFocusOf(const QWidget *window);
    void returnFocus(const SavedTextSelection &selection);
    void fitSizeAndPosition();
    void deleteUnlessOpen();

    bool isShown = false;
    bool isUnread = false; // until the user presses a key or clicks in the popup
    bool wasDragged = false;
    bool deletesOnClose = false;
    Mode mode = Modal;
    QPointer<QWidget> anchorWidget;
    QPointer<QWidget> dimmedBackground;
    QPointer<QWidget> previousFocus;
};

// Returns the position for a popup that the user drags. It stays inside the window, and at least ten pixels away from
// the upper and lower edge.
QPoint clampPopupPosition(QRect popup, QSize window);
