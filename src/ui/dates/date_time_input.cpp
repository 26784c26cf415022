#include "ui/dates/date_time_input.h"

#include "ui/fields/inputs.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>

DateTimeInput::DateTimeInput(const QString &format, QWidget *parent)
    : EditMaskInput({}, parent)
{
    setFormatAndClearText(format);
}

void DateTimeInput::setFormatAndClearText(const QString &format)
{
    const DateMask mask(format);
    if (!mask.formatStringSyntaxError().isEmpty()) {
        qWarning().noquote() << mask.formatStringSyntaxError();
        return;
    }
    if (format == dateMask.format())
        return;
    dateMask = mask;
    setCharacterRulesByPosition(mask.masks);
    setText({});
}

QSize DateTimeInput::sizeHint() const
{
    const QSize size = QLineEdit::sizeHint();
    const int button = Theme::size(Theme::Icon + 2 * Theme::Gap);
    return {fontMetrics().horizontalAdvance(dateMask.applyMask(dateMask.formatDate(QDateTime({2005, 1, 31}, {})))) +
                Theme::size(2 * Theme::Gap) + button,
            size.height()};
}

TextWithCaret DateTimeInput::finishTypedText(const TextWithCaret &state) const
{
    return isStillResultOfTyping(state) ? dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed, true)
                                        : state;
}

void DateTimeInput::finishTyping()
{
    if (!isTyping())
        return;
    auto completed = finishTypedText(currentTextWithCaret());
    lastTypedPosition = std::max(lastTypedPosition, completed.caret);
    if (completed.caret == completed.text.size()) // the next digit replaces the text from its beginning
        completed.caret = dateMask.nearestEditablePosition(0);
    typedSequence = {};
    textAfterDigitRejection = completed.text.contains(dateMask.defaultCharacter) ? completed : TextWithCaret();
    showKeyPressResult(completed);
}

TextWithCaret DateTimeInput::applyKey(const TextWithCaret &state, const QKeyEvent &key)
{
    const bool isContinuing = isStillResultOfTyping(state);
    // Input methods may produce full-width digits.
    const QString text = key.text().normalized(QString::NormalizationForm_KC);
    if (isContinuing && key.key() == Qt::Key_Backspace) {
        // Removes the character that the user has typed last. The digits that it had replaced aren't restored, but
        // become blanks.
        typedSequence.typed.chop(1);
        auto &textBeforeEntry = typedSequence.initialText.text;
        for (int i = dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed).caret;
             i < textBeforeEntry.size() && dateMask.masks[i].accepts; ++i)
            textBeforeEntry[i] = dateMask.defaultCharacter;
    } else if (!text.isEmpty() && (isDigit(text.front()) || (isContinuing && text.front().isPrint()))) {
        if (!isContinuing)
            typedSequence = {.initialText = state};
        typedSequence.typed += text.front();
    } else {
        // A key that doesn't change the text doesn't end the typed sequence. For example, the user presses Shift to
        // type a colon.
        if (dateMask.applyKey(state, key.key()) == state)
            return state;
        const TextWithCaret completed{finishTypedText(state).text, state.caret};
        typedSequence = {};
        return dateMask.applyKey(completed, key.key());
    }
    typedSequence.resultingText = dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed);
    const bool isRejected = typedSequence.resultingText.caret == typedSequence.resultingText.text.size() &&
                            typedSequence.resultingText.text.contains(dateMask.defaultCharacter);
    if (isRejected && typedSequence.initialText == textAfterDigitRejection) {
        typedSequence.initialText.caret = dateMask.nearestEditablePosition(0);
        typedSequence.resultingText = dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed);
    }
    return typedSequence.resultingText;
}

void DateTimeInput::mousePressEvent(QMouseEvent *event)
{
    finishTyping();
    EditMaskInput::mousePressEvent(event);
}

void DateTimeInput::focusOutEvent(QFocusEvent *event)
{
    if (!isWindowSwitch(event->reason()))
        finishTyping();
    EditMaskInput::focusOutEvent(event);
}

void DateTimeInput::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->matches(QKeySequence::SelectAll))
        finishTyping();
    const int from = hasSelectedText() ? selectionStart() : cursorPosition();
    EditMaskInput::keyPressEvent(event);
    const bool isTyped = !event->text().isEmpty() && event->text().front().isPrint();
    if (isTyped && from == 0)
        lastTypedPosition = cursorPosition();
    else if (isTyped && from <= lastTypedPosition)
        lastTypedPosition = std::max(lastTypedPosition, cursorPosition());
}
