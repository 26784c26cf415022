#pragma once

#include "screens/login/login_window_page.h"

class SingleChoiceButtonBar;
class FieldTable;
class QStackedWidget;

// Registers a hotel on this workstation. The user enters the vendor's registration code or the hotel's data.
class RegisterView : public LoginWindowPage
{
    Q_OBJECT

public:
    RegisterView();

    void opened() override;

private:
    void showRegistrationForm(int method);
    void regBtnOK();
    void registerHotelIfKnownToVendor();
    void saveHotel(const QStringList &fields, const QStringList &lineNames = {});

    SingleChoiceButtonBar *methodButtons;
    QStackedWidget *formStack;
    FieldTable *registrationCodeFields, *manualFields;
};
