#pragma once

#include <QLineEdit>

// A line in which a code is typed. Its description stands beside the code, or in its place while the line has no focus.
class TranslateInput : public QLineEdit
{
    Q_OBJECT

public:
    explicit TranslateInput(bool hidesCode = false, QWidget *parent = nullptr);

    // The description of the text, empty for an unknown code.
    QString translate() const { return text() == translated ? description : QString(); }
    void setTranslate(const QString &description);

    // Where names are typed. Codes come straight from the keyboard.
    bool takesInputMethod = false;

protected:
    void focusInEvent(QFocusEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

private:
    const bool hidesCode;
    bool justCame = false; // by a press of the mouse
    QString translated, description;
};
