#pragma once

#include <QLineEdit>

struct TextWithCaret
{
    QString text;
    int caret = 0;
    friend bool operator==(const TextWithCaret &, const TextWithCaret &) = default;
};

// A position in a masked text. It has either a fixed character, or any character for which `accepts` returns true.
struct MaskCharacterRule
{
    QChar literal{};
    std::function<bool(QChar)> accepts{};
};

// Computes how a key press changes a masked text, such as "__-__". A typed character replaces the one at the caret. The
// caret skips fixed characters.
struct TextEditManager
{
    QList<MaskCharacterRule> masks{}; // one for each position; if empty, every text is valid
    QChar defaultCharacter = u'_';    // stands for a missing character

    // Returns the text in the form of the mask. Invalid and missing characters are replaced by `defaultCharacter`.
    QString applyMask(const QString &text) const;
    bool acceptsCharacterAt(int place, QChar character) const;
    // Returns the first position, beginning with `position`, at which the user can type. `direction` is 1 for forwards
    // and -1 for backwards. If there is none in this direction, returns the end or the first position of the text.
    int findEditablePositionFrom(int position, int direction = 1) const;
    // `key` is a Qt::Key, and `typed` the character that it produces, if any.
    TextWithCaret applyKey(const TextWithCaret &state, int key, const QString &typed = {}) const;
};

// A line edit for texts with a fixed form. The user can only type: they can't select or drag text or use an input
// method, and pasting shows an error.
//     new EditMaskInput({{.accepts = isLetter}, {u'-'}, {.accepts = EditMaskInput::isDigit}});    // _-_, A-1
class EditMaskInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit EditMaskInput(const QList<MaskCharacterRule> &masks = {}, QWidget *parent = nullptr);
    static bool isDigit(QChar character) { return character >= u'0' && character <= u'9'; }

    void setCharacterRulesByPosition(const QList<MaskCharacterRule> &masks);
    void setDefaultCharacter(QChar character);
    // Shows the text. Characters that are invalid at their position are replaced by the default character.
    void setText(const QString &text);

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    virtual TextWithCaret applyKey(const TextWithCaret &state, const QKeyEvent &key);
    TextWithCaret currentTextWithCaret() const;
    // Shows the result of a key press, and emits textEdited() if the text has changed.
    void showKeyPressResult(const TextWithCaret &newText);

    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    // The first click moves the caret to the start of the text, because the user usually retypes all of it. The next
    // clicks move the caret to the mouse.
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *) override {}
    void mouseReleaseEvent(QMouseEvent *) override {}
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }

private:
    TextEditManager editManager;
    bool hasNoKeyPressSinceFocus = false;
    bool wasClickedSinceFocusOrKeyPress = false;
};
