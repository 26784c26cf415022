#include "screens/login/time_out_wnd.h"

#include "app/logout.h"
#include "base/program/log.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/update_chain.h"
#include "hotel/workstation/version_util.h"
#include "local/language_util.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

namespace {

// Closes other windows, such as a file dialog that could still export guests' data. Also closes windows that open
// later.
class OtherWindowsCloser : public QObject
{
public:
    OtherWindowsCloser(const QWidget *lockWindow, QObject *owner)
        : QObject(owner)
        , screenLockWindow(lockWindow)
    {
        for (auto *topLevelWindow : QApplication::topLevelWidgets())
            if (topLevelWindow->isVisible())
                closeUnlessLockWindow(topLevelWindow);
        qApp->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::Show)
            return false;
        if (auto *window = qobject_cast<QWidget *>(object))
            QMetaObject::invokeMethod(
                this, [this, window = QPointer(window)] { closeUnlessLockWindow(window); }, Qt::QueuedConnection);
        return false;
    }

private:
    void closeUnlessLockWindow(QWidget *window) const
    {
        if (!window || !window->isWindow() || window == screenLockWindow)
            return;
        const bool isPopup = window->windowType() == Qt::Popup || window->windowType() == Qt::ToolTip;
        if (!isPopup)
            window->close();
    }

    const QWidget *screenLockWindow;
};

} // namespace

// Locks the screen when the session with the server is lost, until the user enters the password.
TimeOutWnd::TimeOutWnd(QWidget *owner)
    : CalloutPanel("lock_screen_window", owner)
    , user(new QLabel)
    , message(new QLabel)
    , password(new PasswordInput)
    , okButton(createPushButton("okLabel", this, [this] { checkPasswordAndUnlock(); }))
{
    staysAboveOtherPopups = true;
    showTopCloseButton(false);
    setStyleClass(user, "title");
    message->setWordWrap(true);
    message->setMinimumSize(Theme::size(320), Theme::size(36));
    setDefaultButton(okButton);
    // Because of this connection, Enter in the field doesn't press the default button as well.
    connect(password, &QLineEdit::returnPressed, this, &TimeOutWnd::checkPasswordAndUnlock);
    // Focuses the password first. If the user decides not to exit, the next Enter must not press this button again.
    auto *exitButton = createPushButton("exit_program", this, [this] {
        password->setFocus();
        staysAboveOtherPopups = false; // the question of exitProgramAfterConfirmation() must be on top
        exitProgramAfterConfirmation();
        staysAboveOtherPopups = true; // only matters while another popup is being opened
    });
    Column{user, message, password, Row{stretch, okButton, exitButton}}.attachTo(content());
}

void TimeOutWnd::lock()
{
    static QPointer<TimeOutWnd> lockWindow;
    if (!lockWindow)
        lockWindow = new TimeOutWnd(Popup::applicationWindow());
    constexpr QWidget *noAnchor = nullptr; // opens it in the middle
    constexpr bool isModal = true;
    if (!lockWindow->isOpen())
        lockWindow->open(noAnchor, isModal);
}

// Also covers the forms below, because guests may be standing at an unattended desk.
void TimeOutWnd::updatePosition()
{
    CalloutPanel::updatePosition();
    const bool areFormsBelow = !isWindow(); // this panel is then a part of the main window
    if (!isOpen() || !areFormsBelow)
        return;
    if (!screenCover) {
        screenCover = new QFrame(parentWidget());
        setStyleClass(screenCover, "backdrop");
    }
    screenCover->setGeometry(parentWidget()->rect());
    screenCover->stackUnder(this);
    screenCover->show();
}

void TimeOutWnd::closed() { delete screenCover; }

void TimeOutWnd::opened()
{
    new OtherWindowsCloser(window(), contextWhileOpen()); // deleted when this window closes
    sessionUnlocker.reset();                              // the user has all tries again
    user->setText(LanguageUtil::localizedName(UserManager::getUserName(), UserManager::getUserNameEn()));
    setStyleClass(message, ""); // no longer an error
    message->setText(Language::text("input_open_password"));
    password->clear();
    password->show();
    okButton->show();
    password->setFocus();
    // Closes this window if the login ends.
    connect(UserManager::sessionContext(), &QObject::destroyed, contextWhileOpen(), [this] { dismiss(); });
}

// Sends typed characters to the password field, even if another widget has the focus.
void TimeOutWnd::keyPressEvent(QKeyEvent *event)
{
    const bool isCharacter = !event->text().isEmpty() && event->text()[0].isPrint();
    if (!isCharacter || password->isHidden() || password->hasFocus())
        return CalloutPanel::keyPressEvent(event);
    password->setFocus(Qt::NoFocusReason); // keeps the cursor behind the text
    QCoreApplication::sendEvent(password, event);
}

void TimeOutWnd::checkPasswordAndUnlock()
{
    if (password->text().isEmpty()) {
        setStyleClass(message, "error");
        message->setText(BasicLanguage::text("password_required"));
        password->setFocus();
        return;
    }
    // Selects the text, so that typing replaces it for the next attempt.
    password->setFocus();
    password->selectAll();
    const auto handleResult = [this](SessionUnlocker::Result result) { handleUnlockResult(result); };
    sessionUnlocker.unlock(password->text(), {contextWhileOpen(), handleResult});
}

// An unlocked session is treated like a new login.
static void deleteOldLogsAndCheckForUpdates()
{
    LogUtil::clean();
    constexpr bool alsoChecksResourceFiles = true;
    const bool canInstallUpdates = bool(VersionUtil::getInstance().installFunctions);
    if (canInstallUpdates)
        UpdateChain::getInstance().checkVersion(alsoChecksResourceFiles);
}

void TimeOutWnd::handleUnlockResult(SessionUnlocker::Result result)
{
    if (result == SessionUnlocker::Unlocked) {
        password->clear();
        dismiss();
        deleteOldLogsAndCheckForUpdates();
        return;
    }
    const int triesLeft = sessionUnlocker.triesLeft();
    setStyleClass(message, "error");
    if (result == SessionUnlocker::FailedBeforePasswordCheck)
        message->setText(Language::text("dialogue_recover_fault" /* "Couldn't restore the session. Try again." */));
    else if (result == SessionUnlocker::ServerUnreachable)
        message->setText(Language::text("communication_error"));
    else if (triesLeft == 0)
        message->setText(
            Language::text("open_lock_over_count" /* "Too many wrong passwords. Exit and log in again." */));
    else
        message->setText(Language::text("input_opc_tip_b" /* "Wrong password. Tries left" */) +
                         QString::number(triesLeft) + Language::text("count_chance" /* the end of this sentence */));
    password->setVisible(triesLeft > 0);
    okButton->setVisible(triesLeft > 0);
    password->setFocus();
}
