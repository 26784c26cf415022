#include "app/window/menu_bar.h"

#include "app/commands.h"
#include "hotel/shared/event_types.h"
#include "ui/forms/layout.h"
#include "ui/panels/callout_panel.h"
#include "ui/theme/icon.h"
#include "ui/tiles/composite_button.h"

#include <QGridLayout>

namespace {

constexpr int moreMenuColumns = 4;
constexpr int maxMenuButtonWidth = 200;

} // namespace

MivoMenuBar::MivoMenuBar()
    : moreMenuPanel(new CalloutPanel("more", this))
    , moreMenuLayout(new QGridLayout(moreMenuPanel->content()))
    , moreMenuButton(createOpenScreenButton("more", icon("more", Theme::Accent)))
{
    Row barLayout{noMargin};
    // Limits the width of the buttons, so that a few of them don't fill the whole window.
    const auto addToBar = [&barLayout](QWidget *button) {
        button->setMaximumWidth(Theme::size(maxMenuButtonWidth));
        constexpr int stretchOfButton = 100; // much more than the empty space at the end of the bar
        barLayout->addWidget(button, stretchOfButton);
    };
    for (const auto &command : screenOpeningCommands()) {
        if (command.containingMenu == Command::NotInMenu)
            continue;
        const bool isInBar = command.containingMenu == Command::MenuBar;
        auto *button = createOpenScreenButton(
            command.caption, icon(command.icon, isInBar ? Theme::Accent : Theme::TextMuted), command.shortcut);
        if (isInBar)
            addToBar(button);
        else
            button->setParent(moreMenuPanel->content());
        commandButtons.append({&command, button});
        connect(button, &QPushButton::clicked, this, [this, &command] {
            if (command.run())
                moreMenuPanel->dismiss(); // if the button is in it
        });
    }
    addToBar(moreMenuButton);
    barLayout->addStretch(1);
    barLayout.attachTo(this);

    moreMenuPanel->arrowStyle = "top";
    moreMenuPanel->showTopCloseButton(true);
    connect(moreMenuButton, &QPushButton::clicked, this, [this] { moreMenuPanel->open(moreMenuButton); });
    // Sent when the hotel's options have been downloaded.
    EventLocator::listen(EventTypes::RESET_GETCODECACHE, this, [this] { updateAvailableCommands(); });
}

void MivoMenuBar::opened() { updateAvailableCommands(); }

void MivoMenuBar::updateAvailableCommands()
{
    int moreMenuCount = 0;
    bool isAnyVisible = false;
    for (const auto &[command, button] : std::as_const(commandButtons)) {
        const bool isShown = command->isVisible() && command->isTargetAvailable();
        button->setVisible(isShown);
        isAnyVisible |= isShown;
        const bool isInMoreMenu = command->containingMenu != Command::MenuBar;
        if (isInMoreMenu && isShown) {
            moreMenuLayout->addWidget(button, moreMenuCount / moreMenuColumns, moreMenuCount % moreMenuColumns);
            ++moreMenuCount;
        }
    }
    moreMenuButton->setVisible(moreMenuCount > 0);
    setVisible(isAnyVisible);
}
