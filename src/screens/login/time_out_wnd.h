#pragma once

#include "hotel/staff/session_unlocker.h"
#include "ui/panels/callout_panel.h"

class QLabel;
class QLineEdit;

// When the login has expired on the server, locks the program until the user has entered the password. Open forms keep
// their input.
class TimeOutWnd : public CalloutPanel
{
    Q_OBJECT

public:
    explicit TimeOutWnd(QWidget *owner);

    // Opens the window. If several requests report the expired login, it is opened only once.
    static void lock();

    void opened() override;
    void closed() override;

protected:
    void updatePosition() override;
    // Esc must not unlock the program.
    void handleCloseRequest() override {}
    void keyPressEvent(QKeyEvent *event) override;

private:
    void checkPasswordAndUnlock();
    void handleUnlockResult(SessionUnlocker::Result result);

    SessionUnlocker sessionUnlocker;
    QPointer<QFrame> screenCover;
    QLabel *user, *message;
    QLineEdit *password;
    QPushButton *okButton;
};
