#include "screens/login/login_form.h"

#include "base/program/config.h"
#include "base/program/log.h"
#include "base/text/language.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/message/message_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/messaging_account.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/server_urls.h"
#include "hotel/workstation/update_chain.h"
#include "hotel/workstation/workstation_service.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
#include "local/sync.h"
#include "remote/call_context.h"
#include "screens/login/qr_pane.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/icon.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

using namespace EncryptedLocalStoreUtil;

namespace {

const auto lastUserCodeKey = QStringLiteral("lastUserCode");
constexpr auto passwordMode = "0", qrCodeMode = "1";     // how the user proves their identity
constexpr auto loginSucceeded = "0", loginFailed = "-1"; // for sendLoginResultToPhone()

} // namespace

LoginForm::LoginForm()
    : hotelNameLabel(new QLabel)
    , message(new QLabel)
    , userCode(new SelectAllInput)
    , password(new PasswordInput)
    , cashier(new QComboBox) // the cashier's shift
    , loginButton(new QPushButton)
    , trainingButton(new QPushButton)
    , passwordLoginPanel(new QWidget)
    , tabBtn(new QToolButton) // switches between the password and the phone
    , qrCode(new QrPane([this](const auto &code, const auto &failure) { fetchLoginQrCode(code, failure); },
                        QrCode::loginCodeLifetimeSeconds))
    , scanHint(new QLabel)
{
    const auto createPageSwitchButton = [this](const char *textKey, const QString &pageName) {
        auto *button = new QPushButton;
        setStyleClass(button, "link");
        setText(button, textKey);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QPushButton::clicked, this, [this, pageName] { Q_EMIT pageRequested(pageName); });
        return button;
    };
    switchHotelButton = createPageSwitchButton("basic:switch_hotel", StaticConst::SWITCH_HOTEL_OPTION);
    registerHotelButton = createPageSwitchButton("basic:register_hotel", StaticConst::REGIST_HOTEL_OPTION);
    switchServerAddressButton = createPageSwitchButton("basic:urlLine", StaticConst::SWITCH_LINE_OPTION);
    const auto &emergencyListsPage = StaticConst::FORGET_PWD_OPTION; // despite its name
    emergencyButton = createPageSwitchButton("basic:emergency_treatment", emergencyListsPage);

    hotelNameLabel->setFont(Theme::boldFont(Theme::Title));
    hotelNameLabel->setWordWrap(true);
    setStyleClass(message, "error");
    message->setWordWrap(true);
    message->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    message->setFixedHeight(Theme::size(36));
    setText(scanHint, "scan_by_mobile");
    scanHint->setAlignment(Qt::AlignCenter);
    userCode->setInputMethodHints(Qt::ImhLatinOnly);
    setDefaultButton(loginButton);
    tabBtn->setAutoRaise(true);
    tabBtn->setFocusPolicy(Qt::NoFocus);

    connectPasswordLogin();
    connectPhoneLogin();
    createLayout();
    callNowAndOnLanguageChange(this, [this] {
        showHotelName();
        showShiftNames();
    });
    showRunningLoginOnButtons();
}

void LoginForm::connectPasswordLogin()
{
    // Enter logs in from the password field, although the field for the shift comes after it.
    connect(password, &QLineEdit::returnPressed, this, [this] { doLoginClick(Database::Real); });
    connect(loginButton, &QPushButton::clicked, this, [this] { doLoginClick(Database::Real); });
    connect(trainingButton, &QPushButton::clicked, this, [this] { doLoginClick(Database::Training); });
    for (auto *field : {userCode, password}) // the user is correcting a mistake
        connect(field, &QLineEdit::textEdited, this, &LoginForm::cancelPendingLogin);
    connect(cashier, &QComboBox::activated, this, [this] { isShiftChosen = true; });
    shiftUpdateTimer.setObjectName("shiftClock"); // for tests
    shiftUpdateTimer.setInterval(5000);
    connect(&shiftUpdateTimer, &QTimer::timeout, this, [this] {
        const bool isShiftListOpen = cashier->view()->isVisible();
        if (!isShiftChosen && !isLoginRunning() && !isShiftListOpen)
            selectDefaultShift();
    });
    connect(&UpdateChain::getInstance(), &UpdateChain::phaseOrProgressChanged, this,
            &LoginForm::startPendingLoginIfReady);
}

void LoginForm::connectPhoneLogin()
{
    connect(tabBtn, &QToolButton::clicked, this,
            [this] { showLoginMethod(isPhoneLoginShown() ? ByPassword : ByPhone); });
    connect(qrCode, &QrPane::codeRequestFailed, this, [this] {
        showLoginMethod(ByPassword);
        message->setText(Language::text("get_qrCode_error"));
    });
    connect(qrCode, &QrPane::codeDisplayStarted, scanHint, &QLabel::show);
    qrCode->fetchStatus = [this](const QRCodeRSDto &code) { fetchScanStatus(code); };
}

void LoginForm::createLayout()
{
    const auto createCaptionedColumn = [](const char *caption, QWidget *editor) {
        Column column{noMargin, caption, editor};
        column->setSpacing(Theme::size(2));
        return column;
    };
    Column{noMargin, createCaptionedColumn("basic:username", userCode),
           createCaptionedColumn("basic:password", password), createCaptionedColumn("basic:cashier", cashier)}
        .attachTo(passwordLoginPanel);
    Row hotelLinkRow{noMargin, switchHotelButton, registerHotelButton, switchServerAddressButton, stretch};
    hotelLinkRow->setSpacing(Theme::size(2 * Theme::Gap));
    Column linkRows{noMargin, hotelLinkRow, Row{noMargin, emergencyButton, stretch}};
    linkRows->setSpacing(0);
    Column{noMargin,
           Row{{hotelNameLabel, 1}, createLanguagePicker(), tabBtn},
           fixedSpace(Theme::size(Theme::Gap)),
           passwordLoginPanel,
           Row{noMargin, stretch, qrCode, stretch},
           scanHint,
           message,
           Row{{loginButton, 2}, {trainingButton, 1}},
           stretch,
           linkRows}
        .attachTo(this);
}

// Sends the following requests to the hotel's real database, not to the training database.
static void connectToRealDatabase()
{
    constexpr bool isTraining = false;
    LoadConfig::isTrain = isTraining;
    Service::clearChannelSet(); // forgets the previous login
    ServerUrlUtil::useUrlForRequests(StaticVar::serverUrl(), isTraining);
}

void LoginForm::fetchLoginQrCode(const Callback<QRCodeRSDto> &done, const Callback<Fault> &failed)
{
    connectToRealDatabase(); // the QR code never logs in to the training database
    // The user can change the shift on the phone. The choices are: morning, afternoon, evening, night.
    const auto shiftChoices = QStringLiteral("1-早班,2-中班,3-晚班,4-夜班");
    constexpr int morningShift = 1;
    const int initialShift = cashier->currentIndex() < 0 ? morningShift : cashier->currentData().toInt();
    // A suffix such as ":2" in "HOTEL:2" only exists on this workstation.
    VyFansMainFacadeService::generateQRCode(hotelCodeWithoutSuffix(hotel->code), shiftChoices,
                                            QString::number(initialShift), MachineManager::getIp(), done, failed);
}

void LoginForm::opened()
{
    UserManager::clearUserManager();                  // forgets the previous user
    auto &loginManager = LoginManager::getInstance(); // `isAuto` if the command line contains a user and a password
    hotel = selectedHotel();
    // The user name from the command line stays in the form even if the automatic login isn't possible.
    userCode->setText(loginManager.isAuto ? loginManager.username : getItem(lastUserCodeKey));
    if (loginManager.isAuto && !isHotelRegistered()) { // its address is neither stored nor on the command line
        loginManager.switchToManualLogin();
        hotel = selectedHotel(); // now the one that the user has selected last
    }
    showHotelName();
    switchServerAddressButton->setVisible(isHotelRegistered());
    emergencyButton->setVisible(hotel.has_value());
    qrCode->clearCachedCode();
    showLoginMethod(ByPassword);
    tabBtn->setVisible(isHotelRegistered());
    if (hotel)
        SyncDBUtil::selectHotelDatabaseAndTexts(hotel->code);
    isShiftChosen = false;
    selectDefaultShift();
    shiftUpdateTimer.start();
    password->setText(loginManager.isAuto ? loginManager.password : QString()); // LoginView::tryTologin() then logs in
    userCode->setFocus();
    userCode->selectAll();
    selectServerAddress();
}

void LoginForm::closed()
{
    shiftUpdateTimer.stop();
    windowBlockingToken.reset();
    pendingLogin.reset();
    qrCodeConfirmedOnPhone.reset();
    qrCode->stopPolling();
    message->clear();
    password->clear();
    showRunningLoginOnButtons();
}

void LoginForm::showHotelName()
{
    const bool hasRegisteredHotels = !listRegisteredHotel().isEmpty();
    hotelNameLabel->setText(hotel ? hotel->descript
                                  : BasicLanguage::text(hasRegisteredHotels ? "switch_hotel" : "register_first"));
}

void LoginForm::showShiftNames()
{
    const int selectedIndex = cashier->currentIndex();
    cashier->clear();
    for (const auto &shift : StaticVar::cashiers())
        cashier->addItem(value(shift, "label").toString(), value(shift, "code").toInt());
    cashier->setCurrentIndex(selectedIndex);
}

void LoginForm::selectDefaultShift()
{
    const auto &loginManager = LoginManager::getInstance();
    constexpr int notFound = -1; // as returned by findData()
    const int indexFromCommandLine = loginManager.isAuto ? cashier->findData(loginManager.cashierCode) : notFound;
    if (indexFromCommandLine != notFound) {
        cashier->setCurrentIndex(indexFromCommandLine);
        isShiftChosen = true;
    } else {
        selectShiftByTime();
    }
}

// Returns the option with the times at which the hotel's shifts begin. It is only known if a user has logged in on this
// workstation before.
static std::optional<SysOption> shiftHoursOfSelectedHotel()
{
    const auto groupAndHotelId = getItem(GROUP_AND_HOTEL_IDS + '_' + selectedHotelCode()).split(u',');
    if (groupAndHotelId.size() != 2)
        return std::nullopt;
    const HotelIds ids(groupAndHotelId[0].toDouble(), groupAndHotelId[1].toDouble());
    return LocalDBUtil::getCashierSysOption("system", "cashierTime", ids);
}

void LoginForm::selectShiftByTime()
{
    const auto shiftHours = shiftHoursOfSelectedHotel();
    const int currentHour = QTime::currentTime().hour();
    const bool hasOwnShiftHours = shiftHours && !shiftHours->setValue.isEmpty();
    // shiftAt() returns the index in the list of shifts.
    if (!hasOwnShiftHours)
        cashier->setCurrentIndex(shiftAt(currentHour));
    else if (const auto shift = shiftAt(currentHour, shiftHours->setValue)) // nothing if no shift has this hour
        cashier->setCurrentIndex(*shift);
}

void LoginForm::selectServerAddress()
{
    const bool hasUserSelectedAddress = ServerUrlUtil::urlSelected; // just now, on the page with the addresses
    ServerUrlUtil::urlSelected = false;
    hasServerAddress = false;
    StaticVar::setServerUrl({});
    if (!isHotelRegistered())
        return;
    const auto &loginManager = LoginManager::getInstance();
    const auto storedAddress = getServerItem(hotel->code); // the one selected last time
    // The hotel's own addresses are preferred to the vendor's. So unless the user has just selected the vendor's, all
    // of them are tested again.
    const bool isStoredAddressPreferred = hasUserSelectedAddress || !ServerUrlUtil::isVendorUrl(storedAddress);
    const bool isAddressInCommandLine = loginManager.isAuto && !loginManager.url.isEmpty();
    if (isAddressInCommandLine)
        setServerAddress(hotel->url); // selectedHotel() has replaced the registered address by that one
    else if (!storedAddress.isEmpty() && isStoredAddressPreferred)
        setServerAddress(storedAddress);
    else
        selectFastestServerAddress(PreferHotelAddresses);
}

void LoginForm::selectFastestServerAddress(AddressPreference preference)
{
    hasServerAddress = false;
    ServerUrlUtil::getFastSpeedUrl(
        hotel->url, preference == PreferHotelAddresses,
        {contextWhileOpen(), [this](const QString &address, double speed) { useFastestAddress(address, speed); }});
}

void LoginForm::useFastestAddress(const QString &address, double speed)
{
    setServerItem(hotel->code, ServerUrlUtil::normalizeUrl(address), speed);
    const bool isAnyServerFastEnough = speed >= LoadConfig::defaultMinSpeed;    // in KB/s; 0 without a reply
    const bool hasLoginFailed = hasTriedOtherAddress && !isAnyServerFastEnough; // see retryOrFailLogin()
    if (hasLoginFailed) {
        pendingLogin.reset();
        failLogin(lastFailureText);
    }
    setServerAddress(address); // also if no server has replied: the next login tries this address first
}

void LoginForm::setServerAddress(const QString &address)
{
    hasServerAddress = true;
    const auto serverUrl = ServerUrlUtil::normalizeUrl(address);
    StaticVar::setServerUrl(serverUrl);
    auto &updateChain = UpdateChain::getInstance();
    auto hotelWithSelectedUrl = *hotel;
    hotelWithSelectedUrl.url = serverUrl;
    const bool isCheckedForUpdates = hotelWithSelectedUrl == hotelOfLastUpdateCheck;
    if (isCheckedForUpdates) {
        updateChain.offerPostponedUpdates();
    } else {
        hotelOfLastUpdateCheck = hotelWithSelectedUrl;
        updateChain.setServer(serverUrl);
        constexpr bool alsoChecksResourceFiles = true;
        updateChain.checkVersion(alsoChecksResourceFiles);
    }
    if (isPhoneLoginShown())
        showLoginMethod(ByPhone); // fetches the QR code, which had to wait for the address
    startPendingLoginIfReady();
}

void LoginForm::doLoginClick(Database database)
{
    if (isLoginRunning())
        return;
    message->clear();
    if (!validateInput())
        return;
    hasTriedOtherAddress = false;
    lastFailureText.clear();
    shouldOfferUpdateAgain = true;
    startLoginWhenReady(database);
}

void LoginForm::startLoginWhenReady(Database database)
{
    pendingLogin = database; // until startPendingLoginIfReady() starts it
    loginClickOrKeyPress = UserActionId::current();
    startPendingLoginIfReady();
}

void LoginForm::cancelPendingLogin()
{
    if (pendingLogin) {
        pendingLogin.reset();
        message->clear();
        sendLoginResultToPhone(loginFailed); // a login by phone is cancelled, too
    }
    showRunningLoginOnButtons();
}

bool LoginForm::validateInput()
{
    const auto showError = [this](const char *key, QWidget *field) {
        message->setText(BasicLanguage::text(key));
        field->setFocus();
        return false;
    };
    if (!isHotelRegistered())
        return showError("register_first", userCode);
    if (cashier->currentIndex() < 0)
        return showError("cashier_required", cashier);
    if (userCode->text().isEmpty())
        return showError("username_required", userCode);
    if (password->text().isEmpty())
        return showError("password_required", password);
    return true;
}

// Starts the pending login if a server address is selected and no update is required. Otherwise, shows why the login
// has to wait.
void LoginForm::startPendingLoginIfReady()
{
    if (!pendingLogin)
        return;
    auto &updateChain = UpdateChain::getInstance();
    // An update is required, but the program neither offers nor installs it any more.
    const bool isRequiredUpdateDeclined =
        hasServerAddress && updateChain.isUpdateRequired() && updateChain.phase() == UpdateChain::Idle;
    if (isRequiredUpdateDeclined && shouldOfferUpdateAgain) {
        shouldOfferUpdateAgain = false;
        // Not directly, because the signal phaseOrProgressChanged() would call this function again before it has
        // returned.
        QTimer::singleShot(0, &updateChain, &UpdateChain::offerPostponedUpdates);
    } else if (isRequiredUpdateDeclined) {
        pendingLogin.reset();
        failLogin(BasicLanguage::text("update_owed"));
    } else if (hasServerAddress && updateChain.mayLogIn()) {
        const auto database = *pendingLogin;
        pendingLogin.reset();
        startLogin(database);
    } else {
        // After a failure at another address, its text comes first: "No connection (trying another server...)".
        message->setText(lastFailureText + Language::text(pendingLoginReasonKey()));
        showRunningLoginOnButtons();
    }
}

// Returns the key of the text that says what the pending login is waiting for.
const char *LoginForm::pendingLoginReasonKey() const
{
    const auto &updateChain = UpdateChain::getInstance();
    if (!hasServerAddress)
        return hasTriedOtherAddress ? "login_try_other_line" /* "(trying another server...)" */
                                    : "basic:check_server_url";
    if (updateChain.isUpdateRequired() && !updateChain.isCheckingForRequiredUpdates())
        return "basic:update_owed";
    return updateChain.step() == UpdateChain::Installer ? "basic:check_version" : "basic:check_resource";
}

void LoginForm::startLogin(Database database)
{
    // The login may start only after the test of the addresses. It still counts as the result of the user's click.
    const UserActionScope loginActionScope(loginClickOrKeyPress);
    const bool isTraining = database == Database::Training;
    message->clear();
    LoadConfig::isTrain = isTraining;
    if (isTraining)
        qrCode->clearCachedCode(); // the QR code only works for the real database
    SyncDBUtil::selectHotelDatabaseAndTexts(hotel->code, isTraining);
    Service::clearChannelSet(); // forgets the previous login
    ServerUrlUtil::useUrlForRequests(StaticVar::serverUrl(), isTraining);
    AppUrl::fetchAndStoreGroupUrl(); // the hotel group has a server of its own
    windowBlockingToken = Service::createWindowBlockingToken();
    showRunningLoginOnButtons();
    LoginUtil::startLogin({.userCode = userCode->text().toUpper(),
                           .password = password->text(),
                           .hotelCode = hotel->code,
                           .authenticationMode = qrCodeConfirmedOnPhone ? qrCodeMode : passwordMode},
                          {this, [this](const UserDto &) { openCashierShift(); }},
                          {this, &LoginForm::retryOrFailLogin});
}

void LoginForm::retryOrFailLogin(const LoginUtil::Failure &failure)
{
    const bool hasOtherAddresses = hotel->url.contains(u',');
    const bool triesOtherAddress =
        failure.isConnectionLost && hasOtherAddresses && !qrCodeConfirmedOnPhone && !hasTriedOtherAddress;
    if (!triesOtherAddress)
        return failLogin(failure.text);
    hasTriedOtherAddress = true;
    windowBlockingToken.reset();
    lastFailureText = failure.text;
    pendingLogin = LoadConfig::isTrain ? Database::Training : Database::Real; // the same again
    selectFastestServerAddress(AnyAddress);
    startPendingLoginIfReady(); // tells the user that the login waits for another server
}

void LoginForm::openCashierShift()
{
    AccountCashier shift;
    shift.cashier = cashier->currentData().toInt();
    shift.openUser = userCode->text().toUpper();
    shift.closeUser = password->text(); // the server expects the password in this field
    const auto handleReply = [this, number = shift.cashier](const QString &reply) { handleShiftReply(reply, number); };
    const Callback<QString> replyCallback{this, handleReply};
    const Callback<Fault> faultCallback{this, &LoginForm::handleShiftFault};
    if (qrCodeConfirmedOnPhone) // there is no password
        FAccountSubFacadeService::openAccountWithPwdMode(shift, qrCodeMode, replyCallback, faultCallback);
    else
        AccountSubFacadeService::openAccount(shift, replyCallback, faultCallback);
}

void LoginForm::handleShiftReply(const QString &reply, int shift)
{
    // The server replies with the text for a successful login. Its language may differ from the program's.
    const bool isShiftOpen = Language::textInAllLanguages("basic:login_success").contains(reply);
    if (!isShiftOpen)
        return logOutAndFailLogin(BasicLanguage::text("cashier_failed"));
    UserManager::setCashier(shift);
    openMainViewAfterLogin();
}

// The login fails, too. Opening the same shift again does no harm, so the user can simply retry.
void LoginForm::handleShiftFault(const Fault &fault)
{
    const bool hasServerReplied = fault.kind == Fault::Business || fault.kind == Fault::UnexpectedServerError;
    logOutAndFailLogin(hasServerReplied ? fault.faultString : BasicLanguage::text("cashier_unanswered"));
}

void LoginForm::logOutAndFailLogin(const QString &error)
{
    WorkStationStatusFacadeService::exitWorkStation(); // the server has already accepted the password
    UserManager::clearUserManager();
    failLogin(error);
}

// The server expects this call after each login.
static void compressMessagesInBackground()
{
    const IgnoreFailuresScope backgroundCallScope;
    AsyncMessageFacadeService::updateAsyncMessageForCompress();
}

void LoginForm::openMainViewAfterLogin()
{
    setItem(lastUserCodeKey, userCode->text().toUpper());
    // For shiftHoursOfSelectedHotel(), which needs the ids before the next login.
    setItem(GROUP_AND_HOTEL_IDS + '_' + hotel->code,
            UserManager::getHotelGroupId().toString() + ',' + UserManager::getHotelId().toString());
    compressMessagesInBackground();
    LogUtil::clean(); // deletes old logs
    sendLoginResultToPhone(loginSucceeded);
    resetForm();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGIN); // replaces the login window
}

void LoginForm::failLogin(const QString &error)
{
    sendLoginResultToPhone(loginFailed);
    resetForm(error);
}

void LoginForm::resetForm(const QString &error)
{
    showLoginMethod(ByPassword);
    LoginManager::getInstance().switchToManualLogin(); // an automatic login is only tried once
    if (!error.isEmpty())
        TypeAhead::discardQueuedInput(); // otherwise the queued keys would end up in the user name
    windowBlockingToken.reset();
    showRunningLoginOnButtons();
    message->setText(error);
    userCode->setFocus();
    userCode->selectAll();
}

void LoginForm::showRunningLoginOnButtons()
{
    // LoadConfig::isTrain is only set when a pending login starts.
    const bool isTraining = pendingLogin ? *pendingLogin == Database::Training : LoadConfig::isTrain;
    setText(loginButton, isLoginRunning() && !isTraining ? "basic:logining" : "basic:login");
    setText(trainingButton, isLoginRunning() && isTraining ? "basic:logining" : "basic:training");
}

void LoginForm::showLoginMethod(LoginMethod method)
{
    const bool byPhone = method == ByPhone;
    passwordLoginPanel->setHidden(byPhone);
    loginButton->setHidden(byPhone);
    trainingButton->setHidden(byPhone);
    qrCode->setVisible(byPhone);
    scanHint->setVisible(byPhone);
    tabBtn->setIcon(icon(byPhone ? "password" : "phone"));
    setTip(tabBtn, byPhone ? "login_by_password" : "login_by_mobile_pms" /* "Log in by phone" */);
    // This button gets the focus, so that key presses change neither the language nor a hidden field.
    tabBtn->setFocusPolicy(byPhone ? Qt::StrongFocus : Qt::NoFocus);
    if (byPhone)
        tabBtn->setFocus();
    else
        userCode->setFocus();
    if (byPhone && hasServerAddress) {
        message->clear();
        qrCode->getQRCodeImage();
    } else {
        qrCode->stopPolling();
    }
}

void LoginForm::fetchScanStatus(const QRCodeRSDto &code)
{
    const auto handleStatus = [this, id = code.qrcodeId](const std::optional<QRCodeRSDto> &status) {
        if (isPhoneLoginShown())
            handleScanStatus(QrCode::nextLoginStep(status, id), status);
    };
    const auto handleFault = [this](const Fault &) {
        if (!isPhoneLoginShown())
            return;
        qrCode->markCachedCodeExpired(); // if the user switches to the password and back, another code is fetched
        message->setText(Language::text("qr_login_again"));
        qrCode->scheduleStatusCheck(QrCode::pollIntervalAfterFault);
    };
    VyFansMainFacadeService::getLoginStatus(hotelCodeWithoutSuffix(hotel->code), code.qrcodeId,
                                            {contextWhileOpen(), handleStatus}, {contextWhileOpen(), handleFault});
}

void LoginForm::handleScanStatus(QrCode::LoginStep step, const std::optional<QRCodeRSDto> &status)
{
    using enum QrCode::LoginStep;
    message->clear();
    if (step != Wait) // this code can't be used for another login
        qrCode->markCachedCodeExpired();
    switch (step) {
    case Wait:
        break;
    case Scanned:
        scanHint->hide();
        qrCode->showTextInsteadOfCode(Language::text("qr_confirm"), QrPane::WithoutButton);
        break;
    case ShowMessage:
        message->setText(status->message); // not null: without a status, the step is Wait
        break;
    case Unknown:
        message->setText(Language::text("qr_unknown"));
        break;
    case Expired:
        scanHint->hide();
        qrCode->showTextInsteadOfCode(Language::text("qr_code_refresh"), QrPane::WithNewCodeButton);
        break;
    case AuthenticationFailed: {
        // The user has confirmed on the phone. Without this scope, a reply to polling couldn't move the focus.
        const UserActionScope phoneActionScope(UserActionId::latest());
        showLoginMethod(ByPassword);
        message->setText(Language::text("qr_no_user"));
        break;
    }
    case Confirmed: {
        const UserActionScope phoneActionScope(UserActionId::latest());
        scanHint->hide();
        logInWithConfirmedQrCode(*status);
        break;
    }
    }
    if (QrCode::continuesPolling(step))
        qrCode->scheduleStatusCheck();
}

void LoginForm::logInWithConfirmedQrCode(const QRCodeRSDto &status)
{
    qrCode->showTextInsteadOfCode(BasicLanguage::text("logining"), QrPane::WithoutButton);
    qrCodeConfirmedOnPhone = status;
    userCode->setText(status.userCode);
    cashier->setCurrentIndex(cashier->findData(status.selectCashier.toInt()));
    password->clear();
    startLoginWhenReady(Database::Real);
}

// If the user logs in with a phone, tells the phone whether the login has succeeded.
void LoginForm::sendLoginResultToPhone(const char *outcome)
{
    const auto status = qrCodeConfirmedOnPhone;
    qrCodeConfirmedOnPhone.reset(); // the phone gets only one result
    if (!status || status->code.isEmpty() || status->qrcodeId.isEmpty())
        return;
    const bool isLoggedIn = !UserManager::getUserCode().isEmpty();
    // HotelIds() is the hotel of the current login. After a failure, there is none.
    const HotelIds hotelOfLogin =
        isLoggedIn ? HotelIds() : HotelIds(status->hotelGroupId.toDouble(), status->hotelId.toDouble());
    const Callback<> ignoreReply;
    const Callback<Fault> ignoreFailure{this, [](const Fault &) {}};
    VyFansMainFacadeService::sendLoginSuccess.forHotel(hotelOfLogin)(outcome, *status, ignoreReply, ignoreFailure);
}
