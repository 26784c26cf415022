#pragma once

#include <QComboBox>
#include <QToolButton>

class CalloutPanel;

// A button that logs the user out and makes the next login fetch all code tables again. The user has to confirm this
// twice.
class ResetCacheButton : public QToolButton
{
    Q_OBJECT

public:
    explicit ResetCacheButton(QWidget *parent = nullptr);

Q_SIGNALS:
    // The user has confirmed. The receiver has to log them out, because the code tables are fetched at the next login.
    void logoutRequested();

private:
    void confirmAndResetCache();

    CalloutPanel *resetPanel;
};

// A combo box to select the language of the program. The names of the languages aren't translated. Texts change
// immediately, descriptions from the code tables at the next login.
class SwitchLanguageButton : public QComboBox
{
    Q_OBJECT

public:
    explicit SwitchLanguageButton(QWidget *parent = nullptr);
};
