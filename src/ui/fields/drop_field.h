#pragma once

#include "ui/panels/drop_down.h"

#include <QLineEdit>

// How a field opens and closes the panel below it, such as a list or a calendar.
struct DropDownPolicy
{
    // What a click on the button inside the field does. `Clears` clears the field if it has a value, and otherwise
    // opens or closes the panel.
    enum ButtonAction { Toggles, Opens, Clears };

    const char *icon = "down";
    ButtonAction button = Toggles;
    QKeyCombination openKey = Qt::CTRL | Qt::Key_Down;
    QKeyCombination closeKey = Qt::CTRL | Qt::Key_Up; // in addition to Esc
    bool showsButtonWhenTypingDisabled = true;        // shows the button even if the user can't type in the field
    bool avoidsCoveringFields = false;                // places the panel where it covers no other fields, if possible
};

// Base class of fields for codes, dates and times, which open a panel below the text. The focus stays in the text, so
// the user can go on typing while the panel is open.
class DropField : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString text READ text NOTIFY textChanged USER true)
    Q_PROPERTY(bool readOnly READ isReadOnly WRITE setReadOnly)

public:
    // Disconnects the line edit, because it may still emit textChanged() when it loses the focus while it is being
    // deleted.
    ~DropField() override { edit->disconnect(this); }

    QString text() const { return edit->text(); }

    bool showWhenFocusIn = true; // opens the panel when the field gets the focus
    bool autoSetFocus = true;    // moves the focus to the next field when the user has clicked a value in the panel

    bool isDropDownOpen() const { return dropDown && dropDown->isOpen(); }
    // Moves the focus to this field and opens the panel. `reason` is Automatic if the user hasn't asked for the panel.
    void openDropDown(DropDown::OpenReason reason = DropDown::ByUser);
    // Opens the panel although the focus is in another field. It closes when that field loses the focus.
    void openWithoutFocus() { openPanel(DropDown::Automatic); }
    void closeDropDown();

    // There are two ways to restrict a field. In one that isn't editable, the user can't type, but may still pick a
    // value in the panel. In a read-only field, they can do neither.
    bool editable() const { return !edit->isReadOnly(); } // whether the user can type: false in both cases
    void setEditable(bool canUserType);
    bool isReadOnly() const { return locked; }
    void setReadOnly(bool readOnly);

    // Makes the typed text the value. Called when the user presses a shortcut or Enter while the focus is in the field,
    // because that may save the form. Returns false if the text is invalid or not validated yet; the shortcut is then
    // ignored.
    virtual bool commitBeforeShortcut(const QKeyEvent &) { return true; }
    // Whether the field has to wait for a reply before it knows whether its value is valid.
    virtual bool isValidationPending() const { return false; }

Q_SIGNALS:
    void textChanged();
    // The user has changed the value.
    void changedByUser();
    // The user has moved to another field. Emitted even if the value hasn't changed, but not if the focus only moves to
    // another window or a menu.
    void editingFinished();
    void dropDownOpened();
    void dropDownClosed();

protected:
    DropField(QLineEdit *edit, const DropDownPolicy &policy, QWidget *parent);

    virtual QWidget *createDropDownPanel() = 0;
    // Called each time before the panel opens, to show the current value in it.
    virtual void fillDropDown() {}
    // Called for each key press before the line edit handles it, except for the keys that open and close the panel.
    // Return true to keep the key from the line edit.
    virtual bool handleKeyPress(QKeyEvent *) { return false; }
    // Makes the typed text the value. Called when the user leaves the field, before editingFinished() is emitted.
    virtual void commitText() {}
    virtual void clearValue() {}
    // Called when the user has closed the panel with Esc, so that the selection in the panel can be reset.
    virtual void handleClosedByEscape() {}

    // Subclasses call this when the user has picked a value in the panel. After a mouse click, the panel closes and the
    // focus moves to the next field. After a key press, the panel stays open.
    void closeAndMoveOnUnlessPickedByKey();
    // Ignores what the user types until they press an arrow key or have had time to read the open panel. Call this if
    // they pressed Enter before they could see that there are several matches.
    void requireSelection() { dropDown->requireSelection(); }

    bool eventFilter(QObject *object, QEvent *event) override;
    void changeEvent(QEvent *event) override;

    QLineEdit *const edit;

private:
    void openPanel(DropDown::OpenReason reason); // doesn't move the focus
    void updateEditability();
    void handleButtonPress();
    // These two functions return true to keep the event from the line edit.
    bool handleShortcutOverride(QKeyEvent *key);
    bool handleKeyPressInText(QKeyEvent *key);
    void handleFocusIn(Qt::FocusReason reason);
    void handleClickOnText();
    void handleFocusOut(const QFocusEvent &event);

    bool isLeavingField(const QFocusEvent &event) const;
    bool blockSubmitClickIfInvalid(QWidget *pressed);
    void closeAndCommit();
    bool forwardPanelKeyToField(QKeyEvent *key);

    const DropDownPolicy policy;
    QAction *button;
    DropDown *dropDown = nullptr;
    bool acceptsTyping = true; // see setEditable()
    bool locked = false;       // see setReadOnly()
    bool isHandlingKeyPress = false;
    bool wasShortcutBlockedByInvalidText = false;
    bool isFocusedByMouse = false; // true from the focus change until the click itself arrives
};
