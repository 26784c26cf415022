#pragma once

#include "hotel/staff/user.h"
#include "ui/panels/dialog.h"

class Grid;

// What one user may do, in place of the rights of the roles. The rights are there when it opens.
class RightsWindow : public AbstractWnd
{
    Q_OBJECT

public:
    static void open(const User &user);

private:
    RightsWindow(const User &user, const QList<UserAuthAllowDto> &rights, const QVariantList &categories);
    void save();
    void reset();
    void told(const char *text);

    const User user;
    const QList<UserAuthAllowDto> rights;
    Grid *tree;
};
