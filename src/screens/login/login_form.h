#pragma once

#include "base/occasion.h"
#include "hotel/staff/login_util.h"
#include "local/login_manager.h"
#include "remote/service.h"
#include "screens/login/login_page.h"

#include <QTimer>

class QComboBox;
class QLabel;
class QLineEdit;
class QToolButton;
class QrPane;

// User, password and shift. It can be typed in at once, whatever the network does: a login that comes too early for the
// server line or an update waits for it.
class LoginForm : public LoginPage
{
    Q_OBJECT

public:
    LoginForm();

    void opened() override;
    void closed() override;
    void doLoginClick(bool training);

private:
    void showHotel();
    void presetShift();
    void findLine();
    void testLines(bool hotelPrior);
    void useLine(const QString &address);

    bool check();
    void goOn();
    void startLogin(bool training);
    void openShift();
    void enter();
    void failed(const LoginUtil::Failure &failure);
    void reset(const QString &message = {});
    void showButtons();

    void showWay(bool byPhone);
    void askPhone(const QRCodeRSDto &code);
    void reportToPhone(const char *outcome);

    std::optional<RegisterHotel> hotel;
    RegisterHotel updatedFor;     // the hotel and line that the last updates were looked up for
    bool hasLine = false;         // no test of the lines is out
    bool triedOtherLine = false;  // since the user asked for the login
    std::optional<bool> asked{};  // a login that waits, and whether it is for training
    bool asksAboutUpdate = false; // before it refuses
    bool hasShift = false;        // chosen by the user, who sees what will open
    QTimer shiftClock{this};      // else the preset follows the time
    QString lastFailure;
    std::optional<QRCodeRSDto> scanned; // by the phone, in place of a password
    Busy busy;
    Occasion pressed;

    QLabel *hotelName, *message;
    QLineEdit *userCode, *password;
    QComboBox *cashier;
    QPushButton *loginButton, *trainingButton;
    QPushButton *switchHotel, *registerHotel, *switchLine, *emergency;
    QWidget *fields;
    QToolButton *tabBtn;
    QrPane *qrCode;
    QLabel *scanHint;
};
