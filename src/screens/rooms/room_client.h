#pragma once

#include "app/module_area.h"

class RoomStatusView;

class RoomClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomClient();
    void refresh() override;

private:
    RoomStatusView *board;
};
