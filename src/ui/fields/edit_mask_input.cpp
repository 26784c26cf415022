#include "ui/fields/edit_mask_input.h"

#include "base/text/language.h"
#include "ui/forms/field_error.h"
#include "ui/input/type_ahead.h"

#include <QKeyEvent>

QString TextEditManager::applyMask(const QString &text) const
{
    if (masks.isEmpty())
        return text;
    QString result;
    for (int i = 0; i < masks.size(); ++i)
        result += !masks[i].accepts                              ? masks[i].literal
                  : i < text.size() && masks[i].accepts(text[i]) ? text[i]
                                                                 : defaultCharacter;
    return result;
}

bool TextEditManager::accepts(int place, QChar character) const
{
    return masks.isEmpty() || (place < masks.size() && masks[place].accepts && masks[place].accepts(character));
}

int TextEditManager::editablePosition(int position, int direction) const
{
    while (position >= 0 && position < masks.size() && !masks[position].accepts)
        position += direction;
    return position < 0 ? editablePosition(0) : masks.isEmpty() ? position : std::min(position, int(masks.size()));
}

TextWithCaret TextEditManager::applyKey(const TextWithCaret &now, int key, const QString &typed) const
{
    const auto written = [&](QChar character) {
        return TextWithCaret{QString(now.text).replace(now.caret, 1, character), editablePosition(now.caret + 1)};
    };
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Backspace:
        return {now.text, editablePosition(now.caret - 1, -1)};
    case Qt::Key_Right:
        return {now.text, editablePosition(now.caret + 1)};
    case Qt::Key_Home:
        return {now.text, editablePosition(0)};
    case Qt::Key_End:
        return {now.text, int(now.text.size())};
    case Qt::Key_Delete:
        return now.caret < masks.size() && masks[now.caret].accepts ? written(defaultCharacter) : now;
    default:
        return typed.size() == 1 && typed[0].isPrint() && accepts(now.caret, typed[0]) ? written(typed[0]) : now;
    }
}

EditMaskInput::EditMaskInput(const QList<MaskPosition> &masks, QWidget *parent)
    : QLineEdit(parent)
{
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    setMasks(masks);
}

void EditMaskInput::setMasks(const QList<MaskPosition> &masks)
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
    const int caret = currentText().caret;
    QLineEdit::setText(editManager.applyMask(text));
    setCursorPosition(editManager.editablePosition(caret));
}

QVariant EditMaskInput::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled ? false : QLineEdit::inputMethodQuery(query);
}

TextWithCaret EditMaskInput::applyKey(const TextWithCaret &now, const QKeyEvent &key)
{
    return editManager.applyKey(now, key.key(), key.text());
}

TextWithCaret EditMaskInput::currentText() const
{
    // A form that opens selects its first text.
    return {text(), hasSelectedText() ? editManager.editablePosition(selectionStart()) : cursorPosition()};
}

void EditMaskInput::applyEdit(const TextWithCaret &typed)
{
    const bool isOther = typed.text != text();
    if (isOther)
        QLineEdit::setText(typed.text);
    setCursorPosition(typed.caret);
    if (!isOther)
        return;
    setModified(true);
    Q_EMIT textEdited(typed.text);
}

void EditMaskInput::keyPressEvent(QKeyEvent *event)
{
    // Whoever selects all types it anew.
    if (event->matches(QKeySequence::SelectAll))
        return setCursorPosition(editManager.editablePosition(0));
    if (event->matches(QKeySequence::Paste) && !isReadOnly()) {
        showFieldHint(this, Language::text("qod_input_invalid"));
        TypeAhead::discardQueue(this);
    }
    isUntouched = isPressed = false;
    const TextWithCaret before = currentText();
    const bool command = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const TextWithCaret after = isReadOnly() || command ? before : applyKey(before, *event);
    if (after != before)
        applyEdit(after);
    // What is refused here starts nothing elsewhere; Enter, Esc and commands are for the screen.
    const int key = event->key();
    const bool types = !event->text().isEmpty() && event->text().front().isPrint();
    const bool edits =
        (key >= Qt::Key_Home && key <= Qt::Key_PageDown) || key == Qt::Key_Backspace || key == Qt::Key_Delete;
    event->setAccepted(after != before || (!command && (types || (edits && !isReadOnly()))));
}

void EditMaskInput::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason)
        return;
    isUntouched = true;
    isPressed = false;
    setCursorPosition(editManager.editablePosition(0));
}

void EditMaskInput::mousePressEvent(QMouseEvent *event)
{
    const auto isRefused = [](const QWidget *field) { return field && field->property("error").toBool(); };
    const bool isFirst = !std::exchange(isPressed, true);
    bool comes = hasSelectedText() || (isFirst && (isUntouched || isRefused(this) || isRefused(parentWidget())));
    if (event->button() != Qt::LeftButton || isReadOnly())
        return;
    // Who comes types it anew, also after a slip, as does a double click. Behind the last place nothing can be typed,
    // and an empty text begins at its start.
    int place = editManager.editablePosition(cursorPositionAt(event->pos()));
    if (place == text().size() && text().endsWith(editManager.defaultCharacter))
        place = editManager.editablePosition(place - 1, -1); // for the digit that is missing
    comes |= event->type() == QEvent::MouseButtonDblClick;
    const bool starts =
        !editManager.masks.isEmpty() && (comes || place == text().size() || text() == editManager.applyMask({}));
    setCursorPosition(starts ? editManager.editablePosition(0) : place);
}
