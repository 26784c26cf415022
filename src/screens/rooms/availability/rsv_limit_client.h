#pragma once

#include "app/window/module_area.h"
#include "base/value.h"

class CompletionHandler;
class ListView;
struct RsvLimitQueryDto;

// Lists the overbooking limits by room type and day.
class RsvLimitClient : public HistroyClient
{
    Q_OBJECT

public:
    RsvLimitClient();
    void opened() override;
    void refresh() override;

private:
    void openOverbookingLimitForm(const RsvLimitQueryDto &limit, const CompletionHandler &done);
    void openOverbookingLimitRemovalForm(const RsvLimitQueryDto &limit, const CompletionHandler &done);

    ListView *limitListView;
    Num listDefinitionId; // the server's id for the list
};
