#pragma once

#include <QFrame>
#include <QIcon>
#include <QPointer>
#include <QPushButton>
#include <memory>

class QLabel;

// A part of the screen that is created once, and then shown and hidden many times. Its name comes from opened() and
// closed(), which are called each time. Load data, connect to events and start timers in opened(), so that a hidden
// part causes no work.
class OCContainer : public QFrame
{
    Q_OBJECT

public:
    explicit OCContainer(QWidget *parent = nullptr)
        : QFrame(parent)
    {}

    virtual void opened() {}
    virtual void closed() {}

    bool openFlag() const { return open; }
    // Returns an object that is deleted when the container closes. Pass it as the owner of event handlers, timers and
    // callbacks that are needed only while the container is open.
    //     RoomFacadeService::findRoomType({contextWhileOpen(), [this](const QVariantList &rows) { show(rows); }});
    QObject *contextWhileOpen();

    // The button that Enter presses in the last field. In the other fields, Enter moves to the next one, as Tab does.
    // If several containers inside each other have a default button, only that of the innermost open one is
    // highlighted.
    QPushButton *defaultButton() const { return ownDefaultButton; }
    void setDefaultButton(QPushButton *button);

    // Moves the focus to the container itself, where Enter has no effect. Call this after an action whose button is now
    // hidden or disabled. Tab or an arrow key goes on to the next control.
    void moveFocusToContainer();
    // Focuses the widget with which the user goes on after an action. If they have pressed Enter twice by accident, the
    // second press has no effect there. In a list, Enter has no effect until the user has selected a row.
    // After the user has added a record, pass the list's button "Add" as `addButton`. If they type a text now, it
    // begins the next record.
    static void focusAfterAction(QWidget *widget, QAbstractButton *addButton = nullptr);
    static OCContainer *containerOf(const QWidget *widget);

Q_SIGNALS:
    // Emitted after opened() or closed() was called.
    void openChanged(bool open);

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void handleEnter(const QKeyEvent &enter);
    bool hasFieldReactedToEnter() const;
    void focusNextFieldOrPressDefaultButton(const QKeyEvent &enter);
    void handleTextOutsideField(QAbstractButton *button, const QKeyEvent &key);
    void handleOpened();
    void handleClosed();
    void overrideOuterDefaultButtons();

    bool open = false;
    bool isTabOrderSet = false;
    QList<QPointer<QPushButton>> overriddenDefaultButtons; // get back their highlighting when this container closes
    bool isEnterDisabled = false; // moveFocusToContainer() has set the focus, so Enter has no effect
    std::unique_ptr<QObject> contextDeletedOnClose;
    QPointer<QPushButton> ownDefaultButton;
};

using OCGroup = OCContainer; // the same, for a group of fields

// A container with a title and an icon above its content.
class OCPanel : public OCContainer
{
    Q_OBJECT

public:
    explicit OCPanel(QWidget *parent = nullptr);

    void setTitleKey(const QString &textKey);
    void setIcon(const QIcon &icon);
    // The widget to which subclasses add their layout.
    QWidget *content() const { return body; }

private:
    QLabel *titleDisplay;
    QLabel *iconDisplay;
    QWidget *body;
};
