#pragma once

#include "ui/panels/oc_container.h"

struct Command;
class CalloutPanel;
class QGridLayout;
class QPushButton;

// The menu with the screens of the program. Frequently used screens have a button in the bar. The others are in a panel
// that opens with the button "More".
class MivoMenuBar : public OCContainer
{
    Q_OBJECT

public:
    MivoMenuBar();
    void opened() override;

private:
    void updateAvailableCommands();

    CalloutPanel *moreMenuPanel;
    QGridLayout *moreMenuLayout;
    QPushButton *moreMenuButton;
    QList<QPair<const Command *, QPushButton *>> commandButtons;
};
