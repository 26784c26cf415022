#pragma once

#include "local/server_url.h"
#include "screens/login/login_window_page.h"

class Grid;

// Shows the speed of the hotel's server lines, which are different addresses of the same server. The user can choose
// one.
class SwitchLineView : public LoginWindowPage
{
    Q_OBJECT

public:
    SwitchLineView();

    void opened() override;

private:
    void testServerSpeeds();
    void useSelectedServerAddress();

    std::optional<RegisterHotel> hotel;
    Grid *serverAddressGrid;
};
