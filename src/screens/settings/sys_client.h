#pragma once

#include "app/records/list_screen.h"

class SysClient : public TabbedScreen
{
    Q_OBJECT

public:
    SysClient();
    void refresh() override;
};
