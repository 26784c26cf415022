#include "ui/forms/field_error.h"

#include "base/text/language.h"
#include "ui/fields/edit_mask_input.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/forms/step_form.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/drop_down.h"
#include "ui/panels/popup.h"
#include "ui/panels/toast.h"
#include "ui/theme/theme.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QHeaderView>
#include <QLabel>
#include <QMetaProperty>
#include <QPointer>
#include <QScrollArea>
#include <QTimer>

// There are two kinds of messages beside a field: an error, which exists until the value of the field changes, and a
// hint, which disappears after some seconds.

namespace {

QLabel *createMessageLabel(const QWidget *field, const QString &text)
{
    auto *label = new QLabel(text, field->window());
    setStyleClass(label, "errorTip");
    label->hide();
    return label;
}

// Returns how bad it is if an error message covers this widget. The focused widget counts most, then captions, open
// drop-down lists and other fields. Each of them counts twice as much as the next one.
int coverPenalty(const QWidget *widget)
{
    if (widget->hasFocus())
        return 8;
    const auto *label = qobject_cast<const QLabel *>(widget);
    const bool isCaption = (label && !label->text().isEmpty()) || qobject_cast<const QHeaderView *>(widget);
    if (isCaption)
        return 4;
    if (qobject_cast<const DropDown *>(widget))
        return 2;
    return widget->focusPolicy() & Qt::TabFocus ? 1 : 0;
}

QRect rectInWindow(const QWidget *widget, const QWidget *window)
{
    return {widget->mapTo(window, QPoint()), widget->size()};
}

// Returns how bad it is if the message covers this part of the window: the sum of the covered areas, each multiplied by
// its coverPenalty().
qint64 totalCoverPenalty(const QRect &messageRect, const QWidget *message, const QWidget *field)
{
    const auto *window = field->window();
    qint64 total = 0;
    for (const auto *other : window->findChildren<QWidget *>()) {
        const int penalty = coverPenalty(other);
        if (penalty == 0 || other == message || other->isAncestorOf(field)) // an ancestor is only the background
            continue;
        const bool isSeenByUser = other->isVisible() && !Popup::isCoveredByModalPopup(other);
        if (!isSeenByUser)
            continue;
        const auto overlap = messageRect & rectInWindow(other, window);
        total += qint64(penalty) * overlap.width() * overlap.height();
    }
    return total;
}

// Shows the error message above, beside or below its field. Chooses the position where it covers the fewest captions
// and other fields.
void showMessageBeside(QWidget *message, const QWidget *field)
{
    message->adjustSize();
    const auto *window = field->window();
    const auto fieldRect = rectInWindow(field, window);
    // Above and below the field, the message is aligned with its left edge, or if there isn't enough space, with its
    // right edge.
    const bool fitsFromLeftEdge = fieldRect.x() + message->width() <= window->width();
    const int alignedX = fitsFromLeftEdge ? fieldRect.x() : fieldRect.right() + 1 - message->width();
    const int centredY = fieldRect.center().y() - message->height() / 2;
    const QPoint above(alignedX, fieldRect.y() - message->height()), below(alignedX, fieldRect.bottom() + 1);
    const QPoint toTheRight(fieldRect.right() + 1, centredY), toTheLeft(fieldRect.x() - message->width(), centredY);
    std::optional<QPoint> bestCorner;
    qint64 leastPenalty = 0;
    for (const QPoint corner : {above, toTheRight, toTheLeft, below}) {
        const QRect messageRect(corner, message->size());
        if (!window->rect().contains(messageRect))
            continue;
        const qint64 penalty = totalCoverPenalty(messageRect, message, field);
        if (!bestCorner || penalty < leastPenalty) {
            leastPenalty = penalty;
            bestCorner = corner;
        }
    }
    if (bestCorner)
        message->move(*bestCorner);
    else
        placePopupNearField(message, field); // there isn't enough space on any side, so it covers a part of the field
    message->show();
    Popup::raiseFieldMessageBelowModalPopups(message, field);
}

QWidget *finalFocusProxy(QWidget *field)
{
    while (field->focusProxy())
        field = field->focusProxy();
    return field;
}

// Whether the field still shows the text that was rejected. After rejectFieldAfterLeaving(), it shows its former value
// or nothing.
enum class RejectedText { IsShown, IsGone };

// The error of a field. It exists until the value changes. An error of rejectFieldAfterLeaving() also ends when the
// user returns to the field.
class FieldError : public QObject
{
    Q_OBJECT

public:
    FieldError(QWidget *field, const QString &reason, RejectedText rejectedText = RejectedText::IsShown)
        : QObject(field)
        , reason(reason)
        , isRejectedTextGone(rejectedText == RejectedText::IsGone)
        , field(field)
        , initialText(currentFieldText(field))
    {
        // Without such a signal, the error stays until the field is checked again.
        const auto valueChangedSignal = field->metaObject()->userProperty().notifySignal();
        if (valueChangedSignal.isValid())
            connect(field, valueChangedSignal, this,
                    metaObject()->method(metaObject()->indexOfSlot("clearIfChanged()")));
        if (isRejectedTextGone) // the text that the field shows now isn't invalid, so it isn't marked
            return;
        message = createMessageLabel(field, Language::text(reason));
        setErrorStyle(field, true);
        field->installEventFilter(this);
        finalFocusProxy(field)->installEventFilter(this); // the part of the field that gets the focus
    }
    ~FieldError() override { delete message; }

    static FieldError *findForField(const QWidget *field)
    {
        return field->findChild<FieldError *>({}, Qt::FindDirectChildrenOnly);
    }

    void show() { showMessageBeside(message, field); }

    QString reason;
    std::function<QString()> restoreFormerValue;
    const bool isRejectedTextGone;
    // Whether focusFirstInvalidField() has moved the focus back to the field. After that, the server may still reply
    // with a more precise reason, which replaces this one.
    bool wasRefocusedByProgram = false;

public Q_SLOTS:
    void clearIfChanged()
    {
        // The user hasn't typed a new text. For example, only the date of a time field has changed.
        const bool isTextUnchanged = currentFieldText(field) == initialText;
        if (isRejectedTextGone && isTextUnchanged)
            return;
        setErrorStyle(field, false);
        delete message;
        setParent(nullptr); // findForField() doesn't find this error any more
        deleteLater();
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (!message) // clearIfChanged() has ended this error
            return false;
        if (event->type() == QEvent::FocusIn)
            show();
        else if (event->type() == QEvent::FocusOut || event->type() == QEvent::Hide)
            message->hide();
        return false;
    }

private:
    static QString currentFieldText(const QWidget *field) { return field->property("text").toString(); }

    QPointer<QWidget> field;
    const QString initialText; // the text of the field when the error was set
    QPointer<QLabel> message;  // null if `isRejectedTextGone`
};

// Removes the message of showFieldHint() when the user types or clicks in the field, or when the field is hidden.
class FieldHintRemover : public QObject
{
public:
    FieldHintRemover(QWidget *field, QWidget *message)
        : QObject(message)
    {
        // The event filter is installed later. If it were installed while Qt is handling a key press, Qt would call the
        // other event filters twice for that key press.
        const auto installFilter = [this, field = QPointer(field)] {
            if (!field || !field->isVisible()) // the key press that left the field has also closed its form
                return parent()->deleteLater();
            for (QWidget *proxy = field; proxy; proxy = proxy->focusProxy())
                proxy->installEventFilter(this);
        };
        QMetaObject::invokeMethod(this, installFilter, Qt::QueuedConnection);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Hide || event->type() == QEvent::KeyPress ||
            event->type() == QEvent::MouseButtonPress)
            parent()->deleteLater();
        return false;
    }
};

} // namespace

enum class ClearedErrors { All, OnlyFromSaving };

// Also clears the errors of the field's parts, such as the date beside a time.
static void clearErrorsOfFieldAndParts(QWidget *field, ClearedErrors which)
{
    for (auto *error : field->findChildren<FieldError *>()) {
        auto *part = static_cast<QWidget *>(error->parent());
        // An invalid number or time has an input error, which stays until the user corrects the text.
        const bool isFromSaving = !error->isRejectedTextGone && Control::inputError(part).isEmpty();
        if (which == ClearedErrors::OnlyFromSaving && !isFromSaving)
            continue;
        setErrorStyle(part, false);
        delete error;
    }
}

void clearFieldError(QWidget *field) { clearErrorsOfFieldAndParts(field, ClearedErrors::All); }
void clearErrorFromSaving(QWidget *field) { clearErrorsOfFieldAndParts(field, ClearedErrors::OnlyFromSaving); }

// The message of showFieldHint(), and its field. Only one such message is shown at a time.
static QPointer<QLabel> lastHintLabel;
static QPointer<QWidget> hintedField;

bool rejectField(QWidget *field, const QString &reason)
{
    TypeAhead::discardQueuedInput(field); // the user has typed it in the belief that this field is valid
    // A hint beside this field would repeat the error. A hint beside another invalid field isn't needed either: a later
    // save rejects that field.
    const bool isHintedFieldInvalid = hintedField && !Control::inputError(hintedField).isEmpty();
    if (hintedField == field || isHintedFieldInvalid)
        delete lastHintLabel;
    clearFieldError(field);
    field->setFocus(); // the focus moves before the error is set, because leaving the previous field may clear it
    // A table has no value whose change could remove the error, so the message only stays for some seconds.
    if (qobject_cast<QAbstractItemView *>(field)) {
        showFieldHint(field, Language::text(reason));
        return false;
    }
    auto *error = new FieldError(field, reason);
    auto *textField = finalFocusProxy(field);
    const bool isDate = qobject_cast<EditMaskInput *>(textField);
    if (!isDate) // in a date, the user goes on typing at the cursor
        selectWholeText(textField);
    for (auto *parent = field->parentWidget(); parent; parent = parent->parentWidget())
        if (auto *area = qobject_cast<QScrollArea *>(parent))
            area->ensureWidgetVisible(field);
    if (field->hasFocus()) // otherwise, the message appears when the field gets the focus
        error->show();
    return false;
}

void showFieldHint(QWidget *field, const QString &text)
{
    if (text.isEmpty()) {
        if (hintedField == field)
            delete lastHintLabel;
        return;
    }
    delete lastHintLabel;
    auto *error = FieldError::findForField(field);
    if (error && error->isRejectedTextGone)
        error->reason = text; // shown again when the user saves
    if (!field->isVisible())
        return;
    const bool isMarkedInvalid = field->property("error").toBool(); // set by setErrorStyle()
    if (isMarkedInvalid) {
        // The field already shows an error, which stays. Only after focusFirstInvalidField(), a more precise reason
        // from the server replaces it.
        if (error && error->wasRefocusedByProgram && field->hasFocus())
            rejectField(field, text);
        return;
    }
    hintedField = field;
    lastHintLabel = createMessageLabel(field, text);
    showMessageBeside(lastHintLabel, field);
    new FieldHintRemover(field, lastHintLabel);
    auto *timer = new QTimer(lastHintLabel);
    QObject::connect(timer, &QTimer::timeout, lastHintLabel, &QObject::deleteLater);
    constexpr int displayTimeMs = 5000;
    timer->start(displayTimeMs);
}

void restartFieldHintTimeout()
{
    if (lastHintLabel)
        lastHintLabel->findChild<QTimer *>()->start(); // the timer that removes the label
}

void moveFieldHintToToast(const QWidget *field)
{
    if (!lastHintLabel || hintedField != field)
        return;
    showToast(lastHintLabel->text(), ToastKind::Error);
    delete lastHintLabel;
}

void rejectFieldAfterLeaving(QWidget *field, const QString &reason, const std::function<QString()> &restore)
{
    clearFieldError(field);
    showFieldHint(field, reason);
    auto *error = new FieldError(field, reason, RejectedText::IsGone);
    error->restoreFormerValue = restore;
}

void markFieldInvalid(QWidget *field, const QString &reason)
{
    clearFieldError(field);
    showFieldHint(field, reason);
    new FieldError(field, reason);
}

QString errorAfterLeavingField(const QWidget *field)
{
    const auto *error = FieldError::findForField(field);
    if (error && error->isRejectedTextGone) // set by rejectFieldAfterLeaving()
        return error->reason;
    return Control::inputError(field); // after markFieldInvalid(), the field still contains the invalid text
}

// Returns the step of a form that contains the field; null if the screen has no steps.
static const Step *findParentStep(const QWidget *field)
{
    while (field && !qobject_cast<const Step *>(field))
        field = field->parentWidget();
    return static_cast<const Step *>(field);
}

// Returns the first field that has an error and can get the focus. Ignores hidden fields, such as a filter in a closed
// drop-down list.
static QWidget *findFirstFieldWithError(QWidget *part, QString (*errorOf)(const QWidget *))
{
    const auto fields = part->findChildren<QWidget *>() << part;
    const auto invalidField = std::ranges::find_if(fields, [errorOf](const QWidget *field) {
        // A field in a hidden step is found, too, because the step can be shown.
        const auto *step = findParentStep(field);
        return !errorOf(field).isEmpty() && field->isEnabledTo(step) && field->isVisibleTo(step);
    });
    return invalidField == fields.end() ? nullptr : *invalidField;
}

QString findInputError(QWidget *part)
{
    const auto *field = findFirstFieldWithError(part, Control::inputError);
    return field ? Control::inputError(field) : QString();
}

bool focusFirstInvalidField(QWidget *part)
{
    auto *field = findFirstFieldWithError(part, errorAfterLeavingField);
    if (!field)
        return false;
    auto reason = errorAfterLeavingField(field);
    const auto *error = FieldError::findForField(field);
    // Copied, because the error may be deleted when the step is shown.
    const auto restoreFormerValue = error ? error->restoreFormerValue : nullptr;
    const bool isInHiddenStep = findParentStep(field) && !field->isVisible();
    if (isInHiddenStep)
        StepContainer::findContaining(field)->showStepOf(field);
    // Called only now, because showing the step may fill its fields from the record again.
    if (restoreFormerValue)
        reason = restoreFormerValue();
    rejectField(field, reason);
    if (auto *newError = FieldError::findForField(field)) // null for a table, which only gets a hint
        newError->wasRefocusedByProgram = true;
    return true;
}

bool validateFields(const QList<FieldCheck> &fields)
{
    for (const auto &[field, valid, reason] : fields) {
        if (!valid)
            return rejectField(field, reason);
        clearErrorFromSaving(field);
    }
    return true;
}

#include "field_error.moc"
