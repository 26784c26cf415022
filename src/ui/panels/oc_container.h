#pragma once

#include "base/user_action.h"

#include <QElapsedTimer>
#include <QFrame>
#include <QIcon>
#include <QPointer>
#include <QPushButton>
#include <memory>

class QLabel;

// A part of the screen that knows when it comes in front of the user and when it leaves. It is created once and opened
// many times: it loads, listens and polls only while it is open.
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
    // Owns what shall end when this leaves the screen: handlers on the bus, ticks, answers that are still out.
    //     FMasterFacadeService::findRooms({}, {whileOpen(), [this](const Rooms &rooms) { show(rooms); }});
    QObject *openContext();

    // Enter goes on to the next field, as Tab does, and presses this button after the last one. It stands out, and
    // those of the forms around this one don't meanwhile.
    QPushButton *defaultButton() const { return ownDefaultButton; }
    void setDefaultButton(QPushButton *button);

    // Where the keyboard stays when an action has ended and its button is gone or off. The next Enter may be on its
    // way: from here none presses anything, and Tab or an arrow goes on.
    void parkFocus();
    // The same on one of its buttons, fields or lists, for as long as a second Enter may follow the first. Tab ends it,
    // and whoever types there or goes to another row of a list. Only they end it where nobody has chosen the row.
    void parkFocusOn(QWidget *place, bool isChosen = true);
    static bool isRepeatedEnter(const QWidget *place);
    static void endFocusParking(const QWidget *place);
    static OCContainer *containerOf(const QWidget *widget);
    // Nobody has typed or clicked since the part of the screen came that the widget stands in.
    static bool isJustOpened(const QWidget *widget);

Q_SIGNALS:
    // Follows opened() and closed().
    void openChanged(bool open);

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void endFocusParking() { parkedWidget = nullptr; }

private:
    void setOpen(bool open);
    void overrideOuterDefaultButtons();

    bool open = false;
    UserAction actionBeforeOpen; // it came
    bool isTabOrderSet = false;
    QList<QPointer<QPushButton>> overriddenDefaultButtons;
    bool isFocusParked = false;
    QPointer<QWidget> parkedWidget;
    QElapsedTimer parkedTimer;
    std::unique_ptr<QObject> openPeriod;
    QPointer<QPushButton> ownDefaultButton;
};

using OCGroup = OCContainer;

// The same with a title and an icon above its content.
class OCPanel : public OCContainer
{
    Q_OBJECT

public:
    explicit OCPanel(QWidget *parent = nullptr);

    void setTitle(const QString &textKey);
    void setIcon(const QIcon &icon);
    // Put the layout on this one.
    QWidget *content() const { return body; }

private:
    QLabel *titleDisplay;
    QLabel *iconDisplay;
    QWidget *body;
};
