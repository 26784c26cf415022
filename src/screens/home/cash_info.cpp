#include "screens/home/cash_info.h"

#include "app/logout.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/message/message_centre.h"
#include "hotel/report/shift_reports.h"
#include "hotel/sales/messaging_sales_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/login_manager.h"
#include "local/options.h"
#include "local/resource_util.h"
#include "remote/call_context.h"
#include "screens/login/user_windows.h"
#include "screens/reports/report_util.h"
#include "ui/fields/amount_inputs.h"
#include "ui/grids/grid.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/web_page.h"

namespace {

constexpr int takingsRefreshInterval = 300; // seconds

QLabel *createAmountLabel()
{
    auto *label = new QLabel;
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    return label;
}

QList<RegisterHotel> otherHotelsOnWorkstation()
{
    auto hotels = EncryptedLocalStoreUtil::listRegisteredHotel();
    hotels.removeIf([](const RegisterHotel &hotel) { return hotel.code == selectedHotelCode(); });
    return hotels;
}

} // namespace

// Asks for the cash float at the end of a shift, and offers the reports for the next one.
SwapShiftPanel::SwapShiftPanel(QWidget *button)
    : CalloutPanel("home_float", button)
    , reserveMoneyTI(new NumericTextinput)
    , availableReportsGrid(new Grid({{"descript|descriptEn", "home_shift_reports", 230}, {"num", "home_copies", 60}}))
{
    availableReportsGrid->setFixedSize(Theme::size(310), Theme::size(150));
    availableReportsGrid->hide();
    connect(availableReportsGrid, &Grid::rowActivated, this, [this](const QVariant &report) {
        dismiss();
        ReportUtil::previewReportByCode(value(report, "code").toString());
    });
    // Unlike dismiss(), close() also calls the callback that was passed to open().
    const auto acceptFloat = [this] { close(); };
    // The reports come last, so that Enter moves from the amount to OK.
    Column{Form{"home_float", reserveMoneyTI}, createOkCancelButtons(acceptFloat), availableReportsGrid}.attachTo(
        content());
}

// Accepts the amount in the field. If the user has cancelled, handleCloseRequest() has restored the previous one there.
void SwapShiftPanel::closed()
{
    const double enteredFloat = reserveMoneyTI->value(); // NaN if the text isn't a number
    confirmedFloat = std::isnan(enteredFloat) ? 0 : enteredFloat;
}

// Called when the user presses Cancel or Esc.
void SwapShiftPanel::handleCloseRequest()
{
    reserveMoneyTI->setValue(confirmedFloat.toDouble());
    CalloutPanel::handleCloseRequest();
}

void SwapShiftPanel::setReports(const QVariantList &rows)
{
    availableReportsGrid->setRows(rows);
    availableReportsGrid->setHidden(rows.isEmpty());
}

SwitchHotelPanel::SwitchHotelPanel(QWidget *button)
    : CalloutPanel("to_change_hotel", button)
    , hotelGrid(new Grid({{"descript", "basic:hotel_descript", 200}, {"code", "basic:hotel_code", 120}}))
{
    arrowStyle = "right";
    hotelGrid->setRowIdentity("code");
    hotelGrid->setFixedSize(Theme::size(340), Theme::size(180));
    connect(hotelGrid, &Grid::rowActivated, this, [this](const QVariant &hotel) {
        dismiss();
        constexpr QWidget *noTrayButton = nullptr; // beside which unsaved records would be listed
        const auto hotelForNextLogin = value(hotel, "code").toString();
        logout(noTrayButton, hotelForNextLogin);
    });
    Column{hotelGrid}.attachTo(content());
}

void SwitchHotelPanel::opened() { hotelGrid->setRows(otherHotelsOnWorkstation()); }

CashInfo::CashInfo()
    : takingsPanel(new QWidget)
    , hotel_logo(new QPushButton)
    , cashierBtn(new QPushButton) // opens or closes the cashier's books
    , imgBtn(new QPushButton)     // opens the panel for the cash float
    , btnSwitch(createPushButton("to_change_hotel", this, [this] { shPanel->open(btnSwitch); }))
    , label_infoHotelName(new ElidedLabel)
    , label_credit(createAmountLabel())
    , label_cash(createAmountLabel())
    , label_other(createAmountLabel())
    , callout(new SwapShiftPanel(imgBtn)) // for the cash float
    , shPanel(new SwitchHotelPanel(btnSwitch))
    , periodicRefresh(takingsRefreshInterval, [this] { refresh(); })
{
    setStyleClass(hotel_logo, "link");
    const int logoSize = Theme::size(28);
    hotel_logo->setIconSize(QSize(logoSize, logoSize));
    hotel_logo->setFixedWidth(Theme::size(34));
    hotel_logo->setFocusPolicy(Qt::NoFocus);
    setTip(hotel_logo, "home_hotel_page");
    setStyleClass(cashierBtn, "link");
    setStyleClass(imgBtn, "link");
    setText(imgBtn, "home_float");
    setStyleClass(btnSwitch, "link");

    const auto createAmountRow = [](const char *caption, QLabel *amountLabel) {
        auto *captionLabel = new QLabel;
        setStyleClass(captionLabel, "muted");
        setText(captionLabel, caption);
        return Row{noMargin, {captionLabel, 1}, amountLabel};
    };
    auto *takingsTitle = new QLabel;
    setText(takingsTitle, "home_takings");
    takingsTitle->setFont(Theme::boldFont(Theme::Body));
    Column{noMargin, takingsTitle, createAmountRow("credit_card", label_credit),
           createAmountRow("account_view_cash", label_cash), createAmountRow("other_lable", label_other)}
        .attachTo(takingsPanel);
    takingsPanel->hide();
    auto *body = new QWidget;
    Column{noMargin, takingsPanel, Row{noMargin, cashierBtn, imgBtn, stretch}, fixedSpace(Theme::size(Theme::Gap)),
           Row{noMargin, {label_infoHotelName, 1}, btnSwitch, hotel_logo}}
        .attachTo(body);
    body->setFixedWidth(Theme::size(224));
    Column{noMargin, body}.attachTo(this);

    connect(cashierBtn, &QPushButton::clicked, this, &CashInfo::openOrCloseCashierBooks);
    connect(imgBtn, &QPushButton::clicked, this, [this] {
        constexpr bool isModal = false;
        const Callback<> addFloatToTakings{this, &CashInfo::refresh};
        callout->open(imgBtn, isModal, addFloatToTakings); // the callback runs after OK
    });
    connect(hotel_logo, &QPushButton::clicked, this, [] {
        // Despite its name, this request returns the address of the hotel's booking page.
        WechatRmsumFacade::findQRCodeUrl({UserManager::sessionContext(), openWebPage});
    });
    callNowAndOnLanguageChange(this, [this] { showHotelNameAndLogo(); });
}

void CashInfo::opened()
{
    periodicRefresh.start();
    showHotelNameAndLogo();
}

void CashInfo::closed() { periodicRefresh.stop(); }

// Called whenever the home screen is opened or refreshed.
void CashInfo::init()
{
    cashierBtn->setVisible(isOptionOn("account", "accountCashierUse"));
    btnSwitch->setVisible(!otherHotelsOnWorkstation().isEmpty());
    MessageCentre::getInstance().fetchMessages(); // the top bar shows their number
    refresh();
    if (hasLoadedShiftReports)
        return;
    const auto offerReports = [this](const QVariantList &reports) {
        hasLoadedShiftReports = true;
        callout->setReports(reports);
    };
    const IgnoreFailuresScope backgroundCallScope; // the user isn't told if this call fails
    ShiftReports::fetchShiftReportList({contextWhileOpen(), offerReports});
}

void CashInfo::refresh()
{
    const IgnoreFailuresScope backgroundCallScope;
    AccountFacadeService::findCashInfo({contextWhileOpen(), [this](const QString &amounts) { showTakings(amounts); }});
    const auto showStatusIfKnown = [this](const QVariant &isOpen) {
        const bool isKnown = isOpen.isValid() && !isOpen.isNull();
        if (isKnown)
            showCashierBooksStatus(isOpen.toBool());
    };
    AccountCashierLogFacadeService::findOpenCashierStatus(UserManager::getUserCode(),
                                                          {contextWhileOpen(), showStatusIfKnown});
}

void CashInfo::showHotelNameAndLogo()
{
    const auto &session = UserManager::instance();
    const bool isGroupLogin = session.loginType == LoginConstant::LOGIN_TYPE_GROUP; // to the group, not to one hotel
    QPixmap logo;
    logo.loadFromData(isGroupLogin ? UserManager::getHotelGroupLogo() : UserManager::getHotelLogo());
    if (logo.isNull()) // the server has sent none
        logo.load(ResourceUtil::getInstance().getFile("hotel_logo.png"));
    hotel_logo->setIcon(logo.isNull() ? icon("building", Theme::Accent) : QIcon(logo));
    label_infoHotelName->setText(
        isGroupLogin
            ? LanguageUtil::localizedName(UserManager::getHotelGroupDescript(), UserManager::getHotelGroupDescriptEn())
            : LanguageUtil::localizedName(UserManager::getHotelDescript(), UserManager::getHotelDescriptEn()));
    showCashierBooksStatus(areCashierBooksOpen); // updates the language of the button
}

// `amounts` contains the payments by card, in cash and of other kinds, for example "1200.00,350.00,0.00".
void CashInfo::showTakings(const QString &amounts)
{
    if (amounts.isNull()) // unknown
        return;
    enum { ByCard, InCash, OfOtherKinds };
    const auto amountTexts = amounts.split(u',');
    const auto amount = [&](int kind) { return Money(amountTexts.value(kind).toDouble()); };
    label_credit->setText(amount(ByCard).toString());
    label_cash->setText((amount(InCash) + callout->cashFloat()).toString());
    label_other->setText(amount(OfOtherKinds).toString());
    takingsPanel->show();
}

void CashInfo::showCashierBooksStatus(bool isOpen)
{
    areCashierBooksOpen = isOpen;
    cashierBtn->setText(Language::text(isOpen ? "books_close" : "books_open"));
}

void CashInfo::openOrCloseCashierBooks()
{
    // The user has to enter their password first.
    const auto *titleKey = areCashierBooksOpen ? "books_close" : "books_open";
    PwdCheckView::open(titleKey, {this, &CashInfo::sendNewCashierStatus});
}

void CashInfo::sendNewCashierStatus()
{
    const bool isOpening = !areCashierBooksOpen;
    const auto confirmStatus = [this, isOpening] {
        showCashierBooksStatus(isOpening);
        TheAlert::show(Language::text(isOpening ? "books_opened" : "books_closed"));
    };
    const auto showFaultAndFetchStatus = [this](const Fault &fault) {
        showFaultOfChange(fault, {this, &CashInfo::refresh});
    };
    const auto &sendStatus = isOpening ? AccountCashierLogFacadeService::updateOpenCahsier
                                       : AccountCashierLogFacadeService::updateCloseCahsier;
    const auto shiftNumber = QString::number(UserManager::getCashier());
    sendStatus(UserManager::getUserCode(), UserManager::getWorkStationCode(), shiftNumber, DateUtils::bizDate,
               {contextWhileOpen(), confirmStatus}, {contextWhileOpen(), showFaultAndFetchStatus});
}
