#pragma once

#include "screens/login/login_page.h"

class Grid;
class TextInputEx;

// Chooses the hotel to log in to among those that are registered here, and forgets registrations.
class SwitchHotelView : public LoginPage
{
    Q_OBJECT

public:
    SwitchHotelView();

    void opened() override;

private:
    void showHotels();
    void selectCurrent();
    void selectHotel();
    void removeHotel();

    TextInputEx *search;
    Grid *hotelList;
};
