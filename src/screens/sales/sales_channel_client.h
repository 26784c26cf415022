#pragma once

#include "app/window/module_area.h"

class CompletionHandler;
class ListView;
struct ListQuery;

// What a sales channel may sell, day by day, and what it has sold of it.
class SalesChannelClient : public HistroyClient
{
    Q_OBJECT

public:
    SalesChannelClient();
    void opened() override;
    void refresh() override;

private:
    void showDayColumns(const ListQuery &query);
    void editAllotment(const CompletionHandler &done);

    ListView *days;
};
