#pragma once

#include "app/window/module_area.h"

class CompletionHandler;
class ListCallback;
class ListView;
struct ListQuery;

// Sets how many rooms a sales channel may sell on each day, and shows how many it has sold.
class SalesChannelClient : public HistroyClient
{
    Q_OBJECT

public:
    SalesChannelClient();
    void opened() override;
    void refresh() override;

private:
    ListView *createAllotmentListView();
    void fetchAllotments(const ListQuery &query, const ListCallback &answer);
    void showDayColumns(const ListQuery &query);
    void openAllotmentForm(const CompletionHandler &done);
    // Shows an allotment that the user has entered in the form.
    void searchForAllotment(const QVariantMap &typed);

    ListView *const allotmentListView;
};
