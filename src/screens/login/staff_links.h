#pragma once

#include "ui/panels/dialog.h"

class QLabel;
class QrPane;

// What the user's phone can do for the hotel: log in here, work in the hotel's mobile application, get that
// application.
class VyFansMain : public CalloutPanel
{
    Q_OBJECT

public:
    explicit VyFansMain(QWidget *owner = nullptr);
};

// Links an account of the messaging platform to the user, once the phone has scanned the code.
class LinkWxVerifyView : public AbstractWnd
{
    Q_OBJECT

public:
    LinkWxVerifyView();
    void opened() override;
    void closed() override;
    // Offers the link to a user without one, in sight and out of the way.
    static void checkPopFirst();

private:
    QrPane *code;
    QLabel *promptMsg;
};
