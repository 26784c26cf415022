#pragma once

#include "app/window/module_area.h"

class ListView;

// The receivable accounts of the whole hotel group, to be looked at.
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
