#pragma once

#include "hotel/shared/constants.h"

#include <QKeySequence>
#include <QVariant>

// A way into a screen, as the menu, the short keys and buttons elsewhere offer it.
struct Command
{
    // In the menu bar itself, or behind its More button: the back office, and what is for everybody.
    enum MenuPosition { NotInMenu, MenuBar, MoreMenu, MoreMenuForAll };

    struct Target
    {
        Target(QLatin1String screen, QVariant data = {})
            : screen(screen)
            , data(std::move(data))
        {}
        QLatin1String screen;
        QVariant data;
    };

    MenuPosition menuPosition;
    Target target;
    const char *caption = nullptr;
    const char *icon = nullptr;
    QString permission{}; // all of these comma-separated rights
    QKeySequence keys{};
    const char *option = nullptr; // the menu shows it only where this one of the catalog "house" is "T"
    bool isHiddenWithoutPermission = false;
    QString (*webPageUrl)() = nullptr;     // opens this web page in place of a screen
    void (*openWindow)() = nullptr;        // or this window
    bool allowsSupervisorOverride = false; // a supervisor may let somebody in for this once

    // Whether the menu has a button for it, now that user and options are known.
    bool isVisible() const;
    // Whether its screen exists.
    bool isEnabled() const;
    // Opens the screen, or tells that there is none or which right is missing and answers false.
    bool run() const { return run(target.data); }
    bool run(const QVariant &data) const;
};

// The same from a button: opens a screen that shows no record yet. Answers whether the user may.
bool openScreen(QLatin1String screen, const QVariant &data = {});

// In the order in which the menu shows them.
const QList<Command> &commands();
