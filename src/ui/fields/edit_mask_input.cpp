#include "ui/fields/edit_mask_input.h"

#include "base/text/language.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/input/type_ahead.h"

#include <QKeyEvent>

QString TextEditManager::applyMask(const QString &text) const
{
    if (masks.isEmpty())
        return text;
    QString result;
    for (int i = 0; i < masks.size(); ++i) {
        const bool isValid = i < text.size() && acceptsCharacterAt(i, text[i]);
        const QChar typedOrBlank = isValid ? text[i] : defaultCharacter;
        result += masks[i].accepts ? typedOrBlank : masks[i].literal;
    }
    return result;
}

bool TextEditManager::acceptsCharacterAt(int place, QChar character) const
{
    return masks.isEmpty() || (place < masks.size() && masks[place].accepts && masks[place].accepts(character));
}

int TextEditManager::findEditablePositionFrom(int position, int direction) const
{
    while (position >= 0 && position < masks.size() && !masks[position].accepts)
        position += direction;
    const bool isBeforeFirstEditablePosition = position < 0;
    if (isBeforeFirstEditablePosition)
        return findEditablePositionFrom(0);
    return masks.isEmpty() ? position : std::min(position, int(masks.size()));
}

TextWithCaret TextEditManager::applyKey(const TextWithCaret &state, int key, const QString &typed) const
{
    const auto withCharacterAtCaret = [&](QChar character) {
        return TextWithCaret{QString(state.text).replace(state.caret, 1, character),
                             findEditablePositionFrom(state.caret + 1)};
    };
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Backspace: // only moves the caret: the next character replaces the previous one
        return {state.text, findEditablePositionFrom(state.caret - 1, -1)};
    case Qt::Key_Right:
        return {state.text, findEditablePositionFrom(state.caret + 1)};
    case Qt::Key_Home:
        return {state.text, findEditablePositionFrom(0)};
    case Qt::Key_End:
        return {state.text, int(state.text.size())};
    case Qt::Key_Delete: {
        const bool isEditablePosition = state.caret < masks.size() && masks[state.caret].accepts;
        return isEditablePosition ? withCharacterAtCaret(defaultCharacter) : state;
    }
    default: {
        const bool isValid = typed.size() == 1 && typed[0].isPrint() && acceptsCharacterAt(state.caret, typed[0]);
        return isValid ? withCharacterAtCaret(typed[0]) : state;
    }
    }
}

EditMaskInput::EditMaskInput(const QList<MaskCharacterRule> &masks, QWidget *parent)
    : QLineEdit(parent)
{
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    setCharacterRulesByPosition(masks);
}

void EditMaskInput::setCharacterRulesByPosition(const QList<MaskCharacterRule> &masks)
{
    editManager.masks = masks;
    setText(text());
    updateGeometry();
}

void EditMaskInput::setDefaultCharacter(QChar character)
{
    editManager.defaultCharacter = character;
    setText(text());
}

void EditMaskInput::setText(const QString &text)
{
    const int caret = currentTextWithCaret().caret;
    QLineEdit::setText(editManager.applyMask(text));
    setCursorPosition(editManager.findEditablePositionFrom(caret));
}

QVariant EditMaskInput::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled ? false : QLineEdit::inputMethodQuery(query);
}

TextWithCaret EditMaskInput::applyKey(const TextWithCaret &state, const QKeyEvent &key)
{
    return editManager.applyKey(state, key.key(), key.text());
}

TextWithCaret EditMaskInput::currentTextWithCaret() const
{
    // If text is selected, the caret is at the beginning of the selection. For example, a form selects the whole text
    // of its first field when it opens.
    return {text(), hasSelectedText() ? editManager.findEditablePositionFrom(selectionStart()) : cursorPosition()};
}

void EditMaskInput::showKeyPressResult(const TextWithCaret &newText)
{
    const bool hasTextChanged = newText.text != text();
    if (hasTextChanged)
        QLineEdit::setText(newText.text);
    setCursorPosition(newText.caret);
    if (!hasTextChanged)
        return;
    setModified(true);
    Q_EMIT textEdited(newText.text);
}

void EditMaskInput::keyPressEvent(QKeyEvent *event)
{
    // Ctrl+A moves the caret to the start, so that the user can type the whole text again.
    if (event->matches(QKeySequence::SelectAll)) {
        setCursorPosition(editManager.findEditablePositionFrom(0));
        return;
    }
    if (event->matches(QKeySequence::Paste) && !isReadOnly()) {   // pasting has no effect, so the user gets a hint
        showFieldHint(this, Language::text("qod_input_invalid")); // "Invalid input."
        TypeAhead::discardQueuedInput(this);
    }
    hasNoKeyPressSinceFocus = wasClickedSinceFocusOrKeyPress = false;
    const TextWithCaret oldText = currentTextWithCaret();
    const bool hasModifier = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const TextWithCaret newText = isReadOnly() || hasModifier ? oldText : applyKey(oldText, *event);
    const bool hasEffect = newText != oldText;
    if (hasEffect)
        showKeyPressResult(newText);
    // Accepts the event even if the typed character was rejected, so that it doesn't trigger anything else. Enter, Esc
    // and shortcuts are passed on to the screen.
    const int key = event->key();
    const bool isTextKey = !event->text().isEmpty() && event->text().front().isPrint();
    const bool movesCaret = key >= Qt::Key_Home && key <= Qt::Key_PageDown; // includes End and the arrow keys
    const bool isEditingKey = movesCaret || key == Qt::Key_Backspace || key == Qt::Key_Delete;
    const bool isKeyForField = isTextKey || (isEditingKey && !isReadOnly());
    event->setAccepted(hasEffect || (isKeyForField && !hasModifier));
}

void EditMaskInput::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (isWindowSwitch(event->reason()))
        return;
    hasNoKeyPressSinceFocus = true;
    wasClickedSinceFocusOrKeyPress = false;
    setCursorPosition(editManager.findEditablePositionFrom(0));
}

void EditMaskInput::mousePressEvent(QMouseEvent *event)
{
    const bool isFirstClick = !wasClickedSinceFocusOrKeyPress;
    wasClickedSinceFocusOrKeyPress = true;
    if (event->button() != Qt::LeftButton || isReadOnly())
        return;
    int clickedPosition = editManager.findEditablePositionFrom(cursorPositionAt(event->pos()));
    const bool isLastDigitMissing = text().endsWith(editManager.defaultCharacter);
    if (clickedPosition == text().size() && isLastDigitMissing) { // moves the caret to the missing digit
        constexpr int backwards = -1;
        clickedPosition = editManager.findEditablePositionFrom(clickedPosition - 1, backwards);
    }

    // The caret moves to the start if the user will probably type the whole text again.
    const auto hasError = [](const QWidget *field) { return field && field->property("error").toBool(); };
    const bool isErrorShown = hasError(this) || hasError(parentWidget()); // a date field contains this input
    const bool isFirstClickAfterFocusOrError = isFirstClick && (hasNoKeyPressSinceFocus || isErrorShown);
    const bool isDoubleClick = event->type() == QEvent::MouseButtonDblClick; // see mouseDoubleClickEvent()
    const bool isBlank = text() == editManager.applyMask({});
    const bool isBehindText = clickedPosition == text().size();
    const bool retypesWholeText =
        hasSelectedText() || isFirstClickAfterFocusOrError || isDoubleClick || isBlank || isBehindText;
    const bool movesToStart = retypesWholeText && !editManager.masks.isEmpty();
    setCursorPosition(movesToStart ? editManager.findEditablePositionFrom(0) : clickedPosition);
}
