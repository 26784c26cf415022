#include "screens/login/register_view.h"

#include "hotel/shared/constants.h"
#include "hotel/workstation/registration.h"
#include "hotel/workstation/server_urls.h"
#include "local/login_manager.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QStackedWidget>

RegisterView::RegisterView()
    : methodButtons(new SingleChoiceButtonBar({"basic:serial", "basic:register_by_hand"}))
    , formStack(new QStackedWidget)
{
    auto *title = new QLabel;
    title->setFont(Theme::boldFont(Theme::Title));
    setText(title, "basic:register_hotel");
    auto *registerButton = createPushButton("basic:register_hotel", this, [this] { regBtnOK(); });
    setDefaultButton(registerButton);
    connect(methodButtons, &SingleChoiceButtonBar::changedByUser, this, &RegisterView::showRegistrationForm);

    const auto validateRegistrationCode = [](const QVariant &input) -> QString {
        if (input.toString().isEmpty())
            return "basic:serial_required";
        return Registration::parseRegistrationCode(input.toString()) ? "" : "basic:invalid_serial";
    };
    const auto validateServerAddress = [](const QVariant &input) -> QString {
        if (input.toString().isEmpty())
            return "basic:server_address_empty";
        return ServerUrlUtil::normalizeUrlList(input.toString()).isEmpty() ? "basic:server_address_wrong" : "";
    };
    const auto normalizeServerAddresses = [this] {
        const auto urls = ServerUrlUtil::normalizeUrlList(manualFields->text("url"));
        if (!urls.isEmpty())
            manualFields->set("url", urls);
    };
    auto *serverAddressInput = new QLineEdit;
    serverAddressInput->setPlaceholderText("https://");
    // When the user has typed the hotel's code, the vendor may know the rest.
    const auto registerIfCodeIsKnown = [this] { registerHotelIfKnownToVendor(); };
    registrationCodeFields =
        new FieldTable(this, {{"serial", "basic:serial", new QLineEdit, {.check = validateRegistrationCode}}});
    manualFields = new FieldTable(
        this, {{"code",
                "basic:hotel_code",
                new QLineEdit,
                {.check = required("basic:hotel_code_empty"), .onEdited = registerIfCodeIsKnown}},
               {"name", "basic:hotel_descript", new QLineEdit, {.check = required("basic:hotel_descript_empty")}},
               {"url",
                "basic:connect_url",
                serverAddressInput,
                {.check = validateServerAddress, .onEdited = normalizeServerAddresses}}});
    for (auto *fields : {registrationCodeFields, manualFields}) {
        auto *page = new QWidget;
        Column{noMargin, fields->form(), stretch}.attachTo(page);
        formStack->addWidget(page);
    }
    Column{noMargin,
           Row{{title, 1}, createLanguagePicker()},
           Row{methodButtons, stretch},
           fixedSpace(Theme::size(Theme::Gap)),
           formStack,
           Row{{registerButton, 2}, {createBackButton(), 1}},
           fixedSpace(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void RegisterView::opened()
{
    methodButtons->setSelectedIndex(ByRegistrationCode);
    showRegistrationForm(ByRegistrationCode);
}

void RegisterView::showRegistrationForm(int method)
{
    for (auto *fields : {registrationCodeFields, manualFields}) {
        fields->clear();
        fields->clearErrors();
    }
    formStack->setCurrentIndex(method);
    auto *firstField =
        method == ByRegistrationCode ? registrationCodeFields->control("serial") : manualFields->control("code");
    firstField->setFocus();
}

// Registers the hotel from the form that is shown.
void RegisterView::regBtnOK()
{
    if (formStack->currentIndex() == ByRegistrationCode)
        FieldTable::submit({registrationCodeFields}, Callback<>{this, &RegisterView::registerByCode});
    else
        FieldTable::submit({manualFields}, Callback<>{this, &RegisterView::registerByHand});
}

// The field has already been validated, so the code is valid.
void RegisterView::registerByCode()
{
    saveHotel(*Registration::parseRegistrationCode(registrationCodeFields->text("serial")));
}

void RegisterView::registerByHand()
{
    registerHotel(manualFields->text("code"), manualFields->text("name"),
                  ServerUrlUtil::normalizeUrlList(manualFields->text("url")));
}

// Asks the vendor's platform for the addresses of the hotel's server. If it knows the hotel, the hotel is registered at
// once, and the user doesn't have to enter an address.
void RegisterView::registerHotelIfKnownToVendor()
{
    const auto code = manualFields->text("code");
    if (code.isEmpty())
        return;
    const auto registerIfKnown = [this, code](const QVariantList &reply) {
        const auto server = Registration::parseServerUrlsFromVendor(reply);
        const bool isCodeUnchanged = manualFields->text("code") == code;
        if (server.urls.isEmpty() || !isCodeUnchanged)
            return;
        const auto name = manualFields->text("name");
        registerHotel(code, name.isEmpty() ? code : name, server.urls.join(u','), server.names);
    };
    const auto &codeOfThisProgram = GlobalPlatformUtil::webAppCode; // despite its name, not that of a web app
    GlobalPlatformUtil::getServerUrl(codeOfThisProgram, code, {contextWhileOpen(), registerIfKnown});
}

void RegisterView::registerHotel(const QString &code, const QString &name, const QString &urls,
                                 const QStringList &urlNames)
{
    const QString province = "", city = ""; // only known from a registration code
    // saveHotel() expects the fields in the order of a registration code.
    saveHotel({code, name, province, city, urls}, urlNames);
}

void RegisterView::saveHotel(const QStringList &fields, const QStringList &urlNames)
{
    Registration::saveHotel(fields, urlNames);
    LoginManager::getInstance().switchToManualLogin();
    Q_EMIT pageRequested(StaticConst::BACK_LOGIN_MAIN);
}
