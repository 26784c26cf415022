#pragma once

#include "screens/login/login_window_page.h"

class Grid;
class TextInputEx;

// Selects one of the registered hotels for the login, or removes a registration.
class SwitchHotelView : public LoginWindowPage
{
    Q_OBJECT

public:
    SwitchHotelView();

    void opened() override;

private:
    void showHotels();
    void selectCurrentHotelRow();
    void switchToSelectedHotel();
    void unregisterSelectedHotel();

    TextInputEx *searchField;
    Grid *hotelList;
};
