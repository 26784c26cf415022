#pragma once

#include "app/records/list_screen.h"

// How the hotel and this workstation are set up.
class SysClient : public TabScreen
{
    Q_OBJECT

public:
    SysClient();
    void refresh() override;
};
