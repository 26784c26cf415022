#include "ui/fields/inputs.h"

#include "base/occasion.h"
#include "base/text/language.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/fields/amount.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/forms/refusal.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

#include <QAction>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QStyle>
#include <QTimer>
#include <QToolButton>

QVariant RetypedInput::inputMethodQuery(Qt::InputMethodQuery query) const
{
    return query == Qt::ImEnabled && !takesInputMethod ? false : QLineEdit::inputMethodQuery(query);
}

void RetypedInput::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    isClicked = false;
    if (event->reason() == Qt::MouseFocusReason || event->reason() == Qt::OtherFocusReason)
        selectAll();
}

void RetypedInput::keyPressEvent(QKeyEvent *event)
{
    isClicked = false;
    QLineEdit::keyPressEvent(event);
}

void RetypedInput::mousePressEvent(QMouseEvent *event)
{
    const bool isWhole = selectedText() == text();
    QLineEdit::mousePressEvent(event);
    keepsSelection = !std::exchange(isClicked, true) && isWhole;
}

// The press has placed the cursor.
void RetypedInput::mouseReleaseEvent(QMouseEvent *event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(keepsSelection, false) && !hasSelectedText())
        selectAll();
}

PasswordInput::PasswordInput(QWidget *parent)
    : RetypedInput(parent)
{
    setEchoMode(Password);
    setInputMethodHints(Qt::ImhLatinOnly | Qt::ImhHiddenText);
}

TextInputEx::TextInputEx(const QIcon &icon, const QString &promptKey, QWidget *parent)
    : QLineEdit(parent)
{
    if (!promptKey.isEmpty())
        setPlaceholder(this, promptKey);
    connect(addAction(icon, TrailingPosition), &QAction::triggered, this, &TextInputEx::iconClick);
}

static QLineEdit *lineFor(Qt::InputMethodHints hints)
{
    auto *line = new QLineEdit;
    line->setInputMethodHints(hints);
    return line;
}

QLineEdit *latinLine() { return lineFor(Qt::ImhLatinOnly); }
// Only in a hidden text do input methods leave the letters as they are.
QLineEdit *latinNameLine() { return lineFor(Qt::ImhLatinOnly | Qt::ImhPreferLatin | Qt::ImhHiddenText); }

static QLineEdit *tidiedWhenLeft(QLineEdit *line, QString (*tidy)(const QString &number))
{
    QObject::connect(line, &QLineEdit::editingFinished, line, [line, tidy] {
        const auto number = tidy(line->text().normalized(QString::NormalizationForm_KC));
        if (number == line->text())
            return;
        line->setText(number);
        line->setModified(true); // by who typed it
    });
    return line;
}

QLineEdit *idNumberLine()
{
    return tidiedWhenLeft(lineFor(Qt::ImhLatinOnly | Qt::ImhUppercaseOnly),
                          [](const QString &number) { return QString(number).remove(u' '); });
}

QLineEdit *mobileLine()
{
    return tidiedWhenLeft(latinLine(), [](const QString &number) {
        static const QRegularExpression inGroups("^ *(\\+86)?[ -]*(1[3-9]\\d)[ -]?(\\d{4})[ -]?(\\d{4}) *$");
        return QString(number).replace(inGroups, "\\1\\2\\3\\4");
    });
}

CardNumberInput::CardNumberInput(QWidget *parent)
    : QLineEdit(parent)
{
    setInputMethodHints(Qt::ImhLatinOnly);
    const auto enter = [this] {
        const bool isEdited = isModified(), isTyped = isEdited && !text().isEmpty();
        setModified(false);
        Q_EMIT entered(isTyped);
        const auto leave = [this, isTyped, token = isEdited ? whatFollows(this) : nullptr] {
            const OnBehalf change({}, token);
            const Following onward(Occasion::now()); // who types on doesn't expect a window, which takes no keys then
            Q_EMIT left(isTyped);
        };
        QMetaObject::invokeMethod(this, leave, Qt::QueuedConnection);
    };
    connect(this, &QLineEdit::editingFinished, this, [this, enter] {
        if (option("member", "provider") == u"IDCARD")
            QTimer::singleShot(1000, this, [this, enter] {
                if (isVisible())
                    enter();
            });
        else
            enter();
    });
}

NameTextInput::NameTextInput(QWidget *parent)
    : QLineEdit(parent)
{
    setMaxLength(20);
    setPlaceholder(this, "guest_unnamed");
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

// The style sheet looks at this only when it is first applied.
void TextAreaCanEnter::changeEvent(QEvent *event)
{
    QPlainTextEdit::changeEvent(event);
    if (event->type() == QEvent::ReadOnlyChange) {
        style()->unpolish(this);
        style()->polish(this);
    }
}

CusNumericStepper::CusNumericStepper(int least, int most, QWidget *parent)
    : QSpinBox(parent)
{
    setLineEdit(new RetypedInput);
    setRange(least, most);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] {
        if (!former)
            former = value();
        acceptField(this);
    });
    connect(this, &QSpinBox::editingFinished, this, [this] {
        lineEdit()->setModified(isSlip());
        if (!isSlip())
            former.reset();
    });
}

std::optional<int> CusNumericStepper::typed(QString text) const
{
    if (text.endsWith(suffix()))
        text.chop(suffix().size());
    bool isNumber = false;
    const int count = amountIn(text, {.floatFigure = 0}).value_or(QString()).toInt(&isNumber);
    return isNumber && count >= minimum() && count <= maximum() ? std::optional(count) : std::nullopt;
}

bool CusNumericStepper::isSlip() const { return former && !typed(text()); }

QString CusNumericStepper::fault() const
{
    return isSlip() ? Language::text("number_again") + u' ' +
                          LanguageUtil::getMessage(Language::text("count_limits"), minimum(), maximum())
                    : QString();
}

// Qt writes the text anew whenever the field is entered, left or shown.
QString CusNumericStepper::textFromValue(int value) const
{
    return isSlip() ? cleanText() : QSpinBox::textFromValue(value);
}

void CusNumericStepper::dropSlip()
{
    if (isSlip()) {
        lineEdit()->setText(QSpinBox::textFromValue(value()) + suffix());
        remark(this, {});
    }
    former.reset();
    acceptField(this);
}

void CusNumericStepper::setValue(int value)
{
    dropSlip();
    QSpinBox::setValue(value);
}

void CusNumericStepper::stepBy(int steps)
{
    dropSlip();
    QSpinBox::stepBy(steps);
}

void CusNumericStepper::focusOutEvent(QFocusEvent *event)
{
    QSpinBox::focusOutEvent(event);
    if (const auto why = fault();
        !why.isEmpty() && event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        markField(this, why);
}

ExtendButton::ExtendButton(const QString &textKey, const QIcon &icon, QWidget *parent)
    : QFrame(parent)
    , more(new QToolButton)
{
    auto *main = new QToolButton;
    for (auto *button : {main, more})
        setLook(button, "tile");
    setText(main, textKey);
    main->setIcon(icon);
    more->setIcon(::icon("right"));
    connect(main, &QToolButton::clicked, this, &ExtendButton::btnClick);
    connect(more, &QToolButton::clicked, this, &ExtendButton::triClick);
    more->hide();
    Row row{noMargin, main, more};
    row->setSpacing(Theme::size(2));
    row.attachTo(this);
}

void ExtendButton::showMoreButton(const QString &moreTextKey)
{
    setText(more, moreTextKey);
    more->show();
}
