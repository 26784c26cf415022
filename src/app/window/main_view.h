#pragma once

#include "app/window/module_area.h"
#include "app/window/reminders.h"

class NoticeBar;
class Popup;
class TopContent;

// The user interface between login and logout. All bars and screens are created again for each login, so that no data
// or connection of the previous user or hotel remains in them. Only members of this class keep their state after a
// logout, such as the timers of the reminders.
class MainView : public OCContainer
{
    Q_OBJECT

public:
    explicit MainView(const QList<ScreenDefinition> &screens, QWidget *parent = nullptr);

    void opened() override;
    void closed() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void createContent();
    void addShortcuts();
    // Adds a keyboard shortcut that opens a window. Pressed again while the window is open, it calls `open` again, for
    // example to read the next door card. `open` returns the window, or null if it can't be opened at the moment.
    void addWindowOpeningShortcut(const QKeySequence &keys, const std::function<Popup *()> &open);
    void openWindowByShortcut(const QKeySequence &keys, const std::function<Popup *()> &open);
    Popup *openMemberSearch();

    const QList<ScreenDefinition> screenDefinitions;
    QWidget *content = nullptr;             // contains all bars and screens
    MiddleContent *middleContent = nullptr; // shows the current screen
    TopContent *topContent = nullptr;       // the bar at the top
    Reminders reminders;
    PeriodicTask clockTask;
};
