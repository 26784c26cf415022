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

int TextEditManager::nearestEditablePosition(int position, int direction) const
{
    while (position >= 0 && position < masks.size() && !masks[position].accepts)
        position += direction;
    if (position < 0)
        return nearestEditablePosition(0);
    return masks.isEmpty() ? position : std::min(position, int(masks.size()));
}

TextWithCaret TextEditManager::applyKey(const TextWithCaret &state, int key, const QString &typed) const
{
    const auto withCharacter = [&](QChar character) {
        return TextWithCaret{QString(state.text).replace(state.caret, 1, character),
                             nearestEditablePosition(state.caret + 1)};
    };
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Backspace:
        return {state.text, nearestEditablePosition(state.caret - 1, -1)};
    case Qt::Key_Right:
        return {state.text, nearestEditablePosition(state.caret + 1)};
    case Qt::Key_Home:
        return {state.text, nearestEditablePosition(0)};
    case Qt::Key_End:
        return {state.text, int(state.text.size())};
    case Qt::Key_Delete:
        return state.caret < masks.size() && masks[state.caret].accepts ? withCharacter(defaultCharacter) : state;
    default:
        return typed.size() == 1 && typed[0].isPrint() && acceptsCharacterAt(state.caret, typed[0])
                   ? withCharacter(typed[0])
                   : state;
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
    setCursorPosition(editManager.nearestEditablePosition(caret));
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
    return {text(), hasSelectedText() ? editManager.nearestEditablePosition(selectionStart()) : cursorPosition()};
}

void EditMaskInput::showKeyPressResult(const TextWithCaret &typed)
{
    const bool hasTextChanged = typed.text != text();
    if (hasTextChanged)
        QLineEdit::setText(typed.text);
    setCursorPosition(typed.caret);
    if (!hasTextChanged)
        return;
    setModified(true);
    Q_EMIT textEdited(typed.text);
}

void EditMaskInput::keyPressEvent(QKeyEvent *event)
{
    // Ctrl+A moves the caret to the start, so that the user can type the whole text again.
    if (event->matches(QKeySequence::SelectAll))
        return setCursorPosition(editManager.nearestEditablePosition(0));
    if (event->matches(QKeySequence::Paste) && !isReadOnly()) {
        showFieldHint(this, Language::text("qod_input_invalid"));
        TypeAhead::discardQueuedInput(this);
    }
    hasNoKeyPressSinceFocus = wasClickedSinceFocusOrKeyPress = false;
    const TextWithCaret oldText = currentTextWithCaret();
    const bool hasModifier = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const TextWithCaret newText = isReadOnly() || hasModifier ? oldText : applyKey(oldText, *event);
    if (newText != oldText)
        showKeyPressResult(newText);
    // Accepts the event even if the typed character was rejected, so that it doesn't trigger anything else. Enter, Esc
    // and shortcuts are passed on to the screen.
    const int key = event->key();
    const bool isTextKey = !event->text().isEmpty() && event->text().front().isPrint();
    const bool isEditingKey =
        (key >= Qt::Key_Home && key <= Qt::Key_PageDown) || key == Qt::Key_Backspace || key == Qt::Key_Delete;
    const bool isKeyForField = isTextKey || (isEditingKey && !isReadOnly());
    event->setAccepted(newText != oldText || (!hasModifier && isKeyForField));
}

void EditMaskInput::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (isWindowSwitch(event->reason()))
        return;
    hasNoKeyPressSinceFocus = true;
    wasClickedSinceFocusOrKeyPress = false;
    setCursorPosition(editManager.nearestEditablePosition(0));
}

void EditMaskInput::mousePressEvent(QMouseEvent *event)
{
    const auto hasError = [](const QWidget *field) { return field && field->property("error").toBool(); };
    const bool isFirst = !std::exchange(wasClickedSinceFocusOrKeyPress, true);
    bool retypesWholeText =
        hasSelectedText() || (isFirst && (hasNoKeyPressSinceFocus || hasError(this) || hasError(parentWidget())));
    if (event->button() != Qt::LeftButton || isReadOnly())
        return;
    // A click moves the caret to the start if the user will probably type the whole text again. That is the case on the
    // first click, after an error, on a double click, if the field is empty, and on a click behind the text.
    int caret = editManager.nearestEditablePosition(cursorPositionAt(event->pos()));
    const bool isLastDigitMissing = text().endsWith(editManager.defaultCharacter);
    if (caret == text().size() && isLastDigitMissing)
        caret = editManager.nearestEditablePosition(caret - 1, -1);
    retypesWholeText |= event->type() == QEvent::MouseButtonDblClick;
    const bool movesToStart = !editManager.masks.isEmpty() &&
                              (retypesWholeText || caret == text().size() || text() == editManager.applyMask({}));
    setCursorPosition(movesToStart ? editManager.nearestEditablePosition(0) : caret);
}
