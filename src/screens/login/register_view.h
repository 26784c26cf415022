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
    enum RegistrationMethod { ByRegistrationCode, ByHand };
    void showRegistrationForm(int method); // a RegistrationMethod
    void regBtnOK();                       // registers the hotel if the input is valid
    void registerByCode();
    void registerByHand();
    void registerHotelIfKnownToVendor();
    void registerHotel(const QString &code, const QString &name, const QString &urls, const QStringList &urlNames = {});
    // `fields` are the hotel's code and name, its province and city, and the addresses of its server.
    void saveHotel(const QStringList &fields, const QStringList &urlNames = {});

    SingleChoiceButtonBar *methodButtons;
    QStackedWidget *formStack;
    FieldTable *registrationCodeFields, *manualFields;
};
