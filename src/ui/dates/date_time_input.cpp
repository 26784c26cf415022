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
    if (format == dateMask.format()) // the text can stay
        return;
    dateMask = mask;
    setCharacterRulesByPosition(mask.masks);
    setText({}); // shows a blank mask, such as "____-__-__"
}

QSize DateTimeInput::sizeHint() const
{
    const QDateTime anyDate({2005, 1, 31}, QTime(0, 0));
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
    lengthOfTypedText = std::max(lengthOfTypedText, completed.caret); // a leading zero may have been added
    if (completed.caret == completed.text.size()) // the next digit replaces the text from its beginning
        completed.caret = dateMask.findEditablePositionFrom(0);
    typedSequence = {};
    const bool isDigitMissing = completed.text.contains(dateMask.defaultCharacter);
    textWithMissingDigit = isDigitMissing ? completed : TextWithCaret(); // applyKey() recognizes this text
    showKeyPressResult(completed);
}

// Removes the character that the user has typed last. applyKey() then computes the text again from the initial one. In
// that, the old digits from the removed character to the next separator become blanks, so that they don't return. For
// example, the user types 2027-1 over 2026-12-31. If they remove the 1, the result is 2027-__-31, and not 2027-12-31.
void DateTimeInput::removeLastTypedCharacter()
{
    typedSequence.typed.chop(1);
    auto &initialText = typedSequence.initialText.text;
    const int caret = dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed).caret;
    const auto isSeparator = [this](int position) { return !dateMask.masks[position].accepts; };
    for (int i = caret; i < initialText.size() && !isSeparator(i); ++i)
        initialText[i] = dateMask.defaultCharacter;
}

// DateMask replaces an invalid character by a blank, and moves the caret to the end.
bool DateTimeInput::isLastCharacterRejected() const
{
    const auto &[text, caret] = typedSequence.resultingText;
    return caret == text.size() && text.contains(dateMask.defaultCharacter);
}

// Handles keys such as the arrow keys, which end the typed sequence.
TextWithCaret DateTimeInput::applyEditingKey(const TextWithCaret &state, int key)
{
    const bool hasNoEffect = dateMask.applyKeyToDate(state, key) == state;
    if (hasNoEffect) // the sequence goes on: for example, the user presses Shift to type a colon
        return state;
    const TextWithCaret completed{finishTypedText(state).text, state.caret};
    typedSequence = {};
    return dateMask.applyKeyToDate(completed, key);
}

TextWithCaret DateTimeInput::applyKey(const TextWithCaret &state, const QKeyEvent &key)
{
    const bool isContinuing = isStillResultOfTyping(state);
    // Input methods may produce full-width digits.
    const QString text = key.text().normalized(QString::NormalizationForm_KC);
    // Typing begins with a digit. Other characters, such as "-", can only follow it.
    const bool isCharacterTyped =
        !text.isEmpty() && (isDigit(text.front()) || (isContinuing && text.front().isPrint()));
    const bool removesTypedCharacter = isContinuing && key.key() == Qt::Key_Backspace;
    if (!removesTypedCharacter && !isCharacterTyped)
        return applyEditingKey(state, key.key());
    if (removesTypedCharacter) {
        removeLastTypedCharacter();
    } else {
        if (!isContinuing)
            typedSequence = {.initialText = state};
        typedSequence.typed += text.front();
    }
    typedSequence.resultingText = dateMask.applyTypedText(typedSequence.initialText, typedSequence.typed);
    const bool hasBegunAtMissingDigit = typedSequence.initialText == textWithMissingDigit;
    // finishTyping() has left the caret at a missing digit. If the user types more than that digit, they are typing the
    // whole text again.
    if (isLastCharacterRejected() && hasBegunAtMissingDigit) {
        typedSequence.initialText.caret = dateMask.findEditablePositionFrom(0);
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

// Also measures how much of the text the user has typed. Date fields need this: if it is only 1231, this may be a month
// and day without a year.
void DateTimeInput::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->matches(QKeySequence::SelectAll))
        finishTyping();
    const int previousPosition = hasSelectedText() ? selectionStart() : cursorPosition();
    EditMaskInput::keyPressEvent(event);
    const bool isCharacterTyped = !event->text().isEmpty() && event->text().front().isPrint();
    if (!isCharacterTyped)
        return;
    const bool beginsTextAgain = previousPosition == 0;
    const bool continuesTypedText = previousPosition <= lengthOfTypedText; // false if digits were skipped
    if (beginsTextAgain)
        lengthOfTypedText = cursorPosition();
    else if (continuesTypedText)
        lengthOfTypedText = std::max(lengthOfTypedText, cursorPosition());
}
