#pragma once

#include "base/text/language.h"
#include "ui/panels/callout_panel.h"

#include <QTimer>

// The program's message box. show() returns at once, and the user's answer is passed to a callback.
//
//     TheAlert::show(Language::text("card_unavailable")); // a success is shown in a toast (toast.h)
//     TheAlert::confirm(Language::text("yes_want_delete"), {this, [this] { remove(); }});
class TheAlert : public CalloutPanel
{
    Q_OBJECT

public:
    enum Button { YES = 1, NO = 2, OK = 4, CANCEL = 8 };
    Q_DECLARE_FLAGS(Buttons, Button)
    using AnswerCallback = Callback<Button>;

    struct Options
    {
        Button defaultButtonFlag = OK;
        int secondForCancel = 0; // seconds until the default button is pressed automatically; 0: never
        bool isForce = false;    // disables the default button during these seconds
        // If set, the box closes and this is called when the user types a text instead of answering.
        Callback<> onClosedByTyping{};
        QString okLabel{}, cancelLabel{}, yesLabel{}, noLabel{};
    };

    static const Options defaultOptions;
    static inline const QString noTitle;

    // With a parent, the box is smaller, has no title, and covers the parent instead of the middle of the window.
    // `closeHandler` gets the button that the user has pressed. Esc counts as Cancel or, in a question with only Yes
    // and No, as No.
    static TheAlert *show(const QString &text, const QString &title = Language::infoAlert(), Buttons flags = OK,
                          QWidget *parent = nullptr, AnswerCallback closeHandler = {},
                          const Options &options = defaultOptions);
    // Shows a message, and calls `closed` when the user has read it.
    static TheAlert *showThen(const QString &text, AnswerCallback closed);
    // Asks a question and calls `answered` with any answer, also with No or Cancel.
    static TheAlert *ask(const QString &question, Buttons answers, AnswerCallback answered,
                         const Options &options = defaultOptions);
    // Asks a question and calls `yes` if the user answers Yes, which is the default button.
    static TheAlert *confirm(const QString &question, Callback<> yes, QWidget *parent = nullptr);
    // Like confirm(), but No is the default button. An accidental Enter then has no effect.
    static TheAlert *confirmDefaultNo(const QString &question, Callback<> yes);
    // Returns the first three names. If there are more, adds a text with the number of the others.
    static QStringList abbreviateList(const QStringList &names);
    // Returns a text with the question and, below it, the names of the records that it is about.
    static QString formatQuestionWithNames(const QString &question, const QStringList &names);

    // Closes the box without calling `closeHandler`.
    void closeWithoutAnswer();

protected:
    void handleCloseRequest() override;
    bool closePostponableQuestion() override;
    void setInitialFocus() override;
    // The box covers its parent. Other dialogs are placed beside their anchor.
    void updatePosition() override { Popup::updatePosition(); }

private:
    TheAlert(const QString &text, const QString &title, Buttons flags, QWidget *parent, AnswerCallback closeHandler,
             const Options &options);
    void closeWithAnswer(Button pressed);
    void countDownSecond();

    const QString messageText;
    const Buttons buttonFlags;
    AnswerCallback closeHandler;
    const Callback<> onClosedByTyping;
    QTimer countdownTimer;
    int remainingSeconds = 0;
    Button answerAfterCountdown = OK;
    QString buttonTextWithoutCountdown;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(TheAlert::Buttons)
