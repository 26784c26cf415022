#include "ui/fields/inputs.h"

#include "base/text/language.h"
#include "base/user_action.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/fields/amount.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QAction>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QStyle>
#include <QTimer>
#include <QToolButton>

QVariant SelectAllInput::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled && !allowsInputMethod ? false : QLineEdit::inputMethodQuery(query);
}

void SelectAllInput::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    wasClickedSinceFocus = false;
    // After Tab or a shortcut, QLineEdit has already selected the text.
    if (event->reason() == Qt::MouseFocusReason || event->reason() == Qt::OtherFocusReason)
        selectAll();
}

void SelectAllInput::keyPressEvent(QKeyEvent *event)
{
    wasClickedSinceFocus = false;
    QLineEdit::keyPressEvent(event);
}

void SelectAllInput::mousePressEvent(QMouseEvent *event)
{
    const bool isAllSelected = selectedText() == text();
    QLineEdit::mousePressEvent(event);
    const bool isFirstClick = !wasClickedSinceFocus;
    wasClickedSinceFocus = true;
    selectsAgainOnRelease = isFirstClick && isAllSelected; // the press has removed the selection
}

void SelectAllInput::mouseReleaseEvent(QMouseEvent *event)
{
    QLineEdit::mouseReleaseEvent(event);
    const bool hasUserSelectedByDragging = hasSelectedText();
    if (selectsAgainOnRelease && !hasUserSelectedByDragging)
        selectAll();
    selectsAgainOnRelease = false;
}

PasswordInput::PasswordInput(QWidget *parent)
    : SelectAllInput(parent)
{
    setEchoMode(Password);
    setInputMethodHints(Qt::ImhLatinOnly | Qt::ImhHiddenText);
}

TextInputEx::TextInputEx(const QIcon &icon, const QString &promptKey, QWidget *parent)
    : SelectAllInput(parent)
{
    allowsInputMethod = true;
    if (!promptKey.isEmpty())
        setPlaceholder(this, promptKey);
    connect(addAction(icon, TrailingPosition), &QAction::triggered, this, &TextInputEx::iconClick);
}

static QLineEdit *makeLineEditWithInputHints(Qt::InputMethodHints hints)
{
    auto *lineEdit = new QLineEdit;
    lineEdit->setInputMethodHints(hints);
    return lineEdit;
}

QLineEdit *makeLatinLineEdit() { return makeLineEditWithInputHints(Qt::ImhLatinOnly); }

QLineEdit *makeLatinNameLineEdit()
{
    constexpr auto keepTypedLetters = Qt::ImhHiddenText; // otherwise, some input methods would change them
    return makeLineEditWithInputHints(Qt::ImhLatinOnly | Qt::ImhPreferLatin | keepTypedLetters);
}

static QLineEdit *normalizeOnEditingFinished(QLineEdit *line, QString (*normalize)(const QString &number))
{
    QObject::connect(line, &QLineEdit::editingFinished, line, [line, normalize] {
        const auto number = normalize(line->text().normalized(QString::NormalizationForm_KC));
        if (number == line->text())
            return;
        line->setText(number);
        line->setModified(true); // setText() has reset this, but the text still counts as edited by the user
    });
    return line;
}

QLineEdit *makeIdNumberLineEdit()
{
    return normalizeOnEditingFinished(makeLineEditWithInputHints(Qt::ImhLatinOnly | Qt::ImhUppercaseOnly),
                                      [](const QString &number) { return QString(number).remove(u' '); });
}

QLineEdit *makeMobileNumberLineEdit()
{
    return normalizeOnEditingFinished(makeLatinLineEdit(), [](const QString &number) {
        // Such as +86 138-0013-8000. The four groups in parentheses are the parts of the number without separators.
        static const QRegularExpression chineseMobileNumber("^ *(\\+86)?[ -]*(1[3-9]\\d)[ -]?(\\d{4})[ -]?(\\d{4}) *$");
        return QString(number).replace(chineseMobileNumber, "\\1\\2\\3\\4");
    });
}

MemberCardNumberInput::MemberCardNumberInput(QWidget *parent)
    : QLineEdit(parent)
{
    setInputMethodHints(Qt::ImhLatinOnly);
    connect(this, &QLineEdit::editingFinished, this, &MemberCardNumberInput::waitForCompleteNumber);
}

void MemberCardNumberInput::waitForCompleteNumber()
{
    const auto cardProvider = optionValue("member", "provider");
    const bool mayReaderStillSendDigits = cardProvider == u"IDCARD";
    if (!mayReaderStillSendDigits) {
        handleEnteredNumber();
        return;
    }
    constexpr int sendingTimeMs = 1000;
    QTimer::singleShot(sendingTimeMs, this, [this] {
        if (isVisible()) // the user may have closed the form
            handleEnteredNumber();
    });
}

void MemberCardNumberInput::handleEnteredNumber()
{
    const bool isEdited = isModified();
    const bool isTyped = isEdited && !text().isEmpty();
    setModified(false);
    Q_EMIT entered(isTyped);
    // While this token exists, the form isn't saved. emitFieldLeft() runs when the next field has the focus.
    const auto submitDelayToken = isEdited ? createSubmitDelayToken(this) : nullptr;
    QMetaObject::invokeMethod(
        this, [=, this] { emitFieldLeft(isTyped, submitDelayToken); }, Qt::QueuedConnection);
}

void MemberCardNumberInput::emitFieldLeft(bool isTyped, const std::shared_ptr<void> &submitDelayToken)
{
    // A save of the form waits for all requests that the receiver of the signal sends.
    const ActionCallScope submitDelay({.tokenHeldByPendingCalls = submitDelayToken});
    // The user may already be typing in the next field. The scope keeps the current action, but marks it as no longer
    // handling input. So a window that the receiver opens is treated like the result of a late reply: it ignores these
    // keys.
    const UserActionScope userActionScope(UserActionId::current());
    Q_EMIT fieldLeft(isTyped);
}

NameTextInput::NameTextInput(QWidget *parent)
    : QLineEdit(parent)
{
    setMaxLength(20);
    setPlaceholder(this, "guest_unnamed");
}

// A text field in which Enter begins a new line.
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
        moveCursor(QTextCursor::End); // after Shift+Tab, the cursor stays where it was
}

// Applies the style sheet again when the read-only state changes, because Qt doesn't do that.
void TextAreaCanEnter::changeEvent(QEvent *event)
{
    QPlainTextEdit::changeEvent(event);
    if (event->type() == QEvent::ReadOnlyChange) {
        style()->unpolish(this);
        style()->polish(this);
    }
}

CusNumericStepper::CusNumericStepper(int minValue, int maxValue, QWidget *parent)
    : QSpinBox(parent)
{
    setLineEdit(new SelectAllInput);
    setRange(minValue, maxValue);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] {
        if (!valueBeforeTyping)
            valueBeforeTyping = value();
        clearFieldError(this);
    });
    connect(this, &QSpinBox::editingFinished, this, [this] {
        lineEdit()->setModified(isInvalidCount()); // a form doesn't overwrite the text of a modified line edit
        if (!isInvalidCount())
            valueBeforeTyping.reset();
    });
}

std::optional<int> CusNumericStepper::parseCount(QString text) const
{
    if (text.endsWith(suffix()))
        text.chop(suffix().size());
    const auto validText = normalizeTypedAmount(text, {.floatFigure = 0});
    bool isNumber = false;
    const int count = validText.value_or(QString()).toInt(&isNumber);
    const bool isInRange = count >= minimum() && count <= maximum();
    return isNumber && isInRange ? std::optional(count) : std::nullopt;
}

bool CusNumericStepper::isInvalidCount() const
{
    const bool isTypedByUser = valueBeforeTyping.has_value();
    return isTypedByUser && !parseCount(text());
}

QString CusNumericStepper::fault() const
{
    return isInvalidCount()
               ? Language::text("number_again") + u' ' + Language::text("count_limits", minimum(), maximum())
               : QString();
}

// Returns the typed text while it is invalid, so that it stays. QSpinBox replaces its text by this one in several
// situations, for example when it loses the focus.
QString CusNumericStepper::textFromValue(int value) const
{
    return isInvalidCount() ? cleanText() : QSpinBox::textFromValue(value);
}

void CusNumericStepper::discardInvalidCount()
{
    if (isInvalidCount()) {
        lineEdit()->setText(QSpinBox::textFromValue(value()) + suffix());
        showFieldHint(this, {}); // removes the hint about the invalid text
    }
    valueBeforeTyping.reset();
    clearFieldError(this);
}

void CusNumericStepper::setValue(int value)
{
    discardInvalidCount();
    QSpinBox::setValue(value);
}

void CusNumericStepper::stepBy(int steps)
{
    discardInvalidCount();
    QSpinBox::stepBy(steps);
}

void CusNumericStepper::focusOutEvent(QFocusEvent *event)
{
    QSpinBox::focusOutEvent(event);
    const auto error = fault();
    if (!error.isEmpty() && !isWindowSwitch(event->reason()))
        markFieldInvalid(this, error);
}

ExtendButton::ExtendButton(const QString &textKey, const QIcon &icon, QWidget *parent)
    : QFrame(parent)
    , more(new QToolButton)
{
    auto *mainButton = new QToolButton;
    for (auto *button : {mainButton, more})
        setStyleClass(button, "tile");
    setText(mainButton, textKey);
    mainButton->setIcon(icon);
    more->setIcon(::icon("right"));
    connect(mainButton, &QToolButton::clicked, this, &ExtendButton::mainButtonClicked);
    connect(more, &QToolButton::clicked, this, &ExtendButton::moreButtonClicked);
    more->hide();
    Row row{noMargin, mainButton, more};
    row->setSpacing(Theme::size(2));
    row.attachTo(this);
}

void ExtendButton::showMoreButton(const QString &moreTextKey)
{
    setText(more, moreTextKey);
    more->show();
}
