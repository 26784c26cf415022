#pragma once

#include "app/records/list_screen.h"

// The reports that somebody has to look at each day, with who did.
class RepAuditClient : public ListScreen<QVariantList>
{
public:
    RepAuditClient();
    void opened() override;
};
