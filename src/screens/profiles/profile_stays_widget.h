#pragma once

#include "ui/lists/list_view.h"

// Lists the stays of a guest or company, with their totals. Enter or a double click opens a stay.
class ProfileStaysWidget : public QWidget
{
    Q_OBJECT

public:
    // `fromCondition` and `untilCondition` are SQL conditions for the start and the end of the searched period, such as
    // "a.biz_date <= ?".
    ProfileStaysWidget(const char *fromCondition, const char *untilCondition);
    // Sets the SQL condition that finds the profile's stays. If it is empty, the list is empty, too.
    void setStaysCondition(const QString &condition);
    void reload();
    // Clears the search fields, so that all stays are listed when the user returns to the screen.
    void clearSearchAndList();

private:
    void fetchStays(const ListQuery &query, const ListCallback &answer) const;

    QString staysCondition;
    ListView *list;
};
