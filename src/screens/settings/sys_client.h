#pragma once

#include "app/records/list_screen.h"

// The settings of the hotel and of this workstation.
class SysClient : public TabbedScreen
{
    Q_OBJECT

public:
    SysClient();
    void refresh() override;
};
