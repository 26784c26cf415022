#pragma once

#include "app/window/module_area.h"

class RoomStatusView;

// The screen that contains the room board.
class RoomClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomClient();
    void refresh() override;
    void handleNewBusinessDay() override { refresh(); }
    QString memberSearchPurpose() const override;

private:
    RoomStatusView *roomStatusView;
};
