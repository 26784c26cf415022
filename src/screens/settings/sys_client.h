#pragma once

#include "app/window/module_area.h"

class Tabs;

// How the hotel and this workstation are set up.
class SysClient : public HistroyClient
{
    Q_OBJECT

public:
    SysClient();
    void refresh() override;

private:
    Tabs *tabs;
};
