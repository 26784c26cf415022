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
#include "hotel/workstation/server_lines.h"
#include "hotel/workstation/update_chain.h"
#include "hotel/workstation/workstation_service.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
#include "local/sync.h"
#include "remote/background.h"
#include "screens/login/qr_pane.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/hands/typed_ahead.h"
#include "ui/theme/icon.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

using namespace EncryptedLocalStoreUtil;

namespace {

const auto LAST_USER = QStringLiteral("lastUserCode");

} // namespace

LoginForm::LoginForm()
    : hotelName(new QLabel)
    , message(new QLabel)
    , userCode(new RetypedInput)
    , password(new PasswordInput)
    , cashier(new QComboBox)
    , loginButton(new QPushButton)
    , trainingButton(new QPushButton)
    , fields(new QWidget)
    , tabBtn(new QToolButton)
    , qrCode(new QrPane(
          [this](const auto &code, const auto &failure) {
              // A scan logs in to the hotel itself, never to its training database.
              LoadConfig::isTrain = false;
              Service::clearChannelSet();
              ServerUrlUtil::setSelectedUrl(StaticVar::serverUrl(), false);
              const int shift = cashier->currentIndex() < 0 ? 1 : cashier->currentData().toInt();
              VyFansMainFacadeService::generateQRCode(serverCode(hotel->code), "1-早班,2-中班,3-晚班,4-夜班",
                                                      QString::number(shift), MachineManager::getIp(), code, failure);
          },
          QrCode::loginSeconds))
    , scanHint(new QLabel)
{
    const auto link = [this](const char *textKey, const QString &option) {
        auto *button = new QPushButton;
        setLook(button, "link");
        setText(button, textKey);
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QPushButton::clicked, this, [this, option] { Q_EMIT change(option); });
        return button;
    };
    switchHotel = link("basic:switch_hotel", StaticConst::SWITCH_HOTEL_OPTION);
    registerHotel = link("basic:register_hotel", StaticConst::REGIST_HOTEL_OPTION);
    switchLine = link("basic:urlLine", StaticConst::SWITCH_LINE_OPTION);
    emergency = link("basic:emergency_treatment", StaticConst::FORGET_PWD_OPTION);

    hotelName->setFont(Theme::font(Theme::Title, true));
    hotelName->setWordWrap(true);
    setLook(message, "error");
    message->setWordWrap(true);
    message->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    message->setFixedHeight(Theme::size(36));
    setText(scanHint, "scan_by_mobile");
    scanHint->setAlignment(Qt::AlignCenter);
    userCode->setInputMethodHints(Qt::ImhLatinOnly);
    setDefaultButton(loginButton);

    connect(password, &QLineEdit::returnPressed, this, [this] { doLoginClick(false); });
    connect(loginButton, &QPushButton::clicked, this, [this] { doLoginClick(false); });
    connect(trainingButton, &QPushButton::clicked, this, [this] { doLoginClick(true); });
    // Whoever types on doesn't want what was asked before.
    for (auto *field : {userCode, password})
        connect(field, &QLineEdit::textEdited, this, [this] {
            if (std::exchange(asked, {})) {
                message->clear();
                reportToPhone("-1"); // who has scanned the code no longer logs in
            }
            showButtons();
        });
    connect(cashier, &QComboBox::activated, this, [this] { hasShift = true; });
    shiftClock.setObjectName("shiftClock");
    shiftClock.setInterval(5000);
    connect(&shiftClock, &QTimer::timeout, this, [this] {
        if (!hasShift && !asked && !busy && !cashier->view()->isVisible())
            presetShift();
    });
    connect(&UpdateChain::getInstance(), &UpdateChain::changed, this, &LoginForm::goOn);

    const auto field = [](const char *caption, QWidget *editor) {
        Column column{noMargin, caption, editor};
        column->setSpacing(Theme::size(2));
        return column;
    };
    tabBtn->setAutoRaise(true);
    tabBtn->setFocusPolicy(Qt::NoFocus);
    connect(tabBtn, &QToolButton::clicked, this, [this] { showWay(!fields->isHidden()); });
    connect(qrCode, &QrPane::failed, this, [this] {
        showWay(false);
        message->setText(Language::text("get_qrCode_error"));
    });
    connect(qrCode, &QrPane::shown, scanHint, &QLabel::show);
    qrCode->ask = [this](const QRCodeRSDto &code) { askPhone(code); };
    Column{noMargin, field("basic:username", userCode), field("basic:password", password),
           field("basic:cashier", cashier)}
        .attachTo(fields);
    Row others{noMargin, switchHotel, registerHotel, switchLine, stretch};
    others->setSpacing(Theme::size(2 * Theme::Gap));
    Column links{noMargin, others, Row{noMargin, emergency, stretch}};
    links->setSpacing(0);
    Column{noMargin, Row{{hotelName, 1}, languagePicker(), tabBtn}, spacing(Theme::size(Theme::Gap)),
           fields,   Row{noMargin, stretch, qrCode, stretch},       scanHint,
           message,  Row{{loginButton, 2}, {trainingButton, 1}},    stretch,
           links}
        .attachTo(this);
    followLanguage(this, [this] {
        showHotel();
        const int shift = cashier->currentIndex();
        cashier->clear();
        for (const auto &entry : StaticVar::cashiers())
            cashier->addItem(value(entry, "label").toString(), value(entry, "code").toInt());
        cashier->setCurrentIndex(shift);
    });
    showButtons();
}

void LoginForm::opened()
{
    UserManager::clearUserManager();
    auto &given = LoginManager::getInstance();
    hotel = currentHotel();
    userCode->setText(given.isAuto ? given.username : getItem(LAST_USER));
    // Whoever started the program named no hotel that is known here; the user goes on by hand.
    if (given.isAuto && (!hotel || hotel->url.isEmpty())) {
        given.goOnByHand();
        hotel = currentHotel();
    }
    showHotel();
    switchLine->setVisible(hotel && !hotel->url.isEmpty());
    emergency->setVisible(hotel.has_value());
    qrCode->forget();
    showWay(false);
    tabBtn->setVisible(switchLine->isVisibleTo(this));
    if (hotel)
        SyncDBUtil::serve(hotel->code);
    hasShift = false;
    presetShift();
    shiftClock.start();
    password->setText(given.isAuto ? given.password : QString());
    userCode->setFocus();
    userCode->selectAll();
    findLine();
}

void LoginForm::closed()
{
    shiftClock.stop();
    busy.reset();
    asked.reset();
    scanned.reset();
    qrCode->stop();
    message->clear();
    password->clear();
    showButtons();
}

void LoginForm::showHotel()
{
    const bool canSwitch = !listRegisteredHotel().isEmpty();
    hotelName->setText(hotel ? hotel->descript : BasicLanguage::text(canSwitch ? "switch_hotel" : "register_first"));
}

void LoginForm::presetShift()
{
    const auto given = LoginManager::getInstance().isAuto ? LoginManager::getInstance().cashierCode : -1;
    if (const int shift = cashier->findData(given); shift >= 0) {
        cashier->setCurrentIndex(shift);
        hasShift = true;
        return;
    }
    // The hotel's own hours are known here since somebody logged in.
    const auto ids = getItem(GROUP_AND_HOTEL_IDS + '_' + currentHotelCode()).split(u',');
    const auto hours = ids.size() == 2 ? LocalDBUtil::getCashierSysOption("system", "cashierTime",
                                                                          {ids[0].toDouble(), ids[1].toDouble()})
                                       : std::nullopt;
    const int hour = QTime::currentTime().hour();
    if (!hours || hours->setValue.isEmpty())
        cashier->setCurrentIndex(shiftAt(hour));
    else if (const auto shift = shiftAt(hour, hours->setValue))
        cashier->setCurrentIndex(*shift);
}

void LoginForm::findLine()
{
    const bool justPicked = std::exchange(ServerUrlUtil::urlSelected, false);
    hasLine = false;
    StaticVar::setServerUrl({});
    if (!hotel || hotel->url.isEmpty())
        return;
    const auto line = getServerItem(hotel->code);
    if (LoginManager::getInstance().isAuto && !LoginManager::getInstance().url.isEmpty())
        useLine(hotel->url);
    else if (!line.isEmpty() && (justPicked || !ServerUrlUtil::isMakerLine(line)))
        useLine(line);
    else
        testLines(true);
}

void LoginForm::testLines(bool hotelPrior)
{
    hasLine = false;
    ServerUrlUtil::getFastSpeedUrl(hotel->url, hotelPrior,
                                   {whileOpen(), [this](const QString &address, double speed) {
                                        setServerItem(hotel->code, ServerUrlUtil::fullAddress(address), speed);
                                        if (triedOtherLine && speed < LoadConfig::defaultMinSpeed) {
                                            asked.reset();
                                            reset(lastFailure);
                                        }
                                        useLine(address);
                                    }});
}

void LoginForm::useLine(const QString &address)
{
    hasLine = true;
    const auto line = ServerUrlUtil::fullAddress(address);
    StaticVar::setServerUrl(line);
    auto &updates = UpdateChain::getInstance();
    auto now = *hotel;
    now.url = line;
    if (now != updatedFor) {
        updatedFor = now;
        updates.setServer(line);
        updates.checkVersion(true);
    } else {
        updates.checkOwed();
    }
    if (fields->isHidden())
        showWay(true);
    goOn();
}

void LoginForm::doLoginClick(bool training)
{
    if (busy || asked)
        return;
    message->clear();
    if (!check())
        return;
    triedOtherLine = false;
    lastFailure.clear();
    asksAboutUpdate = true;
    asked = training;
    pressed = Occasion::now();
    goOn();
}

bool LoginForm::check()
{
    const auto refuse = [this](const char *key, QWidget *field) {
        message->setText(BasicLanguage::text(key));
        field->setFocus();
        return false;
    };
    if (!hotel || hotel->url.isEmpty())
        return refuse("register_first", userCode);
    if (cashier->currentIndex() < 0)
        return refuse("cashier_required", cashier);
    if (userCode->text().isEmpty())
        return refuse("username_required", userCode);
    return !password->text().isEmpty() || refuse("password_required", password);
}

// Runs the login that was asked for as soon as nothing is in its way.
void LoginForm::goOn()
{
    if (!asked)
        return;
    auto &updates = UpdateChain::getInstance();
    const bool resting = updates.phase() == UpdateChain::Resting;
    if (hasLine && updates.owesUpdate() && resting && std::exchange(asksAboutUpdate, false)) {
        // What was declined before is offered once more.
        QTimer::singleShot(0, &updates, &UpdateChain::checkOwed);
    } else if (hasLine && updates.owesUpdate() && resting) {
        asked.reset();
        reset(BasicLanguage::text("update_owed"));
    } else if (hasLine && updates.mayLogIn()) {
        startLogin(*std::exchange(asked, {}));
    } else {
        const char *why = !hasLine && triedOtherLine                      ? "login_try_other_line"
                          : !hasLine                                      ? "basic:check_server_url"
                          : updates.owesUpdate() && !updates.isChecking() ? "basic:update_owed"
                          : updates.step() == UpdateChain::Installer      ? "basic:check_version"
                                                                          : "basic:check_resource";
        message->setText(lastFailure + Language::text(why));
        showButtons();
    }
}

void LoginForm::startLogin(bool training)
{
    const Following press(pressed); // and not the search for the line
    message->clear();
    LoadConfig::isTrain = training;
    if (training)
        qrCode->forget(); // the practice database has no such code
    SyncDBUtil::serve(hotel->code, training);
    Service::clearChannelSet();
    ServerUrlUtil::setSelectedUrl(StaticVar::serverUrl(), training);
    AppUrl::load();
    busy = Service::busy();
    showButtons();
    LoginUtil::startLogin({userCode->text().toUpper(), password->text(), hotel->code, scanned ? "1" : "0"},
                          {this, [this](const UserDto &) { openShift(); }},
                          {this, [this](const LoginUtil::Failure &failure) { failed(failure); }});
}

void LoginForm::failed(const LoginUtil::Failure &failure)
{
    const bool hasOthers = hotel->url.contains(u',');
    if (!failure.connection || !hasOthers || scanned || std::exchange(triedOtherLine, true)) {
        reset(failure.text);
        return;
    }
    busy.reset();
    lastFailure = failure.text;
    asked = LoadConfig::isTrain;
    testLines(false);
    goOn();
}

void LoginForm::openShift()
{
    AccountCashier shift;
    shift.cashier = cashier->currentData().toInt();
    shift.openUser = userCode->text().toUpper();
    shift.closeUser = password->text();
    const auto refused = [this](const QString &text) {
        WorkStationStatusFacadeService::exitWorkStation();
        UserManager::clearUserManager();
        reset(text);
    };
    const Reply<QString> opened{this, [this, refused, number = shift.cashier](const QString &reply) {
                                    // The server may answer in the words of another language.
                                    if (!Language::wordings("basic:login_success").contains(reply))
                                        return refused(BasicLanguage::text("cashier_failed"));
                                    UserManager::setCashier(number);
                                    enter();
                                }};
    // Opening it twice is opening it once.
    const Reply<Fault> failed{this, [refused](const Fault &fault) {
                                  const bool isAnswered = fault.kind == Fault::Business || fault.kind == Fault::Server;
                                  refused(isAnswered ? fault.faultString : BasicLanguage::text("cashier_unanswered"));
                              }};
    if (scanned)
        FAccountSubFacadeService::openAccountWithPwdMode(shift, "1", opened, failed);
    else
        AccountSubFacadeService::openAccount(shift, opened, failed);
}

void LoginForm::enter()
{
    setItem(LAST_USER, userCode->text().toUpper());
    setItem(GROUP_AND_HOTEL_IDS + '_' + hotel->code,
            UserManager::getHotelGroupId().toString() + ',' + UserManager::getHotelId().toString());
    {
        const Unheard background;
        AsyncMessageFacadeService::updateAsyncMessageForCompress({});
    }
    LogUtil::clean();
    reportToPhone("0");
    reset();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGIN);
}

void LoginForm::reset(const QString &text)
{
    reportToPhone("-1");
    showWay(false);
    LoginManager::getInstance().goOnByHand();
    if (!text.isEmpty())
        TypedAhead::forget(); // or it would stand in the user's name
    busy.reset();
    showButtons();
    message->setText(text);
    userCode->setFocus();
    userCode->selectAll();
}

void LoginForm::showButtons()
{
    const auto runs = [this](bool training) {
        return asked ? *asked == training : busy && LoadConfig::isTrain == training;
    };
    setText(loginButton, runs(false) ? "basic:logining" : "basic:login");
    setText(trainingButton, runs(true) ? "basic:logining" : "basic:training");
}

void LoginForm::showWay(bool byPhone)
{
    fields->setHidden(byPhone);
    loginButton->setHidden(byPhone);
    trainingButton->setHidden(byPhone);
    qrCode->setVisible(byPhone);
    scanHint->setVisible(byPhone);
    tabBtn->setIcon(icon(byPhone ? "password" : "phone"));
    setTip(tabBtn, byPhone ? "login_by_password" : "login_by_mobile_pms");
    // Keys that are pressed now change neither the language nor a hidden field.
    tabBtn->setFocusPolicy(byPhone ? Qt::StrongFocus : Qt::NoFocus);
    if (byPhone)
        tabBtn->setFocus();
    else
        userCode->setFocus();
    if (byPhone && hasLine) {
        message->clear();
        qrCode->getQRCodeImage();
    } else {
        qrCode->stop();
    }
}

void LoginForm::askPhone(const QRCodeRSDto &code)
{
    const auto answered = [this, id = code.qrcodeId](const std::optional<QRCodeRSDto> &status) {
        using enum QrCode::LoginStep;
        if (!fields->isHidden())
            return;
        message->clear();
        const auto step = QrCode::loginStep(status, id);
        if (step != Wait)
            qrCode->forgetLater();
        if (step == Scanned || step == Expired || step == LogIn)
            scanHint->hide();
        if (step == Scanned)
            qrCode->showResult(Language::text("qr_confirm"), false);
        else if (step == Message)
            message->setText(status->message);
        else if (step == Unknown)
            message->setText(Language::text("qr_unknown"));
        else if (step == Expired)
            qrCode->showResult(Language::text("qr_code_refresh"));
        if (QrCode::asksAgain(step))
            return qrCode->askAgain();
        const Following phone(Occasion::last()); // the user has answered there
        if (step == NoUser) {
            showWay(false);
            message->setText(Language::text("qr_no_user"));
        } else if (step == LogIn) {
            qrCode->showResult(BasicLanguage::text("logining"), false);
            scanned = status;
            userCode->setText(status->userCode);
            cashier->setCurrentIndex(cashier->findData(status->selectCashier.toInt()));
            password->clear();
            asked = false;
            pressed = Occasion::now();
            goOn();
        }
    };
    const auto failed = [this](const Fault &) {
        if (!fields->isHidden())
            return;
        qrCode->forgetLater();
        message->setText(Language::text("qr_login_again"));
        qrCode->askAgain(QrCode::pauseAfterFault);
    };
    VyFansMainFacadeService::getLoginStatus(serverCode(hotel->code), code.qrcodeId, {whileOpen(), answered},
                                            {whileOpen(), failed});
}

// The phone shows what came of the scan.
void LoginForm::reportToPhone(const char *outcome)
{
    const auto status = std::exchange(scanned, {});
    if (!status || status->code.isEmpty() || status->qrcodeId.isEmpty())
        return;
    const bool isIn = !UserManager::getUserCode().isEmpty();
    const HotelIds ids = isIn ? HotelIds() : HotelIds(status->hotelGroupId.toDouble(), status->hotelId.toDouble());
    VyFansMainFacadeService::sendLoginSuccess(ids, outcome, *status, {}, {this, [](const Fault &) {}});
}
