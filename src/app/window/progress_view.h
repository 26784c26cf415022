#pragma once

#include "base/reply.h"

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
    void show(bool endless = true, Reply<> ok = {}, Reply<> cancel = {});
    // While keys wait for what the program is busy with, the box takes none of them.
    void offer(Reply<> cancel);
    bool isAt(QPoint place) const;
    void setValue(double value, double total);
    void hide();

private:
    friend class ProgressBox;
    QString text, title;
    bool endless = true, takesKeys = true;
    int permille = 0;
    Reply<> ok, cancel;
};
