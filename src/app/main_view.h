#pragma once

#include "app/module_area.h"
#include "base/timer.h"

class TopContent;

// What a user works in between login and logout.
class MainView : public OCContainer
{
    Q_OBJECT

public:
    explicit MainView(const QList<Screen> &screens, QWidget *parent = nullptr);

    void opened() override;
    void closed() override;

private:
    MiddleContent *middleContent;
    TopContent *topContent;
    TickJob clockJob;
};
