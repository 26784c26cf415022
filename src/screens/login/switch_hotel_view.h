#pragma once

#include "screens/login/login_page.h"

class Grid;
class TextInputEx;

// Selects one of the registered hotels for the login, or removes a registration.
class SwitchHotelView : public LoginPage
{
    Q_OBJECT

public:
    SwitchHotelView();

    void opened() override;

private:
    void showHotels();
    void selectCurrentHotel();
    void switchToSelectedHotel();
    void removeHotel();

    TextInputEx *searchField;
    Grid *hotelList;
};
