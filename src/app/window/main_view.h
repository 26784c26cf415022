#pragma once

#include "app/window/module_area.h"
#include "app/window/reminders.h"

class NoticeBar;
class Popup;
class TopContent;

// What a user works in between login and logout.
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
    void addKeys();
    // The key opens a window and works inside it too.
    void windowKey(const QKeySequence &keys, std::function<Popup *()> open);
    Popup *findMember();

    MiddleContent *middleContent;
    TopContent *topContent;
    QWidget *marquee;
    NoticeBar *notices;
    Reminders reminders;
    TickJob clock;
};
