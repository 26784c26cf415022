#pragma once

#include <QPushButton>

// A button that contains a layout with several widgets, such as a number above a caption. Enter presses it, too, not
// only Space.
class CompositeButton : public QPushButton
{
    Q_OBJECT

public:
    // `styleClass` is "count" for a tab with a large number, or "menu" for a button that opens a screen.
    explicit CompositeButton(const char *styleClass, QWidget *parent = nullptr);
    // Sets the layout of the button. A click on one of its widgets presses the button.
    void setContentLayout(QLayout *content);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
};

// Creates a button for a menu of screens, with an image, a caption and the shortcut below it. The shortcut is only
// shown: the caller has to bind it.
CompositeButton *createOpenScreenButton(const char *caption, const QIcon &image, const QKeySequence &shownKeys = {});
