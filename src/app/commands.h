#pragma once

#include "hotel/shared/constants.h"

#include <QKeySequence>
#include <QVariant>

// A command that opens a screen, a window or a web page. It can be run from the menu, with a keyboard shortcut or by
// other screens.
struct Command
{
    // MoreMenu and MoreMenuForAllUsers are the entries behind the "More" button. Those in MoreMenu are only for users
    // with access to the back office.
    enum MenuPosition { NotInMenu, MenuBar, MoreMenu, MoreMenuForAllUsers };

    struct ScreenTarget
    {
        ScreenTarget(QLatin1String screen, QVariant data = {})
            : screen(screen)
            , data(std::move(data))
        {}
        QLatin1String screen;
        QVariant data; // what the screen should show: see HistroyClient::dealWithData()
    };

    MenuPosition containingMenu;
    ScreenTarget target;
    const char *caption = nullptr;
    const char *icon = nullptr;
    QString permission{}; // comma-separated rights, all of which are required
    QKeySequence shortcut{};
    // The menu only shows the command if the hotel has turned on this option of the catalog "house".
    const char *requiredHotelOption = nullptr;
    bool isHiddenWithoutPermission = false;
    QString (*webPageUrl)() = nullptr;     // opens this web page instead of a screen
    void (*openWindow)() = nullptr;        // opens this window instead of a screen
    bool allowsSupervisorOverride = false; // a supervisor can allow it once

    // Whether the menu shows the command, which depends on the user and the hotel's options.
    bool isVisible() const;
    // Whether the program has the screen, window or web page that the command opens.
    bool isTargetAvailable() const;
    // If the screen doesn't exist or the user lacks a right, shows a message and returns false. Returns true if a
    // supervisor has to allow it, because the screen may still open.
    bool run() const { return run(target.data); }
    bool run(const QVariant &data) const;
};

// Opens a screen with `data`, after the same checks as for its menu entry. Returns false if the user lacks a right for
// it.
bool openScreenIfPermitted(QLatin1String screen, const QVariant &data = {});

// All commands in the order of the menu.
const QList<Command> &screenOpeningCommands();
