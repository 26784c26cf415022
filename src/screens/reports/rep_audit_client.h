#pragma once

#include "app/records/list_screen.h"

// Lists the reports that have to be audited each day, and the users who have audited them.
class RepAuditClient : public ListScreen<QVariantList>
{
public:
    RepAuditClient();
    void opened() override;
};
