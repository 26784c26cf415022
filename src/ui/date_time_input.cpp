#include "ui/date_time_input.h"

#include "ui/theme.h"

#include <QKeyEvent>

DateTimeInput::DateTimeInput(const QString &format, QWidget *parent)
    : QLineEdit(parent)
{
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    setFormatString(format);
}

void DateTimeInput::setFormatString(const QString &format)
{
    const DateMask mask(format);
    if (!mask.fault().isEmpty()) {
        qWarning().noquote() << mask.fault();
        return;
    }
    if (format == dateMask.format())
        return;
    dateMask = mask;
    setText({});
    updateGeometry();
}

void DateTimeInput::setText(const QString &text)
{
    const int caret = cursorPosition();
    QLineEdit::setText(dateMask.masked(text));
    setCursorPosition(dateMask.caretAt(caret));
}

QSize DateTimeInput::sizeHint() const
{
    const QSize size = QLineEdit::sizeHint();
    const int button = Theme::size(Theme::Icon + 2 * Theme::Gap);
    return {fontMetrics().horizontalAdvance(dateMask.masked(dateMask.write(QDateTime({2005, 1, 31}, {})))) +
                Theme::size(2 * Theme::Gap) + button,
            size.height()};
}

QVariant DateTimeInput::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled ? false : QLineEdit::inputMethodQuery(query);
}

void DateTimeInput::keyPressEvent(QKeyEvent *event)
{
    const TypedText before{text(), cursorPosition()};
    const bool command = event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const TypedText after = isReadOnly() || command ? before : dateMask.press(before, event->key());
    if (after != before) {
        if (after.text != before.text)
            QLineEdit::setText(after.text);
        setCursorPosition(after.caret);
        if (after.text != before.text)
            Q_EMIT textEdited(after.text);
    }
    // A letter is refused here and starts nothing elsewhere; Enter, Esc and commands are for the screen.
    const bool types = !command && !event->text().isEmpty() && event->text().front().isPrint();
    event->setAccepted(after != before || types);
}

void DateTimeInput::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        setCursorPosition(dateMask.caretAt(0));
}

void DateTimeInput::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || isReadOnly())
        return;
    // Behind the last digit nothing can be typed.
    const int place = dateMask.caretAt(cursorPositionAt(event->pos()));
    setCursorPosition(place < text().size() ? place : dateMask.caretAt(0));
}
