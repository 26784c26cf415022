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

// Returns the window size from the settings of the workstation, such as "1024,768". Without this setting, the window
// fills the screen.
std::optional<QSize> guestWindowSize()
{
    const auto text = EncryptedLocalStoreUtil::getItem("fserver_fuzhu_screenWH");
    const QSize size(text.section(u',', 0, 0).toInt(), text.section(u',', 1, 1).toInt());
    return size.isEmpty() ? std::nullopt : std::optional(size);
}

// Returns the screen that faces the guest. If the workstation has only one screen, returns that one.
QScreen *findGuestFacingMonitor(QScreen *receptionScreen)
{
    const auto screens = QGuiApplication::screens();
    const auto otherScreen = std::find_if(screens.begin(), screens.end(),
                                          [receptionScreen](QScreen *screen) { return screen != receptionScreen; });
    return otherScreen == screens.end() ? receptionScreen : *otherScreen;
}

} // namespace

SignatureWnd::SignatureWnd(const BillView &bill)
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus)
    , bill(bill)
    , signwnd(new ReportSignWnd(billNameWithGuest(bill.name, bill.parameters), this))
{
    setWindowTitle("signatureWnd"); // only for other programs, because the window has no frame
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto *closeBtn = createPushButton("close_label", this, [this] {
        // Ends a wait for the tablet. A signature in this window is reported by signatureStored().
        const bool isSignedOnTablet = false;
        EventLocator::dispatchEvent(DeskDevices::SIGNATURE_TABLET_REPLIED, isSignedOnTablet);
        close();
    });
    reportView = new ReportView({closeBtn}, ReportView::PagingOnly);
    Column{{reportView, 1}}.attachTo(this);

    connect(reportView, &ReportView::pageRangeLoaded, this, &SignatureWnd::openSignatureFieldOnFirstLoad);
    connect(reportView, &ReportView::linkPressed, this, [this](const QString &anchor) {
        if (anchor == SignaturePlaceholderParameters::GUEST_SIGN)
            openSignatureField();
    });
    connect(signwnd, &ReportSignWnd::signatureStored, this, [this] {
        reportView->reload();
        Q_EMIT signatureStored();
    });
}

void SignatureWnd::open(QScreen *receptionScreen)
{
    const auto guestScreenArea = findGuestFacingMonitor(receptionScreen)->geometry();
    setGeometry({guestScreenArea.topLeft(), guestWindowSize().value_or(guestScreenArea.size())});
    show();
    const auto fetchPages = [bill = bill](const auto &pages, const auto &answer) {
        fetchBillPages(bill, pages, answer);
    };
    reportView->open(fetchPages, {PageZoom::WholePage});
}

void SignatureWnd::openSignatureFieldOnFirstLoad()
{
    if (!isFirstLoad)
        return;
    isFirstLoad = false;
    DeskDevices::showProgramOnGuestScreen();
    openSignatureField();
}

void SignatureWnd::openSignatureField()
{
    const QString stayRecord = "MASTER"; // the signature belongs to the guest's stay
    const auto placeholder = SignaturePlaceholderParameters::fromXml(reportView->xml(), stayRecord);
    if (!placeholder.error.isEmpty())
        return Q_EMIT signatureRequestFailed(placeholder.error);
    signwnd->open(placeholder);
}
