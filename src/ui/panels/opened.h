#pragma once

#include "base/occasion.h"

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
    QObject *whileOpen();

    // Enter goes on to the next field, as Tab does, and presses this button after the last one. It stands out, and
    // those of the forms around this one don't meanwhile.
    QPushButton *defaultButton() const { return standard; }
    void setDefaultButton(QPushButton *button);

    // Where the keyboard stays when an action has ended and its button is gone or off. The next Enter may be on its
    // way: from here none presses anything, and Tab or an arrow goes on.
    void rest();
    // The same on one of its buttons, fields or lists, for as long as a second Enter may follow the first. Tab ends it,
    // and whoever types there or goes to another row of a list. Only they end it where nobody has chosen the row.
    void restOn(QWidget *place, bool isChosen = true);
    static bool isSecondEnter(const QWidget *place);
    static void endRest(const QWidget *place);
    static OCContainer *around(const QWidget *widget);
    // Nobody has typed or clicked since the part of the screen came that the widget stands in.
    static bool isNew(const QWidget *widget);

Q_SIGNALS:
    // Follows opened() and closed().
    void openChanged(bool open);

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void endRest() { resting = nullptr; }

private:
    void setOpen(bool open);
    void outshine();

    bool open = false;
    Occasion before; // it came
    bool ordered = false;
    QList<QPointer<QPushButton>> outshone;
    bool rests = false;
    QPointer<QWidget> resting;
    QElapsedTimer restingFor;
    std::unique_ptr<QObject> period;
    QPointer<QPushButton> standard;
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
