#pragma once

#include <QComboBox>
#include <QToolButton>

class CalloutPanel;

// Has the workstation fetch all code tables again at the next login, after the user said twice that it shall.
class ResetCacheButton : public QToolButton
{
    Q_OBJECT

public:
    explicit ResetCacheButton(QWidget *parent = nullptr);

Q_SIGNALS:
    // The code tables are fetched after a login, so the user has to leave as usual.
    void logoutRequested();

private:
    void confirm();

    CalloutPanel *resetPanel;
};

// The languages of the program by their own names. All texts change at once; the code tables follow at the next login.
class SwitchLanguageButton : public QComboBox
{
    Q_OBJECT

public:
    explicit SwitchLanguageButton(QWidget *parent = nullptr);
};
