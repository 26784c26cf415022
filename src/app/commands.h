#pragma once

#include "hotel/system/constants.h"

#include <QKeySequence>
#include <QVariant>

// A way into a screen, as the menu and the short keys offer it.
struct Command
{
    // In the menu bar itself, or behind its More button: the back office, and what is for everybody.
    enum Place { KeysOnly, Bar, More, MoreForAll };

    struct Target
    {
        Target(QLatin1String screen, QVariant data = {})
            : screen(screen)
            , data(std::move(data))
        {}
        QLatin1String screen;
        QVariant data;
    };

    Place place;
    Target opens;
    const char *caption = nullptr;
    const char *icon = nullptr;
    QString right{}; // all of these comma-separated rights
    QKeySequence keys{};
    const char *option = nullptr; // the menu shows it only where this one of the catalog "house" is "T"
    bool hidesWithoutRight = false;
    QString (*page)() = nullptr; // opens this web page in place of a screen
    void (*window)() = nullptr;  // or this window

    // Whether the menu has a button for it, now that user and options are known.
    bool isVisible() const;
    // Whether its screen exists.
    bool isEnabled() const;
    // Opens the screen, or tells that there is none or which right is missing and answers false.
    bool run() const;
};

// In the order in which the menu shows them.
const QList<Command> &commands();
