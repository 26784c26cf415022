#include "app/application.h"
#include "app/window/main_view.h"
#include "base/program/process.h"
#include "local/login_manager.h"
#include "screens/login/login_view.h"
#include "screens/screens.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QScreen>

int main(int argc, char **argv)
{
    configureEnvironment();
    const auto arguments = readArgumentsThenErasePasswords(argc, argv);
    QApplication application(argc, argv);
    application.setApplicationName("mivo");
    application.setApplicationVersion(MIVO_VERSION);

    const auto startupError = ApplicationWindow::initializeServices();
    Theme::setScaleFactor(Theme::computeScaleFactorForWindow(application.primaryScreen()->availableSize()));
    Theme::apply(application);

    constexpr bool isFromCommandLine = true;
    LoginManager::getInstance().loadInfos(arguments, isFromCommandLine);
    setMainWindowDependencies();
    resumeInterruptedWork(); // such as card payments; most of it continues after the login
    ApplicationWindow window(
        [] {
            auto *view = new LoginView;
            view->tryTologin(); // only if the arguments contain a user and a password
            return view;
        },
        [] { return new MainView(allScreenDefinitions()); });
    window.show();
    if (!startupError.isEmpty())
        TheAlert::show(startupError);
    return application.exec();
}
