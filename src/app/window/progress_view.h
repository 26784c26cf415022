#pragma once

#include "base/callback.h"

#include <QObject>

// Shows a box with the progress of a task over the window. There is only one box for all ProgressViews. It displays the
// one whose show() was called last, and closes when all of them are hidden or destroyed.
class ProgressView : public QObject
{
    Q_OBJECT

public:
    explicit ProgressView(QObject *owner = nullptr);
    ~ProgressView() override;

    void setText(const QString &text, const QString &title = {});
    // If `ok` or `cancel` is set, the box has these buttons, and OK is pressed automatically after five seconds.
    // Otherwise, it has a progress bar. If `endless` is false, the bar shows the progress that is set with setValue().
    void show(bool endless = true, Callback<> ok = {}, Callback<> cancel = {});
    // Shows the box without moving the focus to it. The user may be typing, and these keys must not press a button of
    // the box.
    void showWithoutFocus(Callback<> cancel);
    bool containsPoint(QPoint globalPosition) const;
    void setValue(double value, double total);
    void hide();

private:
    friend class ProgressBox;
    QString text, title;
    bool endless = true, takesFocus = true;
    int permille = 0; // the length of the progress bar
    Callback<> onOk, onCancel;
};
