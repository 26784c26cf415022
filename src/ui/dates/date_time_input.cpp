#include "ui/dates/date_time_input.h"

#include "ui/theme/theme.h"

#include <QKeyEvent>

DateTimeInput::DateTimeInput(const QString &format, QWidget *parent)
    : EditMaskInput({}, parent)
{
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
    setMasks(mask.masks);
    setText({});
}

QSize DateTimeInput::sizeHint() const
{
    const QSize size = QLineEdit::sizeHint();
    const int button = Theme::size(Theme::Icon + 2 * Theme::Gap);
    return {fontMetrics().horizontalAdvance(dateMask.masked(dateMask.write(QDateTime({2005, 1, 31}, {})))) +
                Theme::size(2 * Theme::Gap) + button,
            size.height()};
}

TypedText DateTimeInput::press(const TypedText &now, const QKeyEvent &key) const
{
    return dateMask.press(now, key.key());
}

void DateTimeInput::keyPressEvent(QKeyEvent *event)
{
    const int from = hasSelectedText() ? selectionStart() : cursorPosition();
    EditMaskInput::keyPressEvent(event);
    if (event->key() >= Qt::Key_0 && event->key() <= Qt::Key_9 && (from == 0 || from <= typedEnd))
        typedEnd = from == 0 ? cursorPosition() : std::max(typedEnd, cursorPosition());
}
