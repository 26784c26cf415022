#pragma once

#include <QLineEdit>

// A text and the place of the caret in it.
struct TextWithCaret
{
    QString text;
    int caret = 0;
    friend bool operator==(const TextWithCaret &, const TextWithCaret &) = default;
};

// What stands at one place of a text: always the same character, or one that passes the test.
struct MaskPosition
{
    QChar literal{};
    std::function<bool(QChar)> accepts{};
};

// What keys make of a text that keeps its form. The caret passes over the literals, and typing overwrites.
struct TextEditManager
{
    QList<MaskPosition> masks{}; // without any the text is free
    QChar defaultCharacter = u'_';

    // The text with only what may stand at each place.
    QString applyMask(const QString &text) const;
    bool accepts(int place, QChar character) const;
    // The nearest place where something can be typed.
    int editablePosition(int position, int direction = 1) const;
    TextWithCaret applyKey(const TextWithCaret &now, int key, const QString &typed = {}) const;
};

// A text of a fixed form, in which nothing is selected, dragged or pasted; who pastes is told. Input methods stay off.
//     EditMaskInput({{.accepts = isLetter}, {u'-'}, {.accepts = EditMaskInput::isDigit}})    // _-_, A-1
class EditMaskInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit EditMaskInput(const QList<MaskPosition> &masks = {}, QWidget *parent = nullptr);
    static bool isDigit(QChar character) { return character >= u'0' && character <= u'9'; }

    void setMasks(const QList<MaskPosition> &masks);
    void setDefaultCharacter(QChar character);
    // Takes the characters that may stand where they are.
    void setText(const QString &text);

    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

protected:
    virtual TextWithCaret applyKey(const TextWithCaret &now, const QKeyEvent &key);
    TextWithCaret currentText() const;
    // As the user's.
    void applyEdit(const TextWithCaret &typed);

    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    // The first press leaves the caret at the start, also where the form has gone already; the next ones place it.
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *) override {}
    void mouseReleaseEvent(QMouseEvent *) override {}
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }

private:
    TextEditManager editManager;
    bool isUntouched = false; // by keys, since the focus came
    bool isPressed = false;   // since then, or since the last key
};
