#pragma once

#include "app/records/list_actions.h"
#include "hotel/report/report.h"

class ButtonBar;

// The hotel's reports by what they are for, those that a user keeps at hand and those that are audited. What is typed
// narrows the list at once, and Enter runs the selected one.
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
    QList<ReportCategory> categories; // of the hotel; behind those for all, audited and own reports
    ListView *list;
    ActionList *actions;
};
