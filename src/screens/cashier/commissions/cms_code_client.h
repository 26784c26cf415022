#pragma once

#include "app/records/list_actions.h"
#include "hotel/commission/commission_rules.h"

// The commission codes, and the rules of the selected one below them.
class CmsCodeCient : public HistroyClient
{
    Q_OBJECT

public:
    CmsCodeCient();
    void opened() override { codes->setFocus(); }
    void refresh() override { codes->reload(); }

private:
    void editCode(const CodeCms &code, const CompletionHandler &done);
    void editRule(CodeCmsDetail rule, const CompletionHandler &done);

    ListView *const codes, *const rules;
    QString savedKey; // of the new code that waits to be selected
};
