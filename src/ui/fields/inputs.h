#pragma once

#include <QFrame>
#include <QIcon>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <memory>
#include <optional>

class QToolButton;

// Whether the focus changes because the user switches to another window or a menu, or returns from there. They are
// still editing the same field then.
inline bool isWindowSwitch(Qt::FocusReason reason)
{
    return reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason;
}

// A line edit for codes and numbers, which users usually retype instead of editing them. When it gets the focus, the
// whole text is selected, so the next key replaces it. The first click doesn't change the selection; the second one
// places the cursor.
class SelectAllInput : public QLineEdit
{
    Q_OBJECT

public:
    using QLineEdit::QLineEdit;

    // Set this if the field also accepts names, because Chinese names are typed with an input method.
    bool allowsInputMethod = false;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    bool wasClickedSinceFocus = false, selectsAgainOnRelease = false;
};

// A line edit for a password. After a wrong password, the whole text is selected, so that the user can type the
// password again.
class PasswordInput : public SelectAllInput
{
    Q_OBJECT

public:
    explicit PasswordInput(QWidget *parent = nullptr);
};

// A line edit with a clickable icon at its end, for example to start a search. While it is empty, it shows the text
// with the key `promptKey`.
class TextInputEx : public SelectAllInput
{
    Q_OBJECT

public:
    explicit TextInputEx(const QIcon &icon, const QString &promptKey = {}, QWidget *parent = nullptr);

Q_SIGNALS:
    void iconClick();
};

// A field for the number of a membership card. The user types the number, or a card reader sends it as key presses.
class MemberCardNumberInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit MemberCardNumberInput(QWidget *parent = nullptr);

Q_SIGNALS:
    // The user has left the field, and the number is complete. `isTyped` is true if they have entered a number, even if
    // it is the same as before. With card readers that send digits for another second, the signal comes a second later.
    // isModified() is true until then.
    void entered(bool isTyped);
    // Emitted after entered(), when the next field has the focus. Use this signal to open a window. If the receiver
    // sends requests, a save of the form waits for their replies.
    void fieldLeft(bool isTyped);

private:
    void waitForCompleteNumber();
    void handleEnteredNumber();
    void emitFieldLeft(bool isTyped, const std::shared_ptr<void> &submitDelayToken);
};

// Creates a line edit in which input methods don't convert the text to Chinese characters.
QLineEdit *makeLatinLineEdit();
QLineEdit *makeLatinNameLineEdit(); // like makeLatinLineEdit(), but the user can type letters with accents, as in José
// Creates a line edit for the number of an ID document, in capital letters. Removes blanks and replaces full-width
// characters. Otherwise, the number wouldn't match the one that is stored for the same guest.
QLineEdit *makeIdNumberLineEdit();
// Creates a line edit for a mobile phone number. Removes the blanks from Chinese numbers such as 138 0013 8000, but not
// from foreign ones.
QLineEdit *makeMobileNumberLineEdit();

// A line edit for a guest's name. While it is empty, it shows that the name is missing.
class NameTextInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit NameTextInput(QWidget *parent = nullptr);
};

// A text field with several lines. Enter begins a new line, and Tab moves to the next field. When the user enters the
// field with Tab, the cursor is at the end of the text.
class TextAreaCanEnter : public QPlainTextEdit
{
    Q_OBJECT

public:
    explicit TextAreaCanEnter(QWidget *parent = nullptr);
    QSize sizeHint() const override;

protected:
    void changeEvent(QEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
};

// A spin box for a count. Unlike in a QSpinBox, an invalid text isn't replaced automatically: it stays until the user
// corrects it or presses an arrow, or the program sets a value. Meanwhile, value() returns the previous count.
class CusNumericStepper : public QSpinBox
{
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    explicit CusNumericStepper(int minValue = 0, int maxValue = 9999, QWidget *parent = nullptr);

    void setValue(int value);
    void stepBy(int steps) override;
    QString fault() const;
    int valueFromText(const QString &text) const override
    {
        const int previousCount = valueBeforeTyping.value_or(value());
        return parseCount(text).value_or(previousCount);
    }

protected:
    // Accepts every text, because QSpinBox would replace an invalid one. fault() reports it instead.
    QValidator::State validate(QString &, int &) const override { return QValidator::Acceptable; }
    QString textFromValue(int value) const override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    std::optional<int> parseCount(QString text) const;
    bool isInvalidCount() const;
    void discardInvalidCount();

    std::optional<int> valueBeforeTyping; // set while the user is typing, or has left an invalid text in the field
};

// A button with an icon, and an optional second button beside it.
class ExtendButton : public QFrame
{
    Q_OBJECT

public:
    explicit ExtendButton(const QString &textKey, const QIcon &icon, QWidget *parent = nullptr);
    void showMoreButton(const QString &moreTextKey);

Q_SIGNALS:
    void mainButtonClicked();
    void moreButtonClicked();

private:
    QToolButton *more;
};
