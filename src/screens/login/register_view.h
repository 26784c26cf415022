#pragma once

#include "screens/login/login_page.h"

class ButtonBar;
class QLabel;
class QLineEdit;
class QStackedWidget;

// Makes a hotel known to this workstation: by the code that the hotel got from the maker, or by hand.
class RegisterView : public LoginPage
{
    Q_OBJECT

public:
    RegisterView();

    void opened() override;

private:
    enum Way { ByCode, ByHand };
    void showWay(int way);
    void regBtnOK();
    void lookUpLines();
    void refuse(const char *textKey, QLineEdit *field);
    void finish(const QStringList &fields, const QStringList &lineNames = {});

    ButtonBar *ways;
    QStackedWidget *forms;
    QLineEdit *serial, *hotelCode, *hotelDes, *hotelUrl;
    QLabel *errorMsg;
};
