#pragma once

#include "app/records/selected_row_actions.h"
#include "hotel/commission/commission_rules.h"

// Lists the commission codes, with the rules by which the selected code calculates a commission.
class CmsCodeCient : public HistroyClient
{
    Q_OBJECT

public:
    CmsCodeCient();
    void opened() override { codeList->setFocus(); }
    void refresh() override { codeList->reload(); }

private:
    ActionList *createCodeActions();
    ActionList *createRuleActions();
    void selectAddedCode();
    void addCode(const CodeCms &newCode, const Callback<CodeCms> &saved);
    void openCodeForm(const CodeCms &code, const CompletionHandler &done);
    void openRuleForm(CodeCmsDetail rule, const CompletionHandler &done);

    ListView *const codeList, *const ruleList;
    QString codeIdToSelect; // the added code, which will be selected after the next load
};
