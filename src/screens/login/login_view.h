#pragma once

#include <QWidget>

class QStackedWidget;

// What the window shows while nobody is logged in: the login form, and the pages that it leads to.
class LoginView : public QWidget
{
    Q_OBJECT

public:
    LoginView();

private:
    QStackedWidget *pages;
};
