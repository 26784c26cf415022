#include "app/window/top_panels.h"

#include "app/windows.h"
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
    : CalloutPanel("", button)
{
    arrowStyle = "top";
    showTopCloseButton(false);
    const auto entry = [this](const char *key, const Windows::Beside &open) {
        auto *entry = choice(key, [open] { open(nullptr); });
        if (!open)
            entry->hide();
        return entry;
    };
    Column{entry("user_info", windows.userInfo), entry("password_modify", windows.changePassword)}.attachTo(content());
}

HelpPanel::HelpPanel(QWidget *button)
    : CalloutPanel("help", button)
    , version(new QLabel)
    , description(new QLabel)
    , news(fitting(description))
    , history(pushButton("history_version", this, [] {
        openWebPage(LoadConfig::makerURL + "product?c=mivo&v==" + StaticVar::currentVersionLabel);
    }))
{
    arrowStyle = "top";
    version->setToolTip(StaticVar::currentVersionLabel);
    description->setWordWrap(true);
    news->setFixedWidth(Theme::size(280));
    setLook(history, "link");
    Column{version, news, Row{history, stretch}}.attachTo(content());
}

void HelpPanel::opened()
{
    const auto latest = windows.latestVersion ? windows.latestVersion() : Windows::Version();
    version->setText(Language::text("now_version_colon") + StaticVar::currentVersionLabel);
    description->setText(latest.description);
    news->setHidden(latest.description.isEmpty());
    history->setHidden(latest.url.isEmpty());
}

AboutPanel::AboutPanel(QWidget *button)
    : CalloutPanel("about", button)
    , place(new QLabel)
{
    arrowStyle = "top";
    auto *name = new QLabel(StaticVar::appName);
    name->setFont(Theme::font(Theme::Figure, true));
    setLook(place, "muted");
    Column{name, place}.attachTo(content());
}

// What a call to the help line starts with.
void AboutPanel::opened()
{
    place->setText(
        QStringList{StaticVar::currentVersionLabel,
                    LanguageUtil::localName(UserManager::getHotelDescript(), UserManager::getHotelDescriptEn()),
                    UserManager::getWorkStationCode()}
            .join('\n'));
}
