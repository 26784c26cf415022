#pragma once

#include "base/user_action.h"
#include "hotel/staff/login_util.h"
#include "local/login_manager.h"
#include "remote/service.h"
#include "screens/login/login_window_page.h"

#include <QTimer>

class QComboBox;
class QLabel;
class QLineEdit;
class QToolButton;
class QrPane;

// The form for the user name, the password and the shift. The user can log in immediately. The login then waits until
// one of the server's addresses is selected and required updates are installed.
class LoginForm : public LoginWindowPage
{
    Q_OBJECT

public:
    LoginForm();

    void opened() override;
    void closed() override;
    void doLoginClick(bool isTraining);

private:
    void showHotelName();
    void selectShiftByTime();
    void selectServerAddress();
    enum AddressPreference { PreferHotelAddresses, AnyAddress };
    void selectFastestServerAddress(AddressPreference preference);
    void setServerAddress(const QString &address);

    bool validateInput();
    void startPendingLoginIfReady();
    const char *pendingLoginReasonKey() const;
    void startLogin(bool isTraining);
    void openCashierShift();
    void openMainViewAfterLogin();
    void retryOrEndLoginAttempt(const LoginUtil::Failure &failure);
    void endLoginAttempt(const QString &message = {});
    void showRunningLoginOnButtons();

    enum LoginMethod { ByPassword, ByPhone };
    void showLoginMethod(LoginMethod method);
    bool isPhoneLoginShown() const { return passwordLoginPanel->isHidden(); }
    void fetchScanStatus(const QRCodeRSDto &code);
    void sendLoginResultToPhone(const char *outcome);

    std::optional<RegisterHotel> hotel;
    RegisterHotel hotelOfLastUpdateCheck; // hotel and server address of the last check for updates
    bool hasServerAddress = false;        // false while the server's addresses are being tested
    bool hasTriedOtherAddress = false;    // after a failure, another address is tried for the current login
    std::optional<bool> postponedLogin{}; // set while a login waits, e.g. for an update; true for the training database
    bool shouldOfferUpdateAgain = false;  // offers a declined update once more before rejecting the login
    bool isShiftChosen = false; // the user or the command line has selected the shift, so it no longer follows the time
    QTimer selectShiftByTimeTimer{this}; // selects the shift by the time of day until isShiftChosen is set
    QString lastFailureText;
    std::optional<QRCodeRSDto> qrCodeConfirmedOnPhone; // the QR code with which the user logs in instead of a password
    WindowBlockingToken windowBlockingToken;
    UserActionId loginClickOrKeyPress;

    QLabel *hotelNameLabel, *message;
    QLineEdit *userCode, *password;
    QComboBox *cashier;
    QPushButton *loginButton, *trainingButton;
    QPushButton *switchHotelButton, *registerHotelButton, *switchServerAddressButton, *emergencyButton;
    QWidget *passwordLoginPanel;
    QToolButton *tabBtn;
    QrPane *qrCode;
    QLabel *scanHint;
};
