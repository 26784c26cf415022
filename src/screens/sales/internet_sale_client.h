#pragma once

#include "app/window/module_area.h"

// Opens the online sales page in the browser.
class InternetSaleClient : public HistroyClient
{
    Q_OBJECT

public:
    // `pageAddress` is the URL of the page. If it is invalid, the previous one is opened again.
    void dealWithData(const QVariant &pageAddress) override;
    void opened() override;

private:
    QString url;
};
