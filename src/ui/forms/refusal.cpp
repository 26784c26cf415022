#include "ui/forms/refusal.h"

#include "base/text/language.h"
#include "ui/fields/edit_mask_input.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/forms/step_form.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/drop_down.h"
#include "ui/panels/popup.h"
#include "ui/theme/theme.h"

#include <QEvent>
#include <QHeaderView>
#include <QLabel>
#include <QMetaProperty>
#include <QPointer>
#include <QScrollArea>
#include <QTimer>

namespace {

QLabel *makeTip(const QWidget *field, const QString &text)
{
    auto *tip = new QLabel(text, field->window());
    setLook(tip, "errorTip");
    tip->hide();
    return tip;
}

// What a field is for counts more than an open list beneath the tip, and that more than another field. What is being
// typed stays in sight.
int weightOf(const QWidget *widget)
{
    if (widget->hasFocus())
        return 8;
    const auto *label = qobject_cast<const QLabel *>(widget);
    if (label ? !label->text().isEmpty() : bool(qobject_cast<const QHeaderView *>(widget)))
        return 4;
    return qobject_cast<const DropDown *>(widget) ? 2 : widget->focusPolicy() & Qt::TabFocus ? 1 : 0;
}

// Where it covers least of the captions and the other fields: above, beside or below its own.
void showTip(QWidget *tip, const QWidget *field)
{
    tip->adjustSize();
    const auto *window = field->window();
    const auto placeOf = [window](const QWidget *widget) {
        return QRect(widget->mapTo(window, QPoint()), widget->size());
    };
    const auto own = placeOf(field);
    const int middle = own.center().y() - tip->height() / 2;
    // A long one ends with a field at the right edge.
    const int along = own.x() + tip->width() > window->width() ? own.right() + 1 - tip->width() : own.x();
    QPoint best;
    qint64 least = LLONG_MAX;
    for (const QPoint corner : {QPoint(along, own.y() - tip->height()), QPoint(own.right() + 1, middle),
                                QPoint(own.x() - tip->width(), middle), QPoint(along, own.bottom() + 1)}) {
        const QRect place(corner, tip->size());
        if (!window->rect().contains(place))
            continue;
        qint64 covered = 0;
        for (const auto *other : window->findChildren<QWidget *>())
            if (const int weight = weightOf(other); weight > 0 && other != tip && other->isVisible() &&
                                                    !other->isAncestorOf(field) && !Popup::covers(other)) {
                const auto common = place & placeOf(other);
                covered += qint64(weight) * common.width() * common.height();
            }
        if (covered < least) {
            least = covered;
            best = corner;
        }
    }
    if (least == LLONG_MAX)
        placePopup(tip, field);
    else
        tip->move(best);
    tip->show();
    Popup::raiseNote(tip, field);
}

QWidget *typedIn(QWidget *field)
{
    while (field->focusProxy())
        field = field->focusProxy();
    return field;
}

// Lives as long as the field's value stands refused, or nobody has come back to one that was refused as it was left.
class Refusal : public QObject
{
    Q_OBJECT

public:
    Refusal(QWidget *field, const QString &reason, bool isLeft)
        : QObject(field)
        , reason(reason)
        , isLeft(isLeft)
        , field(field)
        , left(textOf(field))
    {
        // Fields name their value as their user property.
        const auto changed = field->metaObject()->userProperty().notifySignal();
        if (changed.isValid())
            connect(field, changed, this, metaObject()->method(metaObject()->indexOfSlot("lift()")));
        if (isLeft)
            return;
        tip = makeTip(field, Language::text(reason));
        setError(field, true);
        field->installEventFilter(this);
        typedIn(field)->installEventFilter(this);
    }
    ~Refusal() override { delete tip; }

    static Refusal *of(const QWidget *field) { return field->findChild<Refusal *>({}, Qt::FindDirectChildrenOnly); }

    void show() { showTip(tip, field); }

    QString reason;
    std::function<QString()> restore;
    const bool isLeft;
    bool isReturn = false; // shown by returnToLeft(): the hotel may still tell a better reason

public Q_SLOTS:
    void lift()
    {
        if (isLeft && textOf(field) == left) // such as the hour of another day
            return;
        setError(field, false);
        delete tip;
        setParent(nullptr);
        deleteLater();
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (!tip) // lifted by now
            return false;
        if (event->type() == QEvent::FocusIn)
            show();
        else if (event->type() == QEvent::FocusOut || event->type() == QEvent::Hide)
            tip->hide();
        return false;
    }

private:
    static QString textOf(const QWidget *field) { return field->property("text").toString(); }

    QPointer<QWidget> field;
    const QString left;
    QPointer<QLabel> tip;
};

// A remark goes when its field is left for another screen, typed anew or pressed again.
class Remark : public QObject
{
public:
    Remark(QWidget *field, QWidget *tip)
        : QObject(tip)
    {
        // Other filters would hear twice of the key that is on its way.
        const auto watch = [this, field = QPointer(field)] {
            if (!field || !field->isVisible()) // gone with the key that left it
                return parent()->deleteLater();
            for (QWidget *typed = field; typed; typed = typed->focusProxy())
                typed->installEventFilter(this);
        };
        QMetaObject::invokeMethod(this, watch, Qt::QueuedConnection);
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

static void accept(QWidget *field, bool isLeftToo)
{
    // Also of a part of it, such as the day beside an hour.
    for (auto *refusal : field->findChildren<Refusal *>()) {
        auto *refused = static_cast<QWidget *>(refusal->parent());
        if (!isLeftToo && (refusal->isLeft || !Control::fault(refused).isEmpty()))
            continue;
        setError(refused, false);
        delete refusal;
    }
}

void acceptField(QWidget *field) { accept(field, true); }
void acceptValue(QWidget *field) { accept(field, false); }

static QPointer<QLabel> lastRemark;
static QPointer<QWidget> remarkedField;

bool refuseField(QWidget *field, const QString &reason)
{
    TypedAhead::forget(field);
    if (remarkedField == field || (remarkedField && !Control::fault(remarkedField).isEmpty()))
        delete lastRemark; // says the same, or will when that one's turn comes
    acceptField(field);
    field->setFocus(); // before that, what is left tells what was typed there, which may lift this again
    auto *refusal = new Refusal(field, reason, false);
    if (auto *text = typedIn(field); !qobject_cast<EditMaskInput *>(text)) // a date is gone on with
        selectText(text);
    for (auto *parent = field->parentWidget(); parent; parent = parent->parentWidget())
        if (auto *area = qobject_cast<QScrollArea *>(parent))
            area->ensureWidgetVisible(field);
    if (field->hasFocus())
        refusal->show();
    return false;
}

void remark(QWidget *field, const QString &text)
{
    if (text.isEmpty() && remarkedField != field)
        return;
    delete lastRemark;
    auto *refusal = Refusal::of(field);
    if (refusal && refusal->isLeft && !text.isEmpty())
        refusal->reason = text;
    if (text.isEmpty() || !field->isVisible())
        return;
    if (field->property("error").toBool()) { // whose refusal says why already, unless the hotel knows better
        if (refusal && refusal->isReturn && field->hasFocus())
            refuseField(field, text);
        return;
    }
    remarkedField = field;
    lastRemark = makeTip(field, text);
    showTip(lastRemark, field);
    new Remark(field, lastRemark);
    QTimer::singleShot(5000, lastRemark, &QObject::deleteLater);
}

void refuseLeft(QWidget *field, const QString &reason, const std::function<QString()> &restore)
{
    acceptField(field);
    remark(field, reason);
    (new Refusal(field, reason, true))->restore = restore;
}

void markField(QWidget *field, const QString &reason)
{
    acceptField(field);
    remark(field, reason);
    new Refusal(field, reason, false);
}

QString leftReason(const QWidget *field)
{
    const auto *refusal = Refusal::of(field);
    return refusal && refusal->isLeft ? refusal->reason : Control::fault(field);
}

static const Step *stepOf(const QWidget *field)
{
    while (field && !qobject_cast<const Step *>(field))
        field = field->parentWidget();
    return static_cast<const Step *>(field);
}

// The first field that has such a reason and can be gone to: not one in a list that has closed.
static QWidget *firstIn(QWidget *part, QString (*reasonOf)(const QWidget *))
{
    const auto fields = part->findChildren<QWidget *>() << part;
    const auto first = std::ranges::find_if(fields, [reasonOf](const QWidget *field) {
        const auto *step = stepOf(field);
        return !reasonOf(field).isEmpty() && field->isEnabledTo(step) && field->isVisibleTo(step);
    });
    return first == fields.end() ? nullptr : *first;
}

QString slipIn(QWidget *part)
{
    const auto *field = firstIn(part, Control::fault);
    return field ? Control::fault(field) : QString();
}

bool returnToLeft(QWidget *part)
{
    auto *field = firstIn(part, leftReason);
    if (!field)
        return false;
    auto reason = leftReason(field);
    const auto *refusal = Refusal::of(field);
    const auto restore = refusal ? refusal->restore : nullptr;
    if (stepOf(field) && !field->isVisible())
        StepContainer::of(field)->showStepOf(field); // which may show its record anew
    if (restore)
        reason = restore();
    refuseField(field, reason);
    if (auto *shown = Refusal::of(field))
        shown->isReturn = true;
    return true;
}

bool checkFields(const QList<FieldCheck> &fields)
{
    for (const auto &[field, valid, reason] : fields) {
        if (!valid)
            return refuseField(field, reason);
        acceptValue(field);
    }
    return true;
}

#include "refusal.moc"
