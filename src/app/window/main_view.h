#pragma once

#include "app/window/module_area.h"
#include "app/window/reminders.h"

class NoticeBar;
class Popup;
class TopContent;

// What a user works in between login and logout. The bars and the screens are new for each login, so that nothing that
// one user typed, saw or connected to reaches the next one, or another hotel's; a screen need not care. What shall
// outlast a logout stands in the view itself, such as the counts of the reminders.
class MainView : public OCContainer
{
    Q_OBJECT

public:
    explicit MainView(const QList<Screen> &screens, QWidget *parent = nullptr);

    void opened() override;
    void closed() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void createContent();
    void addShortcuts();
    // The key opens a window and works inside it too.
    void addWindowShortcut(const QKeySequence &keys, std::function<Popup *()> open);
    Popup *findMember();

    const QList<Screen> screens;
    QWidget *content = nullptr; // all that is shown
    MiddleContent *middleContent = nullptr;
    TopContent *topContent = nullptr;
    Reminders reminders;
    PeriodicTask clock;
};
