#include "screens/login/login_form.h"

#include "base/config.h"
#include "base/log.h"
#include "hotel/cashier_shift.h"
#include "hotel/constants.h"
#include "hotel/event_types.h"
#include "hotel/session.h"
#include "hotel/shared_state.h"
#include "hotel/workstation_service.h"
#include "local/key_value_store.h"
#include "local/language_util.h"
#include "local/server_url.h"
#include "remote/remote_conn.h"
#include "ui/form.h"
#include "ui/layout.h"
#include "ui/texts.h"
#include "ui/theme.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

enum Shift { Morning, Middle, Evening, Night };

QComboBox *languagePicker()
{
    auto *picker = new QComboBox;
    setLook(picker, "flat");
    for (const auto &locale : LanguageUtil::getLocales())
        picker->addItem(locale.label, locale.code);
    followLanguage(picker, [picker] { picker->setCurrentIndex(picker->findData(Language::locale())); });
    QObject::connect(picker, &QComboBox::activated, picker,
                     [picker] { LanguageUtil::changeLocale(picker->currentData().toString()); });
    return picker;
}

} // namespace

int shiftAt(int hour)
{
    if (hour >= 1 && hour < 7)
        return Night;
    if (hour >= 7 && hour < 13)
        return Morning;
    return hour >= 13 && hour < 19 ? Middle : Evening;
}

LoginForm::LoginForm()
    : hotelName(new QLabel)
    , message(new QLabel)
    , userCode(new QLineEdit)
    , password(new QLineEdit)
    , cashier(new QComboBox)
    , loginButton(new QPushButton)
    , trainingButton(new QPushButton)
{
    setLook(hotelName, "title");
    setLook(message, "error");
    message->setWordWrap(true);
    password->setEchoMode(QLineEdit::Password);
    loginButton->setDefault(true);
    userCode->setInputMethodHints(Qt::ImhLatinOnly);

    connect(userCode, &QLineEdit::returnPressed, password, [this] {
        password->setFocus();
        password->selectAll();
    });
    connect(password, &QLineEdit::returnPressed, this, [this] { login(false); });
    connect(loginButton, &QPushButton::clicked, this, [this] { login(false); });
    connect(trainingButton, &QPushButton::clicked, this, [this] { login(true); });

    WideForm fields{"basic:username", userCode, br, "basic:password", password, br, "basic:cashier", cashier};
    Column{hotelName, fields, message, Row{{loginButton, 2}, {trainingButton, 1}}, Row{stretch, languagePicker()}}
        .attachTo(this);
    followLanguage(this, [this] {
        const int shift = cashier->currentIndex();
        cashier->clear();
        for (const auto &entry : StaticVar::cashiers())
            cashier->addItem(value(entry, "label").toString(), value(entry, "code").toInt());
        cashier->setCurrentIndex(shift);
        setText(loginButton, busy && !LoadConfig::isTrain ? "basic:logining" : "basic:login");
        setText(trainingButton, busy && LoadConfig::isTrain ? "basic:logining" : "basic:training");
    });
}

void LoginForm::opened()
{
    const auto code = EncryptedLocalStoreUtil::getItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE);
    url.clear();
    hotelName->clear();
    for (const auto &hotel : EncryptedLocalStoreUtil::listRegisteredHotel())
        if (hotel.code == code) {
            hotelName->setText(hotel.descript);
            url = EncryptedLocalStoreUtil::getServerItem(code);
            if (url.isEmpty())
                url = hotel.url.section(u',', 0, 0);
            break;
        }
    StaticVar::setServerUrl(url);
    cashier->setCurrentIndex(shiftAt(QTime::currentTime().hour()));
    userCode->clear();
    password->clear();
    userCode->setFocus();
}

void LoginForm::closed()
{
    busy.reset();
    message->clear();
    password->clear();
}

void LoginForm::login(bool training)
{
    if (busy)
        return;
    message->clear();
    const auto refuse = [this](const char *key, QWidget *field) {
        message->setText(BasicLanguage::text(key));
        field->setFocus();
    };
    if (StaticVar::serverUrl().isEmpty())
        return refuse("register_first", userCode);
    if (cashier->currentIndex() < 0)
        return refuse("cashier_required", cashier);
    if (userCode->text().isEmpty())
        return refuse("username_required", userCode);
    if (password->text().isEmpty())
        return refuse("password_required", password);

    LoadConfig::isTrain = training;
    Service::clearChannelSet();
    RemoteConn::setEndpoint(StaticVar::serverUrl() + LoadConfig::varoContext + (training ? "1" : "") +
                            "/messagebroker/amf");
    busy = Service::busy();
    setText(training ? trainingButton : loginButton, "basic:logining");
    LoginUtil::startLogin({userCode->text().toUpper(), password->text(),
                           EncryptedLocalStoreUtil::getItem(EncryptedLocalStoreUtil::HOTEL_OR_GROUP_CODE)},
                          {this, [this](const UserDto &) { openShift(); }},
                          {this, [this](const LoginUtil::Failure &failure) { reset(failure.text); }});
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
    AccountSubFacadeService::openAccount(shift,
                                         {this,
                                          [this, refused, number = shift.cashier](const QString &reply) {
                                              // The server may answer in the words of another language.
                                              if (!Language::wordings("basic:login_success").contains(reply))
                                                  return refused(BasicLanguage::text("cashier_failed"));
                                              UserManager::setCashier(number);
                                              enter();
                                          }},
                                         {this, [refused](const Fault &fault) { refused(fault.faultString); }});
}

void LoginForm::enter()
{
    using namespace EncryptedLocalStoreUtil;
    setItem(LAST_IS_TRAIN, LoadConfig::isTrain ? "true" : "false");
    setItem(GROUP_AND_HOTEL_IDS + '_' + getItem(HOTEL_OR_GROUP_CODE),
            UserManager::getHotelGroupId().toString() + ',' + UserManager::getHotelId().toString());
    LogUtil::clean();
    reset();
    EventLocator::dispatchEvent(EventTypes::SWITCH_WINDOW, StaticConst::LOGIN);
}

void LoginForm::reset(const QString &text)
{
    busy.reset();
    setText(loginButton, "basic:login");
    setText(trainingButton, "basic:training");
    message->setText(text);
    userCode->setFocus();
    userCode->selectAll();
}
