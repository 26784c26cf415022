#include "app/window/top_panels.h"

#include "app/main_window_dependencies.h"
#include "base/program/config.h"
#include "base/text/language.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "ui/theme/theme.h"
#include "ui/theme/web_page.h"

#include <QLabel>
#include <QScrollArea>

UserMenu::UserMenu(QWidget *button)
    : CalloutPanel("", button) // without a title
{
    arrowStyle = "top";
    showTopCloseButton(false);
    const auto makeEntry = [this](const char *key, const MainWindowDependencies::OpenPanelNextToButton &open) {
        QWidget *const noButton = nullptr;
        const auto openInMiddleOfWindow = [=] { open(noButton); };
        auto *entry = createMenuItemButton(key, openInMiddleOfWindow);
        if (!open)
            entry->hide();
        return entry;
    };
    Column{makeEntry("user_info", mainWindowDependencies.openUserInfo),
           makeEntry("password_modify", mainWindowDependencies.openPasswordChange)}
        .attachTo(content());
}

HelpPanel::HelpPanel(QWidget *button)
    : CalloutPanel("help", button)
    , installedVersion(new QLabel)
    , latestVersionDescription(new QLabel)
    , versionDescriptionArea(makeFittingScrollArea(latestVersionDescription))
    , versionHistoryButton(createPushButton("history_version", this, [] {
        // The page expects "==".
        openWebPage(LoadConfig::makerURL + "product?c=mivo&v==" + StaticVar::currentVersionLabel);
    }))
{
    arrowStyle = "top";
    installedVersion->setToolTip(StaticVar::currentVersionLabel);
    latestVersionDescription->setWordWrap(true);
    versionDescriptionArea->setFixedWidth(Theme::size(280));
    setStyleClass(versionHistoryButton, "link");
    Column{installedVersion, versionDescriptionArea, Row{versionHistoryButton, stretch}}.attachTo(content());
}

void HelpPanel::opened()
{
    const auto latest = mainWindowDependencies.latestVersion ? mainWindowDependencies.latestVersion()
                                                             : MainWindowDependencies::LatestVersion();
    installedVersion->setText(Language::text("now_version_colon") + StaticVar::currentVersionLabel);
    latestVersionDescription->setText(latest.description);
    versionDescriptionArea->setHidden(latest.description.isEmpty());
    const bool isLatestVersionFetched = !latest.url.isEmpty();
    versionHistoryButton->setVisible(isLatestVersionFetched);
}

AboutPanel::AboutPanel(QWidget *button)
    : CalloutPanel("about", button)
    , installationInfoLabel(new QLabel)
{
    arrowStyle = "top";
    auto *name = new QLabel(StaticVar::appName);
    name->setFont(Theme::boldFont(Theme::LargeTitle));
    setStyleClass(installationInfoLabel, "muted");
    Column{name, installationInfoLabel}.attachTo(content());
}

// Shows the data that users need when they call the support hotline.
void AboutPanel::opened()
{
    installationInfoLabel->setText(
        QStringList{StaticVar::currentVersionLabel,
                    LanguageUtil::localizedName(UserManager::getHotelDescript(), UserManager::getHotelDescriptEn()),
                    UserManager::getWorkStationCode()}
            .join('\n'));
}
