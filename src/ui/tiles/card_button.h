#pragma once

#include <QPushButton>

// A button that carries a layout of its own, as large as that needs. Enter presses it, like Space.
class CardButton : public QPushButton
{
    Q_OBJECT

public:
    // "count" is a tab with a large number, "menu" a way into a screen.
    explicit CardButton(const char *look, QWidget *parent = nullptr);
    // The parts of the content only show; none can be pressed.
    void setContent(QLayout *content);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

// A way into a screen: picture, caption and, below it, the short key.
CardButton *makeMenuEntry(const char *caption, const QIcon &image, const QKeySequence &keys = {});
