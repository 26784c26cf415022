#pragma once

#include "app/window/module_area.h"

// Opens the online sales page in the browser.
class InternetSaleClient : public HistroyClient
{
    Q_OBJECT

public:
    void dealWithData(const QVariant &data) override;
    void opened() override;

private:
    QString url;
};
