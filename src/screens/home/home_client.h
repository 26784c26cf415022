#pragma once

#include "app/module_area.h"

// Where a day's work starts.
class HomeClient : public HistroyClient
{
    Q_OBJECT

public:
    HomeClient();
    void opened() override;
};
