#pragma once

#include "app/window/module_area.h"
#include "base/value.h"

class Done;
class ListView;
struct RsvLimitQueryDto;

// How many rooms may be sold beyond those there are, by type and day.
class RsvLimitClient : public HistroyClient
{
    Q_OBJECT

public:
    RsvLimitClient();
    void opened() override;
    void refresh() override;

private:
    void edit(const RsvLimitQueryDto &limit, const Done &done);
    void remove(const RsvLimitQueryDto &limit, const Done &done);

    ListView *limits;
    Num definition; // of the list, by the hotel
};
