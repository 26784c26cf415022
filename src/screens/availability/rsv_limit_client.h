#pragma once

#include "app/actions.h"
#include "app/window/module_area.h"

struct RsvLimitQueryDto;
struct SysListMeta;
class ListView;

// How many rooms may be sold beyond those there are, by type and day.
class RsvLimitClient : public HistroyClient
{
    Q_OBJECT

public:
    RsvLimitClient();
    void opened() override;
    void refresh() override;

private:
    ListView *makeList(const SysListMeta &definition);
    void edit(const RsvLimitQueryDto &limit, const Done &done);
    void remove(const RsvLimitQueryDto &limit, const Done &done);

    ActionList *actions;
    QWidget *place; // of the list, which the hotel defines
    ListView *limits = nullptr;
};
