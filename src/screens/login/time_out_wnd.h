#pragma once

#include "hotel/staff/session_lock.h"
#include "ui/panels/callout_panel.h"

class QLabel;
class QLineEdit;

// Covers the program while the server has lost the session, and asks for the user's password. The work below it stays
// as it is.
class TimeOutWnd : public CalloutPanel
{
    Q_OBJECT

public:
    explicit TimeOutWnd(QWidget *owner);

    // Opens it, once however many calls come back with the news.
    static void lock();

    void opened() override;
    void closed() override;

protected:
    void place() override;
    // Esc opens no lock.
    void closeRequested() override {}
    void keyPressEvent(QKeyEvent *event) override;

private:
    void unlock();
    void handleResult(SessionLock::Result result);

    SessionLock session;
    QPointer<QFrame> screenCover;
    QLabel *user, *message;
    QLineEdit *password;
    QPushButton *okButton;
};
