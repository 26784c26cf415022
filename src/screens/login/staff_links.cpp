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
    QrPane::QrCodeCache accountLinkCode = QrPane::createCache(), mobileAppLoginCode = QrPane::createCache();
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

void openAfterPasswordCheck(const QString &titleKey, const std::function<AbstractWnd *()> &createWindow)
{
    PwdCheckView::open(titleKey, {UserManager::sessionContext(), [createWindow] { createWindow()->open(); }});
}

void openUserMessagingLinkWindow()
{
    openAfterPasswordCheck("binding_wechart" /* "Link phone" */, [] { return new MessagingAccountLinkWindow; });
}

void showAppLoginQrCode()
{
    openAfterPasswordCheck("mobile_pms_login", [] {
        const auto fetchLoginCode = [](const auto &code, const auto &failure) {
            getMobileLoginQRCode(StaticVar::serverUrl(), UserManager::getUserCode(), code, failure);
        };
        return new QrCodeWindow(
            "mobile_pms_login", "scan_by_mobile",
            new QrPane(fetchLoginCode, QrPane::lifetimeSetByServer, cachedQrCodes().mobileAppLoginCode));
    });
}

void openAppDownloadWindow()
{
    constexpr int lifetimeSeconds = 0; // fetches a new code each time
    (new QrCodeWindow("mobile_pms_download", "scan_by_mobile", new QrPane(getMobileDownQRCode, lifetimeSeconds)))
        ->open();
}

// The server wants to know when the user has closed the offer, whether or not they have linked their phone.
void reportClosedLinkOffer() { updateVyFansPopAfter(UserManager::getUserCode()); }

} // namespace

UserPhoneActionsPanel::UserPhoneActionsPanel(QWidget *owner)
    : CalloutPanel("", owner)
{
    arrowStyle = "top";
    const auto linkUserMessagingAccount = [] {
        const bool hasLinkedAccount = StaticVar::wxHasLink;
        if (hasLinkedAccount)
            TheAlert::confirm(
                Language::text("user_has_wx" /* "This user is already linked to a phone account. Link again?" */),
                {UserManager::sessionContext(), openUserMessagingLinkWindow});
        else
            openUserMessagingLinkWindow();
    };
    Column{createMenuItemButton("binding_wechart" /* "Link phone" */, linkUserMessagingAccount),
           createMenuItemButton("mobile_pms_login", showAppLoginQrCode),
           createMenuItemButton("mobile_pms_download", openAppDownloadWindow)}
        .attachTo(content());
}

MessagingAccountLinkWindow::MessagingAccountLinkWindow()
    : AbstractWnd("binding_wechart_accnt" /* "Link a phone account" */)
    , qrPane(new QrPane(
          [](const auto &code, const auto &failure) { generateLinkQRCode(UserManager::getUserCode(), code, failure); },
          QrPane::lifetimeSetByServer, cachedQrCodes().accountLinkCode))
    , promptMsg(new QLabel)
{
    showTopCloseButton(true);
    promptMsg->setWordWrap(true);
    Column{Row{stretch, qrPane, stretch}, promptMsg, "scan_by_wechart"}.attachTo(content());
    connect(qrPane, &QrPane::codeDisplayStarted, this, &MessagingAccountLinkWindow::showTextsOfCode);
    qrPane->fetchStatus = [this](const QRCodeRSDto &qrCode) { fetchLinkStatus(qrCode); };
}

void MessagingAccountLinkWindow::showTextsOfCode(const QRCodeRSDto &qrCode)
{
    // The server sends "null" for a missing text.
    const auto hasText = [](const QString &text) { return !text.trimmed().isEmpty() && text != u"null"; };
    constexpr int maxTitleLength = 18;
    if (hasText(qrCode.title))
        setTitleText(qrCode.title.size() > maxTitleLength ? qrCode.title.first(maxTitleLength) + "..." : qrCode.title);
    promptMsg->setText(qrCode.promptMsg);
    promptMsg->setVisible(hasText(qrCode.promptMsg));
}

void MessagingAccountLinkWindow::fetchLinkStatus(const QRCodeRSDto &qrCode)
{
    getLinkStatus(
        QString::number(qrCode.sceneId),
        {contextWhileOpen(), [this](const std::optional<VyFansPolling> &status) { handleLinkStatus(status); }},
        {contextWhileOpen(), [this](const Fault &) { showErrorInsteadOfCode("service_error"); }});
}

void MessagingAccountLinkWindow::handleLinkStatus(const std::optional<VyFansPolling> &status)
{
    using enum QrCode::MessagingAccountLinkStep;
    switch (QrCode::nextMessagingAccountLinkStep(status)) {
    case Wait:
        return qrPane->scheduleStatusCheck();
    case EmptyReply: // the server sends no status, so the program can't follow the scan; the code remains valid
        return;
    case Expired:
        return showErrorInsteadOfCode("qr_code_refresh");
    case Failed:
        return showErrorInsteadOfCode("scan_error");
    case Linked:
        StaticVar::wxHasLink = true;
        break;
    case LinkRemoved: // by the user, on the phone; wxHasLink is only updated at the next login
        break;
    }
    qrPane->clearCachedCode();
    dismiss();
}

void MessagingAccountLinkWindow::showErrorInsteadOfCode(const char *textKey)
{
    qrPane->clearCachedCode();
    promptMsg->hide();
    qrPane->showTextInsteadOfCode(Language::text(textKey));
}

void MessagingAccountLinkWindow::opened() { qrPane->getQRCodeImage(); }

void MessagingAccountLinkWindow::closed()
{
    qrPane->stopPolling();
    const IgnoreFailuresScope backgroundCallScope;
    reportClosedLinkOffer();
}

// Called after the login. "Pop" is the offer to link an account. It appears unless the user has already linked one.
void MessagingAccountLinkWindow::checkPopFirst()
{
    const auto offerLink = [](const std::optional<VyFans> &linkedAccount) {
        StaticVar::wxHasLink = linkedAccount.has_value();
        if (linkedAccount)
            return;
        // Unlike the menu, doesn't ask for the password, because the user has just logged in.
        NoticeBar::showNotice("staffLink", Language::text("staff_link_offer"),
                              {{"binding_wechart" /* "Link phone" */,
                                {UserManager::sessionContext(), [] { (new MessagingAccountLinkWindow)->open(); }}},
                               {"close_label", {UserManager::sessionContext(), reportClosedLinkOffer}}});
    };
    const IgnoreFailuresScope backgroundCallScope;
    findVyFansByUserCode(UserManager::getUserCode(), {UserManager::sessionContext(), offerLink});
}
