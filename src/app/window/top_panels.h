#pragma once

#include "ui/panels/callout_panel.h"

// The panels that open below the buttons of the top bar.

class UserMenu : public CalloutPanel
{
    Q_OBJECT

public:
    explicit UserMenu(QWidget *button);
};

// Shows the installed version, and describes the latest one.
class HelpPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit HelpPanel(QWidget *button);
    void opened() override;

private:
    QLabel *installedVersion, *latestVersionDescription;
    QScrollArea *versionDescriptionArea;
    QPushButton *versionHistoryButton;
};

class AboutPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit AboutPanel(QWidget *button);
    void opened() override;

private:
    QLabel *installationInfoLabel;
};
