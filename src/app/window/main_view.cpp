#include "app/window/main_view.h"

#include "app/commands.h"
#include "app/main_window_dependencies.h"
#include "app/window/error_msg_wnd.h"
#include "app/window/notice_bar.h"
#include "app/window/top_bar.h"
#include "hotel/message/notification_util.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/day_use.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/popup.h"
#include "ui/theme/web_page.h"

#include <QKeyEvent>

namespace {

// Sets the tile size of the room board. If the hotel has set none, or one that is too small for the text, uses a
// default size.
void setRoomTileSize(const std::optional<RoomStaClass> &styleOfHotel)
{
    auto style = std::make_shared<RoomStaClass>(styleOfHotel.value_or(RoomStaClass()));
    constexpr int minWidth = 75, defaultWidth = 80, minHeight = 52, defaultHeight = 56;
    if (style->width < minWidth)
        style->width = defaultWidth;
    if (style->height < minHeight)
        style->height = defaultHeight;
    StaticVar::roomStaClass = std::move(style);
}

} // namespace

MainView::MainView(const QList<ScreenDefinition> &screens, QWidget *parent)
    : OCContainer(parent)
    , screenDefinitions(screens)
    , reminders(this)
    , clockTask(PeriodicTask::aboutOneMinute, [this] { topContent->refreshTime(); })
{
    Column{noMargin}.attachTo(this);
    addShortcuts();

    EventLocator::listen(EventTypes::CLIENT_ERROR_MSG, this,
                         [](const QString &title, const QString &text, const QString &detail) {
                             ErrorMsgWnd::show(title, text, detail);
                         });
    // Sent if a request violates the hotel's rules. The explanation is then the text for the user.
    EventLocator::listen(EventTypes::CLIENT_ERROR_BIZ_MSG, this,
                         [](const QString &title, const QString &text, const QString &explanation) {
                             const auto mainText = explanation.isEmpty() ? text : explanation;
                             ErrorMsgWnd::show(title, mainText, text);
                         });
    EventLocator::listen(EventTypes::CLIENT_SESSION_INVALID, this, [] {
        if (mainWindowDependencies.openLockWindow)
            mainWindowDependencies.openLockWindow();
    });
    EventLocator::listen(EventTypes::SYNC_SUCCESS /* after each login */, this, [this] {
        EmergencyPlanUtil::getInstance().start(); // downloads lists for the case that the server fails
        NotificationUtil::getInstance().start();  // asks the server regularly for new messages
        constexpr int timeForFirstScreen = 2000;  // in milliseconds
        QTimer::singleShot(timeForFirstScreen, UserManager::sessionContext(),
                           [this] { reminders.showLoginReminders(); });
        // Despite its name, this event only updates the menu for the hotel's options.
        EventLocator::dispatchEvent(EventTypes::RESET_GETCODECACHE);
    });
}

void MainView::createContent()
{
    content = new QWidget(this);
    middleContent = new MiddleContent(screenDefinitions);
    topContent = new TopContent(middleContent);
    auto *marquee = mainWindowDependencies.createMarquee ? mainWindowDependencies.createMarquee() : new QWidget;
    marquee->hide();
    Column mainLayout{noMargin, topContent, marquee, {middleContent, 1}, new NoticeBar};
    mainLayout->setSpacing(0);
    mainLayout.attachTo(content);
    layout()->addWidget(content);
    connect(topContent, &TopContent::doubleClicked, this, [this] {
        if (window()->isMaximized())
            window()->showNormal();
        else
            window()->showMaximized();
    });
    EventLocator::listen(EventTypes::MARQUEE, content, [marquee](bool show) { marquee->setVisible(show); });
    content->show();
}

void MainView::opened()
{
    createContent();
    StaticVar::syncOk = false;   // the code tables haven't been updated since this login
    TimerUtil::timer()->start(); // drives all periodic tasks
    clockTask.start();
    reminders.start();
    // Runs in the background, so that the keyboard works immediately.
    const auto useDefaultTileSize = [](const Fault &) { setRoomTileSize({}); };
    const BackgroundCallScope background({contextWhileOpen(), useDefaultTileSize});
    FRoomFacadeService::findRoomStaClass({contextWhileOpen(), setRoomTileSize});
    middleContent->openView(StaticConst::CLIENT_HOME);
}

void MainView::closed()
{
    reminders.stop();
    NotificationUtil::getInstance().stop();
    DayUseShow::getInstance().clearEndingDayUses();
    EmergencyPlanUtil::getInstance().stop();
    clockTask.stop();
    TimerUtil::timer()->stop();
    content->deleteLater(); // not deleted immediately, because it contains the button that has triggered the logout
}

void MainView::addShortcuts()
{
    for (const auto &command : screenOpeningCommands())
        if (!command.shortcut.isEmpty())
            bindShortcut(this, command.shortcut, [command] { command.run(command.target.data); });
    const auto openWebPageOfHotel = [] { openWebPage(optionValue("system", "vq_web_url")); };
    bindShortcut(this, Qt::CTRL | Qt::Key_F1, openWebPageOfHotel);
    addWindowOpeningShortcut(Qt::CTRL | Qt::Key_D, []() -> Popup * {
        // Despite its name, this option enables the shortcut.
        const bool isEnabled = SysOptionUtil::getSysOptionByCatalogItem("interface", "doorcard_no_temporary") == "T";
        if (!isEnabled)
            return nullptr;
        if (mainWindowDependencies.readDoorCard)
            return mainWindowDependencies.readDoorCard();
        showMissingFeatureMessage("menu_special_cards");
        return nullptr;
    });
    addWindowOpeningShortcut(Qt::CTRL | Qt::Key_K, [this] { return openMemberSearch(); });
}

void MainView::addWindowOpeningShortcut(const QKeySequence &keys, const std::function<Popup *()> &open)
{
    bindShortcut(this, keys, [=, this] { openWindowByShortcut(keys, open); });
}

void MainView::openWindowByShortcut(const QKeySequence &keys, const std::function<Popup *()> &open)
{
    auto *window = open();
    if (!window) {
        if (!Popup::isCoveredByModalPopup(this)) // if there is a popup, it already shows the reason
            TypeAhead::reportUnavailableAction(keys.toString(QKeySequence::NativeText));
        return;
    }
    constexpr auto shortcutMark = "shortKey"; // the window may already be open, and then has the shortcut
    const bool hasShortcut = window->property(shortcutMark).isValid();
    if (hasShortcut)
        return;
    window->setProperty(shortcutMark, true);
    bindShortcut(window, keys, [=, this] { openWindowByShortcut(keys, open); });
}

Popup *MainView::openMemberSearch()
{
    const auto *client = middleContent->currentClient();
    if (!isVipSystemAvailable() || !client)
        return nullptr;
    if (!mainWindowDependencies.openMemberSearch) {
        showMissingFeatureMessage("vip_no"); // "Member no."
        return nullptr;
    }
    const auto purpose = client->memberSearchPurpose();
    const bool isMemberTheGuest = purpose == "use"; // otherwise, the card is for the payment
    const auto &cardSelected = isMemberTheGuest ? EventTypes::MAINVIPSEL : EventTypes::ACCOUNTVIPSEL;
    const bool canScreenUseCard = EventLocator::hasEventListener(cardSelected);
    const auto passCardToScreen = [cardSelected](const QString &action, const QVariant &card) {
        const bool isClosedWithoutCard = action == "close";
        if (!isClosedWithoutCard)
            EventLocator::dispatchEvent(cardSelected, action, card);
    };
    const QString displayOnly = "list";
    return mainWindowDependencies.openMemberSearch(canScreenUseCard ? purpose : displayOnly, {this, passCardToScreen});
}

// Esc only arrives here if no other widget has handled it. It then goes back to the previous screen.
void MainView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        middleContent->backward();
    else
        OCContainer::keyPressEvent(event);
}
