#pragma once

#include "app/window/module_area.h"

class ListView;

// Lists the receivable accounts of the whole hotel group, read-only.
class GrpArClient : public HistroyClient
{
    Q_OBJECT

public:
    GrpArClient();
    void opened() override;
    void refresh() override;

private:
    ListView *list;
};
