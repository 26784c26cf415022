#include "screens/login/register_view.h"

#include "hotel/shared/constants.h"
#include "hotel/workstation/registration.h"
#include "hotel/workstation/server_lines.h"
#include "local/login_manager.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QStackedWidget>

RegisterView::RegisterView()
    : ways(new ButtonBar({"basic:serial", "basic:register_by_hand"}))
    , forms(new QStackedWidget)
{
    auto *title = new QLabel;
    title->setFont(Theme::font(Theme::Title, true));
    setText(title, "basic:register_hotel");
    auto *registerButton = pushButton("basic:register_hotel", this, [this] { regBtnOK(); });
    setDefaultButton(registerButton);
    connect(ways, &ButtonBar::changed, this, &RegisterView::showWay);

    const auto serial = [](const QVariant &typed) -> QString {
        if (typed.toString().isEmpty())
            return "basic:serial_required";
        return Registration::read(typed.toString()) ? "" : "basic:invalid_serial";
    };
    const auto address = [](const QVariant &typed) -> QString {
        if (typed.toString().isEmpty())
            return "basic:server_address_empty";
        return ServerUrlUtil::fullAddresses(typed.toString()).isEmpty() ? "basic:server_address_wrong" : "";
    };
    const auto complete = [this] {
        if (const auto lines = ServerUrlUtil::fullAddresses(byHand->text("url")); !lines.isEmpty())
            byHand->set("url", lines);
    };
    auto *url = new QLineEdit;
    url->setPlaceholderText("https://");
    byCode = new FieldTable(this, {{"serial", "basic:serial", new QLineEdit, {.check = serial}}});
    byHand = new FieldTable(
        this, {{"code",
                "basic:hotel_code",
                new QLineEdit,
                {.check = required("basic:hotel_code_empty"), .edited = [this] { lookUpLines(); }}},
               {"name", "basic:hotel_descript", new QLineEdit, {.check = required("basic:hotel_descript_empty")}},
               {"url", "basic:connect_url", url, {.check = address, .edited = complete}}});
    for (auto *fields : {byCode, byHand}) {
        auto *page = new QWidget;
        Column{noMargin, fields->form(), stretch}.attachTo(page);
        forms->addWidget(page);
    }
    Column{noMargin,
           Row{{title, 1}, languagePicker()},
           Row{ways, stretch},
           spacing(Theme::size(Theme::Gap)),
           forms,
           Row{{registerButton, 2}, {backButton(), 1}},
           spacing(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void RegisterView::opened()
{
    ways->setSelectedIndex(0);
    showWay(0);
}

void RegisterView::showWay(int way)
{
    for (auto *fields : {byCode, byHand}) {
        fields->clear();
        fields->acceptFields();
    }
    forms->setCurrentIndex(way);
    (way == 0 ? byCode->control("serial") : byHand->control("code"))->setFocus();
}

void RegisterView::regBtnOK()
{
    auto *fields = forms->currentIndex() == 0 ? byCode : byHand;
    const auto store = [=, this] {
        finish(fields == byCode ? *Registration::read(byCode->text("serial"))
                                : QStringList{byHand->text("code"), byHand->text("name"), "", "",
                                              ServerUrlUtil::fullAddresses(byHand->text("url"))});
    };
    FieldTable::submit({fields}, {this, store});
}

// Where the platform knows the hotel, nothing else has to be typed.
void RegisterView::lookUpLines()
{
    const auto code = byHand->text("code");
    if (code.isEmpty())
        return;
    GlobalPlatformUtil::getServerUrl(
        GlobalPlatformUtil::webAppCode, code,
        {whileOpen(), [this, code](const QVariantList &answer) {
             const auto lines = Registration::linesOf(answer);
             if (lines.addresses.isEmpty() || byHand->text("code") != code)
                 return;
             const auto name = byHand->text("name");
             finish({code, name.isEmpty() ? code : name, "", "", lines.addresses.join(u',')}, lines.names);
         }});
}

void RegisterView::finish(const QStringList &fields, const QStringList &lineNames)
{
    Registration::store(fields, lineNames);
    LoginManager::getInstance().goOnByHand();
    Q_EMIT change(StaticConst::BACK_LOGIN_MAIN);
}
