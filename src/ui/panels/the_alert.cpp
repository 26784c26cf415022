#include "ui/panels/the_alert.h"

#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

const TheAlert::Options TheAlert::defaultOptions;

TheAlert *TheAlert::show(const QString &text, const QString &title, Buttons flags, QWidget *parent,
                         AnswerCallback closeHandler, const Options &options)
{
    // If several calls have failed for the same reason, only one box is shown.
    const bool isSimpleMessage = !parent && !closeHandler;
    if (const auto *window = applicationWindow(); window && isSimpleMessage)
        for (auto *open : window->findChildren<TheAlert *>()) {
            if (open->messageText == text && open->isOpen() && !open->closeHandler)
                return open;
        }
    auto *box = new TheAlert(text, title, flags, parent, std::move(closeHandler), options);
    box->popUp(parent, Modal);
    return box;
}

static QString usualTitle() { return Language::infoAlert(); }

static TheAlert *askYesNo(TheAlert::Button defaultButton, const QString &question, Callback<> yes, QWidget *parent)
{
    static const QObject context; // never deleted, so that the answer is always handled
    const auto handleAnswer = [yes = std::move(yes)](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            yes();
    };
    return TheAlert::show(question, usualTitle(), TheAlert::YES | TheAlert::NO, parent, {&context, handleAnswer},
                          {.defaultButtonFlag = defaultButton});
}

TheAlert *TheAlert::showThen(const QString &text, AnswerCallback closed)
{
    return show(text, usualTitle(), OK, nullptr, std::move(closed));
}

TheAlert *TheAlert::ask(const QString &question, Buttons answers, AnswerCallback answered, const Options &options)
{
    return show(question, usualTitle(), answers, nullptr, std::move(answered), options);
}

TheAlert *TheAlert::confirm(const QString &question, Callback<> yes, QWidget *parent)
{
    return askYesNo(YES, question, std::move(yes), parent);
}

QStringList TheAlert::abbreviateList(const QStringList &names)
{
    constexpr int maxNames = 3;
    auto firstNames = names.mid(0, maxNames);
    if (names.size() > maxNames)
        firstNames << Language::text("notice_more", names.size() - maxNames);
    return firstNames;
}

QString TheAlert::formatQuestionWithNames(const QString &question, const QStringList &names)
{
    return (QStringList{question} + abbreviateList(names)).join(u'\n');
}

TheAlert *TheAlert::confirmDefaultNo(const QString &question, Callback<> yes)
{
    return askYesNo(NO, question, std::move(yes), nullptr);
}

// Creates a scrollable text field for a message that is too long for a label. Breaks lines even within long words.
static QWidget *createScrollableTextField(const QString &text)
{
    auto *textField = new QPlainTextEdit(text);
    textField->setReadOnly(true);
    textField->setTabChangesFocus(true);
    const int width = Theme::size(600), maxHeight = Theme::size(400);
    const int lineWidth = width * 4 / 5; // estimated; the rest is for the margins and the scroll bar
    const auto metrics = textField->fontMetrics();
    const int textHeight = metrics.boundingRect(0, 0, lineWidth, 0, Qt::TextWrapAnywhere, text).height();
    textField->setMinimumWidth(width);
    textField->setFixedHeight(std::min(textHeight + 2 * metrics.lineSpacing(), maxHeight));
    return textField;
}

static QWidget *createMessageWidget(const QString &text, int minimumWidth)
{
    auto *label = new QLabel(text);
    label->setWordWrap(true);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setMinimumWidth(minimumWidth);
    const auto labelSize = label->sizeHint();
    const bool isTooLongForLabel = labelSize.height() > Theme::size(400) || labelSize.width() > Theme::size(700);
    if (!isTooLongForLabel)
        return label;
    delete label;
    return createScrollableTextField(text);
}

TheAlert::TheAlert(const QString &text, const QString &title, Buttons flags, QWidget *parent,
                   AnswerCallback closeHandler, const Options &options)
    : CalloutPanel({}, parent)
    , messageText(text)
    , buttonFlags(flags ? flags : OK)
    , closeHandler(std::move(closeHandler))
    , onClosedByTyping(options.onClosedByTyping)
    , remainingSeconds(options.secondForCancel) // until the default button, not Cancel, presses itself; 0: never
{
    setTitleText(title);
    setAccessibleDescription(text);
    showTitleBar(!parent && !title.isEmpty());
    showTopCloseButton(false);
    auto *messageWidget = createMessageWidget(text, Theme::size(parent ? 200 : 300));

    Row buttons{stretch};
    const auto addButtonIfRequested = [&](Button flag, const QString &label, const char *defaultLabelKey) {
        if (!(buttonFlags & flag))
            return;
        auto *button = new QPushButton(label.isEmpty() ? Language::text(defaultLabelKey) : label);
        connect(button, &QPushButton::clicked, this, [this, flag] { closeWithAnswer(flag); });
        buttons->addWidget(button);
        const bool isFirstButton = !defaultButton(); // the default if the box doesn't have the requested one
        if (isFirstButton || flag == options.defaultButtonFlag) {
            setDefaultButton(button);
            answerAfterCountdown = flag;
        }
    };
    addButtonIfRequested(OK, options.okLabel, "okLabel");
    addButtonIfRequested(YES, options.yesLabel, "yesLabel");
    addButtonIfRequested(NO, options.noLabel, "noLabel");
    addButtonIfRequested(CANCEL, options.cancelLabel, "cancelLabel");

    Column{{messageWidget, 1}, fixedSpace(Theme::size(Theme::Gap)), buttons}.attachTo(content());

    if (remainingSeconds > 0) {
        const bool canUserPressDefaultButton = !options.isForce; // otherwise, only the countdown presses it
        defaultButton()->setEnabled(canUserPressDefaultButton);
        buttonTextWithoutCountdown = defaultButton()->text();
        connect(&countdownTimer, &QTimer::timeout, this, &TheAlert::countDownSecond);
        countdownTimer.start(1000);
    }
}

void TheAlert::countDownSecond()
{
    defaultButton()->setText(QStringLiteral("%1 (%2)").arg(buttonTextWithoutCountdown).arg(--remainingSeconds));
    if (remainingSeconds == 0)
        closeWithAnswer(answerAfterCountdown);
}

void TheAlert::handleCloseRequest()
{
    // Esc means No in a question with only Yes and No. In all other boxes it means Cancel, even if OK is the only
    // button.
    const bool isYesNoQuestion = buttonFlags & NO && !(buttonFlags & CANCEL);
    closeWithAnswer(isYesNoQuestion ? NO : CANCEL);
}

// Called when the user types a text instead of answering. Some questions are then asked again later.
bool TheAlert::closePostponableQuestion()
{
    const bool canBeAskedLater = bool(onClosedByTyping);
    if (!canBeAskedLater)
        return false;
    closeWithoutAnswer();
    onClosedByTyping();
    return true;
}

void TheAlert::setInitialFocus()
{
    if (defaultButton()->isEnabled())
        defaultButton()->setFocus(Qt::PopupFocusReason);
    else
        setFocus(Qt::PopupFocusReason);
}

void TheAlert::closeWithoutAnswer()
{
    countdownTimer.stop();
    closePopup();
    deleteLater();
}

void TheAlert::closeWithAnswer(Button pressed)
{
    if (!isOpen())
        return;
    closeWithoutAnswer();
    closeHandler(pressed); // does nothing if the caller has passed no handler
}
