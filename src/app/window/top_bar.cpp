#include "app/window/top_bar.h"

#include "app/logout.h"
#include "app/main_window_dependencies.h"
#include "app/window/module_area.h"
#include "app/window/notice_bar.h"
#include "app/window/top_panels.h"
#include "base/date_utils.h"
#include "base/program/config.h"
#include "base/text/language.h"
#include "hotel/message/message_centre.h"
#include "hotel/message/notification_util.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/day_use.h"
#include "local/codes/code_lists.h"
#include "local/language_util.h"
#include "ui/fields/workstation_buttons.h"
#include "ui/input/queued_click.h"
#include "ui/input/shortcut.h"
#include "ui/theme/badge.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QLineEdit>
#include <QMouseEvent>

namespace {

QToolButton *makeToolButton(const char *iconName, const char *tipKey, std::function<void(QToolButton *button)> onClick)
{
    auto *button = new QToolButton;
    button->setIcon(icon(iconName));
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    setTip(button, tipKey);
    // The button is hidden if this version of the program lacks the function.
    if (onClick)
        QObject::connect(button, &QToolButton::clicked, button, [=] { runCatchingErrors([&] { onClick(button); }); });
    else
        button->hide();
    return button;
}

template <class Panel>
QToolButton *makePanelOpeningButton(const char *iconName, const char *tipKey)
{
    const auto doNothing = [](auto) {}; // without a function, the button would be hidden
    auto *button = makeToolButton(iconName, tipKey, doNothing);
    auto *panel = new Panel(button);
    QObject::connect(button, &QToolButton::clicked, panel, [=] { panel->open(button); });
    return button;
}

} // namespace

TopContent::TopContent(MiddleContent *area, QWidget *parent)
    : OCContainer(parent)
    , middleContent(area)
    , backButton(makeToolButton("back", "back_label", [area](auto) { area->backward(); }))
    , forwardButton(makeToolButton("forward", "go_forward", [area](auto) { area->forward(); }))
    , refreshButton(makeToolButton("refresh", "refurbish" /* "Refresh" */, [area](auto) { area->refresh(); }))
    , hotelLabel(new ElidedLabel)
    , trainingLabel(new QLabel)
    , quickSearchBox(mainWindowDependencies.createQuickSearch ? mainWindowDependencies.createQuickSearch()
                                                              : new QWidget)
    , clockLabel(new QLabel)
    , shiftLabel(new QLabel)
    , mailButton(makeToolButton("mail", "msg_model", [](auto) { Views::openClient(StaticConst::CLIENT_MESSAGE); }))
    , trayButton(makeToolButton("tray", "tray_manager_title", mainWindowDependencies.openUnfinishedRecords))
    , dayUseButton(makeToolButton("alarm", "day_use_room_str", mainWindowDependencies.openEndingDayUses))
    , userButton(makePanelOpeningButton<UserMenu>("user", "user_info"))
    , aboutButton(makePanelOpeningButton<AboutPanel>("info", "about"))
    // If there is unsaved work, the tray may open next to its button instead.
    , logoutButton(makeToolButton("logout", "logout", [this](auto) { logout(trayButton); }))
{
    allowRepeatedClicks(backButton);
    allowRepeatedClicks(forwardButton);
    bindShortcuts();
    createLayout();
    connect(area, &MiddleContent::navigationAvailabilityChanged, this, &TopContent::updateNavigation);
    connectToMessagesAndDayUses();
    callNowAndOnLanguageChange(this, [this] { refreshTime(); });
}

void TopContent::bindShortcuts()
{
    if (mainWindowDependencies.createQuickSearch)
        bindShortcut(this, Qt::Key_F1, [this] {
            quickSearchBox->setFocus(Qt::ShortcutFocusReason);
            // Selects the text, so that the next key press overwrites it.
            if (auto *line = qobject_cast<QLineEdit *>(QApplication::focusWidget()))
                line->selectAll();
        });
    bindShortcut(refreshButton, Qt::Key_F5);
    bindShortcut(trayButton, Qt::Key_F8);
    bindShortcut(logoutButton, Qt::Key_F12);
}

void TopContent::createLayout()
{
    setStyleClass(this, "band");
    setStyleClass(hotelLabel, "title");
    setStyleClass(trainingLabel, "warning");
    setStyleClass(clockLabel, "muted");
    setStyleClass(shiftLabel, "muted");
    setText(trainingLabel, "basic:training");
    userButton->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    userButton->setIconSize({Theme::size(Theme::Icon + 6), Theme::size(Theme::Icon)});
    auto *homeButton = makeToolButton("home", "home", [](auto) { Views::openClient(StaticConst::CLIENT_HOME); });
    auto *phoneActionsButton = makeToolButton("phone", "wechat_link", mainWindowDependencies.openUserPhoneActionsPanel);
    auto *minimizeButton =
        makeToolButton("remove", "minSize", [](auto) { EventLocator::dispatchEvent(EventTypes::MINSIZE_WINDOW); });
    auto *resetCacheButton = new ResetCacheButton;
    resetCacheButton->setAutoRaise(true);
    resetCacheButton->setFocusPolicy(Qt::NoFocus);
    connect(resetCacheButton, &ResetCacheButton::logoutRequested, this, [this] { logout(trayButton); });

    setFixedHeight(Theme::size(57));
    const int gap = Theme::size(Theme::Gap);
    Column hotelAndClockLayout{noMargin, stretch, hotelLabel,
                               Row{noMargin, clockLabel, fixedSpace(gap / 2), shiftLabel, stretch}, stretch};
    hotelAndClockLayout->setSpacing(0);
    hotelAndClockLayout->setContentsMargins(0, 0, gap / 2, 0);
    trainingLabel->setContentsMargins(0, 0, gap / 2, 0);
    auto *helpButton = makePanelOpeningButton<HelpPanel>("help", "help");
    Row barLayout{backButton,         forwardButton,       refreshButton,
                  homeButton,         fixedSpace(gap / 2), {hotelAndClockLayout, 1},
                  trainingLabel,      quickSearchBox,      fixedSpace(gap / 2),
                  mailButton,         trayButton,          dayUseButton,
                  phoneActionsButton, userButton,          helpButton,
                  aboutButton,        resetCacheButton,    minimizeButton,
                  logoutButton};
    barLayout->setContentsMargins(gap, 0, gap, 0);
    barLayout->setSpacing(gap / 4);
    barLayout.attachTo(this);
}

void TopContent::connectToMessagesAndDayUses()
{
    connect(&MessageCentre::getInstance(), &MessageCentre::messagesChanged, this,
            [this] { setBadgeCount(mailButton, double(MessageCentre::getInstance().pendingMessages().size())); });
    connect(&DayUseShow::getInstance(), &DayUseShow::endingDayUsesChanged, this, [this] {
        setBadgeCount(dayUseButton, double(DayUseShow::getInstance().endingDayUses().size()));
        const bool isNoticeOutdated = notifiedDayUseRooms != DayUseShow::getInstance().endingDayUseRoomNumbers();
        if (NoticeBar::hasNotice("dayUse") && isNoticeOutdated)
            updateDayUseNotice();
    });
    // Fetches the day uses from the server as often as the messages.
    connect(&NotificationUtil::getInstance(), &NotificationUtil::pollRequestSent, this,
            [] { DayUseShow::getInstance().getDayUseRoomList(); });
}

void TopContent::opened()
{
    trainingLabel->setVisible(LoadConfig::isTrain);
    aboutButton->setVisible(!LoadConfig::isTrain); // the training label is shown instead
    mailButton->setVisible(Views::hasScreen(StaticConst::CLIENT_MESSAGE));
    EventLocator::listen(EventTypes::AUDIT_COMPLETE, contextWhileOpen(), [this] { refreshTime(); });
    EventLocator::listen(EventTypes::DAYUSECHANGE, contextWhileOpen(), [this] { updateDayUseNotice(); });
    refreshTime();
    updateNavigation();
    quickSearchBox->setFocus();
}

void TopContent::updateDayUseNotice()
{
    notifiedDayUseRooms = DayUseShow::getInstance().endingDayUseRoomNumbers();
    if (notifiedDayUseRooms.isEmpty())
        NoticeBar::removeNotice("dayUse");
    else
        NoticeBar::showNotice("dayUse", Language::text("day_use_due", notifiedDayUseRooms),
                              {{"is_show" /* "Show" */, {this, [this] { dayUseButton->click(); }}}, {"close_label"}});
}

void TopContent::updateNavigation()
{
    backButton->setEnabled(middleContent->canBackward());
    forwardButton->setEnabled(middleContent->canForward());
    refreshButton->setEnabled(middleContent->canRefresh());
}

void TopContent::refreshTime()
{
    const auto &session = UserManager::instance();
    if (session.hotel)
        hotelLabel->setText(LanguageUtil::localizedName(session.hotel->descript, session.hotel->descriptEn));
    if (session.user)
        userButton->setText(LanguageUtil::localizedName(session.user->name, session.user->nameEn));
    const auto shiftNumber = QString::number(UserManager::getCashier()); // the server calls a shift "cashier"
    shiftLabel->setText(LocalDBUtil::getCashierByCode(shiftNumber));
    const auto businessDay = DateUtils::parseDateString(DateUtils::bizDateStr);
    const auto weekday = businessDay.isValid() ? DateUtils::format(businessDay, DateUtils::weekformat) : "";
    const auto time = DateUtils::format(DateUtils::localTime(), DateUtils::hmformat);
    clockLabel->setText(DateUtils::bizDateStr + ' ' + weekday + ' ' + time);
}

void TopContent::mouseDoubleClickEvent(QMouseEvent *event)
{
    // A double click on a label counts as one on the bar. Buttons and fields handle their own.
    const auto *clickedPart = childAt(event->position().toPoint());
    if (!clickedPart || qobject_cast<const QLabel *>(clickedPart))
        Q_EMIT doubleClicked();
}
