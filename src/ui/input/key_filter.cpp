#include "ui/input/key_filter.h"

#include "ui/forms/field_error.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/popup.h"
#include "ui/panels/toast.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLineEdit>

// If more milliseconds pass between two key presses, the second one begins a new text.
static constexpr qint64 maxKeyIntervalInText = 1500;

qint64 KeyFilter::now()
{
    static const auto clock = [] {
        QElapsedTimer started;
        started.start();
        return started;
    }();
    return clock.elapsed();
}

void KeyFilter::ignoreKeysUntilPause(const QString &message, std::chrono::milliseconds requiredPause)
{
    ignoresUntilPause = true;
    isAfterFieldRejection = message.isEmpty();
    idleTimeToAcceptKeysAgain = requiredPause.count();
    if (requiredPause >= TypeAhead::typingPause)
        forgetFieldWhereTypingStarted(); // after such a pause, the next key begins a new text
    if (!message.isEmpty()) {
        ignoredKeysMessage = message;
        showIgnoredKeysMessage();
    }
}

void KeyFilter::showIgnoredKeysMessage()
{
    showToast(ignoredKeysMessage, ToastKind::Error);
    ignoredKeysToast = currentToast();
}

void KeyFilter::stopIgnoringKeys()
{
    ignoresUntilPause = false;
    delete ignoredKeysToast;
}

bool KeyFilter::ignoresKey(const QKeyEvent &key) const
{
    // If the user presses Esc or Ctrl+A, they have noticed the error and will type the text again.
    const bool startsAgain =
        key.key() == Qt::Key_Escape || (isAfterFieldRejection && key.matches(QKeySequence::SelectAll));
    return isIgnoringKeys() && !startsAgain;
}

bool KeyFilter::filterKeyPress(const QKeyEvent &key)
{
    const bool isRejected = ignoresKey(key);
    idleBeforeKey = now() - lastKeyTime;
    if (key.key() != Qt::Key_unknown || !key.text().isEmpty())
        recordKeyTime();
    ignoresUntilPause = isRejected;
    // The message must not disappear while the user is still typing.
    if (isRejected && isAfterFieldRejection) {
        restartFieldHintTimeout();
    } else if (isRejected) {
        recordIgnoredKey(key.key());
        if (currentToast() == ignoredKeysToast || !isErrorToastShown()) // keeps a newer message about a failure
            showIgnoredKeysMessage();
    }
    return isRejected;
}

// Whether the user can't have read the focused popup yet. `idle` is the time since their last key press in
// milliseconds. A question also needs a minimum time, even if the user wasn't typing when it appeared.
bool KeyFilter::isFocusedPopupUnread(qint64 idle)
{
    const auto since = Popup::timeSinceUnnoticedPopupOpened();
    if (!since)
        return false;
    const bool isQuestion = qobject_cast<QAbstractButton *>(QApplication::focusWidget());
    if (idle < TypeAhead::screenReadingPause.count() || (isQuestion && *since < TypeAhead::screenReadingPause))
        return true;
    Popup::markFocusedPopupNoticed();
    return false;
}

void KeyFilter::protectPaymentFormFromEarlierKeys(const QWidget *form)
{
    if (!displayTimesOfPaymentForms.contains(form))
        QObject::connect(form, &QObject::destroyed, [this, form] { displayTimesOfPaymentForms.remove(form); });
    displayTimesOfPaymentForms[form] = now();
}

void KeyFilter::updateFormDisplayTime(const QObject *form)
{
    if (const auto known = displayTimesOfPaymentForms.find(form); known != displayTimesOfPaymentForms.end())
        *known = now();
}

bool KeyFilter::wasPressedBeforeFormShown(const QWidget *widget, qint64 pressedAt) const
{
    for (; widget; widget = widget->parentWidget())
        if (displayTimesOfPaymentForms.value(widget, pressedAt) > pressedAt)
            return true;
    return false;
}

static bool isEnter(int key) { return key == Qt::Key_Return || key == Qt::Key_Enter; }

void KeyFilter::recordIgnoredKey(int key)
{
    const bool isModifier = key >= Qt::Key_Shift && key <= Qt::Key_Alt;
    if (isEnter(key) || isModifier || key == 0 || key == Qt::Key_unknown) // wouldn't have changed a value
        return;
    // Only keys that were pressed when the form opened may belong to the payment. The focus may still be outside then.
    static constexpr qint64 maxTimeSinceOpening = 5000;
    for (auto form = displayTimesOfPaymentForms.cbegin(); form != displayTimesOfPaymentForms.cend(); ++form)
        if (static_cast<const QWidget *>(form.key())->isVisible() && now() - form.value() < maxTimeSinceOpening)
            widgetThatIgnoredKey = QApplication::focusWidget();
}

QString KeyFilter::takeMessageToRepeat(const QKeyEvent &key)
{
    const bool isConfirming = isEnter(key.key()) && wasPressedBeforeFormShown(QApplication::focusWidget(), -1);
    return isConfirming && std::exchange(widgetThatIgnoredKey, nullptr) ? ignoredKeysMessage : QString();
}

void KeyFilter::registerAmountField(QWidget *field)
{
    amountFields.insert(field);
    QObject::connect(field, &QObject::destroyed, [this, field] { amountFields.remove(field); });
}

// Appends a blank to the amount in the field. Called when the user has pressed a shortcut that isn't available, and may
// go on typing for the window that it would open. Digits then make the text invalid instead of changing the amount: "35
// 706".
void KeyFilter::makeAmountTextInvalid(QWidget *field) const
{
    auto *amountEdit = isAmountField(field) ? qobject_cast<QLineEdit *>(field) : nullptr;
    if (!amountEdit || amountEdit->isReadOnly() || amountEdit->hasSelectedText() || amountEdit->text().isEmpty())
        return;
    amountEdit->end(false);
    amountEdit->insert(" ");
}

// Whether the key belongs to a text that the user is typing. Includes keys such as Shift and Backspace.
static bool isTextOrEditingKey(const QKeyEvent &key)
{
    static constexpr int editingKeys[] = {Qt::Key_Shift,  Qt::Key_CapsLock, Qt::Key_Backspace,
                                          Qt::Key_Delete, Qt::Key_Left,     Qt::Key_Right};
    const auto text = key.text();
    return (!text.isEmpty() && text[0].isPrint()) ||
           std::find(std::begin(editingKeys), std::end(editingKeys), key.key()) != std::end(editingKeys);
}

bool KeyFilter::isTextFromOtherField(QObject *field, const QKeyEvent &key, qint64 pressedAt)
{
    // Text that is typed while a button has the focus isn't meant for the button: some dialogs forward it to their
    // first field. So the text counts as started in that field.
    if (!isTextOrEditingKey(key) || qobject_cast<QAbstractButton *>(field)) {
        fieldWhereTypingStarted = nullptr;
        return false;
    }
    if (pressedAt - std::exchange(lastTextKeyTime, pressedAt) > maxKeyIntervalInText)
        fieldWhereTypingStarted = nullptr;
    // In a table, the first key opens a cell editor, which receives the following keys, and Left or Right closes it
    // again. Table and editor count as the same field.
    const auto isEditorInTable = [](QObject *editor, QObject *table) {
        const auto *view = qobject_cast<QAbstractItemView *>(table);
        return view && view->isAncestorOf(static_cast<QWidget *>(editor));
    };
    if (!fieldWhereTypingStarted || isEditorInTable(field, fieldWhereTypingStarted) ||
        isEditorInTable(fieldWhereTypingStarted, field))
        fieldWhereTypingStarted = field;
    return fieldWhereTypingStarted != field && isAmountField(field);
}
