#pragma once

#include "base/user_action.h"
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
    void selectServerLine();
    void testServerLines(bool hotelPrior);
    void setServerLine(const QString &address);

    bool validateInput();
    void continueLogin();
    void startLogin(bool training);
    void openShift();
    void finishLogin();
    void handleFailure(const LoginUtil::Failure &failure);
    void resetForm(const QString &message = {});
    void showButtons();

    void showLoginMethod(bool byPhone);
    void fetchScanStatus(const QRCodeRSDto &code);
    void reportToPhone(const char *outcome);

    std::optional<RegisterHotel> hotel;
    RegisterHotel updateCheckedFor;     // the hotel and line that the last updates were looked up for
    bool hasServerLine = false;         // no test of the lines is out
    bool triedOtherLine = false;        // since the user asked for the login
    std::optional<bool> pendingLogin{}; // a login that waits, and whether it is for training
    bool offersUpdateAgain = false;     // before it refuses
    bool isShiftChosen = false;         // chosen by the user, who sees what will open
    QTimer shiftPresetTimer{this};      // else the preset follows the time
    QString lastFailure;
    std::optional<QRCodeRSDto> scannedCode; // by the phone, in place of a password
    BusyToken busyToken;
    UserAction loginAction;

    QLabel *hotelName, *message;
    QLineEdit *userCode, *password;
    QComboBox *cashier;
    QPushButton *loginButton, *trainingButton;
    QPushButton *switchHotel, *registerHotel, *switchLine, *emergency;
    QWidget *passwordFields;
    QToolButton *tabBtn;
    QrPane *qrCode;
    QLabel *scanHint;
};
