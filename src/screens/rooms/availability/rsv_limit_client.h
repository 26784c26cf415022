#pragma once

#include "app/window/module_area.h"
#include "base/value.h"

class CompletionHandler;
class ListView;
struct RsvLimitQueryDto;

// Lists the overbooking limits by room type and day: how many more rooms may be reserved than exist.
class RsvLimitClient : public HistroyClient
{
    Q_OBJECT

public:
    RsvLimitClient();
    void opened() override;
    void refresh() override;

private:
    void openOverbookingLimitForm(const RsvLimitQueryDto &limit, const CompletionHandler &done);
    // Deletes the limits of a period. At first, the period is the day of `limit`.
    void openOverbookingLimitRemovalForm(const RsvLimitQueryDto &limit, const CompletionHandler &done);

    ListView *limitListView;
    Num listDefinitionId; // id of the list's definition on the server; the requests for the rows need it
};
