#pragma once

#include "base/user_action.h"
#include "hotel/staff/login_util.h"
#include "hotel/staff/messaging_account.h"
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
    enum class Database { Real, Training };
    void doLoginClick(Database database); // logs in with the entered data

private:
    void connectPasswordLogin();
    void connectPhoneLogin();
    void createLayout();

    // Returns false for a hotel that is only named on the command line, without the URL of its server.
    bool isHotelRegistered() const { return hotel && !hotel->url.isEmpty(); }
    void showHotelName();
    void showShiftNames();
    // Selects the shift from the command line or, if there is none, the one of the current time.
    void selectDefaultShift();
    void selectShiftByTime();
    void selectServerAddress();
    enum AddressPreference { PreferHotelAddresses, AnyAddress };
    void selectFastestServerAddress(AddressPreference preference);
    void useFastestAddress(const QString &address, double speed);
    void setServerAddress(const QString &address);

    bool validateInput();
    void startLoginWhenReady(Database database);
    void startPendingLoginIfReady();
    const char *pendingLoginReasonKey() const;
    void cancelPendingLogin();
    bool isLoginRunning() const { return pendingLogin || windowBlockingToken; }
    void startLogin(Database database);
    void openCashierShift();
    void handleShiftReply(const QString &reply, int shift);
    void handleShiftFault(const Fault &fault);
    void logOutAndFailLogin(const QString &error);
    void openMainViewAfterLogin();
    void retryOrFailLogin(const LoginUtil::Failure &failure);
    void failLogin(const QString &error);
    void resetForm(const QString &error = {});
    void showRunningLoginOnButtons();

    enum LoginMethod { ByPassword, ByPhone };
    void showLoginMethod(LoginMethod method);
    bool isPhoneLoginShown() const { return passwordLoginPanel->isHidden(); }
    void fetchLoginQrCode(const Callback<QRCodeRSDto> &done, const Callback<Fault> &failed);
    void fetchScanStatus(const QRCodeRSDto &code);
    void handleScanStatus(QrCode::LoginStep step, const std::optional<QRCodeRSDto> &status);
    void logInWithConfirmedQrCode(const QRCodeRSDto &status);
    void sendLoginResultToPhone(const char *outcome);

    std::optional<RegisterHotel> hotel;   // the one to log in to; null until the user registers or selects one
    RegisterHotel hotelOfLastUpdateCheck; // hotel and server address of the last check for updates
    bool hasServerAddress = false;        // false while the server's addresses are being tested
    bool hasTriedOtherAddress = false;    // after a failure, another address is tried for the current login
    std::optional<Database> pendingLogin; // set while a login waits, for example for an update
    bool shouldOfferUpdateAgain = false;  // offers a declined update once more before rejecting the login
    bool isShiftChosen = false; // the user or the command line has selected the shift, so it no longer follows the time
    QTimer shiftUpdateTimer{this}; // selects the shift by the time of day until isShiftChosen is set
    QString lastFailureText;       // why the login at the previous address has failed
    std::optional<QRCodeRSDto> qrCodeConfirmedOnPhone; // the QR code with which the user logs in instead of a password
    WindowBlockingToken windowBlockingToken;           // exists while the login is running
    UserActionId loginClickOrKeyPress;

    QLabel *hotelNameLabel, *message;
    QLineEdit *userCode, *password;
    QComboBox *cashier; // the shift, which the server calls "cashier"
    QPushButton *loginButton, *trainingButton;
    QPushButton *switchHotelButton, *registerHotelButton, *switchServerAddressButton, *emergencyButton;
    QWidget *passwordLoginPanel;
    QToolButton *tabBtn; // shows the other of two tabs: the login with a password or with a phone
    QrPane *qrCode;
    QLabel *scanHint;
};
