#pragma once

#include "hotel/login_util.h"
#include "remote/service.h"
#include "ui/opened.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;

// User, password and shift. It can be typed in at once, whatever the network does.
class LoginForm : public OCContainer
{
    Q_OBJECT

public:
    LoginForm();

    void opened() override;
    void closed() override;

private:
    void login(bool training);
    void openShift();
    void enter();
    void reset(const QString &message = {});

    QLabel *hotelName, *message;
    QLineEdit *userCode, *password;
    QComboBox *cashier;
    QPushButton *loginButton, *trainingButton;
    QString url;
    Busy busy;
};

// The shift that an hour belongs to, as a position in the list of shifts.
int shiftAt(int hour);
