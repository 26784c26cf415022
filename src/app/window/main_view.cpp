#include "app/window/main_view.h"

#include "app/commands.h"
#include "app/window/error_msg_wnd.h"
#include "app/window/notice_bar.h"
#include "app/window/top_bar.h"
#include "app/windows.h"
#include "hotel/message/notification_util.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/day_use.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/forms/layout.h"
#include "ui/hands/shortcut.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/popup.h"
#include "ui/theme/web_page.h"

#include <QKeyEvent>

namespace {

// Smaller tiles than these can't be read.
void setBoardStyle(const std::optional<RoomStaClass> &answer)
{
    auto style = std::make_shared<RoomStaClass>(answer.value_or(RoomStaClass()));
    if (style->width < 75)
        style->width = 80;
    if (style->height < 52)
        style->height = 56;
    StaticVar::roomStaClass = std::move(style);
}

} // namespace

MainView::MainView(const QList<Screen> &screens, QWidget *parent)
    : OCContainer(parent)
    , screens(screens)
    , reminders(this)
    , clock(61, [this] { topContent->refreshTime(); })
{
    Column{noMargin}.attachTo(this);
    addKeys();

    EventLocator::listen(EventTypes::CLIENT_ERROR_MSG, this,
                         [](const QString &title, const QString &text, const QString &detail) {
                             ErrorMsgWnd::show(title, text, detail);
                         });
    // The hotel's own rules say what matters in the detail.
    EventLocator::listen(EventTypes::CLIENT_ERROR_BIZ_MSG, this,
                         [](const QString &title, const QString &text, const QString &detail) {
                             ErrorMsgWnd::show(title, detail.isEmpty() ? text : detail, text);
                         });
    EventLocator::listen(EventTypes::CLIENT_SESSION_INVALID, this, [] {
        if (windows.lock)
            windows.lock();
    });
    EventLocator::listen(EventTypes::SYNC_SUCCESS, this, [this] {
        EmergencyPlanUtil::getInstance().start();
        NotificationUtil::getInstance().start();
        QTimer::singleShot(2000, UserManager::whileLoggedIn(), [this] { reminders.startOfDay(); });
        EventLocator::dispatchEvent(EventTypes::RESET_GETCODECACHE);
    });
}

void MainView::furnish()
{
    desk = new QWidget(this);
    middleContent = new MiddleContent(screens);
    topContent = new TopContent(middleContent);
    auto *marquee = windows.marquee ? windows.marquee() : new QWidget;
    marquee->hide();
    Column all{noMargin, topContent, marquee, {middleContent, 1}, new NoticeBar};
    all->setSpacing(0);
    all.attachTo(desk);
    layout()->addWidget(desk);
    connect(topContent, &TopContent::doubleClicked, this,
            [this] { window()->isMaximized() ? window()->showNormal() : window()->showMaximized(); });
    EventLocator::listen(EventTypes::MARQUEE, desk, [marquee](bool show) { marquee->setVisible(show); });
    desk->show();
}

void MainView::opened()
{
    furnish();
    StaticVar::syncOk = false;
    TimerUtil::timer()->start();
    clock.start();
    reminders.start();
    // Nobody asked for it: the keys work from the first moment.
    const Background background({whileOpen(), [](const Fault &) { setBoardStyle({}); }});
    FRoomFacadeService::findRoomStaClass({}, {whileOpen(), setBoardStyle});
    middleContent->openView(StaticConst::CLIENT_HOME);
}

void MainView::closed()
{
    reminders.stop();
    NotificationUtil::getInstance().stop();
    DayUseShow::getInstance().forget();
    EmergencyPlanUtil::getInstance().stop();
    clock.stop();
    TimerUtil::timer()->stop();
    desk->deleteLater(); // the button that ended the login stands on it
}

void MainView::addKeys()
{
    for (const auto &command : commands())
        if (!command.keys.isEmpty())
            shortcut(this, command.keys, [command] { command.run(); });
    shortcut(this, Qt::CTRL | Qt::Key_F1, [] { openWebPage(option("system", "vq_web_url")); });
    windowKey(Qt::CTRL | Qt::Key_D, []() -> Popup * {
        const bool wanted = SysOptionUtil::getSysOptionByCatalogItem("interface", "doorcard_no_temporary") == "T";
        if (wanted && windows.readDoorCard)
            return windows.readDoorCard();
        if (wanted)
            sayMissing("menu_special_cards");
        return nullptr;
    });
    windowKey(Qt::CTRL | Qt::Key_K, [this] { return findMember(); });
}

void MainView::windowKey(const QKeySequence &keys, std::function<Popup *()> open)
{
    const auto press = std::make_shared<std::function<void()>>();
    *press = [this, keys, open = std::move(open), press = std::weak_ptr(press)] {
        auto *window = open();
        if (!window && !Popup::covers(this)) // else a message says why
            TypedAhead::refuseAction(keys.toString(QKeySequence::NativeText));
        if (!window || window->property("shortKey").isValid())
            return;
        window->setProperty("shortKey", true);
        shortcut(window, keys, *press.lock());
    };
    shortcut(this, keys, [press] { (*press)(); });
}

Popup *MainView::findMember()
{
    const auto *client = middleContent->currentClient();
    if (!isVipSystemAvailable() || !client)
        return nullptr;
    if (!windows.findMember) {
        sayMissing("vip_no");
        return nullptr;
    }
    const auto use = client->memberUse();
    const auto &taken = use == "use" ? EventTypes::MAINVIPSEL : EventTypes::ACCOUNTVIPSEL;
    // Where nobody takes a card, the search leads on to what stands on it.
    return windows.findMember(EventLocator::hasEventListener(taken) ? use : "list",
                              {this, [taken](const QString &action, const QVariant &card) {
                                   if (action != "close")
                                       EventLocator::dispatchEvent(taken, action, card);
                               }});
}

// Reached only by an Esc that nothing inside had a use for.
void MainView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        middleContent->backward();
    else
        OCContainer::keyPressEvent(event);
}
