#include "screens/prices/codes/rate_code_expire_wnd.h"

#include "app/commands.h"
#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "ui/grids/grid.h"
#include "ui/panels/fault_message.h"

namespace {

// The text of the notice, which also identifies it, and the title of the list.
const QString priceExpiryNoticeTextKey = QStringLiteral("the_following_prices_will_be_expired_please_reset");

} // namespace

void RateCodeExpireWnd::checkRateCodeExpireDate()
{
    const LookupScope lookupScope(UserManager::sessionContext()); // doesn't block the user's input
    FRoomFacadeService::checkRateCodeExpireDate({UserManager::sessionContext(), showOrRemoveNotice});
}

void RateCodeExpireWnd::showOrRemoveNotice(const QVariantList &expiringPrices)
{
    if (expiringPrices.isEmpty()) {
        NoticeBar::removeNotice(priceExpiryNoticeTextKey);
        return;
    }
    const auto openExpiryList = [expiringPrices] {
        auto *expiryWindow = new RateCodeExpireWnd;
        expiryWindow->dg->setRows(expiringPrices);
        expiryWindow->openModal();
    };
    const NoticeBar::Answer show{.textKey = "is_show", .onChosen = {UserManager::sessionContext(), openExpiryList}};
    const NoticeBar::Answer dismiss{.textKey = "okLabel"};
    NoticeBar::showNotice(priceExpiryNoticeTextKey, Language::text(priceExpiryNoticeTextKey), {show, dismiss});
}

RateCodeExpireWnd::RateCodeExpireWnd()
    : CalloutPanel(priceExpiryNoticeTextKey)
    , dg(new Grid(
          {{"code", "rate_code_gridColumn_vy_the_following_prices_will_be_expired_please_reset", 110},
           {"rmtype", "rmtype_gridColumn_vy_the_following_prices_will_be_expired_please_reset", 110},
           {"date", "lose_efficacy_time1_headerText_vy_the_following_prices_will_be_expired_please_reset", 130}}))
{
    content()->setFixedSize(Theme::size(380), Theme::size(240));
    Column{dg}.attachTo(content());
    showCloseButton(true);
    // Enter on a row opens the price screen. So does a double click anywhere in the grid, even on its header.
    for (auto *watchedViewport : {dg->viewport(), dg->horizontalHeader()->viewport()})
        watchedViewport->installEventFilter(this);
    connect(dg, &Grid::rowActivated, this, &RateCodeExpireWnd::openPriceScreen);
}

bool RateCodeExpireWnd::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() != QEvent::MouseButtonDblClick)
        return CalloutPanel::eventFilter(object, event);
    openPriceScreen();
    return true;
}

void RateCodeExpireWnd::openPriceScreen()
{
    if (openScreenIfPermitted(StaticConst::CLIENT_ROOM_PRICE))
        close();
}
