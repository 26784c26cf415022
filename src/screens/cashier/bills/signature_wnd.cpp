#include "screens/cashier/bills/signature_wnd.h"

#include "app/desk_devices.h"
#include "hotel/bill/bill_pages.h"
#include "local/store/key_value_store.h"
#include "screens/cashier/bills/report_sign_wnd.h"
#include "ui/forms/layout.h"
#include "ui/report/report_view.h"

#include <QGuiApplication>
#include <QPushButton>
#include <QScreen>

namespace {

// Parses a text such as "1024,768". By default, the window fills the screen.
std::optional<QSize> configuredSize()
{
    const auto text = EncryptedLocalStoreUtil::getItem("fserver_fuzhu_screenWH");
    const QSize size(text.section(u',', 0, 0).toInt(), text.section(u',', 1, 1).toInt());
    return size.isEmpty() ? std::nullopt : std::optional(size);
}

// Returns another screen than `desk`, if any.
QScreen *guestScreen(QScreen *desk)
{
    const auto screens = QGuiApplication::screens();
    const auto other = std::find_if(screens.begin(), screens.end(), [desk](QScreen *screen) { return screen != desk; });
    return other == screens.end() ? desk : *other;
}

} // namespace

SignatureWnd::SignatureWnd(const BillView &bill)
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus)
    , bill(bill)
    , signwnd(new ReportSignWnd(this))
{
    setWindowTitle("signatureWnd");
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto *closeBtn = pushButton("close_label", this, [this] {
        EventLocator::dispatchEvent(DeskDevices::IPAD_SIGNATURE, false);
        close();
    });
    view = new ReportView({closeBtn}, ReportView::PagingOnly);
    Column{{view, 1}}.attachTo(this);

    connect(view, &ReportView::pagesLoaded, this, &SignatureWnd::handleBillLoaded);
    connect(view, &ReportView::linkPressed, this, [this](const QString &anchor) {
        if (anchor == SignAnchor::GUEST_SIGN)
            requestSignature();
    });
    connect(signwnd, &ReportSignWnd::finished, this, [this] {
        view->reload();
        Q_EMIT finished();
    });
}

void SignatureWnd::open(QScreen *desk)
{
    const auto place = guestScreen(desk)->geometry();
    setGeometry({place.topLeft(), configuredSize().value_or(place.size())});
    show();
    view->open([bill = bill](const auto &pages, const auto &answer) { fetchBillPages(bill, pages, answer); },
               {PageZoom::WholePage});
}

void SignatureWnd::handleBillLoaded()
{
    if (!std::exchange(isFirstLoad, false))
        return;
    DeskDevices::showOnGuestScreen();
    requestSignature();
}

void SignatureWnd::requestSignature()
{
    const auto anchor = SignAnchor::fromXml(view->xml(), "MASTER");
    if (!anchor.error.isEmpty())
        return void(Q_EMIT failed(anchor.error));
    signwnd->open(anchor);
    signwnd->raise();
}
