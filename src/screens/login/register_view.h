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
    void showRegistrationMethod(int way);
    void regBtnOK();
    void fetchServerLines();
    void finish(const QStringList &fields, const QStringList &lineNames = {});

    ButtonBar *methodButtons;
    QStackedWidget *forms;
    FieldTable *serialFields, *manualFields;
};
