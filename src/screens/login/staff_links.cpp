#include "screens/login/staff_links.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "screens/login/qr_pane.h"
#include "screens/login/user_windows.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

using namespace VyFansMainFacadeService;

namespace {

// The QR codes of the current login that are still valid.
struct CachedQrCodes : QObject
{
    QrPane::QrCodeCache accountLinkCode = std::make_shared<QrPane::QrCodeCache::element_type>(),
                        mobileAppLoginCode = std::make_shared<QrPane::QrCodeCache::element_type>();
};

CachedQrCodes &cachedQrCodes()
{
    static QPointer<CachedQrCodes> codes;
    if (!codes) {
        codes = new CachedQrCodes;
        codes->setParent(UserManager::sessionContext());
    }
    return *codes;
}

// A window with a QR code for the user's phone. The program doesn't check whether the user has scanned it.
class QrCodeWindow : public AbstractWnd
{
public:
    QrCodeWindow(const QString &titleKey, const char *hint, QrPane *qrPane)
        : AbstractWnd(titleKey)
        , qrPane(qrPane)
    {
        showTopCloseButton(true);
        Column{Row{stretch, qrPane, stretch}, hint}.attachTo(content());
    }
    void opened() override { qrPane->getQRCodeImage(); }
    void closed() override { qrPane->stopPolling(); }

private:
    QrPane *qrPane;
};

template <class Window>
void openAfterPasswordCheck(const QString &titleKey, Window createWindow)
{
    PwdCheckView::open(titleKey, {UserManager::sessionContext(), [createWindow] { createWindow()->open(); }});
}

void openUserMessagingLinkWindow()
{
    openAfterPasswordCheck("binding_wechart", [] { return new MessagingAccountLinkWindow; });
}

void showAppLoginQrCode()
{
    openAfterPasswordCheck("mobile_pms_login", [] {
        const auto fetchLoginCode = [](const auto &code, const auto &failure) {
            getMobileLoginQRCode(StaticVar::serverUrl(), UserManager::getUserCode(), code, failure);
        };
        return new QrCodeWindow("mobile_pms_login", "scan_by_mobile",
                                new QrPane(fetchLoginCode, {}, cachedQrCodes().mobileAppLoginCode));
    });
}

void openAppDownloadWindow()
{
    constexpr int lifetimeSeconds = 0; // a new code is fetched each time
    (new QrCodeWindow("mobile_pms_download", "scan_by_mobile", new QrPane(getMobileDownQRCode, lifetimeSeconds)))
        ->open();
}

} // namespace

UserPhoneActionsPanel::UserPhoneActionsPanel(QWidget *owner)
    : CalloutPanel("", owner)
{
    arrowStyle = "top";
    const auto linkUserMessagingAccount = [] {
        if (StaticVar::wxHasLink)
            TheAlert::confirm(Language::text("user_has_wx"),
                              {UserManager::sessionContext(), openUserMessagingLinkWindow});
        else
            openUserMessagingLinkWindow();
    };
    Column{createMenuItemButton("binding_wechart", linkUserMessagingAccount),
           createMenuItemButton("mobile_pms_login", showAppLoginQrCode),
           createMenuItemButton("mobile_pms_download", openAppDownloadWindow)}
        .attachTo(content());
}

MessagingAccountLinkWindow::MessagingAccountLinkWindow()
    : AbstractWnd("binding_wechart_accnt")
    , qrPane(new QrPane(
          [](const auto &code, const auto &failure) { generateLinkQRCode(UserManager::getUserCode(), code, failure); },
          {}, cachedQrCodes().accountLinkCode))
    , promptMsg(new QLabel)
{
    showTopCloseButton(true);
    promptMsg->setWordWrap(true);
    Column{Row{stretch, qrPane, stretch}, promptMsg, "scan_by_wechart"}.attachTo(content());
    const auto hasText = [](const QString &text) { return !text.trimmed().isEmpty() && text != u"null"; };
    connect(qrPane, &QrPane::codeDisplayStarted, this, [this, hasText](const QRCodeRSDto &qrCode) {
        if (hasText(qrCode.title))
            setTitleText(qrCode.title.size() > 18 ? qrCode.title.first(18) + "..." : qrCode.title);
        promptMsg->setText(qrCode.promptMsg);
        promptMsg->setVisible(hasText(qrCode.promptMsg));
    });
    const auto handleStatus = [this](const std::optional<VyFansPolling> &status) {
        using enum QrCode::MessagingAccountLinkStep;
        const auto step = QrCode::nextMessagingAccountLinkStep(status);
        if (step == Wait)
            return qrPane->scheduleStatusCheck();
        if (step == EmptyReply)
            return;
        qrPane->clearCachedCode();
        if (step == Linked)
            StaticVar::wxHasLink = true;
        if (step == Linked || step == LinkRemoved)
            return dismiss();
        promptMsg->hide();
        qrPane->showTextInsteadOfCode(Language::text(step == Expired ? "qr_code_refresh" : "scan_error"));
    };
    qrPane->fetchStatus = [this, handleStatus](const QRCodeRSDto &qrCode) {
        getLinkStatus(QString::number(qrCode.sceneId), {contextWhileOpen(), handleStatus},
                      {contextWhileOpen(), [this](const Fault &) {
                           qrPane->clearCachedCode();
                           promptMsg->hide();
                           qrPane->showTextInsteadOfCode(Language::text("service_error"));
                       }});
    };
}

void MessagingAccountLinkWindow::opened() { qrPane->getQRCodeImage(); }

void MessagingAccountLinkWindow::closed()
{
    qrPane->stopPolling();
    const IgnoreFailuresScope backgroundCallScope;
    updateVyFansPopAfter(UserManager::getUserCode());
}

void MessagingAccountLinkWindow::checkPopFirst()
{
    const auto offerLink = [](const std::optional<VyFans> &linkedAccount) {
        StaticVar::wxHasLink = linkedAccount.has_value();
        if (linkedAccount)
            return;
        const auto postponeOffer = [] { updateVyFansPopAfter(UserManager::getUserCode()); };
        NoticeBar::showNotice(
            "staffLink", Language::text("staff_link_offer"),
            {{"binding_wechart", {UserManager::sessionContext(), [] { (new MessagingAccountLinkWindow)->open(); }}},
             {"close_label", {UserManager::sessionContext(), postponeOffer}}});
    };
    const IgnoreFailuresScope backgroundCallScope;
    findVyFansByUserCode(UserManager::getUserCode(), {UserManager::sessionContext(), offerLink});
}
