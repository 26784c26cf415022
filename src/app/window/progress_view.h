#pragma once

#include "base/callback.h"

#include <QObject>

// The box over the window that tells what the program is busy with. Everybody who needs it holds one of these; the box
// shows the latest that is shown, and goes with the last.
class ProgressView : public QObject
{
    Q_OBJECT

public:
    explicit ProgressView(QObject *owner = nullptr);
    ~ProgressView() override;

    void setText(const QString &text, const QString &title = {});
    // Without buttons there is a bar: endless, or filled by setValue(). OK presses itself after five seconds.
    void show(bool endless = true, Callback<> ok = {}, Callback<> cancel = {});
    // While keys wait for what the program is busy with, the box takes none of them.
    void showWithoutFocus(Callback<> cancel);
    bool containsPoint(QPoint place) const;
    void setValue(double value, double total);
    void hide();

private:
    friend class ProgressBox;
    QString text, title;
    bool endless = true, takesFocus = true;
    int permille = 0;
    Callback<> ok, cancel;
};
