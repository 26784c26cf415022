#include "app/application.h"

#include "app/desk_devices.h"
#include "app/fault_handler.h"
#include "app/logout.h"
#include "app/police_reporting.h"
#include "app/unanswered_requests.h"
#include "app/window/busy_mask.h"
#include "base/callback.h"
#include "base/program/config.h"
#include "base/program/log.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/my_sin.h"
#include "local/language_util.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "ui/forms/layout.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"
#include "ui/panels/toast.h"
#include "ui/theme/icon.h"
#include "ui/theme/web_page.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QLoggingCategory>
#include <QScreen>
#include <QStyle>
#include <QTimer>

Q_LOGGING_CATEGORY(applicationLog, "com.ostrel.Application")

// Tells the user which data was lost because a file in the storage folder was damaged. `renamedPath` is where this file
// is now.
static void showDataLossMessage(const QString &path, const QString &renamedPath)
{
    // Other files aren't listed, because their data is fetched from the server again automatically.
    static const QHash<QString, const char *> messageKeys{
        {"LocalStore.db", "lost_settings"},
        {"RegisterHotel.db", "lost_hotels"},
        {"Kept.db", "lost_work"}}; // unfinished work, such as stays that weren't saved
    const auto *messageKey = messageKeys.value(QFileInfo(path).fileName());
    if (!messageKey)
        return;
    // The message is shown later and by the main thread, because a background thread may have found the damaged file,
    // or the window may not exist yet.
    QTimer::singleShot(0, qApp, [messageKey, renamedPath] {
        TheAlert::show(LanguageUtil::getMessage(BasicLanguage::text(messageKey), renamedPath),
                       Language::warningAlert());
    });
}

QString ApplicationWindow::initializeServices()
{
    setUncaughtErrorHandler([](const QString &error) {
        qCCritical(applicationLog).noquote() << error;
        TheAlert::show(error);
    });
    const auto folderOnDisk = storageFolder(); // the next call may change storageFolder()
    const bool isStorageInMemory = useMemoryIfDiskUnwritable();
    // Only the current user may open the storage folder. The files in it keep their permissions, because one of its
    // folders may be shared with a device.
    QFile::setPermissions(storageFolder(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    setDataLossHandler(showDataLossMessage);
    const int daysToKeepLog = EncryptedLocalStoreUtil::getItem(LogUtil::LOG_MAX_TIME_TO_LIVE).toInt();
    LogUtil::start(storageFolder(), daysToKeepLog);
    auto error = LoadConfig::load();
    FullScreenMask::start(); // blocks the input while the user waits for the server
    ExceptUtil::startHandlingRemoteFaults();
    DeskDevices::showNoticeOnRejectedCommands();
    PoliceReporting::start();
    UnansweredRequests::start();
    LanguageUtil::initLocale();
    if (isStorageInMemory) {
        const auto warning = Language::text("basic:storage_in_memory", folderOnDisk);
        error = (error + u'\n' + warning).trimmed(); // without the line break if there was no error
    }
    return error;
}

ApplicationWindow::ApplicationWindow(ViewFactory login, ViewFactory main)
    : viewFactories{std::move(login), std::move(main)}
{
    setWindowTitle(StaticVar::appName);
    setWindowIcon(icon("program"));
    const auto screenSize = screen()->availableSize();
    const QSize designSize(1024, 768);
    resize(designSize.scaled(screenSize, Qt::KeepAspectRatio)); // as large as the screen allows
    const bool hasSpaceForTitleBar = height() <= screenSize.height() * 0.95;
    if (!hasSpaceForTitleBar) {
        fitWindowToScreen(); // the window gets this size when the user restores it
        setWindowState(Qt::WindowMaximized);
    }
    // Without this limit, Qt uses the minimum height of the views. The window would then be too high for a smaller
    // screen to which the user moves it.
    constexpr int usualMinimumHeight = 540;
    setMinimumHeight(std::min(usualMinimumHeight, screenSize.height() * 9 / 10));
    EventLocator::listen(EventTypes::SWITCH_WINDOW, this,
                         [this](const QString &command) { handleLoginLogoutOrExit(command); });
    EventLocator::listen(EventTypes::MINSIZE_WINDOW, this, [this] { showMinimized(); });
    showView(Login);
    const auto showUpdateNotice = [this](const MySin::UpdateNotice &notice) {
        const auto openPageAfterAnyAnswer = [page = notice.url](TheAlert::Button) { openWebPage(page); };
        QWidget *const noParent = nullptr;
        TheAlert::show(notice.descript, notice.title, TheAlert::YES, noParent, {this, openPageAfterAnyAnswer});
    };
    // Despite its name, this asks the vendor's server for a new version of the program.
    MySin::erase({this, showUpdateNotice});
}

// Some fields call a function of their screen when they lose the focus. This must happen before the screen is
// destroyed.
ApplicationWindow::~ApplicationWindow()
{
    if (auto *field = focusWidget())
        field->clearFocus();
}

void ApplicationWindow::fitWindowToScreen()
{
    const auto screenArea = screen()->availableGeometry();
    setGeometry(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, screenArea.size() * 0.9, screenArea));
}

// When the user restores a maximized window, it gets its previous size. This may be too large if the screen has changed
// meanwhile.
bool ApplicationWindow::event(QEvent *event)
{
    const bool isHandled = QStackedWidget::event(event);
    const bool isResized = event->type() == QEvent::Resize || event->type() == QEvent::WindowStateChange;
    if (isResized && windowState() == Qt::WindowNoState) {
        const auto sizeOfAllScreens = screen()->availableVirtualSize(); // the window may extend over several screens
        const bool fitsOnScreens = width() <= sizeOfAllScreens.width() && height() <= sizeOfAllScreens.height();
        if (!fitsOnScreens)
            fitWindowToScreen();
    }
    return isHandled;
}

void ApplicationWindow::closeEvent(QCloseEvent *event)
{
    const bool isLoggedIn = !UserManager::getUserCode().isEmpty();
    if (!isLoggedIn)
        return; // closes the window, which ends the program
    event->ignore();
    exitProgramAfterConfirmation();
}

bool ApplicationWindow::focusNextPrevChild(bool next)
{
    focusNextWidget(this, next); // Qt's own function would skip some fields
    return true;
}

void ApplicationWindow::showView(View view)
{
    if (view == Login)
        Popup::closeAllPopups(); // the next user must not see them
    else
        hideToast(); // the message was for the previous user
    if (!views[view]) {
        views[view] = viewFactories[view]();
        addWidget(views[view]);
    }
    setCurrentWidget(views[view]);
}

void ApplicationWindow::handleLoginLogoutOrExit(const QString &command)
{
    if (command == StaticConst::LOGIN) {
        showView(Main);
    } else if (command == StaticConst::LOGOUT) {
        showView(Login);
        UserManager::clearUserManager(); // only after the main view has been closed
        EventLocator::dispatchEvent(EventTypes::LOGOUT);
    } else if (command == StaticConst::EXIT) {
        qApp->exit();
    }
}
