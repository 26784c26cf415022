#pragma once

#include <QFrame>
#include <QIcon>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <optional>

class QToolButton;

// A line for codes and numbers, which are typed anew rather than corrected. However the focus comes, the whole text is
// selected and the next key replaces it, also one that was pressed ahead. The first click leaves it selected; the
// second one places the cursor.
class SelectAllInput : public QLineEdit
{
    Q_OBJECT

public:
    using QLineEdit::QLineEdit;

    // Where names are typed too. Codes come straight from the keyboard.
    bool allowsInputMethod = false;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    bool isClicked = false, keepsSelection = false;
};

// The next try takes the place of a wrong one.
class PasswordInput : public SelectAllInput
{
    Q_OBJECT

public:
    explicit PasswordInput(QWidget *parent = nullptr);
};

// A field with a button inside it, such as a search.
class TextInputEx : public QLineEdit
{
    Q_OBJECT

public:
    explicit TextInputEx(const QIcon &icon, const QString &promptKey = {}, QWidget *parent = nullptr);

Q_SIGNALS:
    void iconClick();
};

// The number of a member's card, typed or read.
class CardNumberInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit CardNumberInput(QWidget *parent = nullptr);

Q_SIGNALS:
    // The field was left, and the number is whole: some readers go on typing for a moment. isModified() until
    // then. It counts as typed also where it is the same again: that says anew who uses the card.
    void entered(bool isTyped);
    // After that, once the focus has gone on: for who opens a window. A save waits for what follows.
    void fieldLeft(bool isTyped);
};

// Lines in which no input method makes Chinese of what is typed.
QLineEdit *makeLatinLineEdit();
QLineEdit *makeLatinNameLineEdit(); // accents are composed there, as in José
// Its letters are capitals. Full-width ones and blanks would make another guest of it.
QLineEdit *makeIdNumberLineEdit();
// Telephones show 138 0013 8000, which is taken without its blanks. Numbers of other countries keep theirs.
QLineEdit *makeMobileNumberLineEdit();

// A guest's name; an empty one is shown as the missing name.
class NameTextInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit NameTextInput(QWidget *parent = nullptr);
};

// Enter breaks the line here, and Tab goes on to the next field. Who comes by Tab types on after what is there.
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

// A count. Whatever is typed stands there until it is put right, or the program or an arrow sets another; while it is
// no count, the value is the one before.
class CusNumericStepper : public QSpinBox
{
    Q_OBJECT
    Q_PROPERTY(int value READ value WRITE setValue USER true)
    Q_PROPERTY(QString fault READ fault)

public:
    explicit CusNumericStepper(int least = 0, int most = 9999, QWidget *parent = nullptr);

    void setValue(int value);
    void stepBy(int steps) override;
    QString fault() const;
    int valueFromText(const QString &text) const override
    {
        return parseCount(text).value_or(lastValidValue.value_or(value()));
    }

protected:
    QValidator::State validate(QString &, int &) const override { return QValidator::Acceptable; }
    QString textFromValue(int value) const override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    std::optional<int> parseCount(QString text) const;
    bool isInvalidCount() const;
    void discardInvalidCount();

    std::optional<int> lastValidValue; // before what is being typed
};

// An action with a picture and, where there is one, a second action beside it.
class ExtendButton : public QFrame
{
    Q_OBJECT

public:
    explicit ExtendButton(const QString &textKey, const QIcon &icon, QWidget *parent = nullptr);
    // Shows the second action under this text.
    void showMoreButton(const QString &moreTextKey);

Q_SIGNALS:
    void btnClick();
    void triClick();

private:
    QToolButton *more;
};
