#pragma once

#include "app/records/list_actions.h"
#include "hotel/report/report.h"

class ButtonBar;

// Lists the hotel's reports by category, the user's own reports, and those to be audited. The list is filtered while
// the user types, and Enter runs the selected report.
class ReportClient : public HistroyClient
{
    Q_OBJECT

public:
    ReportClient();
    void opened() override;
    void refresh() override;
    bool opensNewRecord() const override { return true; }

private:
    void loadLists(const ListCallback &answer);
    void showCategories();
    QVariantList filterRows(const QVariantList &rows) const;

    void edit(ReportCenter report, const CompletionHandler &done);
    void copy(const QVariant &row, const CompletionHandler &done);

    QLineEdit *const searchText;
    ButtonBar *const tabs;
    QList<ReportCategory> categories; // the remaining tabs, after those for all, audited and own reports
    ListView *list;
    ActionList *actions;
};
