#pragma once

#include "local/server_url.h"
#include "screens/login/login_window_page.h"

class Grid;

// Shows how fast the hotel's server replies at each of its addresses, which are called lines. The user can choose one.
class SwitchLineView : public LoginWindowPage
{
    Q_OBJECT

public:
    SwitchLineView();

    void opened() override;

private:
    void testServerSpeeds();
    void showServerSpeeds(const QList<server_url> &testedUrls);
    void useSelectedServerAddress();

    std::optional<RegisterHotel> hotel;
    Grid *serverAddressGrid;
};
