#pragma once

#include "ui/lists/list_view.h"

// The stays that a guest or a company brought the hotel, with their sums. Enter or a double click opens one.
class ProfileStays : public QWidget
{
    Q_OBJECT

public:
    // How a period limits them, in the columns of the server's list.
    ProfileStays(const char *from, const char *until);
    // Of whom, as a condition over the same columns; none shows nothing.
    void setCondition(const QString &whose);
    void reload();
    // Whoever comes back finds all of them.
    void resetSearch();

private:
    QString staysCondition;
    ListView *list;
};
