#include "ui/forms/form.h"

#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/drop_down.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QEvent>
#include <QHeaderView>
#include <QMetaProperty>
#include <QScrollArea>
#include <QStyle>
#include <QTimer>
#include <QWidget>
#include <climits>
#include <numeric>

const FormLayout::Measures FormLayout::wide{
    .paddingLeft = 12, .paddingTop = 24, .paddingRight = 12, .horizontalGap = 16, .verticalGap = 15};

static constexpr double leastGap = 6;

// One field, or all of several.
static bool isHidden(QLayoutItem *item)
{
    if (const auto *widget = item->widget())
        return widget->isHidden() && widget->testAttribute(Qt::WA_WState_ExplicitShowHide);
    const auto *fields = item->layout();
    int i = 0;
    while (fields && fields->itemAt(i) && isHidden(fields->itemAt(i)))
        ++i;
    return i > 0 && !fields->itemAt(i);
}

FormLayout::~FormLayout()
{
    // A layout that goes takes itself out of the list.
    while (!items.isEmpty())
        delete items.takeLast();
}

void FormLayout::addItem(QLayoutItem *item) { items.append(item); }

QLayoutItem *FormLayout::takeAt(int index)
{
    if (index < 0 || index >= items.size())
        return nullptr;
    auto *item = items.takeAt(index);
    pairs.removeIf([item](const Pair &pair) { return pair.caption == item || pair.field == item; });
    return item;
}

int FormLayout::pairsInRow() const
{
    return int(std::count_if(pairs.begin(), pairs.end(), [this](const Pair &pair) { return pair.row == row; }));
}

void FormLayout::addPair(QWidget *caption, QWidget *field, QLayout *fields)
{
    const auto add = [this](QWidget *widget) {
        addChildWidget(widget);
        addItem(new QWidgetItem(widget));
        return items.last();
    };
    Pair pair{nullptr, nullptr, row, pairsInRow()};
    if (caption)
        pair.caption = add(caption);
    if (field) {
        pair.field = add(field);
    } else {
        addChildLayout(fields);
        addItem(fields);
        pair.field = fields;
    }
    pairs.append(pair);
    invalidate();
}

FormLayout::Widths FormLayout::widths(int width) const
{
    const auto scaled = [](double points) { return Theme::size(points); };
    Widths result;
    QList<int> whole; // what the captions would need
    for (const auto &pair : pairs) {
        if (!pair.caption)
            continue;
        while (result.captions.size() <= pair.column) {
            result.captions.append(0);
            result.fields.append(0);
            whole.append(0);
        }
        // Hidden pairs count too, so that nothing jumps when they show.
        const auto hint = [](QLayoutItem *item) {
            const auto *widget = item->widget();
            return widget ? std::max(widget->sizeHint().width(), widget->minimumWidth()) : item->sizeHint().width();
        };
        whole[pair.column] = std::max(whole[pair.column], hint(pair.caption));
        auto &caption = result.captions[pair.column];
        caption = whole[pair.column];
        if (measures.maxHeaderWidth > 0)
            caption = std::min(caption, scaled(measures.maxHeaderWidth));
        if (measures.headerWidth)
            caption = scaled(*measures.headerWidth);
        auto &field = result.fields[pair.column];
        field = std::max(field, hint(pair.field));
    }
    const int columns = int(result.fields.size());
    int room = width - scaled(measures.paddingLeft) - scaled(measures.paddingRight.value_or(0)) -
               (2 * columns - 1) * scaled(measures.horizontalGap) -
               std::accumulate(result.captions.begin(), result.captions.end(), 0);
    // The fields share the room evenly, so the widest of them says how much they need.
    const int widest = columns > 0 ? *std::max_element(result.fields.begin(), result.fields.end()) : 0;
    result.gap = scaled(measures.horizontalGap);
    // One that ends its row has the room beside it.
    int tight = 0;
    for (qsizetype i = 0; i < pairs.size(); ++i)
        if (pairs[i].caption && (pairs[i].column == columns - 1 || pairs.value(i + 1).row == pairs[i].row))
            tight = std::max(tight, pairs[i].field->sizeHint().width());
    if (const int lacks = columns * tight - room; measures.paddingRight && width > 0 && lacks > 0) {
        const int gaps = 2 * columns - 1, wished = result.gap;
        result.gap = std::max(std::min(wished, scaled(leastGap)), wished - (lacks + gaps - 1) / gaps);
        room += gaps * (wished - result.gap);
    }
    if (measures.wholeCaptions && !measures.headerWidth) {
        int spare = width > 0 ? room - columns * widest : INT_MAX;
        for (int i = 0; i < columns; ++i) {
            const int most = std::min(whole[i], 2 * scaled(measures.maxHeaderWidth));
            const int more = std::clamp(most - result.captions[i], 0, std::max(0, spare));
            result.captions[i] += more;
            room -= more;
            spare -= more;
        }
    }
    if (measures.paddingRight && columns > 0 && width > 0)
        result.fields.fill(std::max(0, room / columns));
    if (measures.bodyWidth)
        result.fields.fill(scaled(*measures.bodyWidth));
    return result;
}

int FormLayout::arrange(const QRect &rect, bool place) const
{
    const auto [captions, fields, gap] = widths(rect.width());
    const int left = rect.x() + Theme::size(measures.paddingLeft);
    int y = rect.y() + Theme::size(measures.paddingTop);
    for (qsizetype first = 0, end = 0; first < pairs.size(); first = end) {
        const auto heightOf = [](QLayoutItem *item, int width) {
            return item->hasHeightForWidth() ? item->heightForWidth(width) : item->sizeHint().height();
        };
        const int whole =
            rect.width() - Theme::size(measures.paddingLeft) - Theme::size(measures.paddingRight.value_or(0));
        int height = 0;
        for (end = first; end < pairs.size() && pairs[end].row == pairs[first].row; ++end) {
            const auto &pair = pairs[end];
            if (pair.field->isEmpty())
                continue;
            height = std::max(height, heightOf(pair.field, pair.caption ? fields[pair.column] : whole));
            if (pair.caption)
                height = std::max(height, pair.caption->sizeHint().height());
        }
        if (place) {
            int x = left;
            for (auto i = first; i < end; ++i) {
                const auto &[caption, field, row, column] = pairs[i];
                if (!caption) {
                    field->setGeometry({left, y, whole, height});
                    continue;
                }
                const int own = heightOf(field, fields[column]);
                const int low = caption->sizeHint().height();
                const auto down = [height, side = caption->alignment()](int low) {
                    return side & Qt::AlignTop ? 0 : side & Qt::AlignBottom ? height - low : (height - low) / 2;
                };
                caption->widget()->setGeometry(x, y + down(low), captions[column], low);
                int width = fields[column];
                // A wide field at the end of its row takes the room beside it, a text or one that stretches all of it.
                if (const int rest = left + whole - x - captions[column] - gap; i == end - 1) {
                    const auto *widget = field->widget();
                    const bool stretches = widget && widget->sizePolicy().horizontalStretch() > 0;
                    const bool isLong = stretches || qobject_cast<const TextAreaCanEnter *>(widget);
                    width = std::max(width, isLong ? rest : std::min(field->sizeHint().width(), rest));
                }
                field->setGeometry({x + captions[column] + gap, y + down(own), width, own});
                x += captions[column] + fields[column] + 2 * gap;
            }
        }
        if (height > 0)
            y += height + Theme::size(measures.verticalGap);
    }
    return y - rect.y();
}

QSize FormLayout::sizeHint() const
{
    const auto [captions, fields, gap] = widths(0);
    // Rounded as widths() does it, or the captions lack a pixel and end with dots.
    const int edges = Theme::size(measures.paddingLeft) + Theme::size(measures.paddingRight.value_or(0));
    int width = edges;
    for (int i = 0; i < fields.size(); ++i)
        width += captions[i] + fields[i] + (i ? 2 : 1) * gap;
    for (const auto &pair : pairs)
        if (!pair.caption)
            width = std::max(width, edges + pair.field->sizeHint().width());
    return {width, heightForWidth(width)};
}

void FormLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    for (const auto &pair : std::as_const(pairs))
        if (pair.caption && isHidden(pair.caption) != isHidden(pair.field))
            pair.caption->widget()->setHidden(isHidden(pair.field));
    arrange(rect, true);
}

TextAreaCanEnter::TextAreaCanEnter(QWidget *parent)
    : QPlainTextEdit(parent)
{
    setTabChangesFocus(true);
}

QSize TextAreaCanEnter::sizeHint() const { return {Theme::size(200), 4 * fontMetrics().lineSpacing()}; }

void TextAreaCanEnter::focusInEvent(QFocusEvent *event)
{
    QPlainTextEdit::focusInEvent(event);
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::OtherFocusReason)
        moveCursor(QTextCursor::End);
}

// The sheet looks at this once.
void TextAreaCanEnter::changeEvent(QEvent *event)
{
    QPlainTextEdit::changeEvent(event);
    if (event->type() == QEvent::ReadOnlyChange) {
        style()->unpolish(this);
        style()->polish(this);
    }
}

namespace {

QLabel *makeTip(const QWidget *field, const QString &text)
{
    auto *tip = new QLabel(text, field->window());
    setLook(tip, "errorTip");
    tip->hide();
    return tip;
}

// What a field is for counts more than another field, or an open list, beneath the tip.
int weightOf(const QWidget *widget)
{
    const auto *label = qobject_cast<const QLabel *>(widget);
    if (label ? !label->text().isEmpty() : bool(qobject_cast<const QHeaderView *>(widget)))
        return 4;
    return widget->focusPolicy() & Qt::TabFocus || qobject_cast<const DropDown *>(widget) ? 1 : 0;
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
    QPoint best;
    qint64 least = LLONG_MAX;
    for (const QPoint corner : {QPoint(own.x(), own.y() - tip->height()), QPoint(own.right() + 1, middle),
                                QPoint(own.x() - tip->width(), middle), QPoint(own.x(), own.bottom() + 1)}) {
        const QRect place(corner, tip->size());
        if (!window->rect().contains(place))
            continue;
        qint64 covered = 0;
        for (const auto *other : window->findChildren<QWidget *>())
            if (const int weight = weightOf(other);
                weight > 0 && other != tip && other->isVisible() && !other->isAncestorOf(field)) {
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

// Lives as long as the field's value stands refused.
class Refusal : public QObject
{
    Q_OBJECT

public:
    Refusal(QWidget *field, const QString &reason)
        : QObject(field)
        , field(field)
        , tip(makeTip(field, Language::text(reason)))
    {
        setError(field, true);
        field->installEventFilter(this);
        auto *typing = field;
        while (typing->focusProxy())
            typing = typing->focusProxy();
        typing->installEventFilter(this);
        // Fields name their value as their user property.
        const auto changed = field->metaObject()->userProperty().notifySignal();
        if (changed.isValid())
            connect(field, changed, this, metaObject()->method(metaObject()->indexOfSlot("lift()")));
    }
    ~Refusal() override { delete tip; }

    void show() { showTip(tip, field); }

public Q_SLOTS:
    void lift()
    {
        setError(field, false);
        tip->hide();
        deleteLater();
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::FocusIn)
            show();
        else if (event->type() == QEvent::FocusOut || event->type() == QEvent::Hide)
            tip->hide();
        return false;
    }

private:
    QPointer<QWidget> field;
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

void acceptField(QWidget *field)
{
    // Also of a part of it, such as the day beside an hour.
    for (auto *refusal : field->findChildren<Refusal *>()) {
        setError(static_cast<QWidget *>(refusal->parent()), false);
        delete refusal;
    }
}

static QPointer<QLabel> lastRemark;
static QPointer<QWidget> remarkedField;

bool refuseField(QWidget *field, const QString &reason)
{
    TypedAhead::forget(field);
    if (remarkedField == field)
        delete lastRemark; // says the same
    acceptField(field);
    field->setFocus(); // before that, what is left tells what was typed there, which may lift this again
    auto *refusal = new Refusal(field, reason);
    selectText(field);
    for (auto *parent = field->parentWidget(); parent; parent = parent->parentWidget())
        if (auto *area = qobject_cast<QScrollArea *>(parent))
            area->ensureWidgetVisible(field);
    if (field->hasFocus())
        refusal->show();
    return false;
}

void remark(QWidget *field, const QString &text)
{
    delete lastRemark;
    if (!field->isVisible() || field->findChild<Refusal *>()) // which says why already
        return;
    remarkedField = field;
    lastRemark = makeTip(field, text);
    showTip(lastRemark, field);
    new Remark(field, lastRemark);
    QTimer::singleShot(5000, lastRemark, &QObject::deleteLater);
}

bool checkFields(const QList<FieldCheck> &fields)
{
    for (const auto &[field, valid, reason] : fields) {
        if (!valid)
            return refuseField(field, reason);
        acceptField(field);
    }
    return true;
}

#include "form.moc"
