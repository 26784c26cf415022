#include "ui/theme/theme_style.h"

#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QInputMethodEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QRegularExpression>
#include <QStyleOption>
#include <QValidator>

namespace {

// A name that is pasted with its line break, its tab or a no-break space would be found by no search, nor would a
// passport's number in small letters.
class SingleLineValidator : public QValidator
{
public:
    explicit SingleLineValidator(QLineEdit *field)
        : QValidator(field)
        , field(field)
    {}

    State validate(QString &text, int &caret) const override
    {
        static const QRegularExpression breaks("[\\r\\n]+"), blanks("[\\r\\n\\t]+"), spaces("\\p{Zs}");
        const bool isSecret = field->echoMode() != QLineEdit::Normal; // blanks count there
        if (!isSecret)
            text.replace(spaces, " "); // no-break ones, and the wide one of Chinese texts
        if (const auto &inside = isSecret ? breaks : blanks; text.contains(inside)) {
            const auto joined = [&inside](const QString &part) {
                return part.split(inside, Qt::SkipEmptyParts).join(u' ');
            };
            const auto pasted = joined(text.left(caret));
            text = pasted + joined(text.mid(caret));
            caret = int(pasted.size());
        }
        if (field->inputMethodHints() & Qt::ImhUppercaseOnly)
            text = text.toUpper();
        return Acceptable;
    }

private:
    const QLineEdit *field;
};

} // namespace

ThemeStyle::ThemeStyle(const QString &sheet)
    : QProxyStyle("Fusion")
    , sheet(sheet)
{}

// Where somebody typed who was called away, such as by a question.
constexpr auto cursorProperty = "place";

// Dates and codes, which take no input method, and counts place the cursor themselves.
static bool isFreeText(const QLineEdit *field)
{
    return !field->focusProxy() && field->inputMethodQuery(Qt::ImEnabled).toBool();
}

// A text that is longer than its field shows its start while nobody types there.
static void showTextStart(QLineEdit *field)
{
    const bool isLocked = field->isReadOnly() || !field->isEnabled();
    const bool isLeft = !isLocked && !field->hasFocus() && isFreeText(field);
    // What is selected is about to be typed over, as in a cell that opens.
    if (isLeft && (field->cursorPosition() == 0 || field->hasSelectedText()))
        return;
    field->setProperty(cursorProperty, isLeft ? field->cursorPosition() : QVariant());
    if (isLocked || isLeft)
        field->setCursorPosition(0);
}

// Qt would let an input method write into a text that can't be changed, and make Chinese of a passport's number. Where
// a name is Latin, accents are composed, as in José.
static bool acceptsComposedText(const QLineEdit &field, const QEvent &event)
{
    const auto hints = field.inputMethodHints();
    if (!field.testAttribute(Qt::WA_InputMethodEnabled) || !(hints & Qt::ImhLatinOnly))
        return field.testAttribute(Qt::WA_InputMethodEnabled);
    if (!(hints & Qt::ImhPreferLatin) || event.type() == QEvent::InputMethodQuery)
        return hints & Qt::ImhPreferLatin;
    const auto &composed = static_cast<const QInputMethodEvent &>(event);
    return composed.preeditString().isEmpty() && std::ranges::all_of(composed.commitString(), [](QChar letter) {
               return letter.script() <= QChar::Script_Latin;
           });
}

static bool changesByWheel(const QWidget *widget)
{
    return qobject_cast<const QComboBox *>(widget) || qobject_cast<const QAbstractSpinBox *>(widget);
}

void ThemeStyle::polish(QWidget *widget)
{
    QProxyStyle::polish(widget);
    // What has no parent yet may be a part of a form.
    if (widget->testAttribute(Qt::WA_WState_Created))
        applyStyleSheet(widget);
    else if (!widget->parentWidget())
        widget->installEventFilter(this);
    // Qt takes what looks like HTML for it, and a guest's name may. A tip is a label, too.
    if (auto *label = qobject_cast<QLabel *>(widget); label && label->textFormat() == Qt::AutoText)
        label->setTextFormat(Qt::PlainText);
    if (auto *field = qobject_cast<QLineEdit *>(widget)) {
        field->installEventFilter(this);
        disconnect(field, nullptr, this, nullptr);
        connect(field, &QLineEdit::textChanged, this, [field] { showTextStart(field); });
        connect(field, &QLineEdit::editingFinished, this, [field] {
            if (field->isActiveWindow()) // another program leaves what is being composed
                showTextStart(field);
        });
        showTextStart(field);
        if (!field->validator())
            field->setValidator(new SingleLineValidator(field));
    }
    if (changesByWheel(widget)) {
        if (widget->focusPolicy() == Qt::WheelFocus)
            widget->setFocusPolicy(Qt::StrongFocus);
        widget->installEventFilter(this);
    }
}

void ThemeStyle::applyStyleSheet(QWidget *window)
{
    if (!window->parentWidget() && window->styleSheet() != sheet)
        window->setStyleSheet(sheet);
}

void ThemeStyle::unpolish(QWidget *widget)
{
    if (changesByWheel(widget))
        widget->removeEventFilter(this);
    if (auto *field = qobject_cast<QLineEdit *>(widget)) {
        field->removeEventFilter(this);
        disconnect(field, nullptr, this, nullptr);
    }
    QProxyStyle::unpolish(widget);
}

bool ThemeStyle::eventFilter(QObject *object, QEvent *event)
{
    auto *field = qobject_cast<QLineEdit *>(object);
    if (event->type() == QEvent::WinIdChange)
        applyStyleSheet(static_cast<QWidget *>(object));
    if (!field) {
        // Who scrolls a form changes nothing in it.
        auto *widget = static_cast<QWidget *>(object);
        const bool scrolls = event->type() == QEvent::Wheel && changesByWheel(widget) && !widget->hasFocus();
        if (scrolls)
            event->ignore();
        return scrolls;
    }
    if (event->type() == QEvent::ReadOnlyChange || event->type() == QEvent::EnabledChange)
        showTextStart(field);
    // A list of suggestions takes the focus in name only, and the typing goes on.
    if (event->type() == QEvent::FocusOut)
        field->setProperty(cursorProperty, field->hasFocus() ? QVariant() : field->cursorPosition());
    if (const auto place = field->property(cursorProperty);
        event->type() == QEvent::FocusIn && place.isValid() && !field->hasSelectedText())
        field->setCursorPosition(place.toInt());
    if (event->type() == QEvent::InputMethod || event->type() == QEvent::InputMethodQuery)
        return !acceptsComposedText(*field, *event);
    return false;
}

void ThemeStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                               const QWidget *widget) const
{
    const bool round = element == PE_IndicatorRadioButton;
    if (!round && element != PE_IndicatorCheckBox && element != PE_IndicatorItemViewItemCheck)
        return QProxyStyle::drawPrimitive(element, option, painter, widget);

    using namespace Theme;
    const State state = option->state;
    const bool chosen = state & (State_On | State_NoChange);
    const bool enabled = state & State_Enabled;
    const bool hovered = state & State_MouseOver && element != PE_IndicatorItemViewItemCheck;
    const bool focused = state & State_HasFocus && element != PE_IndicatorItemViewItemCheck;

    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->translate(option->rect.topLeft());
    painter->scale(option->rect.width() / 16.0, option->rect.height() / 16.0);
    const double edge = focused ? 2 : 1;
    painter->setPen(QPen(colour(focused ? Accent : !enabled ? Outline : chosen || hovered ? Green : Border), edge));
    painter->setBrush(colour(!enabled ? Disabled : chosen ? Green : hovered ? GreenPale : Surface));
    const double radius = round ? 8 - edge / 2 : 3;
    painter->drawRoundedRect(QRectF(edge / 2, edge / 2, 16 - edge, 16 - edge), radius, radius);

    const QColor mark = colour(enabled ? OnAccent : TextDisabled);
    painter->setPen(QPen(mark, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    if (round && chosen) {
        painter->setPen(Qt::NoPen);
        painter->setBrush(mark);
        painter->drawEllipse(QPointF(8, 8), 3, 3);
    } else if (state & State_NoChange) {
        painter->drawLine(QPointF(4.8, 8), QPointF(11.2, 8));
    } else if (chosen) {
        painter->setBrush(Qt::NoBrush);
        painter->drawPolyline(QPolygonF{{4.4, 8.3}, {7, 10.9}, {11.7, 5.3}});
    }
    painter->restore();
}

int ThemeStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing:
        return Theme::size(Theme::Gap);
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
        return Theme::size(Theme::Gap * 2);
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
    case PM_SmallIconSize:
    case PM_ButtonIconSize:
    case PM_ToolBarIconSize:
    case PM_ListViewIconSize:
    case PM_TabBarIconSize:
        return Theme::size(Theme::Icon);
    case PM_MessageBoxIconSize:
        return Theme::size(Theme::IconButton);
    case PM_FocusFrameHMargin: // with one more, the room beside the texts of a grid
        return Theme::size(Theme::Gap) - 1;
    case PM_ScrollBarExtent:
        return Theme::size(Theme::ScrollBar);
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

QIcon ThemeStyle::standardIcon(StandardPixmap picture, const QStyleOption *option, const QWidget *widget) const
{
    // What empties a field.
    return picture == SP_LineEditClearButton ? icon("close") : QProxyStyle::standardIcon(picture, option, widget);
}

int ThemeStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                          QStyleHintReturn *data) const
{
    switch (hint) {
    case SH_ComboBox_Popup: // the list opens below the field, not over it
    case SH_ItemView_ActivateItemOnSingleClick:
    case SH_EtchDisabledText:
    case SH_UnderlineShortcut:
    case SH_DialogButtonBox_ButtonsHaveIcons:
        return 0;
    case SH_DialogButtonLayout:
        return 0; // OK, Yes, No, Cancel, as in Windows
    case SH_ToolTip_WakeUpDelay:
        return 400;
    case SH_ScrollBar_LeftClickAbsolutePosition:
        return 1;
    default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
}
