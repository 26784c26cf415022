#pragma once

#include "ui/panels/drop_down.h"

#include <QLineEdit>

// How a kind of field opens its panel.
struct DropPolicy
{
    enum Button { Toggles, Opens, Empties }; // Empties a field that holds something, and toggles else

    const char *icon = "down";
    Button button = Toggles;
    QKeyCombination openKey = Qt::CTRL | Qt::Key_Down;
    QKeyCombination closeKey = Qt::CTRL | Qt::Key_Up; // beside Esc
    bool opensReadOnly = true;                        // a value that can't be typed can still be picked
    bool avoidsFields = false;                        // the panel covers no other field, where there is room
};

// A text with a button in it and a list or pad below: codes, dates, times. The focus stays in the text, so typing goes
// on while the panel is open. What the text means is up to the field that derives from this one.
class DropField : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString text READ text NOTIFY textChanged USER true)
    Q_PROPERTY(bool readOnly READ isReadOnly WRITE setReadOnly)

public:
    // The text may still change when it goes with the focus in it.
    ~DropField() override { edit->disconnect(this); }

    QString text() const { return edit->text(); }

    bool showWhenFocusIn = true; // opens the panel when the focus comes
    bool autoSetFocus = true;    // a pick with the mouse moves on to the next field

    bool isDropDownOpen() const { return dropDown && dropDown->isOpen(); }
    void openDropDown(DropDown::OpenReason wish = DropDown::ByUser);
    // While another field is typed in; the panel goes when the focus leaves that one.
    void openWithoutFocus() { openPanel(DropDown::Automatic); }
    void closeDropDown();

    // Whether the value can be typed.
    bool editable() const { return !edit->isReadOnly(); }
    void setEditable(bool editable);
    // Then it can't be picked either.
    bool isReadOnly() const { return locked; }
    void setReadOnly(bool readOnly);

    // Reads what was typed before a command of the screen, which may save it. False when it can't be taken, or not yet;
    // then the command isn't carried out.
    virtual bool commitBeforeCommand(const QKeyEvent &) { return true; }
    // The field was left before anybody knew whether its value is right.
    virtual bool isValidationPending() const { return false; }

Q_SIGNALS:
    void textChanged();
    // The user changed the value.
    void changed();
    // The focus went to another field, whether or not anything changed. Another window or a menu is no reason.
    void committed();
    void dropDownOpened();
    void dropDownClosed();

protected:
    DropField(QLineEdit *edit, const DropPolicy &policy, QWidget *parent);

    // Makes the panel when it first opens.
    virtual QWidget *makePanel() = 0;
    // Fills the panel, each time before it shows.
    virtual void fillPanel() {}
    // Hears every key before the text does, except those that open and close the panel. True uses it up.
    virtual bool keyPress(QKeyEvent *) { return false; }
    // Reads what was typed; the panel is closed already, and committed() follows.
    virtual void commitText() {}
    // For a button that empties the field.
    virtual void clearValue() {}
    // Esc has closed the panel: what was done there isn't wanted.
    virtual void cancelled() {}

    // To be called when something was picked in the panel: after a press of the mouse the panel closes, and the focus
    // moves on. A pick by a key that keyPress() handed on changes neither.
    void picked();

    bool eventFilter(QObject *object, QEvent *event) override;
    void changeEvent(QEvent *event) override;

    QLineEdit *const edit;

private:
    void openPanel(DropDown::OpenReason wish);
    void showEditable();
    void buttonPressed();
    bool blocksDefaultButton(QWidget *pressed);
    void leaveField();
    bool forwardPanelKey(QKeyEvent *key);

    const DropPolicy policy;
    QAction *button;
    DropDown *dropDown = nullptr;
    bool acceptsTyping = true;
    bool locked = false;
    bool inKeyDown = false;
    bool isCommandRejected = false;
    bool isFocusedByMouse = false;
};
