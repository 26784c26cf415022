#pragma once

#include "local/server_url.h"
#include "screens/login/login_page.h"

class Grid;

// Shows how fast the server lines of the hotel are, and takes the one that the user picks.
class SwitchLineView : public LoginPage
{
    Q_OBJECT

public:
    SwitchLineView();

    void opened() override;

private:
    void testSpeed();
    void selectLine();

    std::optional<RegisterHotel> hotel;
    Grid *lines;
};
