#pragma once

#include "app/records/selected_row_actions.h"
#include "hotel/report/report.h"

class ReportSearchField;
class SingleChoiceButtonBar;

// Lists the hotel's reports by category, the user's own reports, and those to be audited. The list is filtered while
// the user types, and Enter runs the selected report.
class ReportClient : public HistroyClient
{
    Q_OBJECT

public:
    ReportClient();
    void opened() override;
    void refresh() override;
    bool restartsIfAlreadyOpen() const override { return true; }

private:
    ListView *createReportList();
    ActionList *createActions();
    void connectSearchFieldAndTabs();

    void fetchAllReportLists(const ListCallback &answer);
    void setCategories(const QList<ReportCategory> &categories);
    QVariant categoryName(const QVariant &row) const;
    void showCategoryTabs();
    QVariantList filterByTabAndText(const QVariantList &rows) const;

    void openReportForm(ReportCenter report, const CompletionHandler &done);
    void addReportToOwnOrAuditList(const QVariant &row, const CompletionHandler &done);

    ReportSearchField *const searchText;
    SingleChoiceButtonBar *const tabs;
    // Each category has a tab, after the tabs for all reports, reports to audit and the user's own reports.
    QList<ReportCategory> reportCategories;
    ListView *reportListView;
    ActionList *actions;
};
