#pragma once

#include <QFrame>

class QStackedWidget;

// What the window shows while nobody is logged in: a picture, and beside it the login form or a page that it leads to.
class LoginView : public QFrame
{
    Q_OBJECT

public:
    LoginView();

    // Logs in at once when the program was started with a user and a password.
    void tryTologin();

private:
    // A page is made when it is first shown.
    void showPage(const QString &option);

    QStackedWidget *pages;
};
