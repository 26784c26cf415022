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

    const auto error = ApplicationWindow::initializeServices();
    Theme::setScaleFactor(Theme::computeScaleFactorForWindow(application.primaryScreen()->availableSize()));
    Theme::apply(application);

    constexpr bool isFromCommandLine = true;
    LoginManager::getInstance().loadInfos(arguments, isFromCommandLine);
    setMainWindowDependencies();
    resumeInterruptedWork();
    ApplicationWindow window(
        [] {
            auto *view = new LoginView;
            view->tryTologin();
            return view;
        },
        [] { return new MainView(allScreenDefinitions()); });
    window.show();
    if (!error.isEmpty())
        TheAlert::show(error);
    return application.exec();
}
