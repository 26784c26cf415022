#pragma once

#include <QFrame>

class QStackedWidget;

// The window's content while no user is logged in: a picture, and the login form or one of its pages.
class LoginView : public QFrame
{
    Q_OBJECT

public:
    LoginView();

    // Logs in at once if the program was started with a user and a password.
    void tryTologin();

private:
    void showPage(const QString &pageName);

    QStackedWidget *pages;
};
