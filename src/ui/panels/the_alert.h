#pragma once

#include "base/text/language.h"
#include "ui/panels/callout_panel.h"

#include <QDeadlineTimer>
#include <QTimer>

// The one message box. It never blocks: the answer comes through a callback that belongs to somebody.
//
//     TheAlert::show(Language::text("card_unavailable")); // what went well is said in passing (passing_note.h)
//     TheAlert::ask(Language::text("yes_want_delete"), {this, [this] { remove(); }});
class TheAlert : public CalloutPanel
{
    Q_OBJECT

public:
    enum Button { YES = 1, NO = 2, OK = 4, CANCEL = 8 };
    Q_DECLARE_FLAGS(Buttons, Button)
    using Closed = Callback<Button>;

    struct Options
    {
        Button defaultButtonFlag = OK;
        int secondForCancel = 0; // the default button presses itself after so many seconds
        bool isForce = false;    // and can't be pressed before
        Callback<> onDeferred{}; // elsewhere, once somebody types on: the text goes to the field below
        QString okLabel{}, cancelLabel{}, yesLabel{}, noLabel{};
    };

    static const Options defaultOptions;

    // With a parent the box is small, without a title, and stands over it.
    static TheAlert *show(const QString &text, const QString &title = Language::infoAlert(), Buttons flags = OK,
                          QWidget *parent = nullptr, Closed closeHandler = {}, const Options &options = defaultOptions);
    // Yes or No, and Enter says yes; only a yes runs the function.
    static TheAlert *confirm(const QString &question, Callback<> yes, QWidget *parent = nullptr);
    // The same about something that the user didn't come for: Enter says no.
    static TheAlert *confirmDefaultNo(const QString &question, Callback<> yes);
    // The first three, and how many more there are.
    static QStringList abbreviateList(const QStringList &names);
    // A question, and below it whom or what it is about.
    static QString questionWithNames(const QString &question, const QStringList &names);

    // Takes the box away without an answer.
    void dismiss();

protected:
    void closeRequested() override;
    void defer() override;
    void setInitialFocus() override;
    bool eventFilter(QObject *object, QEvent *event) override;
    void place() override { Popup::place(); }

private:
    TheAlert(const QString &text, const QString &title, Buttons flags, QWidget *parent, Closed closeHandler,
             const Options &options);
    void answer(Button pressed);
    void tick();

    Buttons buttonFlags;
    Closed closeHandler;
    const Callback<> onDeferred;
    QTimer countdown;
    int remaining = 0;
    QDeadlineTimer typingDeadline; // until the hands have rested
    Button defaultAnswer = OK;
    QString caption;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(TheAlert::Buttons)
