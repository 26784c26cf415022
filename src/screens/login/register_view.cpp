#include "screens/login/register_view.h"

#include "base/language.h"
#include "hotel/system/constants.h"
#include "hotel/workstation/registration.h"
#include "hotel/workstation/server_lines.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QStackedWidget>

RegisterView::RegisterView()
    : ways(new ButtonBar({"basic:serial", "basic:register_by_hand"}))
    , forms(new QStackedWidget)
    , serial(new QLineEdit)
    , hotelCode(new QLineEdit)
    , hotelDes(new QLineEdit)
    , hotelUrl(new QLineEdit)
    , errorMsg(new QLabel)
{
    auto *title = new QLabel;
    title->setFont(Theme::font(Theme::Title, true));
    setText(title, "basic:register_hotel");
    setLook(errorMsg, "error");
    errorMsg->setWordWrap(true);
    setPlaceholder(serial, "basic:serial");
    hotelUrl->setPlaceholderText("https://");
    auto *registerButton = new QPushButton, *cancel = new QPushButton;
    setText(registerButton, "basic:register_hotel");
    setText(cancel, "basic:cancel_label");
    setDefaultButton(registerButton);
    connect(registerButton, &QPushButton::clicked, this, &RegisterView::regBtnOK);
    connect(cancel, &QPushButton::clicked, this, [this] { Q_EMIT change(StaticConst::BACK_LOGIN_MAIN); });
    connect(ways, &ButtonBar::changed, this, &RegisterView::showWay);
    connect(hotelCode, &QLineEdit::editingFinished, this, &RegisterView::lookUpLines);
    connect(hotelUrl, &QLineEdit::editingFinished, this, [this] {
        if (const auto lines = ServerUrlUtil::fullAddresses(hotelUrl->text()); !lines.isEmpty())
            hotelUrl->setText(lines);
    });

    const auto form = [this](LayoutItems items) {
        auto *page = new QWidget;
        Column column(items);
        column->setContentsMargins(0, 0, 0, 0);
        column.attachTo(page);
        forms->addWidget(page);
    };
    form({serial, stretch});
    form({"basic:hotel_code", hotelCode, "basic:hotel_descript", hotelDes, "basic:connect_url", hotelUrl, stretch});
    Column{noMargin,
           Row{{title, 1}, languagePicker()},
           Row{ways, stretch},
           spacing(Theme::size(Theme::Gap)),
           forms,
           errorMsg,
           Row{{registerButton, 2}, {cancel, 1}},
           spacing(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void RegisterView::opened()
{
    ways->setSelectedIndex(ByCode);
    showWay(ByCode);
}

void RegisterView::showWay(int way)
{
    for (auto *field : {serial, hotelCode, hotelDes, hotelUrl})
        field->clear();
    errorMsg->clear();
    forms->setCurrentIndex(way);
    (way == ByCode ? serial : hotelCode)->setFocus();
}

void RegisterView::refuse(const char *textKey, QLineEdit *field)
{
    errorMsg->setText(BasicLanguage::text(textKey));
    field->setFocus();
}

void RegisterView::regBtnOK()
{
    if (forms->currentIndex() == ByCode) {
        if (serial->text().isEmpty())
            refuse("serial_required", serial);
        else if (const auto fields = Registration::read(serial->text()))
            finish(*fields);
        else
            refuse("invalid_serial", serial);
        return;
    }
    const auto lines = ServerUrlUtil::fullAddresses(hotelUrl->text());
    if (hotelCode->text().isEmpty())
        refuse("hotel_code_empty", hotelCode);
    else if (hotelDes->text().isEmpty())
        refuse("hotel_descript_empty", hotelDes);
    else if (hotelUrl->text().isEmpty())
        refuse("server_address_empty", hotelUrl);
    else if (lines.isEmpty())
        refuse("server_address_wrong", hotelUrl);
    else
        finish({hotelCode->text(), hotelDes->text(), "", "", lines});
}

// Where the platform knows the hotel, nothing else has to be typed.
void RegisterView::lookUpLines()
{
    const auto code = hotelCode->text();
    if (code.trimmed().isEmpty())
        return;
    GlobalPlatformUtil::getServerUrl(
        GlobalPlatformUtil::webAppCode, code,
        {whileOpen(), [this, code](const QVariantList &answer) {
             const auto lines = Registration::linesOf(answer);
             if (lines.addresses.isEmpty() || hotelCode->text() != code)
                 return;
             const auto name = hotelDes->text();
             finish({code, name.isEmpty() ? code : name, "", "", lines.addresses.join(u',')}, lines.names);
         }});
}

void RegisterView::finish(const QStringList &fields, const QStringList &lineNames)
{
    Registration::store(fields, lineNames);
    Q_EMIT change(StaticConst::BACK_LOGIN_MAIN);
}
