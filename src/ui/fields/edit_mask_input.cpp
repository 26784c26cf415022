#include "ui/fields/edit_mask_input.h"

#include "base/text/language.h"
#include "ui/forms/refusal.h"
#include "ui/hands/typed_ahead.h"

#include <QKeyEvent>

QString TextEditManager::masked(const QString &text) const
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

int TextEditManager::caretAt(int position, int direction) const
{
    while (position >= 0 && position < masks.size() && !masks[position].accepts)
        position += direction;
    return position < 0 ? caretAt(0) : masks.isEmpty() ? position : std::min(position, int(masks.size()));
}

TypedText TextEditManager::press(const TypedText &now, int key, const QString &typed) const
{
    const auto written = [&](QChar character) {
        return TypedText{QString(now.text).replace(now.caret, 1, character), caretAt(now.caret + 1)};
    };
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Backspace:
        return {now.text, caretAt(now.caret - 1, -1)};
    case Qt::Key_Right:
        return {now.text, caretAt(now.caret + 1)};
    case Qt::Key_Home:
        return {now.text, caretAt(0)};
    case Qt::Key_End:
        return {now.text, int(now.text.size())};
    case Qt::Key_Delete:
        return now.caret < masks.size() && masks[now.caret].accepts ? written(defaultCharacter) : now;
    default:
        return typed.size() == 1 && typed[0].isPrint() && accepts(now.caret, typed[0]) ? written(typed[0]) : now;
    }
}

EditMaskInput::EditMaskInput(const QList<MaskPlace> &masks, QWidget *parent)
    : QLineEdit(parent)
{
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    setMasks(masks);
}

void EditMaskInput::setMasks(const QList<MaskPlace> &masks)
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
    const int caret = shown().caret;
    QLineEdit::setText(editManager.masked(text));
    setCursorPosition(editManager.caretAt(caret));
}

QVariant EditMaskInput::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled ? false : QLineEdit::inputMethodQuery(query);
}

TypedText EditMaskInput::press(const TypedText &now, const QKeyEvent &key)
{
    return editManager.press(now, key.key(), key.text());
}

TypedText EditMaskInput::shown() const
{
    // A form that opens selects its first text.
    return {text(), hasSelectedText() ? editManager.caretAt(selectionStart()) : cursorPosition()};
}

void EditMaskInput::write(const TypedText &typed)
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
        return setCursorPosition(editManager.caretAt(0));
    if (event->matches(QKeySequence::Paste) && !isReadOnly()) {
        remark(this, Language::text("qod_input_invalid"));
        TypedAhead::forget(this);
    }
    isUntouched = isPressed = false;
    const TypedText before = shown();
    const bool command = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const TypedText after = isReadOnly() || command ? before : press(before, *event);
    if (after != before)
        write(after);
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
    setCursorPosition(editManager.caretAt(0));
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
    int place = editManager.caretAt(cursorPositionAt(event->pos()));
    if (place == text().size() && text().endsWith(editManager.defaultCharacter))
        place = editManager.caretAt(place - 1, -1); // for the digit that is missing
    comes |= event->type() == QEvent::MouseButtonDblClick;
    const bool starts =
        !editManager.masks.isEmpty() && (comes || place == text().size() || text() == editManager.masked({}));
    setCursorPosition(starts ? editManager.caretAt(0) : place);
}
