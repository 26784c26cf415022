#include "ui/theme/theme_proxy_style.h"

#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QInputMethodEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QRegularExpression>
#include <QStyleOption>
#include <QValidator>

namespace {

// Replaces characters that may be in pasted text, such as line breaks, tabs and no-break spaces, by normal spaces. Also
// converts the text to capital letters in fields such as passport numbers. Otherwise, a search wouldn't find the name
// or number.
class TextNormalizingValidator : public QValidator
{
public:
    explicit TextNormalizingValidator(QLineEdit *field)
        : QValidator(field)
        , field(field)
    {}

    State validate(QString &text, int &caret) const override
    {
        static const QRegularExpression lineBreaks("[\\r\\n]+"), lineBreaksAndTabs("[\\r\\n\\t]+");
        static const QRegularExpression unusualSpaces("\\p{Zs}");       // such as the wide space of Chinese texts
        const bool isPassword = field->echoMode() != QLineEdit::Normal; // may contain tabs and unusual spaces
        if (!isPassword)
            text.replace(unusualSpaces, " ");
        const auto &separators = isPassword ? lineBreaks : lineBreaksAndTabs;
        if (text.contains(separators)) {
            const auto joinLines = [&separators](const QString &part) {
                return part.split(separators, Qt::SkipEmptyParts).join(u' ');
            };
            const auto beforeCaret = joinLines(text.left(caret));
            text = beforeCaret + joinLines(text.mid(caret));
            caret = int(beforeCaret.size());
        }
        if (field->inputMethodHints() & Qt::ImhUppercaseOnly)
            text = text.toUpper();
        return Acceptable;
    }

private:
    const QLineEdit *field;
};

} // namespace

ThemeProxyStyle::ThemeProxyStyle(const QString &sheet)
    : QProxyStyle("Fusion")
    , sheet(sheet)
{}

// Stores where the cursor was when the field lost the focus, for example because a message box has opened.
constexpr auto savedCursorPositionProperty = "savedCursorPosition";

// Whether the field contains normal text. False for dates, codes and numbers, because these fields place the cursor in
// their own way.
static bool acceptsFreeText(const QLineEdit *field)
{
    return !field->focusProxy() && field->inputMethodQuery(Qt::ImEnabled).toBool();
}

// Moves the cursor of a field without focus to the start, so that the beginning of a long text is visible. When an
// editable field gets the focus again, the cursor returns to its old position.
static void scrollToTextStart(QLineEdit *field)
{
    const QVariant noSavedPosition;
    const bool isLocked = field->isReadOnly() || !field->isEnabled();
    if (isLocked) {
        field->setProperty(savedCursorPositionProperty, noSavedPosition);
        field->setCursorPosition(0);
        return;
    }
    if (field->hasFocus() || !acceptsFreeText(field)) { // the cursor stays
        field->setProperty(savedCursorPositionProperty, noSavedPosition);
        return;
    }
    // If text is selected, the user is about to replace it, for example in a table cell that has just opened. So the
    // cursor must not move.
    if (field->cursorPosition() == 0 || field->hasSelectedText())
        return;
    field->setProperty(savedCursorPositionProperty, field->cursorPosition());
    field->setCursorPosition(0);
}

// Whether the field accepts text from an input method. Without this check, the user could change a read-only text, or
// write Chinese characters into a passport number. A field for a name in Latin letters accepts only such letters,
// including those with accents, as in José.
static bool acceptsInputMethodText(const QLineEdit &field, const QEvent &event)
{
    if (!field.testAttribute(Qt::WA_InputMethodEnabled))
        return false;
    const auto hints = field.inputMethodHints();
    if (!(hints & Qt::ImhLatinOnly))
        return true;
    const bool acceptsAccents = hints & Qt::ImhPreferLatin; // only fields for names have this hint
    if (!acceptsAccents)
        return false;
    if (event.type() == QEvent::InputMethodQuery)
        return true;
    const auto &input = static_cast<const QInputMethodEvent &>(event);
    const auto isLatin = [](QChar letter) { return letter.script() <= QChar::Script_Latin; };
    return input.preeditString().isEmpty() && std::ranges::all_of(input.commitString(), isLatin);
}

static bool changesValueOnWheel(const QWidget *widget)
{
    return qobject_cast<const QComboBox *>(widget) || qobject_cast<const QAbstractSpinBox *>(widget);
}

void ThemeProxyStyle::polish(QWidget *widget)
{
    QProxyStyle::polish(widget);
    // Only windows get the style sheet. A widget that has no parent yet may become part of a form later. So it gets the
    // style sheet only if it is really shown as a window.
    const bool isBeingShown = widget->testAttribute(Qt::WA_WState_Created); // Qt sets this just before the first show
    if (isBeingShown)
        applyStyleSheetToWindow(widget);
    else if (!widget->parentWidget())
        widget->installEventFilter(this);
    // By default, a QLabel interprets a text that looks like HTML, and so do tooltips. But the text may be the name of
    // a guest, for example.
    if (auto *label = qobject_cast<QLabel *>(widget); label && label->textFormat() == Qt::AutoText)
        label->setTextFormat(Qt::PlainText);
    if (auto *field = qobject_cast<QLineEdit *>(widget))
        polishLineEdit(field);
    if (changesValueOnWheel(widget)) {
        if (widget->focusPolicy() == Qt::WheelFocus)
            widget->setFocusPolicy(Qt::StrongFocus); // the same, but the mouse wheel doesn't move the focus
        widget->installEventFilter(this);
    }
}

void ThemeProxyStyle::polishLineEdit(QLineEdit *field)
{
    field->installEventFilter(this);
    disconnect(field, nullptr, this, nullptr); // Qt can polish a widget several times
    connect(field, &QLineEdit::textChanged, this, [field] {
        if (field->isModified()) // the user can also type in a table cell that doesn't have the focus yet
            field->setProperty(savedCursorPositionProperty, {});
        else
            scrollToTextStart(field);
    });
    connect(field, &QLineEdit::editingFinished, this, [field] {
        // This signal is also emitted when the user switches to another program. The cursor must not move then, because
        // the field would lose the text that the user is composing with an input method.
        if (field->isActiveWindow())
            scrollToTextStart(field);
    });
    scrollToTextStart(field);
    if (!field->validator())
        field->setValidator(new TextNormalizingValidator(field));
}

void ThemeProxyStyle::applyStyleSheetToWindow(QWidget *window)
{
    const bool inheritsStyleSheet = window->parentWidget();
    if (!inheritsStyleSheet && window->styleSheet() != sheet)
        window->setStyleSheet(sheet);
}

void ThemeProxyStyle::unpolish(QWidget *widget)
{
    if (changesValueOnWheel(widget))
        widget->removeEventFilter(this);
    if (auto *field = qobject_cast<QLineEdit *>(widget)) {
        field->removeEventFilter(this);
        disconnect(field, nullptr, this, nullptr);
    }
    QProxyStyle::unpolish(widget);
}

bool ThemeProxyStyle::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::WinIdChange) // the widget is shown as a window
        applyStyleSheetToWindow(static_cast<QWidget *>(object));
    if (auto *field = qobject_cast<QLineEdit *>(object))
        return filterLineEditEvent(field, event);
    // When the user scrolls a form with the mouse wheel, the combo boxes and spin boxes below the mouse must not
    // change.
    auto *widget = static_cast<QWidget *>(object);
    const bool isIgnoredWheel = event->type() == QEvent::Wheel && changesValueOnWheel(widget) && !widget->hasFocus();
    if (isIgnoredWheel)
        event->ignore();
    return isIgnoredWheel;
}

bool ThemeProxyStyle::filterLineEditEvent(QLineEdit *field, QEvent *event)
{
    switch (event->type()) {
    case QEvent::ReadOnlyChange:
    case QEvent::EnabledChange:
        scrollToTextStart(field);
        return false;
    case QEvent::FocusOut: {
        // While a list of suggestions is open, the field can get this event although it keeps the focus.
        const bool hasReallyLostFocus = !field->hasFocus();
        field->setProperty(savedCursorPositionProperty, hasReallyLostFocus ? field->cursorPosition() : QVariant());
        return false;
    }
    case QEvent::FocusIn: {
        const auto cursorPosition = field->property(savedCursorPositionProperty);
        if (cursorPosition.isValid() && !field->hasSelectedText())
            field->setCursorPosition(cursorPosition.toInt());
        return false;
    }
    case QEvent::InputMethod:
    case QEvent::InputMethodQuery:
        return !acceptsInputMethodText(*field, *event);
    default:
        return false;
    }
}

void ThemeProxyStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                                    const QWidget *widget) const
{
    const bool isRadioButton = element == PE_IndicatorRadioButton;
    if (!isRadioButton && element != PE_IndicatorCheckBox && element != PE_IndicatorItemViewItemCheck)
        return QProxyStyle::drawPrimitive(element, option, painter, widget);

    using namespace Theme;
    const State state = option->state;
    const bool isPartlyChecked = state & State_NoChange; // in a tree, only some children are checked
    const bool isChecked = state & State_On || isPartlyChecked;
    const bool enabled = state & State_Enabled;
    const bool isInTableCell = element == PE_IndicatorItemViewItemCheck; // there, the whole row is highlighted instead
    const bool hovered = state & State_MouseOver && !isInTableCell;
    const bool focused = state & State_HasFocus && !isInTableCell;

    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->translate(option->rect.topLeft());
    // All positions below are within 16 by 16.
    painter->scale(option->rect.width() / 16.0, option->rect.height() / 16.0);
    const double borderWidth = focused ? 2 : 1;
    Colour borderColour = isChecked || hovered ? Green : Border;
    Colour fillColour = hovered ? GreenPale : Surface;
    if (isChecked)
        fillColour = Green;
    if (!enabled) {
        borderColour = Outline;
        fillColour = Disabled;
    }
    if (focused)
        borderColour = Accent;
    painter->setPen(QPen(colour(borderColour), borderWidth));
    painter->setBrush(colour(fillColour));
    const double radius = isRadioButton ? 8 - borderWidth / 2 : 3;
    painter->drawRoundedRect(QRectF(borderWidth / 2, borderWidth / 2, 16 - borderWidth, 16 - borderWidth), radius,
                             radius);

    const QColor markColour = colour(enabled ? OnAccent : TextDisabled);
    painter->setPen(QPen(markColour, 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    if (isRadioButton && isChecked) {
        painter->setPen(Qt::NoPen);
        painter->setBrush(markColour);
        painter->drawEllipse(QPointF(8, 8), 3, 3);
    } else if (isPartlyChecked) {
        painter->drawLine(QPointF(4.8, 8), QPointF(11.2, 8));
    } else if (isChecked) {
        painter->setBrush(Qt::NoBrush);
        painter->drawPolyline(QPolygonF{{4.4, 8.3}, {7, 10.9}, {11.7, 5.3}});
    }
    painter->restore();
}

int ThemeProxyStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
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
    case PM_FocusFrameHMargin: // QStyle uses this value plus one as the margin of texts in table cells
        return Theme::size(Theme::Gap) - 1;
    case PM_ScrollBarExtent:
        return Theme::size(Theme::ScrollBar);
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

QIcon ThemeProxyStyle::standardIcon(StandardPixmap picture, const QStyleOption *option, const QWidget *widget) const
{
    return picture == SP_LineEditClearButton ? icon("close") : QProxyStyle::standardIcon(picture, option, widget);
}

int ThemeProxyStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                               QStyleHintReturn *data) const
{
    switch (hint) {
    case SH_ComboBox_Popup: // 0: the list of a combo box opens below the field and doesn't cover it
    case SH_ItemView_ActivateItemOnSingleClick:
    case SH_EtchDisabledText:
    case SH_UnderlineShortcut:
    case SH_DialogButtonBox_ButtonsHaveIcons:
        return 0;
    case SH_DialogButtonLayout:
        return QDialogButtonBox::WinLayout; // the order of buttons: OK, Yes, No, Cancel
    case SH_ToolTip_WakeUpDelay:
        return 400; // milliseconds
    case SH_ScrollBar_LeftClickAbsolutePosition:
        return 1;
    default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
}
