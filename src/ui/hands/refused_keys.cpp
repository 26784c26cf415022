#include "ui/hands/refused_keys.h"

#include "ui/hands/typed_ahead.h"
#include "ui/panels/passing_note.h"
#include "ui/panels/popup.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLineEdit>

// Longer than between two keys of one text.
static constexpr qint64 betweenKeys = 1500;

qint64 RefusedKeys::now()
{
    static const auto clock = [] {
        QElapsedTimer started;
        started.start();
        return started;
    }();
    return clock.elapsed();
}

void RefusedKeys::refuse(const QString &why, std::chrono::milliseconds until)
{
    isOn = true;
    isOfField = why.isEmpty();
    restEnds = until.count();
    if (!why.isEmpty()) {
        sayInPassing(why, Passing::Fault);
        note = passingNote();
    }
}

void RefusedKeys::end()
{
    isOn = false;
    delete note;
}

bool RefusedKeys::refuses(const QKeyEvent &key) const
{
    // Whoever selects what a field has refused has seen it, and types it anew.
    const bool isAnew = key.key() == Qt::Key_Escape || (isOfField && key.matches(QKeySequence::SelectAll));
    return isRefusing() && !isAnew;
}

bool RefusedKeys::add(const QKeyEvent &key)
{
    const bool goes = refuses(key);
    rested = now() - typedAt;
    if (key.key() != Qt::Key_unknown || !key.text().isEmpty())
        noteTyped();
    isOn = goes;
    return goes;
}

// A question may also come to who was waiting.
bool RefusedKeys::isUnread(qint64 rested)
{
    const auto since = Popup::unreadFor();
    if (!since)
        return false;
    const bool isQuestion = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
    if (rested < TypedAhead::rest.count() || (isQuestion && *since < TypedAhead::rest))
        return true;
    Popup::setRead();
    return false;
}

void RefusedKeys::addForm(QWidget *form)
{
    if (!stoodSince.contains(form))
        QObject::connect(form, &QObject::destroyed, [this, form] { stoodSince.remove(form); });
    stoodSince[form] = now();
}

void RefusedKeys::noteShown(const QObject *form)
{
    if (const auto known = stoodSince.find(form); known != stoodSince.end())
        *known = now();
}

bool RefusedKeys::isTooEarly(const QWidget *place, qint64 pressedAt) const
{
    for (; place; place = place->parentWidget())
        if (stoodSince.value(place, pressedAt) > pressedAt)
            return true;
    return false;
}

void RefusedKeys::addAmount(QWidget *field)
{
    amounts.insert(field);
    QObject::connect(field, &QObject::destroyed, [this, field] { amounts.remove(field); });
}

// Whatever is typed behind it, "35 706" is no number.
void RefusedKeys::endNumber(QWidget *field) const
{
    auto *number = isAmount(field) ? qobject_cast<QLineEdit *>(field) : nullptr;
    if (!number || number->isReadOnly() || number->hasSelectedText() || number->text().isEmpty())
        return;
    number->end(false);
    number->insert(" ");
}

// A capital or a correction doesn't end a text.
static bool goesOn(const QKeyEvent &key)
{
    static constexpr int within[] = {Qt::Key_Shift,  Qt::Key_CapsLock, Qt::Key_Backspace,
                                     Qt::Key_Delete, Qt::Key_Left,     Qt::Key_Right};
    const auto text = key.text();
    return (!text.isEmpty() && text[0].isPrint()) ||
           std::find(std::begin(within), std::end(within), key.key()) != std::end(within);
}

bool RefusedKeys::isFromElsewhere(QObject *field, const QKeyEvent &key, qint64 pressedAt)
{
    // A dialog may hand on to its first field what is typed on its button.
    if (!goesOn(key) || qobject_cast<QAbstractButton *>(field)) {
        begun = nullptr;
        return false;
    }
    if (pressedAt - std::exchange(lastOfText, pressedAt) > betweenKeys)
        begun = nullptr;
    // In a list the first key opens the cell, and the others go on there.
    const auto *list = qobject_cast<QAbstractItemView *>(begun);
    if (!begun || (list && list->isAncestorOf(static_cast<QWidget *>(field))))
        begun = field;
    return begun != field && isAmount(field);
}
