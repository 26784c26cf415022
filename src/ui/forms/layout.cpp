#include "ui/forms/layout.h"

#include "base/callback.h"
#include "ui/input/queued_click.h"
#include "ui/panels/oc_container.h"
#include "ui/theme/label.h"

#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollArea>

LayoutItem::LayoutItem(const char *textKey)
    : LayoutItem(QString(textKey))
{}

LayoutItem::LayoutItem(const QString &key)
    : widget(new ElidedLabel)
    , isCaption(true)
{
    setCaption(widget, key);
}

namespace {

template <class Items>
void fill(QBoxLayout *box, const Items &items)
{
    for (const auto &item : items) {
        if (item.widget)
            box->addWidget(item.widget, item.number);
        else if (item.layout)
            box->addLayout(item.layout, item.number);
        else if (item.special == LayoutItem::Stretch)
            box->addStretch(item.number);
        else if (item.special == LayoutItem::FixedSpace)
            box->addSpacing(item.number);
        else if (item.special == LayoutItem::NoMargin)
            box->setContentsMargins(0, 0, 0, 0);
    }
}

// Appends the widgets that can get the focus, in the order of the layout.
void collectFocusable(const QLayout *layout, QWidgetList &fields);

void collectFocusable(QWidget *widget, QWidgetList &fields)
{
    // Includes locked fields, because Tab has to visit them in the right order when they are unlocked.
    if (widget->focusPolicy() != Qt::NoFocus)
        fields.append(widget);
    const auto *proxy = widget->focusProxy();
    const bool forwardsFocusToPart = proxy && widget->isAncestorOf(proxy);
    const bool takesFocusItself = (widget->focusPolicy() & Qt::TabFocus) && !forwardsFocusToPart;
    if (takesFocusItself) // so Tab doesn't visit its parts
        return;
    if (widget->layout()) {
        collectFocusable(widget->layout(), fields);
    } else {
        for (auto *child : widget->findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
            if (child != proxy && !child->isWindow())
                collectFocusable(child, fields);
    }
}

void collectFocusable(const QLayout *layout, QWidgetList &fields)
{
    for (int i = 0; i < layout->count(); ++i) {
        if (auto *inner = layout->itemAt(i)->layout())
            collectFocusable(inner, fields);
        else if (auto *widget = layout->itemAt(i)->widget())
            collectFocusable(widget, fields);
    }
}

} // namespace

Column::Column(LayoutItems items) { fill(layout, items); }

Row::Row(LayoutItems items) { fill(layout, items); }

// The items between a caption and the next caption or line break are the fields of that caption.
Form::Form(LayoutItems items)
{
    QWidget *fieldCaptionWidget = nullptr;
    QList<LayoutItem> fields;
    const auto addCollectedFieldsToLayout = [&] {
        if (fields.size() == 1 && fields[0].widget) {
            layout->addCaptionAndField(fieldCaptionWidget, fields[0].widget);
        } else if (fields.size() == 1 && fields[0].layout) {
            layout->addCaptionAndField(fieldCaptionWidget, fields[0].layout);
        } else if (!fields.isEmpty()) {
            auto *fieldsInRow = new QHBoxLayout;
            fill(fieldsInRow, fields);
            layout->addCaptionAndField(fieldCaptionWidget, fieldsInRow);
        }
        fieldCaptionWidget = nullptr;
        fields.clear();
    };
    for (const auto &item : items) {
        if (item.isCaption) {
            addCollectedFieldsToLayout();
            fieldCaptionWidget = item.widget;
            if (auto *label = qobject_cast<QLabel *>(fieldCaptionWidget))
                label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        } else if (item.special == LayoutItem::Break) {
            addCollectedFieldsToLayout();
            layout->endRow();
        } else {
            fields.append(item);
        }
    }
    addCollectedFieldsToLayout();
}

QPushButton *createPushButton(const QString &textKey, const QObject *owner, std::function<void()> onClick)
{
    auto *button = new QPushButton;
    setText(button, textKey);
    QObject::connect(button, &QPushButton::clicked, owner,
                     [onClick = std::move(onClick)] { runCatchingErrors(onClick); });
    return button;
}

static QScrollArea *initScrollArea(QScrollArea *area, QWidget *content)
{
    area->setWidgetResizable(true);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidget(content);
    content->setAutoFillBackground(false);
    area->viewport()->setAutoFillBackground(false);
    return area;
}

QScrollArea *makeScrollArea(QWidget *content, QWidget *parent)
{
    return initScrollArea(new QScrollArea(parent), content);
}

namespace {

// A scroll area that isn't taller than its content, unless this contains a list.
class FittingScrollArea : public QScrollArea
{
public:
    using QScrollArea::QScrollArea;
    QSize sizeHint() const override { return widget()->sizeHint().boundedTo(maximumSize()); }

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::LayoutRequest)
            updateMaximumHeight();
        return QScrollArea::event(event);
    }
    // QScrollArea installs this event filter on its content.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (object == widget() && (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize))
            updateMaximumHeight();
        return QScrollArea::eventFilter(object, event);
    }

private:
    void updateMaximumHeight()
    {
        const auto lists = widget()->findChildren<QAbstractItemView *>();
        const bool hasList = std::any_of(lists.begin(), lists.end(), [this](const QAbstractItemView *list) {
            const bool isDropDownList = list->window() != window(); // that of a QComboBox is a window of its own
            return !isDropDownList && list->isVisibleTo(widget());
        });
        const int height = widget()->hasHeightForWidth() ? widget()->heightForWidth(viewport()->width())
                                                         : widget()->sizeHint().height();
        const bool isHeightKnown = height > 0;
        // The height of the content is at least that of its minimum size hint, even if a wrapped text needs less.
        const int minHeight = widget()->minimumSizeHint().height();
        if (isHeightKnown && !hasList)
            setMaximumHeight(std::max(height, minHeight));
        else
            setMaximumHeight(QWIDGETSIZE_MAX);
    }
};

} // namespace

QScrollArea *makeFittingScrollArea(QWidget *content, QWidget *parent)
{
    return initScrollArea(new FittingScrollArea(parent), content);
}

void setTabOrderByLayout(QWidget *widget)
{
    QWidgetList fields;
    if (widget->layout())
        collectFocusable(widget->layout(), fields);
    for (int i = 1; i < fields.size(); ++i)
        QWidget::setTabOrder(fields[i - 1], fields[i]);
}

QWidget *findNextFocusableWidget(const QWidget *area, QWidget *from, bool forward)
{
    const auto isField = [area](const QWidget *widget) {
        // If a widget passes the focus on to another one, only that one counts.
        const bool isTabStop = (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy();
        return area->isAncestorOf(widget) && isTabStop && widget->isVisible() && widget->isEnabled();
    };
    // To find the first field, uses the layout instead of the focus chain, because the area may be anywhere in that
    // chain.
    if (from == area && area->layout()) {
        QWidgetList fields;
        collectFocusable(area->layout(), fields);
        if (!forward)
            std::reverse(fields.begin(), fields.end());
        if (const auto first = std::find_if(fields.begin(), fields.end(), isField); first != fields.end())
            return *first;
    }
    auto *widget = from;
    do {
        widget = forward ? widget->nextInFocusChain() : widget->previousInFocusChain();
        if (isField(widget))
            return widget;
    } while (widget != from);
    return nullptr;
}

QWidget *findNextInputField(const QWidget *area, QWidget *from)
{
    auto *field = findNextFocusableWidget(area, from);
    const auto *firstButton = field;
    while (qobject_cast<QAbstractButton *>(field)) {
        field = findNextFocusableWidget(area, field);
        if (field == firstButton) // there are only buttons
            return nullptr;
    }
    return field;
}

void selectWholeText(QWidget *field)
{
    const auto select = [field] {
        if (auto *line = qobject_cast<QLineEdit *>(field))
            line->selectAll();
        else if (auto *number = qobject_cast<QAbstractSpinBox *>(field))
            number->selectAll();
    };
    select();
    // If a mouse press has moved the focus, it will also place the cursor, which removes the selection. So the text is
    // selected again afterwards.
    if (isHandlingClick())
        QMetaObject::invokeMethod(field, select, Qt::QueuedConnection);
}

void focusNextWidget(QWidget *area, bool forward)
{
    auto *from = area->focusWidget();
    // Qt also moves the focus when the button that the user has pressed is hidden or disabled. Then the container of
    // the button gets the focus, where another Enter has no effect.
    const auto isUsable = [](const QWidget *widget) { return widget->isVisible() && widget->isEnabled(); };
    const auto *button = qobject_cast<QAbstractButton *>(from);
    const bool isPressedButtonGone = button && !button->isCheckable() && !isUsable(button);
    auto *container = isPressedButtonGone ? OCContainer::containerOf(button) : nullptr;
    if (container && isUsable(container))
        return container->moveFocusToContainer();
    if (auto *field = findNextFocusableWidget(area, from ? from : area, forward))
        field->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}

namespace {

// Called after a click that has moved the focus to this widget. Returns whether the user has clicked a text field or
// pressed a button.
bool isClickedInput(QWidget *focused)
{
    if (const auto *button = qobject_cast<QAbstractButton *>(focused))
        return button->isDown();
    return qobject_cast<QLineEdit *>(focused) || qobject_cast<QAbstractSpinBox *>(focused) ||
           qobject_cast<QPlainTextEdit *>(focused);
}

class FocusMoveAfterFocusChange : public QObject
{
public:
    FocusMoveAfterFocusChange(QWidget *owner, std::function<void()> move)
        : QObject(owner)
        , move(std::move(move))
        , isByClick(isHandlingClick())
    {
        qApp->installEventFilter(this);
        QMetaObject::invokeMethod(
            this, [this] { finish(); }, Qt::QueuedConnection);
    }

    // If the user presses another key, `move` has to run before that key is handled. The same applies to the release of
    // the mouse button: afterwards, isClickedInput() couldn't see any more that a button was pressed.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        // Each key press reaches the QWindow first, and then a widget. The one that has started the focus change has
        // already passed the QWindow.
        const bool isNewKeyPress = event->type() == QEvent::KeyPress && object->isWindowType();
        if (isNewKeyPress || event->type() == QEvent::MouseButtonRelease)
            finish();
        return false;
    }

private:
    void finish()
    {
        qApp->removeEventFilter(this);
        deleteLater();
        const bool hasUserClickedInput = isByClick && isClickedInput(QApplication::focusWidget());
        const auto moveOnce = std::exchange(move, {}); // this function may run again before the object is deleted
        if (moveOnce && !hasUserClickedInput)
            moveOnce();
    }

    std::function<void()> move;
    const bool isByClick;
};

} // namespace

void moveFocusAfterFocusChange(QWidget *owner, std::function<void()> moveFocus)
{
    new FocusMoveAfterFocusChange(owner, std::move(moveFocus));
}
