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
    const QDateTime anyDate({2005, 1, 31}, {});
    const int textWidth = fontMetrics().horizontalAdvance(dateMask.applyMask(dateMask.formatDate(anyDate)));
    const int margins = Theme::size(2 * Theme::Gap), buttonWidth = Theme::size(Theme::Icon + 2 * Theme::Gap);
    return {textWidth + margins + buttonWidth, QLineEdit::sizeHint().height()};
}

TextWithCaret DateTimeInput::finishTypedText(const TextWithCaret &state) const
{
    if (!isStillResultOfTyping(state))
        return state;
    constexpr bool isDone = true;
    return dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed, isDone);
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

// Removes the character that the user has typed last. The digits that it had replaced aren't restored, but become
// blanks.
void DateTimeInput::removeLastTypedCharacter()
{
    typedSequence.typed.chop(1);
    auto &initialText = typedSequence.initialText.text;
    const int caret = dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed).caret;
    for (int i = caret; i < initialText.size() && dateMask.masks[i].accepts; ++i)
        initialText[i] = dateMask.defaultCharacter;
}

// DateMask replaces an invalid character by a blank, and moves the caret to the end.
bool DateTimeInput::isLastCharacterRejected() const
{
    const auto &[text, caret] = typedSequence.resultingText;
    return caret == text.size() && text.contains(dateMask.defaultCharacter);
}

TextWithCaret DateTimeInput::applyKey(const TextWithCaret &state, const QKeyEvent &key)
{
    const bool isContinuing = isStillResultOfTyping(state);
    // Input methods may produce full-width digits.
    const QString text = key.text().normalized(QString::NormalizationForm_KC);
    const bool isCharacterTyped =
        !text.isEmpty() && (isDigit(text.front()) || (isContinuing && text.front().isPrint()));
    if (isContinuing && key.key() == Qt::Key_Backspace) {
        removeLastTypedCharacter();
    } else if (isCharacterTyped) {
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
    // The caret was at the missing digit. If the typed text isn't valid there, the user types the whole text again.
    if (isLastCharacterRejected() && typedSequence.initialText == textAfterDigitRejection) {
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
    const int previousPosition = hasSelectedText() ? selectionStart() : cursorPosition();
    EditMaskInput::keyPressEvent(event);
    const bool isCharacterTyped = !event->text().isEmpty() && event->text().front().isPrint();
    if (isCharacterTyped && previousPosition == 0)
        lastTypedPosition = cursorPosition();
    else if (isCharacterTyped && previousPosition <= lastTypedPosition)
        lastTypedPosition = std::max(lastTypedPosition, cursorPosition());
}
