#pragma once

#include "ui/panels/dialog.h"

class QLabel;
class QLineEdit;

// The user's own password. What makes a good one is the server's to judge.
class PwdUpdateView : public AbstractWnd
{
    Q_OBJECT

public:
    PwdUpdateView();
    void closed() override;

private:
    void save();

    QLineEdit *oldPwd, *pwd, *okPwd;
};

// Asks for the user's own password. Only the right one runs what was given to open().
class PwdCheckView : public AbstractWnd
{
    Q_OBJECT

public:
    explicit PwdCheckView(const QString &titleKey);

private:
    void check();

    QLineEdit *pwdTxt;
};

// Who is logged in here, and for which shift.
class UserInfoView : public AbstractWnd
{
    Q_OBJECT

public:
    UserInfoView();
    void opened() override;

private:
    QLabel *user, *department, *cashier;
};
