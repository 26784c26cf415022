#pragma once

#include "screens/login/login_page.h"

class ButtonBar;
class FieldTable;
class QStackedWidget;

// Makes a hotel known to this workstation: by the code that the hotel got from the maker, or by hand.
class RegisterView : public LoginPage
{
    Q_OBJECT

public:
    RegisterView();

    void opened() override;

private:
    void showWay(int way);
    void regBtnOK();
    void lookUpLines();
    void finish(const QStringList &fields, const QStringList &lineNames = {});

    ButtonBar *ways;
    QStackedWidget *forms;
    FieldTable *byCode, *byHand;
};
